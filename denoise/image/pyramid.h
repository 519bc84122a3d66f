// Private: the steps between neighbouring levels of a pyramid.
#pragma once

#include "denoise/image/planes.h"

namespace denoise {

// Makes every level of the channel from its finest one.
void Decompose(ChannelPyramid& channel);

// Rebuilds the low-pass samples of a level, within the extent of its detail plane, from its detail and the
// next coarser level.
void ReconstructLevel(ChannelPyramid& channel, int level);

} // namespace denoise
