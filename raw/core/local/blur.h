// Private to raw/. The blur of a brush adjustment or a graduated filter.
#pragma once

#include "raw/stages/pixels.h"

namespace raw {

// In place, with a sigma of at most 50 pixels. Taps beyond the image are left out, and so are their weights.
void LocalGaussianBlur(Pixels image, double sigma, int32_t radius);

} // namespace raw
