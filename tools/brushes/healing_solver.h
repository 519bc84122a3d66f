// Private: makes painted pixels keep their differences among each other, which are the texture, and meet the
// unpainted pixels around them. Each painted row and column is a tridiagonal system: the rows are solved
// exactly, then columns and rows refine that in turn by conjugate gradients.
#pragma once

#include "tools/brushes/patch.h"

namespace tools::brushes {

// So far from a painted pixel count the unpainted ones as its surroundings.
constexpr int32_t kHealingMargin = 2;

// Both have the same rectangle, which has the margin wherever the layer has it. Pixels whose coverage is 0
// are unpainted; those between painted ones come back changed too.
void SolveHealing(const Patch& coverage, Patch& pixels);

} // namespace tools::brushes
