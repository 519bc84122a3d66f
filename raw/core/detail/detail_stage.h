// Private to raw/. The detail group: noise reduction, then sharpening.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// From the record's image, as the lens stage left it (planeSizes[2]), into imageAux[0] (planeSizes[0]). To be
// called when NeedsDenoise or NeedsSharpen. Noise reduction also overwrites imageAux[1]; both have room for a
// YccImage of the first size.
int32_t SharpenAndDenoiseStage(const RawContext& context, ParamRecord& record);

} // namespace raw
