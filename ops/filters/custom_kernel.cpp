// Convolves with the caller's 5 x 5 weights.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"

using namespace ops;

namespace {

constexpr int32_t kReach = 2, kSide = 5, kFractionBits = 18;

struct Tap {
    int32_t dx, dy;
    // The product of each possible sample value with weight / divisor, with 18 fraction bits, so
    // that the inner loop only looks up and adds. Even 25 weights at the limits of int32_t keep
    // the sum within 64 bits.
    int64_t products[256];
};

// Those with a weight.
std::vector<Tap> TapsOf(const CustomFilterParams& params) {
    std::vector<Tap> taps;
    for (int32_t i = 0; i < kSide * kSide; ++i) {
        if (params.kernel[i] == 0)
            continue;
        // Entry 7 of the kernel is dx 0, dy -1, the pixel straight above.
        Tap& tap = taps.emplace_back(Tap{i % kSide - kReach, i / kSide - kReach, {}});
        for (int32_t value = 0; value < 256; ++value)
            tap.products[value] = static_cast<int64_t>(
                double(value << kFractionBits) * params.kernel[i] / std::clamp(params.divisor, 1, 999) + 0.5);
    }
    return taps;
}

// Halves go away from zero.
int64_t Rounded(int64_t sum) {
    // The size is rounded without its sign, because a shift rounds negative numbers down: -1.5
    // gives -2 here, where adding a half and shifting would give -1.
    const int64_t size = (std::abs(sum) + (1 << (kFractionBits - 1))) >> kFractionBits;
    return sum < 0 ? -size : size;
}

} // namespace

ZelLayer* zopCustomFilters(ZelLayer* layer, const CustomFilterParams* params, FilterProgress* progress,
                           int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kGrey8 | kColor24);

        const std::vector<Tap> taps = TapsOf(*params);
        const int32_t offset = std::clamp(params->offset, 0, 999);
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
            const PixelBuffer fetched = source.FetchPadded(Inflated(block.rect, kReach, kReach));
            std::vector<int64_t> sums;
            for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
                // Adds up one tap at a time over the whole row. A kernel of zeros leaves no taps,
                // and each sample then becomes the offset, limited to 255.
                sums.assign(block.RowSize(), 0);
                for (const Tap& tap : taps) {
                    const uint8_t* from = fetched.At(block.rect.left + tap.dx, y + tap.dy);
                    for (int64_t& sum : sums)
                        sum += tap.products[*from++];
                }
                std::ranges::transform(sums, block.Row(y), [&](int64_t sum) {
                    return static_cast<uint8_t>(std::clamp<int64_t>(Rounded(sum) + offset, 0, 255));
                });
            }
        });
    });
}
