/*
 * Makes pictures and layers out of existing ones: wrapping, copying, resizing, flattening,
 * cropping and turning them. Layers are counted from 1, and a new one goes on top, so taking them
 * in the order 1, 2, 3 and putting each on top keeps the stack as it was. An ObjectRef owns its
 * object until a picture or layer has accepted it, and is released only then. A step that fails
 * therefore gives up what was made so far and mostly ends in a null reference.
 */
#include "app/shell/pictures/picture_layers.h"

#include "app/decoding/turning.h"
#include "ops/geometry/geometry.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <vector>

namespace {

constexpr int32_t kOnTop = -1;
// Pixels are turned this many rows at a time, so the buffers grow with the width of a layer but
// not with its height.
constexpr int32_t kBandRows = 128;

RECT RectOf(ZelObject layer) {
    RECT rect{};
    Send(layer, kLayerGetRect, 0, &rect);
    return rect;
}

// Shifts by the difference between the two corners, so the size stays: a layer at 30, 40 that is
// sent to 0, 0 moves by -30, -40.
void MoveTo(ZelObject layer, POINT corner) {
    const RECT was = RectOf(layer);
    RECT rect = Moved(was, corner.x - was.left, corner.y - was.top);
    Send(layer, kLayerSetRect, 0, &rect);
}

ObjectRef NewPicture(SIZE size) {
    ObjectRef picture = ObjectRef::New(kClassPicture);
    return Send(picture, kPictureCreate, 0, &size) ? picture : ObjectRef();
}

bool PutOnTop(ZelObject picture, ObjectRef layer) {
    if (!layer || !Send(picture, kPictureInsertLayer, kOnTop, layer))
        return false;
    // The picture owns the layer from here on. After a failed insertion the reference still does,
    // and the layer goes with it.
    layer.Release();
    return true;
}

void MoveAllLayers(ZelObject source, ZelObject target, int32_t dx, int32_t dy) {
    // Each removal makes the next layer the first, so the index stays 1. The loop ends when there
    // is nothing left to remove.
    while (ObjectRef layer = ObjectRef::Take(Send(source, kPictureRemoveLayer, 1))) {
        const RECT rect = RectOf(layer);
        MoveTo(layer, {rect.left + dx, rect.top + dy});
        PutOnTop(target, std::move(layer));
    }
}

// A new layer at `place`, without the mask.
ObjectRef TurnPixels(ZelObject layer, const PixelTurn& turn, RECT place) {
    const RECT rect = RectOf(layer);
    const SIZE size{WidthOf(rect), HeightOf(rect)};
    const int32_t bits = Send(layer, kLayerGetDepth), pixelBytes = bits / 8;
    ObjectRef turned = ObjectRef::New(kClassLayer);
    if (!Send(turned, kLayerCreate, 0, &place) || !Send(turned, kLayerSetDepth, bits))
        return {};

    // A turned band has as many pixels as before, so one size serves both buffers.
    std::vector<uint8_t> from(size_t(size.cx) * kBandRows * pixelBytes), to(from.size());
    for (int32_t y = 0; y < size.cy; y += kBandRows) {
        // A layer of 48 x 160 is read as rows 0 to 128 and 128 to 160. A quarter turn makes the
        // first band 128 wide and 48 high, hence a stride of its own for writing.
        const RECT part{0, y, size.cx, std::min(y + kBandRows, size.cy)}, after = turn.RectAfter(part, size);
        LayerBitsRecord read{kBlockTopDown, from.data(), part, bits, size.cx * pixelBytes};
        LayerBitsRecord write{kBlockTopDown, to.data(), after, bits, WidthOf(after) * pixelBytes};
        std::ranges::fill(from, 0); // what was never written is not read either
        if (!Send(layer, kLayerReadBits, 0, &read))
            return {};
        CopyTurned({from.data(), read.stride}, {size.cx, HeightOf(part)}, pixelBytes, turn,
                   {to.data(), write.stride});
        if (!Send(turned, kLayerWriteBits, 0, &write))
            return {};
    }
    return turned;
}

void CopyLook(ZelObject from, ZelObject to) {
    char16_t name[MAX_PATH] = {};
    if (Send(from, kLayerGetName, sizeof name, name))
        Send(to, kLayerSetName, sizeof name, name);
    if (const HANDLE palette = Send(from, kLayerGetPalette)) {
        // The turned layer gets its own copy of the palette, because the old layer keeps the
        // handle it has.
        const size_t size = zelHeapSize(nullptr, palette);
        if (HeapBlock copy{size}) {
            zelMemCopy(copy.As<void>(), zelHeapLock(nullptr, palette, 0), size);
            Send(to, kLayerSetPalette, copy.Release());
        }
    }
    Send(to, kLayerSetOpacity, Send(from, kLayerGetOpacity));
    Send(to, kLayerSetVisible, Send(from, kLayerIsVisible));
}

ObjectRef TurnLayer(ZelObject layer, const PixelTurn& turn, SIZE pictureSize) {
    // The place turns within the picture, the pixels within the layer. By 90 degrees anticlockwise
    // in a picture of 100 x 50, a layer at 0, 0, 10, 20 comes to 0, 90, 20, 100.
    const RECT place = turn.RectAfter(RectOf(layer), pictureSize);
    ObjectRef turned = TurnPixels(layer, turn, place);
    if (const ZelObject mask = Send(layer, kLayerGetMask); mask && turned) {
        // The mask takes the same place as its layer. If it can't be turned the whole layer fails,
        // rather than show what the mask had hidden.
        ObjectRef turnedMask = TurnPixels(mask, turn, place);
        if (!turnedMask || !Send(turned, kLayerSetMask, turnedMask))
            return {};
        turnedMask.Release();
    }
    CopyLook(layer, turned);
    return turned;
}

} // namespace

