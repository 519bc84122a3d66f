// Private: what painters with many colours have in common.
#pragma once

#include "drw/geometry/matrices.h"
#include "drw/paint/painter_table.h"
#include "drw/paint/painting.h"

class ColorPainter : public DrawPainter {
public:
    explicit ColorPainter(const DrawCanvasDesc& canvas)
        : type_(canvas.type), swapRedBlue_(canvas.swapRedBlue), origin_{double(canvas.x), double(canvas.y)} {}

    void Paint(const DrawCanvasDesc& canvas, int32_t row, std::span<const CoverageRun> runs) const final {
        for (const CoverageRun& run : runs) {
            if (run.coverage == kInterior) {
                PaintSpan(canvas, row, run.first, run.end);
                continue;
            }
            for (int32_t column = run.first; column < run.end; column++) {
                const uint32_t color = ColorAt(column, row, canvas.dither);
                const uint32_t weighted = WithAlpha(color, (run.coverage * Channel(color, 3)) >> 4);
                PaintColors(canvas, type_, row, column, 1, &weighted, 0, MaskRule::Product);
            }
        }
    }

protected:
    // Paints the pixels [first, end) at full coverage.
    virtual void PaintSpan(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end) const = 0;

    // What the canvas takes for a colour of the brush.
    uint32_t ForCanvas(uint32_t color) const {
        if (type_ == CanvasType::Value)
            return AsMaskValue(color);
        return swapRedBlue_ ? ExchangeRedBlue(color) : color;
    }

    CanvasType type_;
    bool swapRedBlue_;
    DrawPoint origin_; // canvas coordinates of the bitmap
};

// The inverse of a brush's matrix: where a pixel lies in the space of its brush.
class BrushSpace {
public:
    // False when the matrix has no inverse.
    bool Set(const DrawMatrix& toPixels) {
        inverse_ = toPixels;
        column_ = FloorToInt(toPixels.tx);
        row_ = FloorToInt(toPixels.ty);
        if (!InvertLinearPart(inverse_))
            return false;
        const double dx = column_ - toPixels.tx;
        const double dy = row_ - toPixels.ty;
        origin_ = {inverse_.a * dx + inverse_.b * dy, inverse_.c * dx + inverse_.d * dy};
        return true;
    }

    void Scale(double factor) { Transform({factor, 0, 0, 0, factor, 0}); }

    // Maps the brush space itself on.
    void Transform(const DrawMatrix& linear) {
        origin_ = Map(linear, origin_);
        inverse_.tx = inverse_.ty = 0;
        inverse_ = Product(inverse_, linear);
    }

    void Move(double x, double y) {
        origin_.x += x;
        origin_.y += y;
    }

    DrawPoint At(double column, double row) const {
        const double dx = column - column_;
        const double dy = row - row_;
        return {origin_.x + inverse_.a * dx + inverse_.b * dy, origin_.y + inverse_.c * dx + inverse_.d * dy};
    }

    // From one pixel to the next of its row.
    DrawPoint Step() const { return {inverse_.a, inverse_.c}; }

private:
    DrawMatrix inverse_;
    int32_t column_ = 0;
    int32_t row_ = 0;
    DrawPoint origin_ = {0, 0}; // of pixel (column_, row_)
};
