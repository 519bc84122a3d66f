// Private to raw/. The tone curve that four amounts and three dividing points describe.
#pragma once

#include "raw/records.h"

#include <array>

namespace raw {

using PercentCurve = std::array<double, 101>; // 0..100 at every whole percent

double CurveAt(const PercentCurve& curve, double percent);

// Takes any values, and limits them.
PercentCurve BuildHighlightsShadowsCurve(const HighlightsShadowsParam& given);

} // namespace raw
