// Private: layers of the engine as the tools make and grow them. What cannot be made is null.
#pragma once

#include "ops/frame/frame.h"
#include "platform/rects.h"
#include "viewpane/picture_edits.h"

namespace tools {

constexpr uint8_t kOpaque = 255;
constexpr COLORREF kWhite = 0xFFFFFF;

inline RECT InLayer(ZelLayer* layer, const RECT& inPicture) {
    const RECT rect = RectOf(layer);
    return Moved(inPicture, -rect.left, -rect.top);
}
inline SIZE PictureSize(ZelPicture* picture) {
    return {PropertyOf(picture, kPictureWidth), PropertyOf(picture, kPictureHeight)};
}

// HasBlockAt for a point of the picture.
inline bool HasBlockUnder(ZelLayer* layer, POINT inPicture) {
    const RECT rect = RectOf(layer);
    return HasBlockAt(layer, {inPicture.x - rect.left, inPicture.y - rect.top});
}

// WritePixels, but cells without a block stay without, and so transparent.
bool OverwritePixels(ZelLayer* layer, const RECT& rect, const uint8_t* buffer, int32_t stride);

// Rows without padding; both raise when memory runs out. A null layer reads as a mask that has no blocks.
std::vector<uint8_t> PixelsOf(ZelLayer* layer, const RECT& inPicture, uint8_t missing = 0);
void SetPixelsOf(ZelLayer* layer, const RECT& inPicture, const std::vector<uint8_t>& pixels);

// Row by row; those at the right and at the bottom are smaller.
std::vector<RECT> TilesOf(const RECT& area, SIZE size);

// Filled with a colour or a grey.
LooseLayer NewFilledLayer(const RECT& rect, int32_t depth, COLORREF value);

// Gives a layer without a mask one of its rectangle and block size, all of one value. Answers the mask.
ZelLayer* AttachNewMask(ZelLayer* layer, uint8_t value);

// At the picture's corner, with a copy of the pixels.
LooseLayer CreateLayerFromBits(const LayerBitsRecord* bits);

// The mask of a layer that the engine has turned is an outline, which has no pixels to read or write.
inline bool HasOutlineMask(ZelLayer* layer) {
    return PropertyOf(MaskOf(layer), kLayerContentKind) == kContentOutline;
}
// A whole copy whose mask, if it has one, is pixels.
LooseLayer CloneWithPixelMask(ZelLayer* layer);

// A layer with the same properties and another rectangle. It always has a mask; where the source has no
// pixels it is transparent, over pixels of `blank`. Null also when cancelled.
LooseLayer CopyLayerToRect(ZelLayer* layer, const RECT& rect, FilterProgress* progress = nullptr,
                           COLORREF blank = 0);

bool CoversPicture(ZelLayer* layer, ZelPicture* picture);

// Such a copy that holds both the layer and the whole picture.
LooseLayer ExtendLayerToPicture(ZelLayer* layer, ZelPicture* picture, FilterProgress* progress = nullptr,
                                COLORREF blank = 0);

} // namespace tools
