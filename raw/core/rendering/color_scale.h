// Private to raw/. From the camera's samples to linear work colours, on the processor: the camera's white
// balance once for the picture, the record's matrix for each development.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/color.h"

namespace raw {

// Fills wbGains, which also bring whiteLevel to 14 bits.
void ComputeWbGains(RawContext& context);
// For a copy of unscaled samples. The results may pass kMaxSample.
void ApplyWbGains(const RawContext& context, PixelBlock image);
// Scales fullImage. After kIspAborted the next call goes on at the next row.
void ApplyWhiteBalanceGains(RawContext& context, AbortCallback abort);

// While kScaleDirty, the record's scaleMatrix and clipLevels.
void BuildColorScale(const RawContext& context, RecordValues& record);
// Both may be one image.
void ScaleColors(PixelBlock from, PixelBlock to, const FixedMatrix& matrix, const ClipLevels& clip);

} // namespace raw
