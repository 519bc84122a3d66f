// Exposure in linear light, so that the brightest 2 percent of the pixels come near to white.
#include "ops/adjust/adjust.h"
#include "ops/adjust/linear_light.h"
#include "ops/frame/color_models.h"
#include "ops/frame/histogram.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

#include <cmath>

using namespace ops;

namespace {

constexpr int32_t kWhite = 4095, kLightPerBin = 16;
constexpr int32_t kPixelsPerHighlight = 50;
constexpr double kHeadroom = 0.9, kLargestGain = 16, kLargestShoulder = 2;

// ---- Measuring

using LightCounts = std::array<Histogram, kChannels + 1>; // the channels, then luma

void CountLight(const Pixels& block, LightCounts& counts) {
    const uint16_t* decode = Transfer8().decode.data();
    const bool isGrey = block.pixelSize == 1;
    block.ForEachPixel([&](const uint8_t* pixel) {
        const Rgb light{decode[pixel[isGrey ? 0 : kRed]], decode[pixel[isGrey ? 0 : kGreen]],
                        decode[pixel[0]]};
        ++counts[kBlue][light.blue / kLightPerBin];
        ++counts[kGreen][light.green / kLightPerBin];
        ++counts[kRed][light.red / kLightPerBin];
        ++counts[kChannels][LumaOf(light) / kLightPerBin];
    });
}

// The highest of the four bins that lie just below the highlights.
int32_t HighlightLevel(ZelLayer* layer, const Progress& progress) {
    PerCore<LightCounts> counts;
    ScanBlocks(layer, {.progress = progress, .cancelEvery = 1},
               [&](const Pixels& block) { counts.Use([&](LightCounts& own) { CountLight(block, own); }); });
    const int64_t highlights = AreaOf(layer) / kPixelsPerHighlight;
    std::array<int64_t, kChannels + 1> above{};
    for (int32_t bin = 255; bin > 0; --bin) {
        for (const LightCounts& own : counts.All())
            for (size_t i = 0; i < above.size(); ++i)
                above[i] += own[i][bin];
        if (std::ranges::max(above) > highlights)
            return bin - 1;
    }
    return 0;
}

double GainFor(int32_t level) {
    const double gain = level == 0 ? 1 : std::min(255 / level * kHeadroom, kLargestGain);
    return gain < 1 ? std::sqrt(gain) : gain;
}

// ---- Curves of light. Both are straight in their first quarter and reach white on a parabola.

// Not the darkened light, but its ratio to what it was, with kWhite for 1.
SampleTable DarkeningRatios(double gain) {
    const double a = (1 - gain) * 16 / 9, b = gain - a / 2, c = 1 - a - b;
    SampleTable ratios(kWhite + 1);
    for (int32_t i = 1; i <= kWhite; ++i) {
        const double x = double(i) / kWhite;
        const double light = i <= kWhite / 4 ? i * gain : ((a * x + b) * x + c) * kWhite;
        ratios[i] = static_cast<int32_t>(light + 0.5) * kWhite / i;
    }
    return ratios;
}

SampleTable BrighteningCurve(double gain) {
    const double shoulder = std::min(gain, kLargestShoulder);
    const double c = (1 - shoulder) / 9, b = (17 * shoulder - 8) / 9, a = 1 - b - c;
    const double reach = kWhite * shoulder + 0.5;
    const auto knee = static_cast<int32_t>(reach / 4);
    SampleTable curve(kWhite + 1, kWhite);
    for (int32_t i = 0; i < static_cast<int32_t>(kWhite / gain); ++i) {
        const auto light = static_cast<int32_t>(i * gain + 0.5);
        const double x = light / reach;
        curve[i] =
            light < knee ? light : static_cast<int32_t>(kWhite * std::min((a * x + b) * x + c, 1.0) + 0.5);
    }
    return curve;
}

// The three channels get one ratio, which keeps the hue. It is looked up with the luma of the stored samples.
void DarkenColors(const Pixels& block, const SampleTable& ratios) {
    const auto& [decode, encode] = Transfer8();
    block.ForEachPixel([&, decode = decode.data(), encode = encode.data()](uint8_t* pixel) {
        const int32_t ratio = ratios[LumaOf(RgbAt(pixel))];
        for (int32_t channel = 0; channel < kChannels; ++channel)
            pixel[channel] = encode[decode[pixel[channel]] * ratio / (kWhite + 1)];
    });
}

} // namespace

ZelLayer* zopAutoExposure(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        const int32_t bits = CheckLayer(layer, kGrey8 | kColor24);

        const Progress whole(progress);
        const double gain = GainFor(HighlightLevel(layer, whole.Share(0, 1, 5)));
        const SampleTable curve = gain < 1 ? DarkeningRatios(gain) : BrighteningCurve(gain);
        const Walk walk{whole.Share(1, 5, 5)};
        if (gain < 1 && bits == kPixel24)
            return MapPixels(layer, walk, [&](const Pixels& block) { DarkenColors(block, curve); });
        const ByteTable table = TableOf([&](int32_t value) {
            const int32_t light = Transfer8().decode[value];
            return Transfer8().encode[gain < 1 ? light * curve[light] / (kWhite + 1) : curve[light]];
        });
        return MapThrough(layer, table, walk);
    });
}
