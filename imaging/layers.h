// Layers from C++, the same way in every room above the engine: owners, properties and pixels.
//
//     OwnedLayer layer = NewLayer({0, 0, 60, 40}, kPixel24);
//     SetPropertyOf(layer, kLayerOpacity, 128);
//     if (!FillPixels(layer, BoundsOf(layer), 0x0000FF))
//         return nullptr;
//
// As with the engine's calls, null objects are borne, and what can't be made or done answers null or false.
#pragma once

#include "imaging/imaging.h"
#include "platform/errors.h"
#include "platform/rects.h"

#include <algorithm>
#include <memory>
#include <type_traits>

// ---- Owners

struct EngineDestroyer {
    void operator()(ZelLayer* layer) const { zelDestroyLayer(layer); }
    void operator()(ZelPicture* picture) const { zelDestroyPicture(picture); }
    void operator()(BlockRecord* block) const { zelDestroyBlock(block); }
};

// Stands for the object wherever that is asked for.
template <class Object, class Destroyer = EngineDestroyer>
class OwnerOf : public std::unique_ptr<Object, Destroyer> {
public:
    using std::unique_ptr<Object, Destroyer>::unique_ptr;
    operator Object*() const { return this->get(); }
};

using OwnedLayer = OwnerOf<ZelLayer>; // in no picture
using OwnedPicture = OwnerOf<ZelPicture>;
using OwnedBlock = OwnerOf<BlockRecord>; // in no layer

// ---- Properties

template <auto kGetter, auto kSetter>
struct GetAndSet {
    static constexpr auto kGet = kGetter;
    static constexpr auto kSet = kSetter;
};
template <class Object>
struct PropertyCalls;
template <>
struct PropertyCalls<ZelLayer> : GetAndSet<zelGetLayerProperty, zelSetLayerProperty> {};
template <>
struct PropertyCalls<ZelPicture> : GetAndSet<zelGetPictureProperty, zelSetPictureProperty> {};
template <>
struct PropertyCalls<ZelView> : GetAndSet<zelGetViewProperty, zelSetViewProperty> {};
template <>
struct PropertyCalls<ZelAction> : GetAndSet<zelGetActionProperty, zelSetActionProperty> {};

// All zero when the object has none.
template <class Object, class Value>
Value PropertyOf(std::type_identity_t<Object>* object, PropertyId<Object, Value> id) {
    Value value{};
    PropertyCalls<Object>::kGet(object, id, &value, sizeof value, nullptr);
    return value;
}

// Views take any value without a word.
template <class Object, class Value>
bool SetPropertyOf(std::type_identity_t<Object>* object, PropertyId<Object, Value> id,
                   const std::type_identity_t<Value>& value) {
    return PropertyCalls<Object>::kSet(object, id, &value, sizeof value, 0) > 0;
}

// Bits per pixel; 0 for what is no layer.
inline int32_t DepthOf(ZelLayer* layer) {
    return PropertyOf(layer, kLayerBitsPerPixel);
}
// In picture coordinates.
inline RECT RectOf(ZelLayer* layer) {
    return PropertyOf(layer, kLayerRect);
}
// In layer coordinates.
inline RECT BoundsOf(ZelLayer* layer) {
    const RECT rect = RectOf(layer);
    return {0, 0, WidthOf(rect), HeightOf(rect)};
}
// No larger than the layer.
inline SIZE BlockSizeOf(ZelLayer* layer) {
    const RECT bounds = BoundsOf(layer);
    return {std::clamp(PropertyOf(layer, kLayerBlockWidth), 1, std::max(bounds.right, 1)),
            std::clamp(PropertyOf(layer, kLayerBlockHeight), 1, std::max(bounds.bottom, 1))};
}
inline ZelLayer* MaskOf(ZelLayer* layer) {
    return zelLayerGetMask(layer, nullptr);
}

// ---- New layers, without pixels

inline OwnedLayer NewLayer(const RECT& rect, int32_t depth) {
    OwnedLayer layer(zelCreateLayer(rect.left, rect.top, rect.right, rect.bottom, nullptr));
    return SetPropertyOf(layer, kLayerBitsPerPixel, depth) ? std::move(layer) : nullptr;
}

// Of the layer's rectangle and block size.
inline OwnedLayer NewMaskFor(ZelLayer* layer) {
    OwnedLayer mask = NewLayer(RectOf(layer), kPixel8);
    for (const auto id : {kLayerBlockWidth, kLayerBlockHeight})
        if (!SetPropertyOf(mask, id, PropertyOf(layer, id)))
            return nullptr;
    return mask;
}

// ---- Pixels. Rectangles are in layer coordinates, and the buffer is for their top left pixel.

// Leaves the buffer alone outside the layer and where it has no block.
inline bool ReadPixels(ZelLayer* layer, const RECT& rect, void* buffer, ptrdiff_t stride) {
    return zelGetLayerBits(buffer, layer, rect.left, rect.top, rect.right, rect.bottom,
                           static_cast<int32_t>(stride)) == 0;
}
inline bool WritePixels(ZelLayer* layer, const RECT& rect, const void* buffer, ptrdiff_t stride) {
    return zelSetLayerBits(buffer, layer, rect.left, rect.top, rect.right, rect.bottom,
                           static_cast<int32_t>(stride), 0) == 0;
}
// With 0x00BBGGRR; grey layers take the low byte. Whole blocks of one value take no memory.
inline bool FillPixels(ZelLayer* layer, const RECT& rect, COLORREF value) {
    return zelSetLayerBits(nullptr, layer, rect.left, rect.top, rect.right, rect.bottom, 0,
                           static_cast<int32_t>(value)) == 0;
}

// False where nothing was written yet. Raises kImagingNotMade when the block can't be read.
inline bool HasBlockAt(ZelLayer* layer, POINT inLayer) {
    // A lock would tell, but it is for writing and so copies pixels that are shared. Reading leaves a buffer
    // alone where there is no block, and no pixel can be mistaken for both of these.
    for (uint8_t untouched : {0x55, 0xAA}) {
        uint8_t pixel[kPixel48 / 8] = {untouched};
        if (!ReadPixels(layer, RectAt(inLayer, {1, 1}), pixel, sizeof pixel))
            throw CodedError(kImagingNotMade);
        if (pixel[0] != untouched)
            return true;
    }
    return false;
}
