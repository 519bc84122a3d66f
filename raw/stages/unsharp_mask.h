// Private to raw/. Sharpening: what a pixel's luminance has over its blurred surroundings is added again.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/kernels/sharpen.h"

namespace raw {

// The record's effective sharpness, with the colour mode's offset while switches.isDefaultDenoiseSharp.
int32_t SharpenAmount(const RawContext& context, const RecordValues& record);
bool NeedsSharpen(const RawContext& context, const RecordValues& record);
Sharpening SharpeningOf(int32_t amount, int32_t viewShift);

// The destination is the source itself, or a separate image that takes the window at x0, y0 in the source.
// The source's outermost two pixels are not sharpened. A window that sticks out is kIspBadArgument.
int32_t UnsharpMaskStage(Pixels source, Pixels destination, int32_t x0, int32_t y0, int32_t amount,
                         int32_t viewShift);

} // namespace raw
