// Private to raw/. Delight: tone mapping that lifts dark surroundings and keeps their detail.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// In place, after ColorSpaceStage. It does nothing while delightFlags is 0. It analyses a neutral development
// of a copy of the record, so other pipelines run inside the one that calls it.
void DelightStage(RawImageInfo& info, const ParamRecord& record, PixelBlock image);

} // namespace raw
