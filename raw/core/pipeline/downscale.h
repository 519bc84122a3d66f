// Private to raw/. Parts of the full image and of its gain plane at the scale of a view.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Fills `out` from the picture's pixel left, top on. Each pixel is the mean of 2^shift by 2^shift; at full
// size, pixels that are not square are stretched. Beyond its edge the image repeats itself.
void CopyFromFullImage(const RawContext& context, int32_t left, int32_t top, int32_t shift, PixelBlock out);
// The same, but a host's pixels that still wait for their hook are reduced first and converted then.
void BoxDownscaleHost(const RawContext& context, int32_t left, int32_t top, int32_t shift, PixelBlock out);

bool HasGainPlane(const RawContext& context);
// The same for fillLightSource.
void DownscaleGainPlane(const RawContext& context, int32_t left, int32_t top, int32_t shift, int16_t* out,
                        Size size);
// Gives the record's new preview its gain plane, if there is one. It is made in `kept`, unless that holds it
// already.
void ShowGainPlane(const RawContext& context, ParamRecord& record, Buffer<int16_t>& kept);

} // namespace raw