SIZE PictureSize(ZelObject picture) {
    SIZE size{};
    Send(picture, kPictureGetSize, 0, &size);
    return size;
}

bool IsPlainPicture(ZelObject picture) {
    const ZelObject layer = Send(picture, kPictureGetLayer, 1);
    RECT covered = {};
    Send(layer, kLayerGetRect, 0, &covered);
    const RECT whole = RectAt({}, PictureSize(picture));
    // The layer may reach beyond the picture: only the part inside is compared with the whole.
    return Send(picture, kPictureGetLayerCount) == 1 && Send(layer, kLayerGetDepth) == kPixel24 &&
           !Send(layer, kLayerGetMask) && AreEqual(Intersect(covered, whole), whole);
}

ObjectRef WrapImageInPicture(ObjectRef layer) {
    // RectOf starts from zeros, so a layer that reports no rectangle counts as empty and gives
    // null.
    const RECT rect = RectOf(layer);
    if (IsEmpty(rect))
        return {};
    MoveTo(layer, {0, 0});
    ObjectRef picture = NewPicture({WidthOf(rect), HeightOf(rect)});
    return PutOnTop(picture, std::move(layer)) ? picture : ObjectRef();
}

ObjectRef CopyLayer(ZelObject layer) {
    if (!layer || Zel0GetType(layer) != kClassLayer)
        return {};
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(layer));
    // The copy gets a mask of its own and owns it once it is set. Without that mask there is no
    // copy at all.
    if (const ZelObject mask = Send(layer, kLayerGetMask); mask && copy) {
        ObjectRef maskCopy = ObjectRef::Take(Zel0CopyObject(mask));
        if (!maskCopy || !Send(copy, kLayerSetMask, maskCopy))
            return {};
        maskCopy.Release();
    }
    return copy;
}

ObjectRef ResizeImage(ZelObject layer, int32_t width, int32_t height, bool smooth) {
    const RECT rect = RectOf(layer);
    if (IsEmpty(rect))
        return {};
    // Even at the same size the caller gets a new layer, which it may move or give away without
    // touching the source.
    if (WidthOf(rect) == width && HeightOf(rect) == height)
        return CopyLayer(layer);
    // The scale goes as new size over old size for each direction, such as 100 over 1000.
    ResizeParams resize{width, WidthOf(rect), height, HeightOf(rect),
                        smooth ? kResizeByArea : kResizeNearest};
    return ObjectRef::Take(Send(layer, kLayerResize, 0, &resize));
}

