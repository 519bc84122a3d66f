// Private. Layers and blocks with owners, and their properties by name. What cannot be made or set throws.
#pragma once

#include "ops/frame/pixels.h"
#include "platform/errors.h"

#include <memory>
#include <utility>

namespace ops {

// Ends the operation when the engine has failed.
inline void Expect(bool isDone) {
    if (!isDone)
        throw CodedError(kImagingNotMade);
}

class OwnedLayer {
public:
    OwnedLayer() = default;
    // Takes what a call of the engine or another operation made; null means that it failed.
    explicit OwnedLayer(ZelLayer* made) : layer_(made) { Expect(made); }
    OwnedLayer(OwnedLayer&& other) noexcept : layer_(other.Release()) {}
    OwnedLayer& operator=(OwnedLayer other) noexcept {
        std::swap(layer_, other.layer_);
        return *this;
    }
    ~OwnedLayer() { zelDestroyLayer(layer_); }

    operator ZelLayer*() const { return layer_; }
    ZelLayer* Release() { return std::exchange(layer_, nullptr); }

private:
    ZelLayer* layer_ = nullptr;
};

struct DestroyPicture {
    void operator()(ZelPicture* picture) const { zelDestroyPicture(picture); }
};
using OwnedPicture = std::unique_ptr<ZelPicture, DestroyPicture>;

// ---- Properties of layers, pictures and views

// All zero when the object has none. Each of the engine's calls for properties takes all kinds of objects.
template <class Value = int32_t>
Value Property(ZelEngineObject* object, int32_t id) {
    Value value{};
    zelGetLayerProperty(static_cast<ZelLayer*>(object), id, &value, sizeof(value), nullptr);
    return value;
}

template <class Value>
void SetProperty(ZelEngineObject* object, int32_t id, const Value& value) {
    Expect(zelSetLayerProperty(static_cast<ZelLayer*>(object), id, &value, sizeof(value), 0) > 0);
}

// 0 for what is no layer.
inline int32_t BitsOf(ZelLayer* layer) {
    return Property(layer, kLayerBitsPerPixel);
}
// In picture coordinates.
inline RECT RectOf(ZelLayer* layer) {
    return Property<RECT>(layer, kLayerRect);
}
// In layer coordinates.
RECT BoundsOf(ZelLayer* layer);
int64_t AreaOf(ZelLayer* layer);
SIZE BlockSizeOf(ZelLayer* layer);

inline ZelLayer* MaskOf(ZelLayer* layer) {
    return zelLayerGetMask(layer, nullptr);
}
bool IsGreyLayer(ZelLayer* layer);

// Puts the corner there; the mask follows.
void MoveLayer(ZelLayer* layer, int64_t left, int64_t top);

// Makes a text layer a plain one.
void DropTextContent(ZelLayer* layer);
void DropPalette(ZelLayer* layer);

// ---- New layers. Rectangle, format and block size are set before the first pixel.

OwnedLayer NewLayer(const RECT& rect, int32_t bitsPerPixel);

// With the source's properties, but without pixels and mask.
OwnedLayer EmptyLike(ZelLayer* source);
OwnedLayer EmptyLike(ZelLayer* source, const RECT& rect);

// With pixels and mask. It costs little: the pixels are shared until one of the two is written.
OwnedLayer CopyOf(ZelLayer* source);

// ---- Masks. The layer that gets one has none yet.

void AttachMask(ZelLayer* layer, OwnedLayer mask);

// Does nothing when the source has none.
void CopyMask(ZelLayer* source, ZelLayer* layer);

// Without pixels, of the layer's rectangle and block size.
OwnedLayer EmptyMaskFor(ZelLayer* layer);
ZelLayer* AttachEmptyMask(ZelLayer* layer);

// A copy of a layer's mask with a value for every pixel of the layer, as it is drawn: an outline becomes
// pixels, and a cell without a block is opaque where the layer has pixels. Null without a mask.
OwnedLayer CoverageOf(ZelLayer* layer);

// ---- Pixels, in layer coordinates

// What lies outside the layer or in a cell without a block is left as it is.
void ReadPixels(ZelLayer* layer, const Pixels& target);
void WritePixels(ZelLayer* layer, const Pixels& source);

// With 0x00BBGGRR; grey layers take the low byte.
void FillLayer(ZelLayer* layer, const RECT& rect, uint32_t value);
bool HasBlockAt(ZelLayer* layer, int32_t x, int32_t y);

// A block of zeros that belongs to no layer yet. Any thread may make one.
class FreeBlock {
public:
    FreeBlock() = default;
    FreeBlock(const RECT& rect, int32_t bitsPerPixel, bool padsRows = true);

    BlockRecord* Record() const { return block_.get(); }
    // Without data when there is no block.
    Pixels View() const;
    // The rectangle is a cell of the layer. Does nothing when there is no block.
    void InsertInto(ZelLayer* layer);

private:
    struct Destroy {
        void operator()(BlockRecord* block) const { zelDestroyBlock(block); }
    };
    std::unique_ptr<BlockRecord, Destroy> block_;
};

} // namespace ops
