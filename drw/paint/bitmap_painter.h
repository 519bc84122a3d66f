// Private: fills shapes with an image, repeated over the plane or held at its edge pixels.
#pragma once

#include "drw/paint/color_painter.h"

class BitmapPainter final : public ColorPainter {
public:
    // False when the brush can't be painted. The brush and its image are read while painting.
    bool Prepare(const DrawBitmapBrush& brush, const DrawMatrix& toPixels);
    using ColorPainter::ColorPainter;

    // The nearest source pixel; spans are interpolated.
    uint32_t ColorAt(int32_t column, int32_t row, bool dither) const override;

    struct SourceFormat;

private:
    void PaintSpan(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end) const override;
    uint32_t Finished(uint32_t color) const;

    const DrawBitmapBrush* brush_ = nullptr;
    const SourceFormat* source_ = nullptr;
    bool transformsColors_ = false;
    DrawColorTransform colorTransform_;
    BrushSpace space_; // source pixels
};
