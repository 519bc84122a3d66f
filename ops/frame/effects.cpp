/*
 * Works sample by sample on byte buffers: one function merges a second buffer into the target row
 * by row, the other reduces a buffer to one mean per channel.
 */
#include "ops/frame/effects.h"

#include "platform/vector_code.h"

namespace ops {
namespace {

template <Keep kKeep>
VECTOR_CODE void KeepInRow(uint8_t* __restrict row, const uint8_t* other, size_t count) {
    for (size_t i = 0; i < count; ++i)
        row[i] = kKeep == Keep::kDarker ? std::min(row[i], other[i]) : std::max(row[i], other[i]);
}

} // namespace

void KeepExtremes(const Pixels& target, const Pixels& other, Keep keep) {
    // Choosing the instantiation once keeps the comparison out of the inner loop.
    const auto keepInRow = keep == Keep::kDarker ? KeepInRow<Keep::kDarker> : KeepInRow<Keep::kLighter>;
    for (int32_t y = target.rect.top; y < target.rect.bottom; ++y)
        keepInRow(target.Row(y), other.At(target.rect.left, y), target.RowSize());
}

void StoreMean(const Pixels& pixels, uint8_t* mean) {
    int32_t sums[kChannels] = {};
    pixels.ForEachPixel([&](const uint8_t* pixel) {
        for (int32_t i = 0; i < pixels.pixelSize; ++i)
            sums[i] += pixel[i];
    });
    // An empty rectangle divides by 1, not 0; samples 10 and 13 give 23 / 2 = 11.
    for (int32_t i = 0; i < pixels.pixelSize; ++i)
        mean[i] = static_cast<uint8_t>(sums[i] / std::max(pixels.Width() * pixels.Height(), 1));
}

} // namespace ops
