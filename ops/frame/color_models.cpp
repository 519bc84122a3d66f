#include "ops/frame/color_models.h"

namespace ops {
namespace {

constexpr double kHlsCircle = 255, kHlsSextant = kHlsCircle / 6;

double IntoCircle(double hue) {
    return hue > kHlsCircle ? hue - kHlsCircle : hue < 0 ? hue + kHlsCircle : hue;
}

// One channel, which moves between `low` and `high` as the hue goes round.
int32_t HlsValue(double low, double high, double hue) {
    hue = IntoCircle(hue);
    double value = low;
    if (hue < kHlsSextant)
        value = low + (high - low) * hue / kHlsSextant;
    else if (hue < 3 * kHlsSextant)
        value = high;
    else if (hue < 4 * kHlsSextant)
        value = low + (high - low) * (4 * kHlsSextant - hue) / kHlsSextant;
    return static_cast<int32_t>(value * 255);
}

} // namespace

Hls RgbToHls(Rgb color) {
    const int32_t max = Largest(color), min = Smallest(color), lightness = RgbLightness(color);
    if (max == min)
        return {0, lightness, 0};
    const double range = max - min;
    const double saturation = 255 * range / (lightness < 128 ? max + min : 511 - max - min);
    const double sextants = color.red == max     ? (color.green - color.blue) / range
                            : color.green == max ? (color.blue - color.red) / range + 2
                                                 : (color.red - color.green) / range + 4;
    return {static_cast<int32_t>(IntoCircle(kHlsSextant * sextants)), lightness,
            static_cast<int32_t>(saturation)};
}

Rgb HlsToRgb(Hls color) {
    if (color.saturation == 0)
        return {color.lightness, color.lightness, color.lightness};
    const double l = color.lightness, s = color.saturation;
    const double high = l < 128 ? l * (255 + s) / (255 * 255) : (l + s - l * s / 255) / 255;
    const double low = l / 127.5 - high;
    return {HlsValue(low, high, color.hue + 2 * kHlsSextant), HlsValue(low, high, color.hue),
            HlsValue(low, high, color.hue - 2 * kHlsSextant)};
}

Hsv RgbToHsv(Rgb color) {
    const int32_t max = Largest(color), range = max - Smallest(color);
    const int32_t saturation = max ? (255 * range + max / 2) / max : 0;
    if (saturation == 0)
        return {0, 0, max};
    const auto degrees = [&](int32_t difference) { return (range / 2 + 60 * difference) / range; };
    const int32_t hue = color.red == max     ? degrees(color.green - color.blue)
                        : color.green == max ? degrees(color.blue - color.red) + 120
                                             : degrees(color.red - color.green) + 240;
    return {hue < 0 ? hue + 360 : hue, saturation, max};
}

Rgb HsvToRgb(Hsv color) {
    const int32_t s = color.saturation, v = color.value;
    if (s == 0)
        return {v, v, v};
    constexpr int32_t kOne = 255 * 60;
    const int32_t hue = color.hue % 360, within = hue % 60;
    const int32_t lowest = ((255 - s) * v + 127) / 255;
    const int32_t falling = ((kOne - s * within) * v + kOne / 2) / kOne;
    const int32_t rising = ((kOne - s * (60 - within)) * v + kOne / 2) / kOne;
    return ColorInSextant(hue / 60, v, hue / 60 % 2 ? falling : rising, lowest);
}

} // namespace ops
