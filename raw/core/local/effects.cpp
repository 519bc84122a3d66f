/*
 * Turns the settings of a local adjustment into lookup tables and puts its effects onto an image
 * at full strength, leaving the mask to the caller. BuildEffectTables makes a table only where a
 * setting is not neutral, and a missing tone or hue table later means that the step is skipped.
 * Tables and settings must belong together, because the gain decides how the exposure table is to
 * be read.
 */
#include "raw/core/local/effects.h"

#include "raw/core/context/tone_tables.h"
#include "raw/core/local/blur.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/rendering/hue_saturation.h"
#include "raw/core/tone/exposure.h"
#include "raw/stages/unsharp_mask.h"

namespace raw {
namespace {

constexpr double kGammaPerStep = 0.014, kToeEnd = 0.018;
constexpr double kFullContrast = 200;
constexpr Range kBlurAmount = {0, 1000};
constexpr double kSigmaPerAmount = 0.05;
// Together with the sigma per amount this makes the radius two sigmas: the largest amount of 1000
// has a sigma of 50 and a radius of 100.
constexpr int32_t kAmountPerPixel = 10;

// One step of exposure doubles the gain, and the cap keeps a huge setting finite.
float GainOf(const LocalEffects& effects) {
    return static_cast<float>(std::min<double>(std::exp2(double{effects.exposure}), kBoostedCount));
}

// Below a gain of 1 it holds a factor for each luminance, else the new value of each sample.
std::vector<uint16_t> BuildLocalExposureTable(float gain) {
    std::vector<uint16_t> table(kBoostedCount);
    if (Darkens(gain)) {
        FillCompression(table.data(), gain);
        // Starts at 1 because it divides by the luminance.
        for (int32_t i = 1; i < kSampleCount; ++i)
            table[i] = static_cast<uint16_t>(table[i] * kFixedOne / i);
    } else {
        FillRollOff(table.data(), gain);
        const int32_t end = Truncated(kBoostedCount / double{gain}, 0, kSampleCount);
        // Works in place: with a gain of at least 1 the entry read is not before the one written,
        // so it still holds the roll-off. From `end` on, the index would leave the table, and the
        // sample is white.
        for (int32_t i = 0; i < kSampleCount; ++i)
            table[i] = i < end ? table[static_cast<size_t>(i * double{gain} + 0.5)] : kMaxSample;
    }
    table.resize(kSampleCount);
    return table;
}

// A power curve from the white end, then an S of two triangles.
std::vector<uint16_t> BuildLocalToneTable(int32_t gamma, int32_t contrast) {
    constexpr int32_t kHalf = kSampleCount / 2, kQuarter = kSampleCount / 4;
    // Opposite settings give reciprocal powers: 50 gives 1.7 and -50 gives 1 / 1.7.
    const double power = gamma >= 0 ? 1 + kGammaPerStep * gamma : 1 / (1 - kGammaPerStep * gamma);
    // Close to white a straight line replaces the power, which would be infinitely steep there for
    // powers below 1. The slope makes both meet at kToeEnd.
    const double toeSlope = std::pow(kToeEnd, power) / kToeEnd;
    std::vector<uint16_t> table(kSampleCount);
    for (int32_t i = 0; i < kSampleCount; ++i) {
        const double depth = double(kMaxSample - i) / kMaxSample;
        const int32_t level =
            kMaxSample -
            RoundedSample((depth <= kToeEnd ? depth * toeSlope : std::pow(depth, power)) * kMaxSample);
        // A triangle over each half, 0 at its ends and kQuarter in its middle. With a contrast of
        // 100, a level of kQuarter goes down by half of kQuarter, and the one as far above the
        // middle goes up by as much.
        const int32_t height = kQuarter - std::abs(level % kHalf - kQuarter);
        const int32_t change = Truncated(height * (contrast / kFullContrast), -kSampleCount, kSampleCount);
        table[i] = ClampSample(level < kHalf ? level - change : level + change);
    }
    return table;
}

// The hue is not part of these tables; ApplyLocalEffects hands it over separately.
std::shared_ptr<const HueTables> BuildLocalHueTables(int32_t saturation) {
    const auto tables = std::make_shared<HueTables>();
    for (Buffer<int32_t>& table : *tables)
        if (!table.Allocate(kSampleCount))
            throw std::bad_alloc();
    BuildHueSaturationTables(*tables, kSignedPercent.Limit(saturation));
    return tables;
}

void MapSamples(Pixels image, const std::vector<uint16_t>& table) {
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        uint16_t* pixel = image.At(x, y);
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            pixel[channel] = table[ClampSample(pixel[channel])];
    });
}

