// Private to raw/. The spot and healing points of a record.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Chooses the point's source in the full image, which it finishes first. False for a point outside the
// picture or without a radius.
bool AutoPickHealingSource(RawImageInfo& info, AbortCallback abort, SpotPoint& point);

// In place, before the lens stage. Without points it does nothing. It chooses the sources that are still
// open, and keeps what it has solved.
void SpotHealingStage(RawImageInfo& info, const RecordValues& record, RecordEdits& edits,
                      std::list<SolvedPatch>& solved, PixelBlock image);

// A rectangle of the uncorrected picture with all that healing it reads; not cut to the picture.
Rect WidenedForSpots(const RecordEdits& edits, int32_t viewShift, Rect rect);

} // namespace raw
