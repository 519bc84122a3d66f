/*
 * Draws the overlaps or seams as layers over the view and tests positions against the points on
 * them. Lines are held in pixels of the panorama and converted to those of the view only for
 * drawing and for measuring reach, so zooming leaves them untouched. Refresh() discards the old
 * layers and builds new ones from `lines` and `look`; changing either has no effect on the screen
 * before that. The tests for inserting and moving join the reach of other points with the rules of
 * the line itself.
 */
#include "app/workflow/seams/seam_overlay.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/gdi_renderer.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <algorithm>

namespace {

constexpr COLORREF kLineColor = 0x2067FE;
constexpr int32_t kVeilOpacity = 80;
constexpr int32_t kReach = 5; // pixels of the view: of a point, and of its square beyond the overlap

} // namespace

// ---- Drawing

void CSeamOverlay::Refresh(bool force) {
    // Called apart from the condition below, so that it runs even when FitPicture() already calls
    // for a new drawing.
    const bool hasMoved = FollowTag();
    if (!FitPicture() && !hasMoved && !force)
        return;
    while (ItemCount() > 0)
        ObjectRef::Take(Send(GetPicture(), kPictureRemoveLayer, ItemCount()));
    // The part of the view that the panorama covers. Layers are cut to it, so they do not grow
    // with the zoom.
    const RECT shown = Intersect(ToView(RectAt({}, PictureSize(ShownPictureOf(GetTag())))),
                                 RectAt({}, PictureSize(GetPicture())));
    if (look != Look::kNothing) {
        for (const SeamLine& line : lines)
            AddOverlapLayer(line, shown);
    }
    if (look == Look::kOverlaps)
        AddVeil(shown);
    Redraw();
}

RECT CSeamOverlay::ToView(const RECT& rect) const {
    const POINT from = ImageToView({rect.left, rect.top}), to = ImageToView({rect.right, rect.bottom});
    return {from.x, from.y, to.x, to.y};
}

void CSeamOverlay::AddOverlapLayer(const SeamLine& line, const RECT& shown) {
    const bool showsSeam = look == Look::kSeams;
    // With seams, the squares of points near the edge reach beyond the overlap and would be cut
    // off without this margin.
    const int32_t margin = showsSeam ? Scaled(kReach) : 0;
    const RECT area = Inflated(ToView(line.Overlap()), margin, margin), output = Intersect(area, shown);
    if (IsEmpty(line.Overlap()) || IsEmpty(output))
        return;
    // Copies, because ImageToView() converts them in place and the line has to keep its pixels of
    // the panorama.
    std::vector<POINT> course = line.Course(), points = line.Edits().points;
    ImageToView(course);
    ImageToView(points);
    ObjectRef layer = CGdiRenderer::RenderSeamMask({area, output, kLineColor, course, {}, points, showsSeam});
    MoveLayerBy(layer, output.left, output.top);
    InsertLayer(GetPicture(), std::move(layer));
}

void CSeamOverlay::AddVeil(const RECT& shown) {
    std::vector<RECT> holes;
    // The holes are counted from the veil's own corner, which is then moved to that of `shown`.
    for (const SeamLine& line : lines)
        holes.push_back(Moved(ToView(line.Overlap()), -shown.left, -shown.top));
    ObjectRef veil = CGdiRenderer::RenderRectMask(holes, shown);
    MoveLayerBy(veil, shown.left, shown.top);
    Send(veil, kLayerSetOpacity, kVeilOpacity);
    InsertLayer(GetPicture(), std::move(veil));
}

// ---- Points

int32_t CSeamOverlay::HitEditPoint(POINT point, const SeamLine& line, int32_t skipped) const {
    const std::vector<POINT>& points = line.Edits().points;
    const POINT pointer = ImageToView(point);
    for (int32_t i = 0; i < std::ssize(points); i++) {
        const POINT at = ImageToView(points[i]);
        // Measured in the view, so the reach looks the same at any zoom. It is a square: the
        // larger of the two distances decides, and it has to stay below the limit.
        if (i != skipped && std::max(std::abs(at.x - pointer.x), std::abs(at.y - pointer.y)) < Scaled(kReach))
            return i;
    }
    return -1;
}

bool CSeamOverlay::TestInsertPoint(POINT point, const SeamLine& line) const {
    return HitEditPoint(point, line) < 0 && line.CanInsert(point);
}

bool CSeamOverlay::TestMovePoint(POINT point, const SeamLine& line) const {
    // The selected point is left out, or it would block every short move by its own reach.
    return HitEditPoint(point, line, line.Edits().selected) < 0 && line.CanMoveSelected(point);
}

bool CSeamOverlay::HasEditPoints() const {
    return std::ranges::any_of(lines, [](const SeamLine& line) { return !line.Edits().points.empty(); });
}

std::vector<FineTuneLine> CSeamOverlay::GetEditLines() const {
    std::vector<FineTuneLine> edits;
    // Lines without points are included too, so that an index still means the same overlap in
    // SetEditLines().
    for (const SeamLine& line : lines)
        edits.push_back(line.Edits());
    return edits;
}

void CSeamOverlay::SetEditLines(const std::vector<FineTuneLine>& edits) {
    for (size_t i = 0; i < std::min(edits.size(), lines.size()); i++)
        lines[i].SetEdits(edits[i]);
}
