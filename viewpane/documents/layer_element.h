// Private: a layer of the engine as an object. The layer knows its element by kLayerElement.
#pragma once

#include "viewpane/picture_edits.h"

namespace viewpane {

class LayerElement : public ZelClass<LayerElement, kClassLayer, kClassElement> {
public:
    // Both make an element with one reference, and give null for null. The second is for a layer that the
    // engine makes and ends as it likes.
    static ZelObject NewOwning(ZelLayer* layer);
    static ZelObject NewBorrowing(ZelLayer* layer);

    // Null when the object is no layer element.
    static ZelLayer* LayerOf(ZelObject element);

    LayerElement() = default;
    LayerElement(const LayerElement& other);

    void OnCopy(ZelObject source);
    void OnDestroy();
    Word Handle(const Call& call);

private:
    Word HandleLayer(const Call& call);
    Word HandleProperty(const Call& call);
    Word HandleOperation(const Call& call); // layer_operations.cpp

    void Bind(ZelLayer* layer);
    bool Create(const RECT& rect);
    bool Fill(int32_t value);

    ZelLayer* layer_ = nullptr;
    bool isBorrowed_ = false;
    ElementLink owner_;
};

} // namespace viewpane
