/*
 * Estimates the two colours each mosaic pixel lacks by averaging its direct neighbours. Bands of
 * rows run in parallel, each cut into blocks that fit a strip with its rim.
 */
#include "raw/stages/bilinear.h"

#include "platform/vector_code.h"
#include "raw/stages/mosaic_rows.h"

namespace raw {
namespace {

constexpr int32_t kRim = 1, kBlockWidth = kStripWidth - 2 * kRim, kBandRows = 32;

// At a green pixel, near averages left and right, and other averages above and below. Elsewhere
// near averages the four edge neighbours and other the four corners. Rows must be readable one
// element beyond both ends, and the outputs must not overlap them.
VECTOR_CODE void AverageNeighbors(const uint16_t* up, const uint16_t* here, const uint16_t* down,
                                  const uint16_t* isGreen, int32_t count, uint16_t* near, uint16_t* other) {
#pragma GCC ivdep
    for (int32_t i = 0; i < count; ++i) {
        const int32_t across = here[i - 1] + here[i + 1], along = up[i] + down[i];
        const int32_t corners = up[i - 1] + up[i + 1] + down[i - 1] + down[i + 1];
        near[i] = static_cast<uint16_t>((across + (isGreen[i] ? across : along) + 2) >> 2);
        other[i] = static_cast<uint16_t>(((isGreen[i] ? 2 * along : corners) + 2) >> 2);
    }
}

void InterpolateBlock(const Mosaic& mosaic, Rect block) {
    const MosaicStrip strip(mosaic, block.left - kRim, block.Width() + 2 * kRim);
    RowRing<StripRow<uint16_t>, 4> rows;
    StripRow<uint16_t> near, other;
    // Two early turns fill the ring: a block from row 32 reads rows 31 and 32, then 33 before its
    // first average.
    for (int32_t y = block.top - 2 * kRim; y < block.bottom; ++y) {
        strip.Read(y + 1, rows[y + 1].data());
        if (y < block.top)
            continue;
        AverageNeighbors(rows[y - 1].data(), rows[y].data(), rows[y + 1].data(), strip.IsGreen(y),
                         strip.PaddedWidth(), near.data(), other.data());
        strip.Write(y, kRim, near.data(), other.data());
    }
}

} // namespace

void InterpolateBilinearly(const Mosaic& mosaic) {
    const Size size = mosaic.pixels.Extent();
    // Rounded up: 100 rows make 4 bands, the last clipped to 96..100.
    ParallelFor((size.height + kBandRows - 1) / kBandRows, [&](int band) {
        for (int32_t left = 0; left < size.width; left += kBlockWidth)
            InterpolateBlock(mosaic,
                             Rect{left, left + kBlockWidth, band * kBandRows, (band + 1) * kBandRows}.Within(
                                 size.Whole()));
    });
}

} // namespace raw
