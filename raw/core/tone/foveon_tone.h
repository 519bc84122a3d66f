// Private to raw/. Pictures of a sensor with three layers (isX3F) get their fill light and their tone curve
// ahead of the colour scaling; their exposure map leaves the curve out.
#pragma once

#include "raw/stages/pixels.h"

namespace raw {

// The gain multiplies the cube root of each sample. Without a gain plane or its table there is only the
// curve.
void ApplyFillLightAndToneCurve(Pixels image, const int16_t* gainPlane, const int16_t* table,
                                const uint16_t* curve);

} // namespace raw
