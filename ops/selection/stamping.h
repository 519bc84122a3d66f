// Private. Grows a selection: every pixel stamps its value on a square, and the stamps are united.
#pragma once

#include "ops/selection/masks.h"
#include "ops/selection/window_sums.h"

namespace ops {

// The result is larger than the selection by `square.before` on every side.
OwnedLayer StampSquares(HANDLE selection, Square square, const Progress& progress);

} // namespace ops
