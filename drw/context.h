// Private: what one drwCreate makes.
#pragma once

#include "drw/pixels/canvas_stack.h"
#include "drw/renderer.h"

struct DrawContext {
    // The bitmap must have a size and format that can be drawn on.
    DrawContext(const DrawBitmap& bitmap, const PixelRowOperations& operations);

    void SetClipBox(int64_t left, int64_t top, int64_t right, int64_t bottom);
    void SetQualityLevel(int32_t level);
    void SetTransform(const DrawMatrix& matrix);
    void Clear(uint32_t color);

    void SetBrushes(const DrawBrush* const* brushes, int32_t count);
    void UseBrush(int32_t left, int32_t right);
    void SetPens(const DrawPen* const* pens, int32_t count);
    int32_t EndShape();

    DrawState state;
    CanvasStack canvases{state.canvas};
    DrawRenderer renderer;

    // The tables behind drwSetPen and drwSetBrush.
    const DrawBrush* brushes[2] = {};
    const DrawPen* pens[2] = {};

private:
    static DrawState InitialState(const DrawBitmap& bitmap, const PixelRowOperations& operations);

    int64_t clipBox_[4]; // as last given: left, top, right, bottom
};
