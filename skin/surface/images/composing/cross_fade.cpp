// A canvas between two others. Both have colours that are multiplied by their alpha, so shares of them add
// up.
#include "skin/surface/images/composing/canvas.h"
#include "skin/surface/images/composing/compositor.h"
#include "skin/surface/images/composing/row_mixing.h"
#include "skin/surface/images/composing/span_rows.h"
#include "skin/surface/images/kinds/pixel_image.h"

#include "outside/zelsys/zelsys.h"

namespace {

// Passed through the user pointer of the compositor, one for each of the two canvases.
struct Share {
    uint8_t alpha;
    bool isFirst;
};

// Spans: colour and alpha of a canvas, then those of the new one.
void AddShare(const LayerSpan* spans, const POINT*, const SIZE* size, void* user) {
    const Share& share = *static_cast<Share*>(user);
    // The first canvas overwrites the target and the second adds to it, so their order cannot be
    // swapped: overwriting last would wipe out the share already there.
    const auto apply = share.isFirst ? SetShareOfRow : AddShareOfRow;
    // All four spans need real pixels. A pair that was left out as transparent arrives without
    // them, and the piece is passed over.
    for (const LayerSpan& each : {spans[0], spans[1], spans[2], spans[3]})
        if (!each.pixels)
            return;
    for (int plane : {kPlaneColor, kPlaneAlpha}) {
        // A row of 10 pixels is 30 bytes of colour and 10 of alpha. Both are scaled by the same
        // share, which keeps the colours multiplied by the alpha.
        const int bytesPerPixel = plane == kPlaneColor ? 3 : 1;
        const LayerSpan& target = spans[2 + plane];
        SpanRows rows(spans[plane], bytesPerPixel, size->cx);
        for (int y = 0; y < size->cy; y++)
            apply(target.pixels + y * target.stride, rows.Row(y), share.alpha, size->cx * bytesPerPixel);
    }
}

// What shows of a canvas, in the coordinates of its set.
RECT ShownArea(const Canvas& canvas) {
    RECT area = IsCut(canvas.visible) ? canvas.visible : RECT{0, 0, canvas.content.cx, canvas.content.cy};
    // An area without width or height becomes all zeros before the offset, so that it adds nothing
    // to the union.
    if (area.left >= area.right || area.top >= area.bottom)
        return {};
    zelRectOffset(&area, canvas.insets.left, canvas.insets.top);
    return area;
}

} // namespace

// Position is expressed through the left and top insets with both alignments at the start, so an
// area from (10, 20) is placed 10 and 20 inside the set's own insets.
ObjectRef NewDrawnCanvas(const RECT& area) {
    ObjectRef object = ObjectRef::New(kClassCanvas);
    Canvas* canvas = Canvas::Of(object);
    if (!canvas)
        return {};
    canvas->content = {area.right - area.left, area.bottom - area.top};
    canvas->insets = {area.left, area.top, 0, 0};
    canvas->horizontal = canvas->vertical = kPlacedAtStart;
    for (int plane : {kPlaneColor, kPlaneAlpha})
        canvas->pictures[plane] = NewPixelImage(canvas->content, plane == kPlaneColor);
    // The mark makes BlendLayer use CoverRow with a per-pixel alpha, instead of multiplying the
    // colours by it a second time.
    if (SkinImage* color = SkinImage::Of(canvas->pictures[kPlaneColor]))
        color->isPremultiplied = true;
    return object;
}

ObjectRef Canvas::CrossFade(uint8_t share, ZelObject other) const {
    // At either end one canvas shows alone, so a copy of it is enough and no pixels are mixed.
    if (share == 0 || share == 255)
        return ObjectRef::Take(Zel0CopyObject(share ? other : self));
    // If the other object is not a canvas, its area is empty and this one fades by itself.
    const Canvas* second = Canvas::Of(other);
    RECT areas[2] = {ShownArea(*this), second ? ShownArea(*second) : RECT{}};
    RECT whole;
    zelRectUnion(&whole, &areas[0], &areas[1]);
    if (zelRectIsEmpty(&whole))
        return {};

    ObjectRef result = NewDrawnCanvas(whole);
    const Canvas* target = Canvas::Of(result);
    if (!target)
        return {};
    for (int i = 0; i < 2; i++) {
        const Canvas* source = i ? second : this;
        if (!source || zelRectIsEmpty(&areas[i]))
            continue;
        // The shares add up to 255: with a share of 64, this canvas gets 191 and the other 64.
        Share part = {i ? share : static_cast<uint8_t>(255 - share), i == 0};
        const LayerEntry layers[] = {
            {source->pictures[kPlaneColor], source->insets.left, source->insets.top, kReadPixels},
            {source->pictures[kPlaneAlpha], source->insets.left, source->insets.top, kReadPixels},
            {target->pictures[kPlaneColor], whole.left, whole.top, kWritePixels},
            {target->pictures[kPlaneAlpha], whole.left, whole.top, kWritePixels}};
        // Each source is drawn over its own area only, not the whole union.
        CompositeLayers(layers, areas[i], AddShare, &part);
    }
    return result;
}
