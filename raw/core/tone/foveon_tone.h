// Private to raw/. Pictures of a sensor with three layers (isX3F) get their fill light and their tone curve
// ahead of the colour scaling; their exposure map leaves the curve out.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/pixels.h"

namespace raw {

// The gain multiplies the cube root of each sample. Without fill light or a gain plane there is only the
// curve. The context's tone tables must be built.
void ApplyFillLightAndToneCurve(const RawContext& context, const RecordValues& record, Pixels image,
                                const int16_t* gainPlane, const int16_t* table);

} // namespace raw
