// Private: layers of the engine as the tools make and grow them. What cannot be made is null.
#pragma once

#include "ops/frame/frame.h"
#include "platform/rects.h"
#include "viewpane/picture_edits.h"

namespace tools {

constexpr uint8_t kOpaque = 255;
constexpr COLORREF kWhite = 0xFFFFFF;

// In picture coordinates.
inline RECT LayerRect(ZelLayer* layer) {
    return PropertyOf<RECT>(layer, kLayerRect);
}
inline RECT InLayer(ZelLayer* layer, const RECT& inPicture) {
    const RECT rect = LayerRect(layer);
    return Moved(inPicture, -rect.left, -rect.top);
}
inline int32_t DepthOf(ZelLayer* layer) {
    return PropertyOf(layer, kLayerBitsPerPixel);
}
inline SIZE PictureSize(ZelPicture* picture) {
    return {PropertyOf(picture, kPictureWidth), PropertyOf(picture, kPictureHeight)};
}

// Rectangles in layer coordinates. Reading leaves the buffer alone outside the layer and where it has no
// block.
inline bool ReadPixels(ZelLayer* layer, const RECT& rect, void* buffer, int32_t stride) {
    return zelGetLayerBits(buffer, layer, rect.left, rect.top, rect.right, rect.bottom, stride) == 0;
}
inline bool WritePixels(ZelLayer* layer, const RECT& rect, const void* buffer, int32_t stride) {
    return zelSetLayerBits(buffer, layer, rect.left, rect.top, rect.right, rect.bottom, stride, -1) == 0;
}
// Whole blocks of one value take no memory.
inline bool FillPixels(ZelLayer* layer, const RECT& rect, COLORREF value) {
    return zelSetLayerBits(nullptr, layer, rect.left, rect.top, rect.right, rect.bottom, 0,
                           static_cast<int32_t>(value)) == 0;
}

// False where nothing was written yet.
bool HasBlockAt(ZelLayer* layer, POINT inPicture);

// WritePixels, but cells without a block stay without, and so transparent.
bool OverwritePixels(ZelLayer* layer, const RECT& rect, const uint8_t* buffer, int32_t stride);

// Rows without padding; both raise when memory runs out. A null layer reads as a mask that has no blocks.
std::vector<uint8_t> PixelsOf(ZelLayer* layer, const RECT& inPicture, uint8_t missing = 0);
void SetPixelsOf(ZelLayer* layer, const RECT& inPicture, const std::vector<uint8_t>& pixels);

// Row by row; those at the right and at the bottom are smaller.
std::vector<RECT> TilesOf(const RECT& area, SIZE size);

// Without blocks.
LooseLayer NewEmptyLayer(const RECT& rect, int32_t depth);

// Filled with a colour or a grey.
LooseLayer NewFilledLayer(const RECT& rect, int32_t depth, COLORREF value);

// Gives a layer without a mask one of its rectangle and block size, all of one value. Answers the mask.
ZelLayer* AttachNewMask(ZelLayer* layer, uint8_t value);

// At the picture's corner, with a copy of the pixels.
LooseLayer CreateLayerFromBits(const LayerBitsRecord* bits);

// The mask of a layer that the engine has turned is an outline, which has no pixels to read or write.
inline bool HasOutlineMask(ZelLayer* layer) {
    return PropertyOf(zelLayerGetMask(layer, nullptr), kLayerContentKind) == kContentOutline;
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
