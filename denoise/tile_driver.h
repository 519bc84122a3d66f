// Private: cuts a picture into tiles and denoises them on all processors.
#pragma once

#include "denoise/noise/noise_config.h"
#include "denoise/settings.h"

namespace denoise {

// So many processors work at once in memory that their caches hold. The size depends on their number, and
// with it, slightly, the result.
Size ChooseTileSize(Size image, int processors, const Format& format, const Settings& settings);

// What one tile takes from its pool at most.
size_t TileMemory(Size tile, const Format& format, const Settings& settings);

// Answers 0, the first failure of a tile, or what `progress` answered to stop. `in` and `out` may be the same
// pixels: every tile sees its surroundings as they were. Without an area all of the picture is denoised.
int32_t DenoiseTiles(DenoisePool* pool, const ImageView& in, const ImageView& out, const NoiseConfig& config,
                     const Settings& settings, const DenoiseArea* area, DenoiseProgress progress, void* user);

} // namespace denoise
