// Shifts rows sideways, and diagonals up and down, by a wave that swells and fades.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"

#include <cmath>

using namespace ops;

// Looks up both shifts in one table, the horizontal one by row and the vertical one by the sum of
// column and row. Places beyond the sides are limited to the edge.
ZelLayer* zopRipple(ZelLayer* layer, const RippleParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kDistortFormats);

        constexpr double kTwoTurns = 12.5663706;
        const int32_t halfPeriod = std::clamp(params->amount, 1, 100) / 2 + 3;
        const RECT bounds = BoundsOf(layer);
        // The largest index is x + y at the last pixel, hence both sides.
        std::vector<int32_t> wave(size_t(bounds.right) + bounds.bottom);
        // With amount 10, halfPeriod is 8 and entry 1 is 7 * 0.25 + 0.5, cut to 2.
        for (int32_t i = 0; i < std::ssize(wave); ++i)
            wave[i] = static_cast<int32_t>(std::abs(halfPeriod - i % (2 * halfPeriod)) *
                                               std::sin(i * kTwoTurns / halfPeriod) * 0.25 +
                                           0.5);
        return RemapLayer(
            layer, {.progress = progress, .cancelEvery = 1}, Masking::kFilter,
            [&](int32_t x, int32_t y) { return Limited(x + wave[y], y + wave[x + y], bounds); });
    });
}
