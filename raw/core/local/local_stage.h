// Private to raw/. Brush adjustments and graduated filters, on the processor. Both passes work on the
// record's preview in preview mode, else on its image, which is rectangle 5 of planeRects. Without such
// adjustments they do nothing.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// On linear samples, straight after ApplyExposureTables.
int32_t LocalExposureStage(RawImageInfo& info, ParamRecord& record);
// On encoded samples: tone, sharpness, blur, hue and saturation, and the tint that shows a mask.
int32_t LocalAdjustStage(RawImageInfo& info, ParamRecord& record);

// How far around a pixel the two passes read, in pixels of the view.
int32_t LocalAdjustReach(const ParamRecord& record);

} // namespace raw
