// Private to raw/. Removes a round blemish: a patch from two radii away is copied over it, and then corrected
// so that it keeps its own texture and joins its new surroundings without a seam.
#pragma once

#include "raw/core/context/record_edits.h"
#include "raw/stages/pixels.h"

#include <list>

namespace raw {

// How many pixels beyond its box healing reads.
constexpr int32_t kHealBorder = 2;

// Around the point's circle; not cut to any image.
Rect BoxOf(const SpotPoint& point);
// That box where the point's source lies.
Rect SourceBoxOf(const SpotPoint& point);

// The most similar of the eight patches around the point. Those that lie wholly in the image come first, then
// those without another spot; where all have one, the one that stands out least.
int32_t FindSpotSource(PixelView<const uint16_t> image, const SpotPoint& point);

// The radius is at least 2. Circle and source may leave the image. The time grows with the cube of the
// radius, so the abort callback is asked between the lines of the solver, and a patch that is in `solved` is
// taken from there. The one used is first in that list afterwards.
void HealSpot(Pixels image, const SpotPoint& point, std::list<SolvedPatch>& solved, AbortCallback abort);

} // namespace raw
