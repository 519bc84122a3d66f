// The calls that make, copy, end and join layers.
#include "imaging/document/picture.h"
#include "imaging/render/layer_drawing.h"

#include <algorithm>

ZelLayer* zelCreateLayer(int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        auto layer = CLayer::Make({left, top, right, bottom});
        // The layer leaves its owner here and belongs to the caller, until zelDestroyLayer or
        // another owner ends it. An inverted rectangle gives null without an error.
        return layer ? layer.release()->Handle() : nullptr;
    });
}

ZelLayer* zelCreateDibLayer(int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        auto layer = CLayer::Make({left, top, right, bottom}, true);
        return layer ? layer.release()->Handle() : nullptr;
    });
}

ZelLayer* zelCloneLayer(ZelLayer* layer, int32_t withPixels, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        auto source = Find<CLayer>(layer);
        auto copy = source ? source->Clone(withPixels != 0) : nullptr;
        return copy ? copy.release()->Handle() : nullptr;
    });
}

int32_t zelDestroyLayer(ZelLayer* layer) {
    return Answer([&] {
        auto found = Find<CLayer>(layer);
        if (!found)
            return 0;
        auto picture = Find<CPicture>(found->picture);
        // Taken out of the stack first, so that the picture keeps no handle to a destroyed layer.
        // A mask or floating layer fails the comparison and leaves the stack alone.
        if (picture && picture->LayerHandle(found->position) == layer)
            picture->RemoveLayer(found->position);
        DestroyObject(found);
        return 0;
    });
}

ZelLayer* zelDib2Layer(const BitmapLayerRecord* bitmap, void*) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        if (!bitmap || bitmap->width < 0 || bitmap->height < 0 || bitmap->bitsPerPixel % 8 != 0 ||
            bitmap->bitsPerPixel < kPixel8 || bitmap->bitsPerPixel > kPixel48)
            return nullptr;
        auto layer = CLayer::Make(
            {bitmap->left, bitmap->top, bitmap->left + bitmap->width, bitmap->top + bitmap->height});
        // The fields are written directly, as the layer has no picture to tell yet. All of them
        // must stand before WritePixels, which makes the store from them.
        layer->bitsPerPixel = bitmap->bitsPerPixel;
        layer->isVisible = bitmap->visible;
        layer->opacity = static_cast<uint8_t>(bitmap->opacity);
        // Any kind but kContentRaster makes Shape ask for bottom-up blocks.
        layer->contentKind = kContentText;
        // The block is as large as the layer, so the grid has a single cell. Without rows the
        // layer stays without pixels.
        layer->blockWidth = std::max(bitmap->width, 1);
        layer->blockHeight = std::max(bitmap->height, 1);
        if (bitmap->rows)
            layer->WritePixels(bitmap->rows, layer->Bounds(), StrideFor(bitmap->width, bitmap->bitsPerPixel));
        return layer.release()->Handle();
    });
}

int32_t zelMergeLayersEx(ZelLayer* destination, ZelLayer* source, const RECT* area) {
    return AnswerOr(int32_t{kImagingFailed}, [&]() -> int32_t {
        auto from = Find<CLayer>(source), to = Find<CLayer>(destination);
        if (!from || !to)
            return kImagingArgument;
        bool isDrawn = from->IsVectorMasked() ? DrawVectorMasked(*from, *to, area, {1, 1})
                                              : DrawLayer(*from, *to, area, {1, 1}, 1);
        // Done whether or not the drawing worked; only the answer depends on that.
        DropEffect(*from);
        return isDrawn ? 0 : kImagingFailed;
    });
}
