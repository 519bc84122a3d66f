// The stack of a picture. Positions count from 1.
#include "imaging/document/picture.h"
#include "imaging/render/zoom_levels.h"

#include <algorithm>

ZelLayer* CPicture::LayerHandle(int32_t position) const {
    return position >= 1 && position <= LayerCount() ? layers_[position - 1] : nullptr;
}

// Layers carry their own position, so this must follow every insertion or removal, from the first
// place that changed.
void CPicture::Renumber(int32_t firstPosition) {
    for (int32_t position = firstPosition; position <= LayerCount(); ++position)
        if (CLayer* layer = Layer(position))
            layer->position = position;
}

void CPicture::KeepCurrentLayerInside() {
    if (currentLayer > LayerCount())
        currentLayer = LayerCount();
    else if (currentLayer < 1)
        currentLayer = 1;
}

int32_t CPicture::InsertLayer(CLayer& layer, int32_t position) {
    // This takes the layer out of the stack it was in, so the position is judged only afterwards.
    layer.SetPicture(Handle());
    // Whatever lies outside the stack, such as 0, means on top of the others.
    if (position < 1 || position > LayerCount())
        position = LayerCount() + 1;
    layers_.insert(layers_.begin() + (position - 1), layer.Handle());
    Renumber(position);
    if (layer.palette)
        SetPalette(layer.palette);
    for (ZelView* view : views_)
        if (auto shown = Find<CPictureView>(view))
            shown->InsertVisibility(position);
    // The same layer stays current when another comes in at or before its place: current 1 and an
    // insertion at 1 give 2. In an empty picture 1 becomes 2 as well, and the check below brings
    // it back to 1.
    if (position <= currentLayer || currentLayer == 0)
        ++currentLayer;
    if (currentLayer < 0 || currentLayer > LayerCount())
        currentLayer = LayerCount();
    RECT changed = layer.ShownArea();
    NotifyViews(kNoticeStack, &changed);
    return position;
}

ZelLayer* CPicture::RemoveLayer(int32_t position) {
    ZelLayer* handle = LayerHandle(position);
    if (!handle)
        return nullptr;
    // From here on the caller owns the layer; the picture no longer reaches it.
    layers_.erase(layers_.begin() + (position - 1));
    for (ZelView* view : views_)
        if (auto shown = Find<CPictureView>(view))
            shown->RemoveVisibility(position);
    Renumber(position);
    // When the current layer itself goes, the one before it becomes current: removing 3 of 3
    // leaves 2.
    if (position <= currentLayer)
        --currentLayer;
    if (currentLayer < 0 || currentLayer > LayerCount())
        currentLayer = LayerCount();
    if (auto layer = Find<CLayer>(handle)) {
        layer->ForgetPicture();
        RECT changed = layer->ShownArea();
        NotifyViews(kNoticeStack, &changed);
        DropZoomLevels(*layer);
        if (CLayer* floating = layer->Floating())
            DropZoomLevels(*floating);
    }
    return handle;
}

int32_t CPicture::SwapLayers(int32_t position1, int32_t position2) {
    // Both places are checked before anything moves, so a wrong one leaves the stack as it was.
    if (!LayerHandle(position1) || !LayerHandle(position2))
        return kImagingArgument;
    std::swap(layers_[position1 - 1], layers_[position2 - 1]);
    for (int32_t position : {position1, position2})
        if (CLayer* layer = Layer(position))
            layer->position = position;
    // The current layer is followed to its new place; the number alone would now mean the other
    // one.
    if (currentLayer == position1)
        currentLayer = position2;
    else if (currentLayer == position2)
        currentLayer = position1;
    // The layer that was at position1 now stands at position2, so its area is told first.
    for (int32_t position : {position2, position1})
        if (CLayer* layer = Layer(position)) {
            RECT changed = layer->ShownArea();
            NotifyViews(kNoticeStack, &changed);
        }
    return 0;
}
