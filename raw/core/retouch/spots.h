// Private to raw/. The spot and healing points of a record.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Chooses the point's source in the full image, which it finishes first. kIspBadArgument for a point outside
// the picture or without a radius.
int32_t AutoPickHealingSource(RawImageInfo& info, ParamRecord& record, SpotPoint& point);

// In place, on ImageInWork(record), before the lens stage. Without points it does nothing.
int32_t SpotHealingStage(RawImageInfo& info, ParamRecord& record, PixelBlock image);

// A rectangle of the uncorrected picture with all that healing it reads; not cut to the picture.
Rect WidenedForSpots(const ParamRecord& record, Rect rect);

} // namespace raw
