/*
 * Turns colours into hue, lightness and saturation and back. Both ways cut to whole numbers, so a
 * round trip may lose a little: pure red has lightness 127 and comes back no brighter than 254.
 * Greys carry saturation 0, and HlsToRgb then ignores the hue.
 */
#include "ops/frame/color_models.h"

namespace ops {
namespace {

constexpr double kHlsCircle = 255, kHlsSextant = kHlsCircle / 6;

// Goes round at most once, so the hue must lie within one circle of the range; the callers stray
// by no more than 85.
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
    // {200, 100, 50} has lightness 125 and range 150, so this is 255 * 150 / 250 = 153, and the
    // hue is 42.5 / 3, cut to 14.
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
    // Both are on a scale of 1, and their mean is l / 255.
    const double high = l < 128 ? l * (255 + s) / (255 * 255) : (l + s - l * s / 255) / 255;
    const double low = l / 127.5 - high;
    return {HlsValue(low, high, color.hue + 2 * kHlsSextant), HlsValue(low, high, color.hue),
            HlsValue(low, high, color.hue - 2 * kHlsSextant)};
}

} // namespace ops
