// Turns the hue, and moves the channels of a pixel towards its largest or away from it.
#include "ops/adjust/adjust.h"
#include "ops/frame/operation.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

// One channel of a hue, which is in degrees times the range of the channels and counts from the channel's own
// colour, by less than a circle either way. The channel is largest within 60 degrees and smallest beyond 120.
[[gnu::always_inline]] inline int32_t ChannelAt(int32_t hue, int32_t max, int32_t range) {
    const int32_t distance = 180 * range - std::abs(std::abs(hue) - 180 * range);
    const int32_t below = std::min(std::max(distance - 60 * range, 0), 60 * range);
    return max - static_cast<int32_t>((below + 30u) / 60);
}

template <class Sample>
VECTOR_CODE void AdjustRow(Sample* pixel, int32_t width, HueSaturationParams params) {
    constexpr int32_t kFractionBits = sizeof(Sample) == 1 ? 7 : 0;
    const int32_t saturation = params.saturation << kFractionBits;
    for (int32_t x = 0; x < width; ++x, pixel += kChannels) {
        const int32_t red = pixel[kRed], green = pixel[kGreen], blue = pixel[kBlue];
        const int32_t max = std::max(red, std::max(green, blue));
        const int32_t range = max - std::min(red, std::min(green, blue));
        const int32_t sixths = red == max     ? green - blue
                               : green == max ? blue - red + 2 * range
                                              : red - green - 2 * range;
        int32_t hue = 60 * sixths + params.hue * range;
        hue += hue < 0 ? 360 * range : 0;
        const int32_t shareOfMax = (max * saturation + 50) / 100;
#pragma GCC unroll 3
        for (int32_t channel = 0; channel < kChannels; ++channel) {
            const int32_t value = ChannelAt(hue - (kRed - channel) * 120 * range, max, range);
            const int32_t moved = value + ((shareOfMax - (value * saturation + 50) / 100) >> kFractionBits);
            pixel[channel] = std::min(std::max(moved, 0), kMaxSample<Sample>);
        }
    }
}

template <class Sample>
void Adjust(const Pixels& block, HueSaturationParams params) {
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
        AdjustRow(block.Row<Sample>(y), block.Width(), params);
}

} // namespace

ZelLayer* zopHueAndSaturation(ZelLayer* layer, const HueSaturationParams* params, FilterProgress* progress,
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
