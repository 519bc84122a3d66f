// Private: what the denoiser type and the tuner levels of a handle mean for the filters.
#pragma once

#include <cstdint>

namespace denoise {

constexpr int kScales = 4;

// Of the luminance or the two colour channels; the arrays have an entry for every scale from the finest.
struct GroupSettings {
    int32_t scales;
    int32_t noiseFactor[kScales]; // 256 is 1
    int32_t reduction[kScales];   // 256 is all
    int32_t detailGain[kScales];  // 256 is 1
    uint8_t mode[kScales];        // of the level filter; 0 leaves the scale alone
};

struct Settings {
    GroupSettings luminance, chrominance;

    const GroupSettings& Of(int channel) const { return channel == 0 ? luminance : chrominance; }
};

} // namespace denoise
