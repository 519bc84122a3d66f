// Private to raw/. What the colour stages do to one pixel, on the processor and on the device alike.
#pragma once

#include "raw/core/context/pixel_walk.h"

namespace raw {

// All are in the order blue, green, red; matrices and weights with kFixedOne.
using FixedMatrix = std::array<int32_t, 9>;
using ClipLevels = std::array<uint16_t, kSamplesPerPixel>;
using GrayWeights = std::array<int64_t, kSamplesPerPixel>;
using WideColor = std::array<int64_t, kSamplesPerPixel>;

constexpr ClipLevels kNoClipping = {UINT16_MAX, UINT16_MAX, UINT16_MAX};
constexpr int64_t kToeWidth = 2048, kSmallestToeDepth = 128;

// What some cameras need besides the matrix.
enum class ColorSpaceMode { kHighlightToe, kRedBoost, kPlain };

// With kFixedOne.
inline void ScaleChannelsBy(uint16_t* pixel, const std::array<uint32_t, 3>& gains, uint64_t largest) {
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = static_cast<uint16_t>(std::min(uint64_t{pixel[c]} * gains[c] / kFixedOne, largest));
}

// Blue and red count unclipped towards themselves.
inline void ScaleColor(const uint16_t* from, uint16_t* pixel, const FixedMatrix& matrix,
                       const ClipLevels& clip) {
    const uint16_t blue = from[0], green = std::min(from[1], clip[1]), red = from[2];
    const uint16_t clippedBlue = std::min(blue, clip[0]), clippedRed = std::min(red, clip[2]);
    pixel[0] = ClampSample(WeightedSum(&matrix[0], blue, green, clippedRed));
    pixel[1] = ClampSample(WeightedSum(&matrix[3], clippedBlue, green, clippedRed));
    pixel[2] = ClampSample(WeightedSum(&matrix[6], clippedBlue, green, red));
}

// More saturation for reds, the more the closer they are to the primary.
inline void BoostRed(WideColor& color) {
    const auto [blue, green, red] = color;
    if (red <= green || red <= blue)
        return;
    const int64_t distance = std::abs(green - blue) * kFixedOne / (red - std::min(green, blue));
    const int64_t boost = std::max<int64_t>(kFixedOne / 2 - distance, 0) / 4;
    for (int64_t& own : color)
        own = ((kFixedOne + 2 * boost) * own - boost * (blue + green + red - own)) >> 10;
}

// Lifts the channels that lie far below the brightest, along a parabola that joins the identity.
inline void LiftToe(WideColor& color) {
    const int64_t depth =
        std::max(kToeWidth - (std::max({color[0], color[1], color[2]}) >> 1), kSmallestToeDepth);
    for (int64_t& own : color) {
        if (own < kToeWidth - depth) {
            const int64_t t = std::max<int64_t>(own + depth + kToeWidth, 0);
            own = t * t / (4 * kToeWidth) - depth;
        }
    }
}

inline void EncodeColor(uint16_t* pixel, const FixedMatrix& matrix, const uint16_t* encode,
                        ColorSpaceMode mode) {
    WideColor in = {pixel[0], pixel[1], pixel[2]}, out;
    if (mode == ColorSpaceMode::kRedBoost)
        BoostRed(in);
    for (int c = 0; c < kSamplesPerPixel; ++c)
        out[c] = WeightedSum(&matrix[3 * c], in[0], in[1], in[2]);
    if (mode == ColorSpaceMode::kHighlightToe)
        LiftToe(out);
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = encode[ClampSample(out[c])];
}

inline void MixGray(uint16_t* pixel, const GrayWeights& weights) {
    const int64_t gray = pixel[0] * weights[0] + pixel[1] * weights[1] + pixel[2] * weights[2];
    std::fill_n(pixel, kSamplesPerPixel, ClampSample(gray / kFixedOne));
}

// Each table has kCurvePointCount levels.
inline void TintSepia(uint16_t* pixel, const uint8_t* blue, const uint8_t* green, const uint8_t* red) {
    constexpr int32_t kLuma[] = {114, 587, 299};
    const int32_t luma = ClampSample(WeightedSum(kLuma, pixel[0], pixel[1], pixel[2]));
    for (const uint8_t* table : {blue, green, red})
        *pixel++ = static_cast<uint16_t>(BetweenPoints(table, luma));
}

} // namespace raw
