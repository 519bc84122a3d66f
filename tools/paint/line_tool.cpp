// The line: dragged out as a preview, painted at the release.
#include "platform/numbers.h"
#include "tools/base/blend_tables.h"
#include "tools/base/tool_class.h"
#include "tools/base/xor_drawing.h"
#include "tools/paint/paint_tools.h"
#include "tools/paint/tile_painting.h"
#include "tools/select/shape_masks.h"

#include <cmath>
#include <numbers>

namespace tools {
namespace {

constexpr COLORREF kPreviewColor = RGB(0, 255, 255);
constexpr int32_t kFullOpacity = 100;
constexpr double kSnapAngle = std::numbers::pi / 8; // half of the way between two directions

using Values = std::vector<uint8_t>;

// ---- Painting

// May say yes too often.
bool IsNear(const DragCorners& line, int32_t width, const RECT& tile) {
    // Measures from the centre of the tile to the nearest point of the line. For a line from (0,
    // 0) to (100, 0) of width 6, the tile {256, 0, 512, 256} is about 311 away with a limit of
    // 187, so it is skipped; the tile at the origin is 131 away and is drawn.
    const double dx = line.end.x - line.start.x, dy = line.end.y - line.start.y;
    const double x = (tile.left + tile.right) / 2.0 - line.start.x;
    const double y = (tile.top + tile.bottom) / 2.0 - line.start.y;
    // The lower bound of 1 avoids dividing by zero when both ends fall on the same pixel.
    const double along = std::clamp((x * dx + y * dy) / std::max(dx * dx + dy * dy, 1.0), 0.0, 1.0);
    return std::hypot(x - along * dx, y - along * dy) <=
           width + std::hypot(WidthOf(tile), HeightOf(tile)) / 2;
}

Values DrawLineCoverage(const DragCorners& line, const LineParams& params, const RECT& tile) {
    // The opacity goes into the alpha of a white pen, so the coverage already carries it: 50
    // percent gives 127. More than 100 percent counts as 100.
    const uint32_t alpha = std::min<int32_t>(params.opacity, kFullOpacity) * kOpaque / kFullOpacity;
    const DrawPenSpec spec = {static_cast<double>(params.width),
                              alpha << 24 | kWhite,
                              kDrawCapRound,
                              kDrawJoinMiter,
                              0,
                              0,
                              0,
                              nullptr};
    const std::unique_ptr<DrawPen, DrawObjectDeleter> pen(drwCreatePen(&spec));
    return RasterizeShape(tile, !params.isJagged, [&](DrawContext* context) {
        drwSetPen(context, pen.get());
        drwUsePen(context, 1);
        // The drawing surface starts at the tile's corner, so both ends are moved by it.
        drwMoveTo(context, line.start.x - tile.left, line.start.y - tile.top);
        drwLineTo(context, line.end.x - tile.left, line.end.y - tile.top);
    });
}

// Any value but zero keeps the full coverage, so a half selected pixel is painted like a selected
// one. The last parameter is what counts where the tile reaches beyond the mask.
void ClearWhereMaskIsZero(Values& coverage, ZelLayer* mask, const RECT& tile, uint8_t missing) {
    if (!mask)
        return;
    const Values values = PixelsOf(mask, tile, missing);
    for (size_t i = 0; i < coverage.size(); i++)
        coverage[i] = values[i] ? coverage[i] : 0;
}

// The engine blends, as it does a layer of the colour with the coverage as its mask.
LooseLayer WithColorOver(LooseLayer tile, const Values& coverage, COLORREF color) {
    // The tile is moved to the origin, so that right and bottom serve as the size of the temporary
    // picture.
    const RECT place = RectOf(tile), rect = InLayer(tile, place);
    const int32_t depth = DepthOf(tile);
    LooseLayer paint = NewFilledLayer(rect, depth, color);
    ZelLayer* mask = AttachNewMask(paint, 0);
    const OwnedPicture both(zelCreatePicture(nullptr));
    if (!mask || !both)
        return nullptr;
    SetPixelsOf(mask, rect, coverage);
    SetPropertyOf(tile, kLayerRect, rect);
    SetPropertyOf(both, kPictureWidth, rect.right);
    SetPropertyOf(both, kPictureHeight, rect.bottom);
    SetPropertyOf(both, kPictureBitsPerPixel, depth);
    // Release hands each layer to the picture, so everything that needs the loose pointers is done
    // before. The paint goes in second to lie above the tile.
    zelInsertLayer(both, tile.release(), 1);
    zelInsertLayer(both, paint.release(), 2);
    return LooseLayer(zelMergeLayers(both, 1, 1, nullptr, nullptr, 0, nullptr));
}

// The line is in the picture.
bool RenderLineTiles(const Site& site, const DragCorners& line, const LineParams& params) {
    TilePainting painting(site);
    if (!painting.Prepare(true))
        return false;
    const bool isLocked = PropertyOf(site.CurrentLayer(), kLayerCoverageLock);
    // A grey picture has one channel, so the colour is reduced to its brightness first.
    const COLORREF color = RGB(params.red, params.green, params.blue),
                   ink = site.Depth() == kPixel8 ? LumaOfColor(color) : color;
    for (const RECT& tile : painting.Tiles()) {
        // With a width below 1 every tile is skipped: nothing is recorded, yet the answer is true.
        if (params.width < 1 || !IsNear(line, params.width, tile))
            continue;
        Values coverage = DrawLineCoverage(line, params, tile);
        // The mask is asked for anew for each tile, because painting the previous one may have
        // replaced the target. Outside the mask the pixels count as covered.
        if (isLocked)
            ClearWhereMaskIsZero(coverage, MaskOf(painting.Target()), tile, kOpaque);
        // Needed even though Prepare can lift the selection: a float that was there before is
        // painted as it is, and may reach beyond the selection.
        ClearWhereMaskIsZero(coverage, site.Selection(), tile, 0);
        const auto paint = [&](LooseLayer before) { return WithColorOver(std::move(before), coverage, ink); };
        if (std::ranges::max(coverage) != 0 && !painting.PaintTile(tile, paint))
            return false;
    }
    painting.Record(kClassLineTool);
    return true;
}

// ---- Dragging

// Turns the line to the nearest multiple of 45 degrees. Answers its slope when that is a diagonal, else 0.
int32_t SnapTo45Degrees(DragCorners& line) {
    // The limits are 22.5 and 67.5 degrees. From (150, 100), a pointer at (250, 82) is 10 degrees
    // off and gives the end (250, 100). A pointer at (250, 42) is 30 degrees off, so both extents
    // become the shorter one, 58: the end is (208, 42) and the answer -1, as x grows while y
    // falls.
    const auto [width, height] = line.Extent();
    const double angle = std::atan2(height, width);
    if (angle < kSnapAngle || angle >= 3 * kSnapAngle) {
        angle < kSnapAngle ? line.SetExtent(width, 0) : line.SetExtent(0, height);
        return 0;
    }
    line.SetExtent(std::min(width, height), std::min(width, height));
    return (line.end.x < line.start.x) == (line.end.y < line.start.y) ? 1 : -1;
}

// A line exists from the press until the release or a cancel, and is kept in view coordinates. The
// preview is drawn by inverting, so drawing the same line twice removes it; the line and its width
// must not change between the two.
class LineTool : public ToolClass<LineTool, kClassLineTool> {
public:
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            // Comes before the new parameters and control are stored, so that the redraw reaches
            // the control that shows the old preview.
            Cancel(control_.Get());
            if (const auto* given = ParamsOf<LineParams>(call))
                params_ = *given;
            return call.B(kToolSetParams) && control_.Set(call.A(kToolSetParams));
        case kToolPointerDown:
            return Press(control_.Get(), PointerOf(call));
        case kToolPointerMove:
            if (line_)
                Move(control_.Get(), PointerOf(call));
            return 1;
        case kToolPointerUp:
            return line_ && Release(control_.Get());
        case kToolCancel:
            // Leaves the switch instead of returning, so that the base class handles the message
            // too.
            Cancel(control_.Get());
            break;
        }
        return call.Base();
    }

private:
    bool Press(const Site& site, POINT press) {
        if (!site || !site.CurrentLayer() || !site.Accepts(site.IsGreyOrColor()))
            return false;
        // A second press during a drag drops the first line.
        Cancel(site);
        TakeCapture(site.control);
        Zel0SetGValue(kSlotFocus, site.control);
        line_.emplace(DragCorners{press, press});
        diagonal_ = 0;
        InvertPreview(site);
        return true;
    }

