// Private: painting over an area of a layer that is in no picture, row by row on all cores.
#pragma once

#include "tools/base/blend_tables.h"
#include "tools/base/layers.h"

#include <functional>

namespace tools {

struct PaintedRow {
    POINT start; // in layer coordinates
    int32_t length;
    int32_t pixelSize;
    uint8_t* pixels;
    uint8_t* mask;          // null when the layer has none
    const uint8_t* stencil; // null without one
};

// Lays a colour, in the order of a pixel's bytes, over what shows of pixel `i`.
template <class Level>
void PaintPixel(const PaintedRow& row, int32_t i, const Level* color, int32_t alpha, bool keepsCoverage) {
    const int32_t coverage = row.mask ? UnionTable(row.mask[i], alpha) : kFullLevel;
    uint8_t* pixel = row.pixels + i * row.pixelSize;
    for (int32_t channel = 0; alpha && channel < row.pixelSize; channel++)
        pixel[channel] += alpha * (color[channel] - pixel[channel]) / coverage;
    if (row.mask && !keepsCoverage)
        row.mask[i] = static_cast<uint8_t>(coverage);
}

// A copy of a layer as plain pixels with a plain mask; one that `mayGrow` holds the whole picture too.
LooseLayer CopyForPainting(ZelLayer* layer, ZelPicture* picture, bool mayGrow);

// The area is in picture coordinates. The stencil is a layer of 8 bits, 0 where it has no pixels, or null.
// False when the layer has not 8 or 24 bits, or memory runs out.
bool PaintRows(ZelLayer* layer, const RECT& area, ZelLayer* stencil,
               const std::function<void(const PaintedRow&)>& paint);

} // namespace tools
