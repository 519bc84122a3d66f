// Private: linear and radial gradients.
#pragma once

#include "drw/paint/color_painter.h"

#include <array>

class GradientPainter final : public ColorPainter {
public:
    // False when the brush can't be painted.
    bool Prepare(const DrawGradientBrush& brush, const DrawMatrix& toPixels);
    using ColorPainter::ColorPainter;

    uint32_t ColorAt(int32_t column, int32_t row, bool dither) const override;

private:
    void PaintSpan(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end) const override;
    void PaintPadded(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end) const;
    void PaintConstant(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end,
                       uint32_t color) const;

    void BuildTable(const DrawGradientBrush& brush);
    void PlaceFocus(double focalX, double focalY);
    int32_t Index(int32_t position) const;
    int32_t RadialPosition(DrawPoint place) const;
    uint32_t Dithered(uint32_t color, int32_t column, int32_t row) const;

    bool linear_ = true;
    int32_t spread_ = kDrawSpreadPad;
    BrushSpace space_; // x, or the distance from the origin, is the position in the table
    bool translucent_ = false;
    bool focal_ = false;
    int32_t focus_ = 0; // the focal point lies at (focus_, 0), on the left
    std::array<uint32_t, 256> colors_;
};
