// Private. Colours by hue, and by luma and differences. Values are 0 to 255 unless noted.
#pragma once

#include <algorithm>
#include <cstdint>

namespace ops {

struct Rgb {
    int32_t red, green, blue;
    bool operator==(const Rgb&) const = default;
};

// Of a 24-bit pixel.
inline Rgb RgbAt(const uint8_t* pixel) {
    return {pixel[2], pixel[1], pixel[0]};
}

inline void Store(uint8_t* pixel, Rgb color) {
    pixel[0] = static_cast<uint8_t>(color.blue);
    pixel[1] = static_cast<uint8_t>(color.green);
    pixel[2] = static_cast<uint8_t>(color.red);
}

inline int32_t Largest(Rgb color) {
    return std::max(color.red, std::max(color.green, color.blue));
}

inline int32_t Smallest(Rgb color) {
    return std::min(color.red, std::min(color.green, color.blue));
}

// Three values dealt to the channels as a sixth of the circle of hues has them, counted from red.
inline Rgb ColorInSextant(int32_t sextant, int32_t largest, int32_t between, int32_t smallest) {
    switch (sextant) {
    case 1:
        return {between, largest, smallest};
    case 2:
        return {smallest, largest, between};
    case 3:
        return {smallest, between, largest};
    case 4:
        return {between, smallest, largest};
    case 5:
        return {largest, smallest, between};
    }
    return {largest, between, smallest};
}

struct Hls {
    int32_t hue, lightness, saturation; // the circle of hues has 255 steps
    bool operator==(const Hls&) const = default;
};

inline int32_t RgbLightness(Rgb color) {
    return (Largest(color) + Smallest(color)) / 2;
}
Hls RgbToHls(Rgb color);
Rgb HlsToRgb(Hls color);

struct Hsv {
    int32_t hue; // degrees
    int32_t saturation, value;
    bool operator==(const Hsv&) const = default;
};

Hsv RgbToHsv(Rgb color);
Rgb HsvToRgb(Hsv color);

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
