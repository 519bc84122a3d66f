// Private to raw/. Brush adjustments and graduated filters, on the processor. Both passes work in
// place. Without such adjustments they do nothing.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// On linear samples, straight after Expose.
void LocalExposureStage(RawImageInfo& info, const RecordValues& record, const RecordEdits& edits,
                        PixelBlock image);
// On encoded samples: tone, sharpness, blur, hue and saturation, and the tint that shows a mask.
void LocalAdjustStage(RawImageInfo& info, const RecordValues& record, const RecordEdits& edits,
                      PixelBlock image);

// How far around a pixel the two passes read, in pixels of the view.
int32_t LocalAdjustReach(const RecordEdits& edits, int32_t viewShift);

} // namespace raw
