// Private to raw/. A pixel of blue, green, red as hue, saturation and value, in place.
#pragma once

#include "raw/stages/pixels.h"

namespace raw {

constexpr int32_t kHueCircle = 36000; // hundredths of a degree; red is 0 and green 12000
constexpr int32_t kHueSector = kHueCircle / 6;

// Saturation and value are 0 to kMaxSample. Grey has hue 0.
inline void RgbToHsv16(uint16_t* pixel) {
    const int32_t blue = pixel[kBlueChannel], green = pixel[kGreenChannel], red = pixel[kRedChannel];
    const int32_t value = std::max({blue, green, red}), range = value - std::min({blue, green, red});
    int32_t hue = 0, saturation = 0;
    if (range > 0) {
        const int32_t sectors = value == red     ? 6 * range + green - blue
                                : value == green ? 2 * range + blue - red
                                                 : 4 * range + red - green;
        hue = static_cast<int32_t>((int64_t{sectors} * kHueSector + range / 2) / range % kHueCircle);
        saturation = (range * kMaxSample + value / 2) / value;
    }
    pixel[0] = static_cast<uint16_t>(hue);
    pixel[1] = static_cast<uint16_t>(saturation);
    pixel[2] = static_cast<uint16_t>(value);
}

inline void HsvToRgb16(uint16_t* pixel) {
    const int32_t hue = pixel[0] % kHueCircle, value = pixel[2];
    const int32_t range = (value * ClampSample(pixel[1]) + kMaxSample / 2) / kMaxSample;
    // A channel is full within a sector of its own hue, and falls off over the next.
    const auto channel = [&](int32_t ownHue) {
        const int32_t apart = hue > ownHue ? hue - ownHue : ownHue - hue;
        const int32_t fall = std::clamp(std::min(apart, kHueCircle - apart) - kHueSector, 0, kHueSector);
        return static_cast<uint16_t>(value - (range * fall + kHueSector / 2) / kHueSector);
    };
    pixel[kBlueChannel] = channel(4 * kHueSector);
    pixel[kGreenChannel] = channel(2 * kHueSector);
    pixel[kRedChannel] = channel(0);
}

} // namespace raw
