// Colours by channels and by hue, which the editing tools mix in the same way. Values are 0 to 255 unless
// noted.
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

// The bytes lie as blue, green, red. The casts wrap, so 256 would be stored as 0; channels must be
// brought into 0 to 255 before.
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
    // Sextant 0, and any number outside 1 to 5.
    return {largest, between, smallest};
}

struct Hsv {
    int32_t hue; // degrees
    int32_t saturation, value;
    bool operator==(const Hsv&) const = default;
};

// For {200, 100, 50} the range is 150, the saturation (38250 + 100) / 200 = 191 and the hue (75 +
// 3000) / 150 = 20. When channels share the maximum, red goes before green and green before blue.
inline Hsv RgbToHsv(Rgb color) {
    const int32_t max = Largest(color), range = max - Smallest(color);
    const int32_t saturation = max ? (255 * range + max / 2) / max : 0;
    // With channels up to 255 this is 0 only when the range is, so the divisions by range below
    // are never by zero.
    if (saturation == 0)
        return {0, 0, max};
    const auto degrees = [&](int32_t difference) { return (range / 2 + 60 * difference) / range; };
    const int32_t hue = color.red == max     ? degrees(color.green - color.blue)
                        : color.green == max ? degrees(color.blue - color.red) + 120
                                             : degrees(color.red - color.green) + 240;
    return {hue < 0 ? hue + 360 : hue, saturation, max};
}

// The hue must not be negative; 360 counts as 0. {20, 191, 200} gives a lowest of 50 and a rising
// of 100, so {200, 100, 50} again.
inline Rgb HsvToRgb(Hsv color) {
    const int32_t s = color.saturation, v = color.value;
    if (s == 0)
        return {v, v, v};
    constexpr int32_t kOne = 255 * 60;
    const int32_t hue = color.hue % 360, within = hue % 60;
    const int32_t lowest = ((255 - s) * v + 127) / 255;
    const int32_t falling = ((kOne - s * within) * v + kOne / 2) / kOne;
    const int32_t rising = ((kOne - s * (60 - within)) * v + kOne / 2) / kOne;
    // The middle channel climbs in even sextants and drops in odd ones.
    return ColorInSextant(hue / 60, v, hue / 60 % 2 ? falling : rising, lowest);
}

} // namespace ops
