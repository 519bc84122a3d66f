/*
 * Destroys a layer's effect layer and those down its chain of floating layers, clearing each
 * pointer before its object goes.
 */
#include "imaging/layer_drawing.h"

bool DrawLayer(CLayer&, CLayer&, const RECT*, ZoomFactor, int32_t) {
    return false;
}

bool DrawVectorMasked(CLayer&, CLayer&, const RECT*, ZoomFactor) {
    return false;
}

void DropEffect(CLayer& layer) {
    DestroyObject(std::exchange(layer.effectLayer, nullptr));
    if (CLayer* floating = layer.Floating())
        DropEffect(*floating);
}
