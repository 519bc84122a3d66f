// Private: the arithmetic on blocks that the level filter calls for every block.
#pragma once

#include "denoise/plain_kernels.h"

namespace denoise {

using plain::AccumulateBlock;
using plain::AccumulateWindow;
using plain::BlendTowardCoarse;
using plain::BlendTowardValue;
using plain::BlockDistance;
using plain::Statistics;
using plain::WindowDistances;
using plain::WriteBack;

} // namespace denoise
