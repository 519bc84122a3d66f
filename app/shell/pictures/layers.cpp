/*
 * Creates, fills, masks, moves and inserts layers by sending messages to them. Where a layer or
 * mask is handed on, its reference is released only after the receiver has accepted it.
 */
#include "app/shell/pictures/layers.h"

#include "platform/rects.h"
#include "viewpane/viewpane.h"

ObjectRef MakeLayer(const RECT& rect, int32_t bitsPerPixel) {
    ObjectRef layer = ObjectRef::New(kClassLayer);
    if (!Send(layer, kLayerCreate, 0, &rect))
        return {};
    Send(layer, kLayerSetDepth, bitsPerPixel);
    return layer;
}

void FillLayer(ZelObject layer, const RECT& rect, int32_t value) {
    const LayerBitsRecord fill = {.rect = rect, .value = value};
    if (!IsEmpty(rect))
        Send(layer, kLayerWriteBits, 0, &fill);
}

ObjectRef MakeFilledLayer(SIZE size, int32_t bitsPerPixel, int32_t value) {
    ObjectRef layer = MakeLayer(RectAt({}, size), bitsPerPixel);
    Send(layer, kLayerFill, value);
    return layer;
}

ObjectRef WithMask(ObjectRef layer, ObjectRef mask) {
    // On failure the layer is given up together with the mask, as both were passed by value.
    if (!mask || !Send(layer, kLayerSetMask, mask))
        return {};
    mask.Release();
    return layer;
}

void MoveLayerBy(ZelObject layer, int32_t dx, int32_t dy) {
    RECT rect = {};
    Send(layer, kLayerGetRect, 0, &rect);
    // The rectangle is read first so that only its place changes, not its size.
    rect = Moved(rect, dx, dy);
    Send(layer, kLayerSetRect, 0, &rect);
}

bool InsertLayer(ZelObject picture, ObjectRef layer, intptr_t position) {
    if (!layer || !Send(picture, kPictureInsertLayer, position, layer))
        return false;
    layer.Release();
    return true;
}
