/*
 * Turns whole-number settings into amounts or fixed-point weights once for each call, then runs
 * one kernel over the image in place. A pixel's result depends on no other pixel. Weights without
 * a usable sum leave the image as it was.
 */
#include "raw/stages/color_adjust.h"

namespace raw {
namespace {

constexpr int32_t kFullAmount = 100;

} // namespace

bool IsColorAdjustActive(const ColorAdjustment& values) {
    return values != ColorAdjustment{};
}

ColorAmounts AmountsOf(const ColorAdjustment& values) {
    ColorAmounts amounts;
    // The division is in float: 25 becomes 0.25, and -250 is first held to -100 and becomes -1.
    for (size_t k = 0; k < values.size(); ++k)
        amounts[k] = float(std::clamp(values[k], -kFullAmount, kFullAmount)) / kFullAmount;
    return amounts;
}

void ApplyColorAdjustment(Pixels image, const ColorAdjustment& values) {
    const ColorAmounts amounts = AmountsOf(values);
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        uint16_t hsv[kSamplesPerPixel];
        if (FindAdjustedColor(image.At(x, y), amounts, hsv))
            StoreAdjustedColor(hsv, image.At(x, y));
    });
}

std::optional<GrayWeights> GrayWeightsOf(int32_t red, int32_t green, int32_t blue) {
    const double sum = double(red) + green + blue;
    if (sum == 0)
        return std::nullopt;
    // Weights 1, 1 and 2 become a quarter, a quarter and half of kFixedOne. Each is rounded by
    // itself, so their sum may miss kFixedOne slightly.
    const auto fixed = [&](int32_t weight) { return static_cast<int64_t>(weight / sum * kFixedOne + 0.5); };
    // GrayWeights takes blue first, the reverse of the parameters.
    return GrayWeights{fixed(blue), fixed(green), fixed(red)};
}

void MonoMixImage(Pixels image, int32_t red, int32_t green, int32_t blue) {
    if (const auto weights = GrayWeightsOf(red, green, blue))
        RunKernel(image.Extent(), [&](int32_t x, int32_t y) { MixGray(image.At(x, y), *weights); });
}

} // namespace raw
