// Private to raw/. The values that the stages work with: a record's own, moved by the camera's base values
// and the offsets of the colour mode. Each has the form of the record's field.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// 0 gives the base; -100 and 100 give themselves.
int32_t MoveTowardLimit(int32_t value, int32_t base);

float GetExposureGain(const RawContext& context, const RecordValues& record);
float GetEffectiveBrightness(const RawContext& context, const RecordValues& record);
float GetEffectiveShadows(const RawContext& context, const RecordValues& record);
float GetEffectiveFillLight(const RecordValues& record);
float GetEffectiveContrast(const RecordValues& record);
int32_t GetEffectiveSaturation(const RecordValues& record);
int32_t GetEffectiveSharpness(const RecordValues& record);
ColorAdjustment GetEffectiveColorAdjustment(const RecordValues& record);

} // namespace raw
