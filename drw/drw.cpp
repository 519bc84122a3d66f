// The exported calls. None lets an exception out: what memory did not suffice for is left out and noted in
// the context's error word. Without a context they do nothing.
#include "drw/drw.h"

#include "drw/context.h"

#include <cstdlib>
#include <new>

namespace {

// Runs the action unless there is no context. Running out of memory sets a bit that stays until
// drwGetLastError reads it; what the action had done before that point is not undone. Only
// std::bad_alloc is caught.
template <class Action>
void Guarded(DrawContext* context, Action action) {
    if (!context)
        return;
    try {
        action();
    } catch (const std::bad_alloc&) {
        context->state.errors |= kDrawOutOfMemory;
    }
}

// Shapes and paths do nothing while there is nowhere to draw.
template <class Action>
int32_t WhenEnabled(DrawContext* context, Action action) {
    int32_t result = 0;
    // The result is assigned after the action returns, so it is still 0 when memory runs out
    // halfway.
    if (context && context->canvases.IsEnabled())
        Guarded(context, [&] { result = action(); });
    return result;
}

// Common path of the calls that add to an outline: 1 when the renderer took the piece, 0 without a
// context, with drawing disabled or when memory ran out.
template <class Action>
int32_t Trace(DrawContext* context, Action action) {
    return WhenEnabled(context, [&] {
        action(context->renderer);
        return 1;
    });
}

} // namespace

