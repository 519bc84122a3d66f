// Private to raw/. The automatic exposure and tone, from the histogram of a record's preview image.
//
// Each measures if its dirty flag is raised and there is a preview. Then it puts in force those results
// whose automatic switches are on, and raises the flags of the tables that this makes stale.
#pragma once

#include "raw/core/context/record.h"

namespace raw {

// The preview is in linear light, before exposure.
int32_t ComputeAutoExposure(ParamRecord& record);
// Shadows, brightness and contrast. The preview is in linear light, after exposure.
int32_t ComputeAutoTone(ParamRecord& record);

} // namespace raw
