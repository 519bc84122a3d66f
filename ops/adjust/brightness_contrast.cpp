// Brightness, as a power curve in linear light, and then contrast, on the stored samples.
#include "ops/adjust/adjust.h"
#include "ops/adjust/linear_light.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

#include <cmath>

using namespace ops;

namespace {

// An amount of 100 gives a power of 2.4, and a contrast push of half the triangle's height.
constexpr double kPowerPerAmount = 0.014, kContrastPerAmount = 0.005;
// The second is 1 / kKnee, so that the straight part meets the power curve at the knee.
constexpr double kKnee = 0.018, kPerKnee = 55.55555555555556;

// A slider's 128 is an amount of 100.
int32_t AmountOf(int32_t slider) {
    // The 64 is half the divisor: 64 gives 6464 / 128 = 50, and 128 gives 12864 / 128 = 100.
    return (slider * 100 + 64) / 128;
}

// The power works on the distance from white; nearer than the knee the curve is straight.
int32_t Brightened(int32_t light, int32_t white, int32_t amount) {
    // A power above 1 shrinks the distance from white and so brightens. Negative amounts take the
    // reciprocal, 1 / 2.4 at -100, which undoes the power of the opposite amount.
    const double power = amount >= 0 ? 1 + kPowerPerAmount * amount : 1 / (1 - kPowerPerAmount * amount);
    const double distance = double(white - light) / white;
    // Black and white stay put, at distances 1 and 0. For a power below 1 the curve would be
    // infinitely steep at white, which the straight part prevents.
    const double bent =
        distance <= kKnee ? std::pow(kKnee, power) * kPerKnee * distance : std::pow(distance, power);
    return white - static_cast<int32_t>(bent * white + 0.5);
}

// Two triangles, which move a quarter and three quarters of the range apart the most.
int32_t Contrasted(int32_t sample, int32_t count, int32_t amount) {
    const int32_t quarter = count / 4;
    const bool isDark = sample < 2 * quarter;
    // The height is 0 at black and at the middle, so the two halves join there. With 256 samples
    // and an amount of 100, sample 64 has height 64 and drops by 32, while 192 rises to 224. A
    // negative amount pulls both towards the middle.
    const int32_t height = quarter - std::abs(sample - (isDark ? quarter : 3 * quarter));
    const auto push = static_cast<int32_t>(kContrastPerAmount * amount * height);
    return std::clamp(isDark ? sample - push : sample + push, 0, count - 1);
}

SampleTable CurveOf(const BriAndContParams& params, const Transfer& transfer) {
    const int32_t brightness = AmountOf(params.brightness), contrast = AmountOf(params.contrast);
    const auto count = static_cast<int32_t>(transfer.decode.size());
    SampleTable curve(count);
    for (int32_t i = 0; i < count; ++i) {
        // Without brightness the trip through linear light is skipped, so its rounding cannot
        // alter the samples.
        const int32_t sample =
            brightness ? transfer.encode[Brightened(transfer.decode[i], transfer.decode.back(), brightness)]
                       : i;
        curve[i] = Contrasted(sample, count, contrast);
    }
    return curve;
}

void ApplyWide(const Pixels& block, const uint16_t* curve) {
    // Counts samples, not pixels, so one loop serves grey and colour alike.
    const size_t count = block.RowSize() / sizeof(uint16_t);
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
        for (uint16_t& sample : std::span(block.Row<uint16_t>(y), count))
            sample = curve[sample];
}

} // namespace

ZelLayer* zopBriAndCont(ZelLayer* layer, const BriAndContParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const int32_t bits = CheckLayer(layer, kGrey8 | kGrey16 | kColor24 | kColor48);

        const bool isWide = bits == kPixel16 || bits == kPixel48;
        const SampleTable curve = CurveOf(*params, isWide ? Transfer16() : Transfer8());
        const Walk walk{Progress(progress).FromZero()};
        if (isWide)
            return MapPixels(layer, walk, [&](const Pixels& block) { ApplyWide(block, curve.data()); });
        return MapThrough(layer, TableOf([&](int32_t value) { return curve[value]; }), walk);
    });
}
