// Private to raw/. What is known of cameras by their make and model.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// Sets the context's offsets and switches for the camera, as the defaults need them.
void ApplyCameraRules(const RawImageInfo& info);
// The offsets that a change of the colour mode starts from.
void ResetColorModeOffsets(const RawImageInfo& info);

} // namespace raw
