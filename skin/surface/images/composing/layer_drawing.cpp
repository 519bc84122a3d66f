/*
 * Draws the spans of one piece onto the layers at the top of the stack. StackPaint and
 * StackFlatten are callbacks for the compositor: both find the lowest pair worth drawing and blend
 * upwards from it, and StackFlatten also gathers the alpha. Each pair goes through BlendLayer,
 * which picks the cheapest way its alpha allows.
 */
#include "skin/surface/images/composing/layer_drawing.h"

#include "skin/surface/images/composing/row_mixing.h"
#include "skin/surface/images/composing/span_rows.h"
#include "skin/surface/images/skin_image.h"

#include <algorithm>
#include <cstring>

namespace {

bool IsPremultiplied(const LayerSpan& color) {
    const SkinImage* image = SkinImage::Of(color.image);
    return image && image->isPremultiplied;
}

// The lowest pair that shows: the topmost one that hides all below it, else the first.
int LowestDrawn(const LayerSpan* spans, int count) {
    // Pairs that show are packed at the top, so a null alpha image means that nothing lies further
    // down. The value counts only where there are no pixels. The first pair needs no test, as it
    // is the answer anyway.
    for (int pair = count - 2; pair > 0; pair -= 2) {
        const LayerSpan& alpha = spans[pair + 1];
        if (!alpha.image || (!alpha.pixels && alpha.value == 255))
            return pair;
    }
    return 0;
}

} // namespace

void CopyPattern(const LayerSpan& target, const LayerSpan& source, SIZE size) {
    SpanRows rows(source, 3, size.cx);
    for (int y = 0; y < size.cy; y++)
        std::memcpy(target.pixels + y * target.stride, rows.Row(y), 3 * static_cast<size_t>(size.cx));
}

void ClearSpan(uint8_t* pixels, ptrdiff_t stride, SIZE size, int bytesPerPixel) {
    // Only the bytes of the pixels are cleared, so whatever lies between the row's end and the
    // next stride is kept.
    for (int y = 0; y < size.cy; y++)
        std::memset(pixels + y * stride, 0, static_cast<size_t>(size.cx) * bytesPerPixel);
}

void BlendLayer(const LayerSpan& target, const LayerSpan* pair, SIZE size) {
    const LayerSpan& color = pair[0];
    const LayerSpan& alpha = pair[1];
    if (!color.image || (!alpha.pixels && alpha.value == 0))
        return;
    // With a flat alpha of 255 nothing of the target remains, so copying rows gives the result
    // without mixing.
    if (!alpha.pixels && alpha.value == 255)
        return CopyPattern(target, color, size);

    SpanRows colors(color, 3, size.cx);
    if (!alpha.pixels) {
        for (int y = 0; y < size.cy; y++)
            MixRowEvenly(target.pixels + y * target.stride, colors.Row(y), static_cast<uint8_t>(alpha.value),
                         size.cx);
        return;
    }
    SpanRows alphas(alpha, 1, size.cx);
    // Colours already multiplied by their alpha must not be multiplied again, so they take
    // CoverRow, and others take MixRow.
    const auto mix = color.pixels && IsPremultiplied(color) ? CoverRow : MixRow;
    for (int y = 0; y < size.cy; y++)
        mix(target.pixels + y * target.stride, colors.Row(y), alphas.Row(y), size.cx);
}

// Joins the pair's alpha with what lies below: 128 over 128 gives 192, not 256.
void AccumulateAlpha(const LayerSpan& target, const LayerSpan& alpha, SIZE size) {
    if (!alpha.image)
        return;
    SpanRows alphas(alpha, 1, size.cx);
    for (int y = 0; y < size.cy; y++)
        JoinAlphaRow(target.pixels + y * target.stride, alphas.Row(y), size.cx);
}

void StackPaint(const LayerSpan* spans, const POINT*, const SIZE* size, void* user) {
    // The number of layers below the target is also the target's index, so it must match the list
    // given to the compositor.
    const int count = *static_cast<const int*>(user);
    const LayerSpan& target = spans[count];
    if (!target.pixels)
        return;
    for (int pair = LowestDrawn(spans, count); pair < count; pair += 2)
        BlendLayer(target, &spans[pair], *size);
}

void StackFlatten(const LayerSpan* spans, const POINT*, const SIZE* size, void* user) {
    const int count = *static_cast<const int*>(user);
    const LayerSpan& color = spans[count];
    const LayerSpan& alpha = spans[count + 1];
    // The alpha must match the colours, so if either target could not be locked neither is drawn.
    if (!color.pixels || !alpha.pixels)
        return;
    for (int pair = LowestDrawn(spans, count); pair < count; pair += 2) {
        BlendLayer(color, &spans[pair], *size);
        AccumulateAlpha(alpha, spans[pair + 1], *size);
    }
}
