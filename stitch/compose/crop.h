// Private: the rectangle of a canvas that is filled with picture.
#pragma once

#include "stitch/session/picture.h"

// In canvas pixels; right and bottom lie outside. A ring always keeps its full width.
RECT FindCrop(const CoverageMask& mask, int mode);
