// The paint bucket: a click fills the connected area that looks like the pixel under it.
#include "ops/geometry/geometry.h"
#include "ops/selection/selection.h"
#include "platform/drawing/drawing_objects.h"
#include "tools/base/tool_class.h"
#include "tools/paint/paint_tools.h"
#include "tools/paint/tile_painting.h"
#include "tools/select/color_masks.h"
#include "tools/select/dragging.h"

namespace tools {
namespace {

// The flood knows nothing of the selection: it may leave it and come back in elsewhere, and only
// the intersection afterwards cuts the area down. Null when the flood fails.
LooseLayer AreaToFill(ZelLayer* layer, ZelLayer* selection, POINT seed, int32_t tolerance) {
    LooseLayer area = FloodFillMask({layer, RectOf(layer), seed, {tolerance, tolerance, tolerance}});
    if (!area || !selection)
        return area;
    return LooseLayer(zopSelectOperation(selection, area, kMasksIntersect));
}

// The test for an empty overlap must come first, since max needs at least one value.
bool HasAnyIn(ZelLayer* mask, const RECT& tile) {
    return !IsEmpty(Intersect(tile, RectOf(mask))) && std::ranges::max(PixelsOf(mask, tile)) != 0;
}

void Fill(const Site& site, POINT seed, const FillToolParams& params) {
    TilePainting painting(site);
    // Prepare may replace or merge layers, so it has to run before the target is read.
    if (!painting.Prepare(false))
        return;
    const LooseLayer area = AreaToFill(painting.Target(), site.Selection(), seed, params.tolerance);
    // Only borrows the mask, so the area must outlive the loop that paints with it.
    const FillColorParams fill = {GetRValue(params.color), GetGValue(params.color), GetBValue(params.color),
                                  params.transparency, area};
    const auto paint = [&](LooseLayer tile) {
        return LooseLayer(zopFillColor(tile, &fill, nullptr, nullptr));
    };
    // Tiles without any of the area are skipped and so add nothing to the undo step.
    for (const RECT& tile : painting.Tiles())
        if (HasAnyIn(area, tile) && !painting.PaintTile(tile, paint))
            return;
    painting.Record(kClassFillTool);
}

// Answers true even when the click lies outside the picture or the selection and nothing is
// filled; false means that the tool cannot paint here at all.
bool Press(const Site& site, POINT press, const FillToolParams& params) {
    if (!site || !site.CanPaintOnPicture())
        return false;
    const POINT seed = site.ToPicture(press);
    const bool isSelected = !site.Selection() || zelIsPtInSelection(site.Selection(), &seed);
    if (Contains(site.PictureRect(), seed) && isSelected && !site.HasPalette()) {
        Fill(site, seed, params);
        site.Redraw();
    }
    return true;
}

struct FillTool : ToolClass<FillTool, kClassFillTool> {
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            // A null record keeps the earlier parameters and the earlier control, and the answer
            // is 0.
            if (const auto* given = ParamsOf<FillToolParams>(call))
                params = *given;
            return call.B(kToolSetParams) && control.Set(call.A(kToolSetParams));
        case kToolPointerDown:
            return call.B(kToolPointerDown) && Press(control.Get(), PointerOf(call), params);
        }
        return call.Base();
    }

    FillToolParams params;
    GivenControl control;
};

const ModuleClasses<FillTool> classes;

} // namespace
} // namespace tools
