// Private to raw/. A record's 16-bit picture, tiffImage: blue, green, red, top row first, of tiffSize, in
// rows of tiffRowStride bytes. A work copy's keeps the 14-bit samples of the working space.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

constexpr size_t TiffRowBytes(int32_t width) {
    return (size_t(width) * kSamplesPerPixel * sizeof(uint16_t) + 15) / 16 * 16;
}

void ToSixteenBits(const uint16_t* samples, size_t count, uint16_t* wide);

// Replaces the record's picture by a black one. A failure keeps the old one.
void NewTiffImage(RawImageInfo& info, ParamRecord& record, Size size);
// Nothing else releases it, not the record's end either.
void FreeTiffImage(RawImageInfo& info, ParamRecord& record);

// The finished plane of one tile. The picture starts at the corner of the record's crop.
void WriteTiffRows(const ParamRecord& record, PixelBlock finished);
void ApplyRedEyeToTiff(RawImageInfo& info, ParamRecord& record);
// Around the picture on its canvas: the host's colour, without what the stages behind the turn made of it.
void PaintTiffBackground(const RawContext& context, const ParamRecord& record);
void ResizeTiffImage(RawImageInfo& info, ParamRecord& record, Size size);
// The mode is an IspFlip.
void FlipImage16(ParamRecord& record, int32_t mode);

} // namespace raw
