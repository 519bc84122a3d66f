// Private to raw/. The automatic exposure and tone, from the histogram of a record's preview.
//
// Each measures if its dirty flag is raised. Then it puts in force those results whose automatic switches are
// on, and raises the flags of the tables that this makes stale.
#pragma once

#include "raw/core/context/record_values.h"
#include "raw/stages/pixels.h"

namespace raw {

// The preview is in linear light, before exposure.
void ComputeAutoExposure(PixelBlock preview, RecordValues& record);
// Shadows, brightness and contrast. The preview is in linear light, after exposure.
void ComputeAutoTone(PixelBlock preview, RecordValues& record);

} // namespace raw
