// Private. Grows a selection: every pixel stamps its value on a square, and the stamps are united.
#pragma once

#include "ops/selection/masks.h"
#include "ops/selection/window_sums.h"

namespace ops {

// Gives any part of a selection, which need not exist as a whole: its corner is (0, 0), and it is 0 outside.
// All cores call it.
using SelectionValues = std::function<PixelBuffer(const RECT& part)>;

// The block is 0 at first, and in the coordinates of the selection. Partial values are united in the order of
// a grid of `blockSize`.
void StampBlock(const Pixels& block, const SelectionValues& selection, SIZE blockSize, Square square);

// `values` has the rectangle and the grid of `selection`. The result is larger by `square.before` on every
// side.
OwnedLayer StampSquares(ZelLayer* selection, const SelectionValues& values, Square square,
                        const Progress& progress);

} // namespace ops
