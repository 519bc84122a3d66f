// Private. What operations add to imaging/layers.h. Here, what cannot be made or set throws.
#pragma once

#include "imaging/layers.h"
#include "ops/frame/pixels.h"

namespace ops {

// Ends the operation when the engine has failed.
inline void Expect(bool isDone) {
    if (!isDone)
        throw CodedError(kImagingNotMade);
}

// Takes what a call of the engine or another operation made; null means that it failed.
inline OwnedLayer Made(OwnedLayer made) {
    Expect(made);
    return made;
}
inline OwnedLayer Made(ZelLayer* made) {
    return Made(OwnedLayer(made));
}

int64_t AreaOf(ZelLayer* layer);
bool IsGreyLayer(ZelLayer* layer);

// Puts the corner there; the mask follows.
void MoveLayer(ZelLayer* layer, int64_t left, int64_t top);

// Makes a text layer a plain one.
void DropTextContent(ZelLayer* layer);
void DropPalette(ZelLayer* layer);

// ---- New layers. Rectangle, format and block size are set before the first pixel.

// With the source's properties, but without pixels and mask.
OwnedLayer EmptyLike(ZelLayer* source);
OwnedLayer EmptyLike(ZelLayer* source, const RECT& rect);

// With pixels and mask. It costs little: the pixels are shared until one of the two is written.
OwnedLayer CopyOf(ZelLayer* source);

// ---- Masks. The layer that gets one has none yet.

void AttachMask(ZelLayer* layer, OwnedLayer mask);

// Does nothing when the source has none.
void CopyMask(ZelLayer* source, ZelLayer* layer);

ZelLayer* AttachEmptyMask(ZelLayer* layer);

// A copy of a layer's mask with a value for every pixel of the layer, as it is drawn: an outline becomes
// pixels, and a cell without a block is opaque where the layer has pixels. Null without a mask.
OwnedLayer CoverageOf(ZelLayer* layer);

// ---- Pixels, in layer coordinates

// What lies outside the layer or in a cell without a block is left as it is.
void ReadPixels(ZelLayer* layer, const Pixels& target);
void WritePixels(ZelLayer* layer, const Pixels& source);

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
    OwnedBlock block_;
};

} // namespace ops
