#include "raw/stages/color_adjust.h"

#include "raw/stages/hsv.h"

#include <cmath>

namespace raw {
namespace {

// The middle of each class, and red's once more.
constexpr int32_t kClassHues[kColorClassCount + 1] = {0,     3000,  6250,  10750,     16250,
                                                      21500, 27000, 32250, kHueCircle};
constexpr int32_t kFullAmount = 100;
constexpr float kFullTurn = 3000;
constexpr float kFullDarkening = 0.5f;

using Amounts = std::array<float, kIspColorAdjustmentCount>; // -1..1

void AdjustPixel(uint16_t* pixel, const Amounts& amounts) {
    uint16_t hsv[] = {pixel[0], pixel[1], pixel[2]};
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
        return;

    // The lightness fades out towards grey, where the hue is mere noise, and never pushes into clipping.
    const float room = lightness > 0 ? 1 - float(hsv[2]) / kMaxSample : kFullDarkening;
    hsv[2] = LimitSample(std::lround(hsv[2] * (1 + lightness * room * hsv[1] / kMaxSample)));
    hsv[1] = LimitSample(std::lround(hsv[1] * (1 + saturation)));
    hsv[0] = static_cast<uint16_t>((hsv[0] + std::lround(turn * kFullTurn) + kHueCircle) % kHueCircle);
    HsvToRgb16(hsv);
    std::copy_n(hsv, kSamplesPerPixel, pixel);
}

} // namespace

bool IsColorAdjustActive(const ColorAdjustment& values) {
    return values != ColorAdjustment{};
}

void ApplyColorAdjustment(Pixels image, const ColorAdjustment& values) {
    Amounts amounts;
    for (size_t k = 0; k < values.size(); ++k)
        amounts[k] = float(std::clamp(values[k], -kFullAmount, kFullAmount)) / kFullAmount;
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) { AdjustPixel(image.At(x, y), amounts); });
}

void MonoMixImage(Pixels image, int32_t red, int32_t green, int32_t blue) {
    const double sum = double(red) + green + blue;
    if (sum == 0)
        return;
    const auto fixed = [&](int32_t weight) { return static_cast<int64_t>(weight / sum * kFixedOne + 0.5); };
    const int64_t ofRed = fixed(red), ofGreen = fixed(green), ofBlue = fixed(blue);
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        uint16_t* pixel = image.At(x, y);
        const int64_t gray =
            pixel[kRedChannel] * ofRed + pixel[kGreenChannel] * ofGreen + pixel[kBlueChannel] * ofBlue;
        std::fill_n(pixel, kSamplesPerPixel, LimitSample(gray / kFixedOne));
    });
}

} // namespace raw
