/*
 * Turns the points of a stroke into dabs and paints the pending ones in batches. BeginStroke
 * creates the dab list, and without it the later calls do nothing. StrokeMaskBrush sorts a batch
 * by tile, and builds, cuts and paints one mask per tile.
 */
#include "tools/brushes/brush_base.h"

#include "platform/errors.h"

#include <map>

namespace tools::brushes {
namespace {

// The tip is kept with its place, since pressure may change the brush's tip before the next dab.
struct Imprint {
    Tip tip;
    RECT place;
};

Patch BuildStrokeMask(const RECT& tile, const std::vector<Imprint>& imprints) {
    RECT bounds = {};
    for (const Imprint& imprint : imprints)
        bounds = Unite(bounds, imprint.place);
    Patch mask(Intersect(tile, bounds), 1);
    for (const Imprint& imprint : imprints)
        StampTip(mask, *imprint.tip, imprint.place);
    return mask;
}

} // namespace

BrushBase::BrushBase(const BrushSetup& setup, StrokeNeeds needs)
    : context(setup.site, setup.toolClass, needs), tip(setup.tip), spacing_(setup.spacing) {}

void BrushBase::BeginStroke(Dab point) {
    const int32_t depth = DepthOf(context.Layer());
    if (!tip || (depth != kPixel8 && depth != kPixel24))
        return;
    dabs.emplace(point, spacing_);
    RenderPending();
}

void BrushBase::AddPoint(Dab point) {
    if (dabs)
        dabs->PlaceDabs(point);
}

// A render that fails leaves the stroke running.
void BrushBase::RenderPending() {
    if (!dabs)
        return;
    // Taken off the list before the checks and the painting, so a batch that fails is not tried
    // again.
    const std::vector<Dab> pending = dabs->TakePending();
    if (pending.empty() || !context.IsIntact())
        return;
    // The changes are shown even after a failure, as some tiles may be painted by then.
    AnswerOr(false, [&] { return Render(pending), true; });
    context.ShowChanges();
}

void StrokeMaskBrush::Render(const std::vector<Dab>& pending) {
    std::map<RECT, std::vector<Imprint>, ByCorner> tiles;
    for (const Dab& dab : pending) {
        if (dab.pressure > 0)
            TakePressure(dab.pressure);
        // Must follow TakePressure, because the rectangle depends on the tip.
        const RECT place = DabRect(*tip, dab.at);
        ForCells(context.Reach(), kTileSize, place, [&](const RECT& tile) {
            // A dab across a border is listed in every tile it meets, and each mask holds its own
            // part.
            tiles[tile].push_back({tip, place});
        });
    }
    for (const auto& [tile, imprints] : tiles) {
        Patch mask = BuildStrokeMask(tile, imprints);
        context.CutToSelection(mask);
        if (!mask.IsBlank())
            context.Change(mask.rect, [&](LayerPatch& live) { Paint(mask, live); });
    }
}

} // namespace tools::brushes
