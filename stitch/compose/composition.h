// Private: the second half of a stitch: places the pictures, warps and blends them into the result.
#pragma once

#include "stitch/session/session.h"

#include <functional>

// Leaves the result block, the canvas, the crop, and what each picture keeps of the composition. The change
// is carried out first. When it or the composition fails, all that is known of the pictures is as it was
// before.
void ComposePanorama(StitchSession& session, const std::function<void()>& change);
