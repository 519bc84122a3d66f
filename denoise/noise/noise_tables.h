// Private: how strong the noise is at every luminance, from what was counted in a picture.
#pragma once

#include "denoise/noise/noise_config.h"

namespace denoise {

constexpr int kEnergies = 256;

// How many places have a certain energy of detail around them, by the luminance there. Behind the energies
// stands how many have more.
struct Histogram {
    static constexpr int kStride = kEnergies + 1;
    uint32_t* counts;

    uint32_t* Of(int luminance) const { return counts + luminance * kStride; }
};

// Whether the noise is so strong that most places have more energy than was counted. The few others would
// pass for all of the noise. Even of a photograph full of texture most places have less.
bool IsBeyondScale(const Histogram& finestLuminance);

// The histograms of one channel after the other, from the finest level, with energies in steps of a power
// of 2.
void ExtractTables(const Histogram* histograms, LevelCounts levels, int stepLog2, NoiseConfig& config);

} // namespace denoise
