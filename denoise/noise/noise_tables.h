// Private: how strong the noise is at every luminance, from what was counted in a picture.
#pragma once

#include "denoise/noise/noise_config.h"

namespace denoise {

constexpr int kEnergies = 256;

// How many places have a certain energy of detail around them, by the luminance there.
struct Histogram {
    uint32_t* counts;

    uint32_t* Of(int luminance) const { return counts + luminance * kEnergies; }
};

// The histograms of one channel after the other, from the finest level.
void ExtractTables(const Histogram* histograms, LevelCounts levels, NoiseConfig& config);

} // namespace denoise