ObjectRef MakeReducedFlatCopy(ZelObject picture, int32_t width, int32_t height, bool smooth) {
    const int32_t layerCount = Send(picture, kPictureGetLayerCount);
    if (layerCount == 0)
        return {};
    // A panorama is mostly one plain layer, and a flattened copy of it would be as large.
    const ZelObject first = Send(picture, kPictureGetLayer, 1);
    // True when flattening would change nothing: one visible, opaque layer of 24 bits that fits
    // the picture exactly, with no mask and nothing floating.
    const bool isFlat = layerCount == 1 && AreEqual(RectOf(first), RectAt({}, PictureSize(picture))) &&
                        !Send(first, kLayerGetMask) && !Send(first, kLayerGetFloat) &&
                        Send(first, kLayerIsVisible) && Send(first, kLayerGetOpacity) == 255 &&
                        Send(first, kLayerGetDepth) == kPixel24;
    const ObjectRef flat = isFlat ? ObjectRef::Keep(first) : ObjectRef::Take(Send(picture, kPictureFlatten));
    return WrapImageInPicture(ResizeImage(flat, width, height, smooth));
}

ObjectRef CropPicture(ZelObject picture, const RECT& rect) {
    ObjectRef cropped = NewPicture({WidthOf(rect), HeightOf(rect)});
    for (int32_t i = 1; ZelObject layer = Send(picture, kPictureGetLayer, i); ++i) {
        const RECT place = RectOf(layer), shared = Intersect(place, rect);
        if (IsEmpty(shared))
            continue;
        // The clip counts from the layer's corner, the new place from that of the crop. With a
        // layer at 50, 50, 150, 150 and a crop of 100, 100, 200, 200, the clip is 50, 50, 100, 100
        // and the part lands at 0, 0.
        CropResizeParams clip{Moved(shared, -place.left, -place.top), {1, 1, 1, 1, kResizeNearest}};
        ObjectRef part = ObjectRef::Take(Send(layer, kLayerCropResize, 0, &clip));
        MoveTo(part, {shared.left - rect.left, shared.top - rect.top});
        if (!PutOnTop(cropped, std::move(part)))
            return {};
    }
    return cropped;
}

ObjectRef CropPictureMovingLayers(ZelObject picture, const RECT& rect) {
    ObjectRef cropped = NewPicture({WidthOf(rect), HeightOf(rect)});
    // No layer leaves its picture before there is another to hold it. MoveLayersInto undoes the
    // shift when it is given the left and top of the same rectangle.
    if (cropped)
        MoveAllLayers(picture, cropped, -rect.left, -rect.top);
    return cropped;
}

void MoveLayersInto(ObjectRef source, ZelObject target, int32_t dx, int32_t dy) {
    MoveAllLayers(source, target, dx, dy);
}

bool RotatePicture(ZelObject picture, int32_t angle) {
    const PixelTurn turn = PixelTurn::OfAngle(angle);
    return !turn.IsNothing() && TurnPicture(picture, turn);
}

bool TurnPicture(ZelObject picture, const PixelTurn& turn) {
    const SIZE size = PictureSize(picture);
    std::vector<ObjectRef> turned;
    // Every layer is turned before the first is removed, so a failure leaves the picture as it
    // was. Until then both sets are in memory.
    for (int32_t i = 1; ZelObject layer = Send(picture, kPictureGetLayer, i); ++i)
        if (!turned.emplace_back(TurnLayer(layer, turn, size)))
            return false;

    while (ObjectRef::Take(Send(picture, kPictureRemoveLayer, 1))) {
    }
    SIZE after = turn.SizeAfter(size);
    Send(picture, kPictureSetSize, 0, &after);
    for (ObjectRef& layer : turned)
        PutOnTop(picture, std::move(layer));
    // A picture without layers still gets its new size, but counts as not turned.
    return !turned.empty();
}
