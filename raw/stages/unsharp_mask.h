// Private to raw/. Sharpening: what a pixel's luminance has over its blurred surroundings is added again.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/kernels/sharpen.h"

namespace raw {

bool NeedsSharpen(const RawContext& context, const RecordValues& record);
// A negative amount softens, at most as far as the blur itself.
Sharpening SharpeningOf(int32_t amount, int32_t viewShift);
// That of the record's effective sharpness, with the colour mode's offset while
// switches.isDefaultDenoiseSharp, as the record's three unsharp-mask values change it.
Sharpening SharpeningOf(const RawContext& context, const RecordValues& record);

// The destination is the source itself, or a separate image that takes the window at x0, y0 in the source.
// The source's edge is not sharpened as far as the blur reaches. A window that sticks out is
// kIspBadArgument.
void UnsharpMaskStage(Pixels source, Pixels destination, int32_t x0, int32_t y0,
                      const Sharpening& sharpening);

} // namespace raw
