/*
 * Keeps the drawing state that the renderer works from: target bitmap, clip, transform, brushes
 * and pens. Each setter writes its part of the state and, where something is derived from it,
 * refreshes that as well, so a change of quality runs the clip box and the transform through their
 * setters again. Clear writes pixels directly, while a shape is handed to the renderer when it
 * ends. Brush selection looks at the line mode and the brush table, so both have to be set before
 * it.
 */
#include "drw/context.h"

#include "drw/paint/painting.h"

#include <algorithm>

// Static, because it runs while the first member is being built and no other member exists yet.
// The caller must have ruled out INT32_MIN as a format, which std::abs can't turn positive.
DrawState DrawContext::InitialState(const DrawBitmap& bitmap, const PixelRowOperations& operations) {
    DrawState state;
    DrawCanvasDesc& canvas = state.canvas;
    canvas.bits = static_cast<uint8_t*>(bitmap.bits);
    canvas.x = bitmap.x;
    canvas.y = bitmap.y;
    canvas.width = bitmap.width;
    canvas.height = bitmap.height;
    canvas.stride = bitmap.stride;
    canvas.swapRedBlue = bitmap.bitsPerPixel < 0;
    canvas.format = static_cast<DrawPixelFormat>(std::abs(bitmap.bitsPerPixel));
    canvas.operations = &operations;
    canvas.bytesPerPixel = operations.bytesPerPixel;
    canvas.dither = operations.bytesPerPixel == 2;
    return state;
}

DrawContext::DrawContext(const DrawBitmap& bitmap, const PixelRowOperations& operations)
    : state(InitialState(bitmap, operations)), renderer(state) {
    // Starts with the whole bitmap as clip box. The sums are 64-bit because x + width may pass the
    // 32-bit range.
    SetClipBox(bitmap.x, bitmap.y, int64_t(bitmap.x) + bitmap.width, int64_t(bitmap.y) + bitmap.height);
}

// The box is kept as given, before any cutting, so that SetQualityLevel can derive the clip again.
void DrawContext::SetClipBox(int64_t left, int64_t top, int64_t right, int64_t bottom) {
    clipBox_[0] = left;
    clipBox_[1] = top;
    clipBox_[2] = right;
    clipBox_[3] = bottom;

    const DrawCanvasDesc& canvas = state.canvas;
    // Turns a canvas coordinate into a pixel index of the bitmap, held in 0..size. With origin 100
    // and size 8, 102 gives 2, 40 gives 0 and 300 gives 8.
    const auto within = [](int64_t value, int32_t origin, int32_t size) {
        return static_cast<int32_t>(std::clamp<int64_t>(value - origin, 0, size));
    };
    DrawClipRecord clip;
    clip.firstColumn = within(left, canvas.x, canvas.width);
    clip.endColumn = within(right, canvas.x, canvas.width);
    clip.firstRow = within(top, canvas.y, canvas.height);
    clip.endRow = within(bottom, canvas.y, canvas.height);
    clip.empty = clip.firstColumn >= clip.endColumn || clip.firstRow >= clip.endRow;
    // An empty box gets one form, all zeros, whatever was asked for.
    if (clip.empty)
        clip.firstColumn = clip.endColumn = clip.firstRow = clip.endRow = 0;
    const double scale = state.Scale();
    clip.inner = {clip.firstColumn * scale, clip.endColumn * scale, clip.firstRow * scale,
                  clip.endRow * scale};
    state.clip = clip;
}

// The level must be stored first: SetClipBox reads the scale that depends on it.
void DrawContext::SetQualityLevel(int32_t level) {
    state.quality = std::clamp(level, 1, 3);
    SetClipBox(clipBox_[0], clipBox_[1], clipBox_[2], clipBox_[3]);
    SetTransform(state.transform);
}

void DrawContext::SetTransform(const DrawMatrix& matrix) {
    state.transform = matrix;
    renderer.TransformChanged();
}

void DrawContext::Clear(uint32_t color) {
    const DrawCanvasDesc& canvas = state.canvas;
    const DrawClipRecord& clip = state.clip;
    const bool transparent = color >> 24 == 0;
    // Alpha 0 means erasing, which only the format with an alpha channel can show; elsewhere the
    // pixels stay as they are.
    if (clip.empty || (transparent && canvas.format != kDrawRgba32))
        return;
    const int32_t columns = clip.endColumn - clip.firstColumn;
    const size_t rowBytes = size_t(columns) * canvas.bytesPerPixel;
    uint8_t* const first = canvas.At(clip.firstColumn, clip.firstRow);
    if (transparent) {
        std::memset(first, 0, rowBytes);
    } else {
        canvas.operations->write(first, columns, canvas.swapRedBlue ? ExchangeRedBlue(color) : color);
    }
    // The first row is finished by now and serves as the pattern for the rest.
    for (int32_t row = clip.firstRow + 1; row < clip.endRow; row++)
        std::memcpy(canvas.At(clip.firstColumn, row), first, rowBytes);
}

void DrawContext::SetBrushes(const DrawBrush* const* table, int32_t count) {
    // Path units go to canvas coordinates and then, less the bitmap's origin, to pixels counted
    // from its top left corner. The transform is read here, so it is the one in force at this call
    // that the painters get.
    DrawMatrix toPixels = state.transform;
    toPixels.tx -= state.canvas.x;
    toPixels.ty -= state.canvas.y;
    state.painters.Set(table, count, toPixels, state.canvas);
}

void DrawContext::UseBrush(int32_t left, int32_t right) {
    const int32_t count = state.painters.Count();
    // Line mode 1 fills with brush 1, so without that brush there is nothing to fill with and both
    // sides get entry 0.
    if (count == 0 || (state.lineMode == 1 && !state.painters.At(1))) {
        state.leftFill = state.rightFill = 0;
        return;
    }
    // An index past the table falls back to the last entry: with three entries, 5 and 9 both
    // become 2.
    state.leftFill = std::min(left, count - 1);
    state.rightFill = std::min(right, count - 1);
}

// Keeps the table's address, not a copy. Pointer and count are set together, so a null table goes
// with count 0, which EndShape tests.
void DrawContext::SetPens(const DrawPen* const* table, int32_t count) {
    state.pens = table && count > 0 ? table : nullptr;
    state.penCount = state.pens ? count : 0;
    renderer.PensChanged();
}

int32_t DrawContext::EndShape() {
    if (state.penCount > 0)
        return renderer.EndShape();
    // Shapes without a pen are drawn with a table of none.
    static constexpr const DrawPen* kNoPen[] = {nullptr};
    state.pens = kNoPen;
    state.penCount = 1;
    const int32_t result = renderer.EndShape();
    // Back to no table, so that the next shape takes this path again unless pens are set.
    state.pens = nullptr;
    state.penCount = 0;
    return result;
}
