// Turns the hue, and moves the channels of a pixel towards its largest or away from it.
#include "ops/frame/color_models.h"
#include "ops/frame/operation.h"

using namespace ops;

namespace {

// The largest and the smallest channel keep their values, which differ.
Rgb Turned(Rgb color, int32_t degrees) {
    const int32_t max = Largest(color), min = Smallest(color), range = max - min;
    // In degrees times the range, so that nothing is rounded yet.
    int32_t hue = color.red == max     ? 60 * (color.green - color.blue)
                  : color.green == max ? 60 * (color.blue - color.red) + 120 * range
                                       : 60 * (color.red - color.green) - 120 * range;
    hue += degrees * range;
    if (hue < 0)
        hue += 360 * range;
    const int32_t sextant = hue / (60 * range), rest = hue % (60 * range);
    const int32_t between = max - ((sextant % 2 ? rest : 60 * range - rest) + 30) / 60;
    return ColorInSextant(sextant, max, between, min);
}

template <class Sample>
void Adjust(const Pixels& block, HueSaturationParams params) {
    constexpr int32_t kFractionBits = sizeof(Sample) == 1 ? 7 : 0;
    const auto share = [&](int32_t value) {
        return ((value << kFractionBits) * params.saturation + 50) / 100;
    };
    block.ForEachPixel<Sample>([&](Sample* pixel) {
        Rgb color{pixel[kRed], pixel[kGreen], pixel[kBlue]};
        const int32_t max = Largest(color);
        if (max == Smallest(color))
            return;
        if (params.hue)
            color = Turned(color, params.hue);
        const auto saturated = [&](int32_t value) {
            return Clamped<Sample>(value + ((share(max) - share(value)) >> kFractionBits));
        };
        pixel[kBlue] = saturated(color.blue);
        pixel[kGreen] = saturated(color.green);
        pixel[kRed] = saturated(color.red);
    });
}

} // namespace

HANDLE zopHueAndSaturation(HANDLE layer, const HueSaturationParams* params, FilterProgress* progress,
                           int32_t* error) {
    return Operation(error, Stores::kFailures, [&] {
        Require(params);
        const int32_t bits = CheckLayer(layer, kColor24 | kColor48);

        const HueSaturationParams limited{std::clamp(params->hue, -180, 180),
                                          std::clamp(params->saturation, -100, 100)};
        if (limited.hue == 0 && limited.saturation == 0)
            return CopyOf(layer);
        const auto adjust = bits == kPixel24 ? Adjust<uint8_t> : Adjust<uint16_t>;
        return MapPixels(layer, {progress}, [&](const Pixels& block) { adjust(block, limited); });
    });
}
