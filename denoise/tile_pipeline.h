// Private: denoises one tile of a picture.
#pragma once

#include "denoise/noise/noise_config.h"
#include "denoise/settings.h"

namespace denoise {

// What a tile reads around itself, at the finest level.
inline int ContextOf(LevelCounts levels) {
    return 8 << (levels.Most() - 1);
}

// Reads the tile and its surroundings from `source` and writes the tile, as far as it lies in the picture,
// into `destination`. Throws a CodedError; the destination is unchanged then.
void DenoiseTile(DenoisePool* pool, const ImageView& source, const ImageView& destination, const Rect& tile,
                 const NoiseConfig& config, const Settings& settings);

} // namespace denoise