// Follows the scale of the view: a blur of 200 at a shift of 2 becomes 50, so sigma 2.5 and radius
// 5. A small blur can become 0 and is then left out.
int32_t BlurAmount(const LocalEffects& effects, int32_t shift) {
    return kBlurAmount.Limit(effects.blur) >> shift;
}

// Rounds up, so that an amount of 1 still has a radius of 1, while 0 has none.
int32_t BlurRadius(int32_t amount) {
    return (amount + kAmountPerPixel - 1) / kAmountPerPixel;
}

} // namespace

// Sharpness and blur are left out because no table depends on them. The hue counts because it
// decides whether the hue tables exist.
bool LocalEffects::HasSameTables(const LocalEffects& other) const {
    return NearlyEqual(exposure, other.exposure) && toneGamma == other.toneGamma &&
           toneContrast == other.toneContrast && hue == other.hue && saturation == other.saturation;
}

int32_t LocalEffects::Reach(int32_t shift) const {
    // The two run one after the other, the blur on sharpened pixels, so their reaches add up.
    return (sharpness != 0 ? kBlurReach : 0) + BlurRadius(BlurAmount(*this, shift));
}

EffectTables BuildEffectTables(const LocalEffects& effects) {
    EffectTables tables;
    if (!NearlyEqual(effects.exposure, 0))
        tables.exposure = BuildLocalExposureTable(GainOf(effects));
    if (effects.toneGamma != 0 || effects.toneContrast != 0)
        tables.tone = BuildLocalToneTable(effects.toneGamma, effects.toneContrast);
    if (effects.hue != 0 || effects.saturation != 0)
        tables.hueSaturation = BuildLocalHueTables(effects.saturation);
    return tables;
}

void ApplyLocalExposure(Pixels image, const LocalEffects& effects, const EffectTables& tables) {
    // Brightening maps each channel by itself. Darkening takes one factor for the whole pixel,
    // from its luminance, which keeps the channels in proportion.
    if (!Darkens(GainOf(effects)))
        return MapSamples(image, tables.exposure);
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        uint16_t* pixel = image.At(x, y);
        // The weights add up to 1024, so a gray of 3000 has the luminance 3000.
        const int32_t luminance =
            ((pixel[kBlueChannel] + pixel[kRedChannel]) * 205 + pixel[kGreenChannel] * 614) >> 10;
        const int32_t factor = tables.exposure[ClampSample(luminance)];
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            pixel[channel] = ClampSample(pixel[channel] * factor >> 10);
    });
}

bool HasLocalEffects(const LocalEffects& effects, const EffectTables& tables) {
    return !tables.tone.empty() || tables.hueSaturation || effects.sharpness != 0 || effects.blur > 0;
}

void ApplyLocalEffects(Pixels image, const LocalEffects& effects, const EffectTables& tables, int32_t shift) {
    constexpr double kTurn = 360;
    if (!tables.tone.empty())
        MapSamples(image, tables.tone);
    if (effects.sharpness != 0)
        UnsharpMaskStage(image, image, 0, 0, SharpeningOf(effects.sharpness, shift));
    if (const int32_t amount = BlurAmount(effects, shift); amount > 0)
        LocalGaussianBlur(image, kSigmaPerAmount * amount, BlurRadius(amount));
    if (tables.hueSaturation)
        ApplyHueSaturation(
            {image.data, image.Extent()}, {image.data, image.Extent()},
            {static_cast<int32_t>(std::remainder(effects.hue, kTurn)), tables.hueSaturation.get()});
}

} // namespace raw
