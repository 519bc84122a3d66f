// Private to raw/. Hue, saturation and sepia, on the processor and on encoded samples.
#pragma once

#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/color.h"

namespace raw {

// kSampleCount entries each. The shares of a channel itself and of the largest one, times 128; then the
// reciprocals that find a hue's sextant.
using HueTables = std::array<Buffer<int32_t>, 3>;

void BuildHueSaturationTables(HueTables& tables, int32_t saturation);
void UpdateHueSaturationTables(ParamRecord& record); // while kHueSatDirty

// The record's hue and its recipe's together, -180..180.
int32_t CombinedHue(const RecordValues& record);
bool HasValidHueAndSaturation(const RecordValues& record);
FixedMatrix DppSaturationMatrix(int32_t amount);

// All three work in place.
void ApplyHueSaturation(PixelBlock image, int32_t hue, const HueTables& tables);
void ApplyDppSaturation(PixelBlock image, int32_t amount);
void ApplySepia(PixelBlock image);

// From imageAux[0] into imageAux[1], which is always written; in preview mode on previewImage in place.
int32_t HueSaturationCpu(ParamRecord& record);

extern const std::array<std::array<uint8_t, kCurvePointCount>, kSamplesPerPixel> kSepiaTables;

} // namespace raw
