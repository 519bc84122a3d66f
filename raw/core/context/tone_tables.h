// Private to raw/. The three tables that follow from the exposure that the file asks for.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// clipRampTable takes away the black point and applies a positive exposure. A negative one goes into
// contextExposureCurve (else all zero), which keeps white white; contextToneCurve is the default curve behind
// that. A failure keeps the old tables.
void BuildContextToneTables(RawContext& context);

// A line with the gain as its slope over the first quarter, then the parabola from there to white.
void FillCompression(uint16_t* curve, double gain);

// For samples after a gain of 1 or more: the identity over the first quarter of their range, then a parabola
// to white.
constexpr int32_t kBoostedCount = 2 * kSampleCount;
void FillRollOff(uint16_t* curve, double gain);

} // namespace raw
