// The calls that make, copy and end pictures and change their stacks.
#include "imaging/document/picture.h"

ZelPicture* zelCreatePicture(int32_t* error) {
    // The caller owns the new picture through its handle, until zelDestroyPicture ends it.
    return AnswerOrError(error, [&]() -> ZelPicture* { return MakeObject<CPicture>().release()->Handle(); });
}

ZelPicture* zelClonePicture(ZelPicture* picture, int32_t withLayers, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelPicture* {
        auto source = Find<CPicture>(picture);
        if (!source)
            return nullptr;
        auto copy = MakeObject<CPicture>();
        copy->CopyProperties(*source);
        // Without withLayers the loop never runs, and the copy has properties but an empty stack.
        for (int32_t position = 1; withLayers && position <= source->LayerCount(); ++position) {
            CLayer* layer = source->Layer(position);
            if (!layer)
                continue;
            // Both clones stay in their owners until it is certain that neither is lacking, so the
            // error below leaks nothing.
            auto layerCopy = layer->Clone(true);
            CLayer* mask = layer->Mask();
            auto maskCopy = mask ? mask->Clone(true) : nullptr;
            if (!layerCopy || (mask && !maskCopy))
                throw CodedError(kImagingMemory);
            if (maskCopy)
                layerCopy->mask = maskCopy.release()->Handle();
            // Position 0 lies outside every stack, so InsertLayer appends, and the copies keep the
            // order of the source.
            copy->InsertLayer(*layerCopy.release(), 0);
        }
        // InsertLayer shifts the current layer as the stack grows, so the source's value can only
        // be set after the last insertion.
        copy->currentLayer = source->currentLayer;
        return copy.release()->Handle();
    });
}

// Error is written only when something is raised; a handle that is no picture answers
// kImagingFailed and leaves it alone.
int32_t zelClonePictureProp(ZelPicture* destination, ZelPicture* source, int32_t* error) {
    try {
        auto from = Find<CPicture>(source), to = Find<CPicture>(destination);
        if (!from || !to)
            return kImagingFailed;
        to->CopyProperties(*from);
        return 0;
    } catch (...) {
        if (error)
            *error = CodeOfException(kImagingFailures);
        return kImagingFailed;
    }
}

int32_t zelDestroyPicture(ZelPicture* picture) {
    return Answer([&] {
        DestroyObject(Find<CPicture>(picture));
        return 0;
    });
}

ZelLayer* zelGetLayer(ZelPicture* picture, int32_t position, int32_t*) {
    auto found = Find<CPicture>(picture);
    return found ? found->LayerHandle(position) : nullptr;
}

// Positions count from 1, so 0 says that nothing was inserted.
int32_t zelInsertLayer(ZelPicture* picture, ZelLayer* layer, int32_t position) {
    return Answer([&] {
        auto found = Find<CPicture>(picture);
        auto added = Find<CLayer>(layer);
        return found && added ? found->InsertLayer(*added, position) : 0;
    });
}

ZelLayer* zelRemoveLayer(ZelPicture* picture, int32_t position, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        auto found = Find<CPicture>(picture);
        return found ? found->RemoveLayer(position) : nullptr;
    });
}

int32_t zelSwapLayer(ZelPicture* picture, int32_t position1, int32_t position2) {
    return Answer([&] {
        auto found = Find<CPicture>(picture);
        return found ? found->SwapLayers(position1, position2) : 0;
    });
}

int32_t zelPictureGetSize(ZelPicture* picture, const ZoomFactor* scale, int32_t* width, int32_t* height) {
    auto found = Find<CPicture>(picture);
    if (!found)
        return 0;
    if (!scale || scale->denominator == 0)
        return kImagingArgument;
    // The product is made in 64 bits and divided last, so it cannot overflow and is cut off only
    // once: 50 at 1/3 gives 150 / 3... that is, 50 / 3 = 16.
    auto scaled = [&](int32_t length) {
        return static_cast<int32_t>(int64_t{scale->numerator} * length / scale->denominator);
    };
    if (width)
        *width = scaled(found->width);
    if (height)
        *height = scaled(found->height);
    return 0;
}

ZelLayer* zelGetSelection(ZelPicture* picture, int32_t*) {
    auto found = Find<CPicture>(picture);
    return found ? found->selection : nullptr;
}

// Ownership changes hands both ways: the picture owns the mask from now on, and the caller owns
// the selection that comes back. A null mask takes the selection out.
ZelLayer* zelSetSelection(ZelPicture* picture, ZelLayer* mask, int32_t*) {
    auto found = Find<CPicture>(picture);
    return found ? std::exchange(found->selection, mask) : nullptr;
}
