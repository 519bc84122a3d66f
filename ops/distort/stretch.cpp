// Maps the columns through an arcsine, as on a cylinder seen from the side.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"

#include <cmath>
#include <numbers>

using namespace ops;

// Works out a source column and a fraction for every target column, then blends two neighbouring
// source columns in each row. Rows keep their height, so a block needs only its own rows.
ZelLayer* zopStretch(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kDistortFormats);

        const int32_t width = BoundsOf(layer).right;
        std::vector<int32_t> columns(width), fractions(width);
        // For width 100, column 25 gives asin(-0.5), so it reads from 33.33: column 33 with
        // fraction 85. Column 0 keeps its zeros, which is also what the formula gives.
        for (int32_t x = 1; x < width; ++x) {
            const double from = width * (std::asin(2.0 * x / width - 1) * std::numbers::inv_pi + 0.5);
            columns[x] = static_cast<int32_t>(from);
            fractions[x] = static_cast<int32_t>((from - columns[x]) * 256);
        }
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
            const auto [left, top, right, bottom] = block.rect;
            // The source columns never decrease from left to right, so the block's first and last
            // bound the fetch. The 2 covers the exclusive end and the right neighbour, which may
            // lie past the layer.
            const PixelBuffer fetched =
                source.FetchPadded({columns[left], top, columns[right - 1] + 2, bottom});
            for (int32_t y = top; y < bottom; ++y) {
                uint8_t* to = block.Row(y);
                for (int32_t x = left; x < right; ++x) {
                    // The farther column weighs more; pictures made so far look that way.
                    const uint8_t* from = fetched.At(columns[x], y);
                    for (int32_t c = 0; c < block.pixelSize; ++c)
                        *to++ = static_cast<uint8_t>(
                            (from[block.pixelSize + c] * (255 - fractions[x]) + from[c] * fractions[x]) >> 8);
                }
            }
        });
    });
}
