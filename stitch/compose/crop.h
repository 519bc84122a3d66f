// Private: the rectangle of a canvas that is filled with picture.
#pragma once

#include "stitch/session/picture.h"

// The largest one that holds no bare pixel, in canvas pixels; right and bottom lie outside. A ring keeps its
// full width where any row allows it.
RECT FindCrop(const CoverageMask& mask, int mode);
