/*
 * Cuts parts out of pictures and lays a document's frame and texts over a picture as separate
 * layers. Because these stay apart from layer 1, RemoveUpperLayers() can take them off without
 * touching the pixels that a part shares with its source.
 */
#include "app/view/overlays/output_pictures.h"

#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/overlays/gdi_renderer.h"
#include "app/view/overlays/text_overlay.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

ObjectRef SharePicture(ZelObject picture, const RECT& part) {
    if (IsEmpty(part))
        return {};
    // Several layers cannot be shared as one, so they are merged into a new image.
    if (!IsPlainPicture(picture))
        return WrapImageInPicture(ObjectRef::Take(Send(picture, kPictureFlatten, &part)));
    const ZelObject source = Send(picture, kPictureGetLayer, 1);
    ObjectRef layer = ObjectRef::Take(Send(source, kLayerClone, 1));
    // It ends where the part does: a smooth view would mix what lies beyond into the last pixels.
    RECT rect = {};
    Send(layer, kLayerGetRect, 0, &rect);
    rect = {rect.left, rect.top, std::min(rect.right, part.right), std::min(rect.bottom, part.bottom)};
    Send(layer, kLayerSetRect, 0, &rect);
    if (!zelAttachDataLayer(Send(layer, kLayerGetHandle), zelGetDataLayer(Send(source, kLayerGetHandle)),
                            nullptr))
        return {};
    // A part from 21 to 76 leaves a layer from -21 to 55 in a picture 55 wide.
    MoveLayerBy(layer, -part.left, -part.top);
    const SIZE size = {WidthOf(part), HeightOf(part)};
    ObjectRef shared = ObjectRef::New(kClassPicture);
    Send(shared, kPictureCreate, 0, &size);
    return InsertLayer(shared, std::move(layer)) ? shared : ObjectRef();
}

void AddFrameLayer(ZelObject picture, const CResultDoc& document) {
    const SIZE size = PictureSize(picture);
    if (document.FrameStyle() != 0)
        InsertLayer(picture,
                    CreateCropMaskImage(RectAt({}, size), BandsOfFrame(size, document.FrameMargins()),
                                        document.FrameColor()));
}

void AddTextLayers(ZelObject picture, const CResultDoc& document) {
    for (const TextItem& item : document.Items()) {
        if (IsPlaceholder(item))
            continue;
        // The picture's area as seen from the text's box. With x at -30 it starts at 30, and the
        // layer already begins at that cut, so it is moved by 0 and not by -30.
        const RECT inside = RectAt({-item.x, -item.y}, PictureSize(picture));
        ObjectRef layer = CGdiRenderer::RenderTextItem(item, 1, &inside);
        MoveLayerBy(layer, std::max(item.x, 0), std::max(item.y, 0));
        InsertLayer(picture, std::move(layer));
    }
}

void RemoveUpperLayers(ZelObject picture) {
    // Each removal moves the next layer down to 2, until none is left there.
    while (ObjectRef::Take(Send(picture, kPictureRemoveLayer, 2))) {
    }
}
