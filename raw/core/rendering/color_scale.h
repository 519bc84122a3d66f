// Private to raw/. From the camera's samples to linear work colours, on the processor: the camera's white
// balance once for the picture, the record's matrix for each development.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Fills wbGains, which also bring whiteLevel to 14 bits.
void ComputeWbGains(RawContext& context);
// The same for the record's own multipliers, into its recordWbGains.
void SetRegionGains(const RawContext& context, RecordValues& record);
// For a copy of unscaled samples. The results may pass kMaxSample.
void ApplyWbGains(const RawContext& context, PixelBlock image);
// Scales fullImage. After kIspAborted the next call goes on at the next row.
int32_t ApplyWhiteBalanceGains(RawContext& context, ParamRecord& record);

// The record's gains, and while kScaleDirty its scaleMatrix and clipLevels.
void BuildColorScale(const RawContext& context, RecordValues& record);
// From sourceImage into image; in preview mode on previewImage in place.
int32_t ScaleColorsStage(const RawContext& context, ParamRecord& record);

} // namespace raw
