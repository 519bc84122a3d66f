// Private: the second half of a stitch: places the pictures, warps and blends them into the result.
#pragma once

#include "stitch/session/session.h"

// Leaves the result block, the canvas, the crop, and what each picture keeps of the composition. A fine-tune
// gets everything back as it was when the composition fails.
void ComposePanorama(StitchSession& session, bool fineTuning);
