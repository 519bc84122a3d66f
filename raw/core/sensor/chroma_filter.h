// Private to raw/. The extra smoothing of colour noise that Panasonic pictures get after demosaicing.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// In place. Images under 5 x 4 pixels stay as they are, and so does any when memory runs out.
void PanasonicChromaFilter(PixelBlock image);

// Nothing once demosaicDone. Without an image, on fullImage.
void ApplyPanasonicFilter(RawContext& context, PixelBlock image = {});

} // namespace raw
