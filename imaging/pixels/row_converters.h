// Private: between the rows of picture files, which come in planes and colour models, and the interleaved
// rows of layers. Converted rows are packed. Nothing is copied when the rows fit as they are: take the rows
// from the result. Null means that the two do not fit.
#pragma once

#include "codec/codec.h"

// Rows of a file as pixels of `layerBits`. With `keepsPalette` palette indices stay as they are.
const uint8_t* ConvertFileRows(uint8_t* output, uint8_t* const* planes, int32_t layerBits, bool keepsPalette,
                               const ImageInfo& info, const RowFormat& format, int32_t rowCount);

// The coverage of a file's pixels, one byte each.
const uint8_t* ExtractAlphaRows(uint8_t* output, uint8_t* const* planes, const ImageInfo& info,
                                const RowFormat& format, int32_t rowCount);

// Planes that a writing plug wants, and the bytes from row to row in each.
struct FilePlanes {
    uint8_t** planes;
    int32_t count;
    int32_t step;
    int32_t colorModel;
    int32_t bits;
};

// Splits rows of a layer. The result is `file.planes`, or `source` itself.
uint8_t** SplitLayerRows(int32_t width, int32_t rowCount, uint8_t** source, int32_t layerBits,
                         int32_t sourceStep, const FilePlanes& file);

// Puts the coverage behind the colours.
void StoreMaskRows(int32_t width, int32_t rowCount, const uint8_t* mask, int32_t maskStep,
                   const FilePlanes& file);

// The brightness of a colour.
inline uint8_t GreyOf(uint8_t blue, uint8_t green, uint8_t red) {
    return static_cast<uint8_t>((19661 * red + 38666 * green + 7209 * blue) >> 16);
}
