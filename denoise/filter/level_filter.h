// Private: filters one level of one channel of a tile.
#pragma once

#include "denoise/noise/noise_map.h"

namespace denoise {

struct LevelFilter {
    int keep; // the share of its own value that a smoothed sample keeps, in 1/256
    bool isLuminance;
    int level;
    uint8_t mode;
    const Plane* coarser; // the next coarser low-pass plane when a low-pass plane is filtered, else null
};

// In place. Throws kDenoiseBadFilter for a mode that doesn't exist.
void FilterLevel(DenoisePool* pool, const Plane& plane, const NoiseMap& noise, const LevelFilter& filter);

} // namespace denoise
