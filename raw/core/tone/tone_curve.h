// Private to raw/. The finishing tone curve: four amounts of -100..100 that lift or lower the middle tones of
// all channels, of red, of green and of blue. Black and white stay.
#pragma once

#include "raw/core/context/pixel_walk.h"

#include <vector>

namespace raw {

using ToneCurveAmounts = std::array<int32_t, 4>; // by IspChannel

// kSampleCount entries for blue, then for green, then for red.
std::vector<uint16_t> BuildToneCurveTables(const ToneCurveAmounts& amounts);
// Nothing when all amounts are 0.
void ToneCurveStage(PixelBlock image, const ToneCurveAmounts& amounts);

} // namespace raw
