// Private to raw/. The detail group: noise reduction, then sharpening.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// To be called when NeedsDenoise or NeedsSharpen. The first two are rectangles 2 and 0 of planeRects. Noise
// reduction works in the memory of `to` and of `spare`; both have room for a YccImage of the size of `from`.
void SharpenAndDenoiseStage(const RawContext& context, const RecordValues& record, DenoiseHandle* handle,
                            PixelBlock from, PixelBlock to, PixelBlock spare);

} // namespace raw
