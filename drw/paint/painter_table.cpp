/*
 * Turns the brushes of a shape into painters suited to the current canvas. PainterTable::Set calls
 * MakePainter for its entries, which picks a painter by canvas type first and brush type second.
 * Colours are converted here, once, so painters hold them ready for the canvas and must be made
 * again when its type or channel order changes.
 */
#include "drw/paint/painter_table.h"

#include "drw/paint/bitmap_painter.h"
#include "drw/paint/gradient_painter.h"

namespace {

// One colour, or on a Coverage canvas the shape itself.
class SolidPainter final : public DrawPainter {
public:
    SolidPainter(CanvasType type, uint32_t color) : type_(type), color_(color) {}

    void Paint(const DrawCanvasDesc& canvas, int32_t row, std::span<const CoverageRun> runs) const override {
        PaintSolid(canvas, type_, row, runs, color_);
    }
    uint32_t ColorAt(int32_t, int32_t, bool) const override { return color_; }

private:
    CanvasType type_;
    uint32_t color_;
};

std::unique_ptr<DrawPainter> MakeSolidPainter(const DrawSolidBrush& brush, const DrawCanvasDesc& canvas) {
    // The transform comes first, as it expects the brush's own channel order. A mask value is
    // taken before any exchange too, since its weights differ for red and blue.
    uint32_t color = brush.colorTransform ? Apply(*brush.colorTransform, brush.color) : brush.color;
    if (canvas.type == CanvasType::Value) {
        color = AsMaskValue(color);
    } else if (canvas.swapRedBlue) {
        color = ExchangeRedBlue(color);
    }
    return std::make_unique<SolidPainter>(canvas.type, color);
}

template <class Painter, class Brush>
std::unique_ptr<DrawPainter> MakeColorPainter(const DrawBrush& brush, const DrawMatrix& toPixels,
                                              const DrawCanvasDesc& canvas) {
    auto painter = std::make_unique<Painter>(canvas);
    // The cast relies on MakePainter having matched the brush type to the template arguments.
    if (!painter->Prepare(static_cast<const Brush&>(brush), toPixels))
        return nullptr;
    return painter;
}

std::unique_ptr<DrawPainter> MakePainter(const DrawBrush* brush, const DrawMatrix& transform,
                                         const DrawCanvasDesc& canvas) {
    // Tested before the brush, because coverage is written even for an entry without one.
    if (canvas.type == CanvasType::Coverage)
        return std::make_unique<SolidPainter>(canvas.type, 0xFFFFFFFF);
    if (!brush)
        return nullptr;
    // The brush's own matrix applies first, then the transform to pixels.
    const DrawMatrix toPixels = brush->matrix ? Product(*brush->matrix, transform) : transform;
    switch (brush->type) {
    case kDrawSolidBrush:
        return MakeSolidPainter(static_cast<const DrawSolidBrush&>(*brush), canvas);
    case kDrawLinearGradient:
    case kDrawRadialGradient:
        return MakeColorPainter<GradientPainter, DrawGradientBrush>(*brush, toPixels, canvas);
    case kDrawTiledBitmap:
    case kDrawClampedBitmap:
        return MakeColorPainter<BitmapPainter, DrawBitmapBrush>(*brush, toPixels, canvas);
    default:
        return nullptr;
    }
}

} // namespace

void PainterTable::Set(const DrawBrush* const* brushes, int32_t count, const DrawMatrix& transform,
                       const DrawCanvasDesc& canvas) {
    // Cleared before anything is allocated, so a failure below leaves the table empty and not with
    // painters of the previous brushes.
    painters_.clear();
    if (!brushes || count <= 0)
        return;
    std::vector<std::unique_ptr<DrawPainter>> painters(count);
    // Entry 0 without a brush stays empty even on a Coverage canvas, where MakePainter would
    // otherwise return a painter for it.
    for (int32_t i = 0; i < count; i++)
        if (i > 0 || brushes[i])
            painters[i] = MakePainter(brushes[i], transform, canvas);
    painters_ = std::move(painters);
}
