/*
 * Counts how often each sample value occurs, with every core adding to a table of its own during
 * the block scan. The depth selects one instantiation of Count beforehand, so the loops know
 * sample type and channel number at compile time. The tables are added up only when the scan is
 * over.
 */
#include "ops/frame/histogram.h"

namespace ops {
namespace {

using ChannelCounts = std::array<Histogram, kChannels>;

// `coverage` has no data when every pixel counts.
template <class Sample, int32_t kSamples>
void Count(const Pixels& block, const Pixels& coverage, ChannelCounts& counts) {
    const int32_t width = block.Width();
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
        const Sample* pixel = block.Row<Sample>(y);
        const uint8_t* covered = coverage.data ? coverage.Row(y) : nullptr;
        // The shift below keeps the high byte of a 16-bit sample, so 0x04FF counts as 4; for bytes
        // it is 0.
        for (int32_t x = 0; x < width; ++x, pixel += kSamples) {
            if (covered && !covered[x])
                continue;
#pragma GCC unroll 3
            for (int32_t channel = 0; channel < kSamples; ++channel)
                ++counts[channel][pixel[channel] >> 8 * (sizeof(Sample) - 1)];
        }
    }
}

auto CounterFor(int32_t bitsPerPixel) {
    switch (bitsPerPixel) {
    case kPixel8:
        return Count<uint8_t, 1>;
    case kPixel16:
        return Count<uint16_t, 1>;
    case kPixel24:
        return Count<uint8_t, kChannels>;
    case kPixel48:
        return Count<uint16_t, kChannels>;
    }
    // Thrown before the scan starts, for 32 bits among others.
    throw CodedError(kImagingArgument);
}

} // namespace

Histograms LayerHistogram(ZelLayer* layer, const Progress& progress) {
    const int32_t bits = DepthOf(layer);
    const auto count = CounterFor(bits);
    const auto mask = bits == kPixel8 || bits == kPixel24 ? MaskReader(layer) : nullptr;

    PerCore<ChannelCounts> counts;
    ScanBlocks(layer, {.progress = progress, .cancelEvery = 1}, [&](const Pixels& block) {
        counts.Use([&](ChannelCounts& own) {
            if (mask)
                count(block, mask->Fetch(block.rect), own);
            else
                count(block, {}, own);
        });
    });

    Histograms sums;
    for (const ChannelCounts& own : counts.All())
        for (int32_t channel = 0; channel < kChannels; ++channel)
            for (int32_t value = 0; value < 256; ++value) {
                sums.channels[channel][value] += own[channel][value];
                sums.pooled[value] += own[channel][value];
            }
    // Grey samples were counted in channel 0 alone, so the pooled counts equal that channel and
    // can stand for all three. This has to follow the summing.
    if (bits <= kPixel16)
        sums.channels.fill(sums.pooled);
    return sums;
}

} // namespace ops
