// Private to raw/. What the stages that go by hue do to one pixel, on the processor and on the device alike.
#pragma once

#include "raw/core/context/pixel_walk.h"
#include "raw/stages/hsv.h"

#include <cmath>

namespace raw {

// ---- Hue and saturation

constexpr int32_t kSextant = 60, kHalfTurn = 180, kTurn = 360;
constexpr int32_t kShareBits = 7, kReciprocalBits = 26;
constexpr int32_t kSixtieth = 1092; // of 65536

// For each sextant, the channel that is largest, the one between, and the smallest.
constexpr int kChannelOrder[6][3] = {{2, 1, 0}, {1, 2, 0}, {1, 0, 2}, {0, 1, 2}, {0, 2, 1}, {2, 0, 1}};

// Angles are degrees times the chroma.
inline void RotateHue(int32_t* color, int32_t high, int32_t low, int32_t hue, const int32_t* reciprocals) {
    const int32_t chroma = high - low, width = kSextant * chroma;
    const int32_t own = color[2] == high   ? color[1] - color[0]
                        : color[1] == high ? color[0] - color[2] + 2 * chroma
                                           : color[2] - color[1] - 2 * chroma;
    int32_t angle = chroma * hue + kSextant * own;
    if (angle < 0)
        angle += kTurn * chroma;
    auto sextant = static_cast<int32_t>(int64_t{reciprocals[chroma]} * angle >> kReciprocalBits);
    for (angle -= width * sextant; angle > width; angle -= width)
        ++sextant;
    if (sextant % 2 == 0)
        angle = width - angle;
    const int* order = kChannelOrder[sextant % 6];
    color[order[0]] = high;
    color[order[1]] = high - ((angle * kSixtieth + (1 << 15)) >> 16);
    color[order[2]] = low;
}

// The tables are the three of HueTables.
inline void TurnAndSaturate(uint16_t* pixel, int32_t hue, const int32_t* ownShares,
                            const int32_t* largestShares, const int32_t* reciprocals) {
    int32_t color[] = {ClampSample(pixel[0]), ClampSample(pixel[1]), ClampSample(pixel[2])};
    const auto [low, high] = std::minmax({color[0], color[1], color[2]});
    if (low == high)
        return;
    if (hue != 0)
        RotateHue(color, high, low, hue, reciprocals);
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = ClampSample((ownShares[color[c]] + largestShares[high]) >> kShareBits);
}

// ---- The adjustment of each class of colours

using ColorAmounts = std::array<float, kIspColorAdjustmentCount>; // -1..1

// The middle of each class, and red's once more.
constexpr int32_t kClassHues[kColorClassCount + 1] = {0,     3000,  6250,  10750,     16250,
                                                      21500, 27000, 32250, kHueCircle};

// Gives the pixel's new hue, saturation and value, or false if it stays as it is.
inline bool FindAdjustedColor(const uint16_t* pixel, const ColorAmounts& amounts, uint16_t* hsv) {
    constexpr float kFullTurn = 3000;
    constexpr float kFullDarkening = 0.5f;
    std::copy_n(pixel, kSamplesPerPixel, hsv);
    RgbToHsv16(hsv);
    int32_t below = 0;
    while (hsv[0] >= kClassHues[below + 1])
        ++below;
    const float way = float(hsv[0] - kClassHues[below]) / float(kClassHues[below + 1] - kClassHues[below]);
    const auto blended = [&](int32_t group) {
        const float* classes = &amounts[group * kColorClassCount];
        return classes[below] * (1 - way) + classes[(below + 1) % kColorClassCount] * way;
    };
    const float turn = blended(0), saturation = blended(1), lightness = blended(2);
    if (hsv[1] == 0 || (turn == 0 && saturation == 0 && lightness == 0))
        return false;

    // The lightness fades out towards grey, where the hue is mere noise, and never pushes into clipping.
    const float room = lightness > 0 ? 1 - float(hsv[2]) / kMaxSample : kFullDarkening;
    hsv[2] = ClampSample(std::lround(hsv[2] * (1 + lightness * room * hsv[1] / kMaxSample)));
    hsv[1] = ClampSample(std::lround(hsv[1] * (1 + saturation)));
    hsv[0] = static_cast<uint16_t>((hsv[0] + std::lround(turn * kFullTurn) + kHueCircle) % kHueCircle);
    return true;
}

inline void StoreAdjustedColor(const uint16_t* hsv, uint16_t* pixel) {
    std::copy_n(hsv, kSamplesPerPixel, pixel);
    HsvToRgb16(pixel);
}

} // namespace raw
