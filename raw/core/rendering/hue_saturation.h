// Private to raw/. Hue, saturation and sepia, on the processor and on encoded samples.
#pragma once

#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/color.h"

#include <optional>

namespace raw {

// kSampleCount entries each. The shares of a channel itself and of the largest one, times 128; then the
// reciprocals that find a hue's sextant.
using HueTables = std::array<Buffer<int32_t>, 3>;

void BuildHueSaturationTables(HueTables& tables, int32_t saturation);

struct HueSaturation {
    int32_t hue = 0;                   // -180..180
    const HueTables* tables = nullptr; // null: hue and saturation stay
    int32_t dppSaturation = 0;         // of the recipe
};
// What the record asks for, with tables that are up to date; nothing if its values are out of range.
std::optional<HueSaturation> HueSaturationOf(ParamRecord& record);
FixedMatrix DppSaturationMatrix(int32_t amount);

// Both may be one image.
void ApplyHueSaturation(PixelBlock from, PixelBlock to, const HueSaturation& change);
void ApplySepia(PixelBlock image);

extern const std::array<std::array<uint8_t, kCurvePointCount>, kSamplesPerPixel> kSepiaTables;

} // namespace raw
