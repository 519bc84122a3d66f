// Private: copies of a picture with fewer colours, for formats that store no more.
#pragma once

#include "imaging/document/picture.h"

enum PaletteMethod : int32_t {
    kPaletteOfPicture = 0, // the colours that the picture uses most
    kPalette16 = 1,
    kPalette6x6x6 = 2,
    kPalette6x7x6 = 3,
    kPaletteBlackAndWhite = 4,
};

enum DitherMethod : int32_t {
    kDitherNone = 0,
    kDitherOrdered = 1,
    kDitherDiffused = 2,
    // Index 1 for dark pixels and 0 for light ones, whatever the palette.
    kDitherBitsOrdered = 3,
    kDitherBitsDiffused = 4,
    kDitherBitsDots = 5,
};

// A few colours, and the nearest of them to every colour of 5 bits a channel.
struct ReducedPalette {
    LayerPalette colors{};
    std::vector<uint8_t> nearest; // empty for black and white

    const uint8_t& NearestTo(int32_t blue, int32_t green, int32_t red) const {
        return nearest[(red >> 3) << 10 | (green >> 3) << 5 | blue >> 3];
    }
    void FindNearest();
};

ReducedPalette BuildPalette(CPicture& picture, int32_t method, int32_t colorCount);

// The indices of one band of the picture, packed. `area` is not empty.
void ApplyPalette(uint8_t* indices, CPicture& picture, const RECT& area, const ReducedPalette& palette,
                  int32_t ditherMethod);

// One 8-bit layer with a palette.
Owned<CPicture> ReducePicture(CPicture& picture, int32_t ditherMethod, int32_t paletteMethod,
                              int32_t colorCount);

// One grey layer of 8 or 16 bits; null for others.
Owned<CPicture> GreyPicture(CPicture& picture, int32_t bitsPerPixel);

// Rows of a picture as it is seen, 24 bits a pixel over white.
class SeenRows {
public:
    explicit SeenRows(CPicture& picture) : picture_(picture) {}

    // The first pixel of a rectangle; rows follow at Step().
    const uint8_t* Read(const RECT& area);
    int32_t Step() const { return block_->stride; }

private:
    CPicture& picture_;
    Owned<CBlock> block_;
};

// Bands in which pictures are reduced.
constexpr int32_t kBandHeight = 8;