DrawContext* drwCreate(const DrawBitmap* bitmap) {
    if (!bitmap || bitmap->width <= 0 || bitmap->height <= 0 || !bitmap->bits)
        return nullptr;
    // Must come before std::abs, whose result for INT32_MIN does not fit an int.
    if (bitmap->bitsPerPixel == INT32_MIN)
        return nullptr;
    const PixelRowOperations* const operations = OperationsOf(std::abs(bitmap->bitsPerPixel));
    // The product is 64-bit so that a huge width can't wrap round and pass. Four pixels of three
    // bytes need a stride of 12, and 11 is refused. Since the width is positive, a negative stride
    // is refused here as well.
    if (!operations || int64_t(bitmap->width) * operations->bytesPerPixel > bitmap->stride)
        return nullptr;
    // Keeps the size of the whole buffer within 32 bits: 70000 rows of 70000 bytes are 4.9 billion
    // and too many.
    if (int64_t(bitmap->stride) * bitmap->height > INT32_MAX)
        return nullptr;
    try {
        return new DrawContext(*bitmap, *operations);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void drwDestroy(DrawContext* context) {
    delete context;
}

int32_t drwGetLastError(DrawContext* context) {
    if (!context)
        return -1;
    const auto errors = static_cast<int32_t>(context->state.errors);
    // Reading clears the word, so each call reports only what happened since the one before.
    context->state.errors = 0;
    return errors;
}

void drwSetQualityLevel(DrawContext* context, int32_t level) {
    Guarded(context, [&] { context->SetQualityLevel(level); });
}

void drwSetClipFlag(DrawContext*, int32_t) {}

void drwSetClipBox(DrawContext* context, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    Guarded(context, [&] { context->SetClipBox(left, top, right, bottom); });
}

void drwSetTransform(DrawContext* context, const double matrix[6]) {
    // Starts as the identity, which is what a null matrix sets.
    DrawMatrix transform;
    if (matrix)
        transform = {matrix[0], matrix[1], matrix[2], matrix[3], matrix[4], matrix[5]};
    Guarded(context, [&] { context->SetTransform(transform); });
}

int32_t drwClear(DrawContext* context, const uint8_t color[4]) {
    // Red ends up lowest: {1, 2, 3, 255} becomes 0xFF030201. Alpha is cast first because 255
    // shifted by 24 does not fit a signed int.
    if (context && color && context->canvases.IsEnabled())
        context->Clear(color[0] | color[1] << 8 | color[2] << 16 | static_cast<uint32_t>(color[3]) << 24);
    return 0;
}

int32_t drwBeginCanvas(DrawContext* context, int32_t type) {
    // Stays false if Begin runs out of memory, so the caller gets 0.
    bool enabled = false;
    Guarded(context, [&] { enabled = context->canvases.Begin(type); });
    return enabled;
}

int32_t drwEndCanvas(DrawContext* context, int32_t type) {
    return context ? context->canvases.End(type) : 0;
}

DrawMask* drwDestroyMask(DrawContext* context) {
    return context ? context->canvases.DestroyTop() : nullptr;
}

int32_t drwMoveMask(DrawContext* context, int32_t dx, int32_t dy) {
    return context ? context->canvases.Move(dx, dy) : 0;
}

// Brushes are to be chosen after this call, since UseBrush looks at the line mode stored here.
// With drawing disabled the modes keep their old values.
int32_t drwBeginShape(DrawContext* context, int32_t fillMode, int32_t lineMode, const DrawQuery* query) {
    return WhenEnabled(context, [&] {
        context->state.fillMode = fillMode;
        context->state.lineMode = lineMode;
        context->renderer.BeginShape(query);
        return 1;
    });
}

int32_t drwEndShape(DrawContext* context) {
    return WhenEnabled(context, [&] { return context->EndShape(); });
}

void drwSetPen(DrawContext* context, const DrawPen* pen) {
    // Static, because the context keeps its address. Width 0 and alpha 0 make it a pen that draws
    // nothing.
    static constexpr DrawPen kNothing = {};
    Guarded(context, [&] {
        // Entry 1 is never null after this call, and entry 0 stays the one without a pen. The
        // context holds the caller's pointer, so the pen must outlive the shapes drawn with it.
        context->pens[1] = pen ? pen : &kNothing;
        context->SetPens(context->pens, 2);
        context->renderer.UsePen(1);
    });
}

void drwSetBrush(DrawContext* context, const DrawBrush* brush) {
    Guarded(context, [&] {
        // Without a brush both sides select entry 0, and the table set earlier is left alone.
        if (!brush)
            return context->UseBrush(0, 0);
        // The two-entry table is a member of the context, so it lives on after this call; the
        // brush itself stays the caller's. Like drwUseBrush(0, 1), this puts the brush on the
        // right of the edges that follow.
        context->brushes[1] = brush;
        context->SetBrushes(context->brushes, 2);
        context->UseBrush(0, 1);
    });
}

void drwSetBrushes(DrawContext* context, const DrawBrush* const* brushes, int32_t count) {
    Guarded(context, [&] { context->SetBrushes(brushes, count); });
}

void drwUseBrush(DrawContext* context, int32_t left, int32_t right) {
    Guarded(context, [&] { context->UseBrush(left, right); });
}

void drwSetPens(DrawContext* context, const DrawPen* const* pens, int32_t count) {
    Guarded(context, [&] { context->SetPens(pens, count); });
}

void drwUsePen(DrawContext* context, int32_t index) {
    Guarded(context, [&] { context->renderer.UsePen(index); });
}

int32_t drwMoveTo(DrawContext* context, double x, double y) {
    return Trace(context, [&](DrawRenderer& renderer) { renderer.MoveTo({x, y}); });
}

int32_t drwLineTo(DrawContext* context, double x, double y) {
    return Trace(context, [&](DrawRenderer& renderer) { renderer.LineTo({x, y}); });
}

int32_t drwCurveTo(DrawContext* context, double controlX, double controlY, double x, double y) {
    return Trace(context, [&](DrawRenderer& renderer) { renderer.CurveTo({controlX, controlY}, {x, y}); });
}

int32_t drwCubicCurveTo(DrawContext* context, double firstX, double firstY, double secondX, double secondY,
                        double x, double y) {
    return Trace(context, [&](DrawRenderer& renderer) {
        renderer.CubicCurveTo({firstX, firstY}, {secondX, secondY}, {x, y});
    });
}

int32_t drwArcTo(DrawContext* context, double rx, double ry, double degrees, int32_t largeArc, int32_t sweep,
                 double x, double y) {
    return Trace(context, [&](DrawRenderer& renderer) {
        renderer.EllipseTo(rx, ry, degrees, largeArc != 0, sweep != 0, {x, y});
    });
}
