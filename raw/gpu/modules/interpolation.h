// Private to raw/. Turns a mosaic in device memory into a full-colour image, in place.
#pragma once

#include "raw/gpu/modules/device_image.h"

namespace raw {

// Applies the gains (blue, green, red, with kFixedOne), cuts back stuck samples, and interpolates by
// homogeneity, block by block. The gain plane is lost. Throws std::bad_alloc before it changes the image.
void LaunchInterpolation(Pixels image, uint32_t pattern, const std::array<uint32_t, kSamplesPerPixel>& gains);

} // namespace raw
