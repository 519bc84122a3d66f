// Private. Colours by hue, and by luma and differences. Values are 0 to 255 unless noted.
#pragma once

#include "ops/frame/colors.h"

namespace ops {

struct Hls {
    int32_t hue, lightness, saturation; // the circle of hues has 255 steps
    bool operator==(const Hls&) const = default;
};

inline int32_t RgbLightness(Rgb color) {
    return (Largest(color) + Smallest(color)) / 2;
}
Hls RgbToHls(Rgb color);
Rgb HlsToRgb(Hls color);

// Also for samples of more bits.
inline int32_t LumaOf(Rgb color) {
    return (306 * color.red + 601 * color.green + 117 * color.blue) >> 10;
}

struct LumaChroma {
    int32_t luma, redDifference, blueDifference; // grey has differences of 127
};

inline LumaChroma SplitLumaChroma(Rgb color) {
    const int32_t luma = LumaOf(color);
    return {luma, (color.red - luma + 255) >> 1, (color.blue - luma + 255) >> 1};
}

} // namespace ops
