// Private to raw/. The finishing stages that treat each colour by itself: per-hue adjustment and monochrome.
#pragma once

#include "raw/core/context/record_values.h"
#include "raw/stages/kernels/color.h"
#include "raw/stages/kernels/hue.h"
#include "raw/stages/pixels.h"

namespace raw {

bool IsColorAdjustActive(const ColorAdjustment& values);

// The values are -100..100: eight hues, eight saturations, eight lightnesses, each for red, orange, yellow,
// green, aqua, blue, purple and magenta. A hue between two classes gets a blend of theirs; grey never
// changes.
void ApplyColorAdjustment(Pixels image, const ColorAdjustment& values);
ColorAmounts AmountsOf(const ColorAdjustment& values);

// Only the weights' proportions count. Nothing happens when they sum to 0.
void MonoMixImage(Pixels image, int32_t red, int32_t green, int32_t blue);
std::optional<GrayWeights> GrayWeightsOf(int32_t red, int32_t green, int32_t blue);

} // namespace raw
