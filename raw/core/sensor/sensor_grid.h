// Private to raw/. Two ways from the sensor's grid to another.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Turns a fullImage with a diagonal grid upright; its corners become black. A failure keeps the old one.
void FujiRotate45(RawContext& context);

// Averages the visible mosaic in rawSamples down to `out`, as the sensor lies. Refuses a scale below twice
// the pixel aspect, and an output that needs more samples than there are.
bool CfaAreaDownscale(const RawContext& context, PixelBlock out, double scale);

} // namespace raw