    void Move(const Site& site, POINT pointer) {
        // Removes the preview at its old place, so it must run before the end moves.
        InvertPreview(site);
        line_->end = {params_.direction == LineDirection::kVertical ? line_->start.x : pointer.x,
                      params_.direction == LineDirection::kHorizontal ? line_->start.y : pointer.y};
        // Set again at every move, because the snapping ends as soon as Shift is let go.
        diagonal_ = params_.shiftSnaps && IsShiftHeld() ? SnapTo45Degrees(*line_) : 0;
        InvertPreview(site);
    }

    bool Release(const Site& site) {
        const DragCorners shown = *line_;
        // Emptied before the capture is given back: a cancel that arrives meanwhile finds no line
        // and does nothing.
        line_.reset();
        GiveCaptureBack(site.control);
        DragCorners line = {site.ToPicture(shown.start), site.ToPicture(shown.end)};
        // The end keeps its x and takes y from the slope. With slope -1, a start of (10, 10) and
        // an end x of 15 give y 5.
        if (diagonal_) // the zoom may have rounded the two directions differently
            line.end.y = line.start.y + diagonal_ * (line.end.x - line.start.x);
        // Judged in the view, so a click without movement paints nothing, while a short drag
        // inside one enlarged pixel still counts.
        const bool hasLength = shown.start.x != shown.end.x || shown.start.y != shown.end.y;
        const bool isDone = site && hasLength && RenderLineTiles(site, line, params_);
        // Wipes the preview away, whether or not anything was painted.
        site.Redraw();
        return isDone;
    }

    void Cancel(const Site& site) {
        if (!line_)
            return;
        line_.reset();
        GiveCaptureBack(site.control);
        site.Redraw();
    }

    void InvertPreview(const Site& site) const {
        const ZoomFactor zoom = viewpane::ZoomOf(site.control);
        // The width is in pixels of the layer: 6 is shown as 3 at half size, and never as less
        // than 1.
        const int32_t width = ToInt(static_cast<double>(params_.width) * zoom.numerator / zoom.denominator);
        const XorDrawing context(site.control, PS_SOLID, kPreviewColor, std::max(width, 1));
        line_->DrawLine(context);
    }

    LineParams params_;
    GivenControl control_;
    NotCopied<std::optional<DragCorners>> line_; // in the view, while it is dragged
    int32_t diagonal_ = 0;                       // 1 or -1: the slope that it has snapped to
};

const ModuleClasses<LineTool> classes;

} // namespace
} // namespace tools
