// Private: measures how noisy a picture is.
#pragma once

#include "denoise/noise/noise_config.h"

namespace denoise {

// Lays the configuration out for the levels and fills it. Throws a CodedError; the layout stays then.
void EstimateNoise(DenoisePool* pool, const ImageView& image, LevelCounts levels, NoiseConfig& config);

} // namespace denoise
