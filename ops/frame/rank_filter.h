// Private. The sample of a given rank in the square around each pixel, channel by channel, for samples of 8
// bits.
#pragma once

#include "ops/frame/pixels.h"

namespace ops {

// Rank 1 is the darkest. The source reaches `radius`, at most 127, beyond the target on every side.
void RankFilter(const Pixels& source, int32_t radius, int32_t rank, const Pixels& target);

} // namespace ops
