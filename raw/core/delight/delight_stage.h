// Private to raw/. Delight: tone mapping that lifts dark surroundings and keeps their detail.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// In place, on ImageInWork(record), after ColorSpaceStage. It does nothing while delightFlags is 0. It
// analyses a neutral development of a work copy, so other pipelines run inside the one that calls it.
int32_t DelightStage(RawImageInfo& info, ParamRecord& record, PixelBlock image);

} // namespace raw
