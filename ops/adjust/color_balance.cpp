// Shifts the three channels in the shadows, the midtones or the highlights.
#include "ops/adjust/adjust.h"
#include "ops/frame/color_models.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

using namespace ops;

namespace {

// How much of the amount a sample gets.
double RisingWeight(int32_t value) {
    // Climbs fast and then flattens: 0.075 at 0, 0.575 at 16 and about 1.016 at 255.
    return 1.075 - 1 / (value / 16.0 + 1);
}

double ArchedWeight(int32_t value) {
    // A parabola with its top of 0.667 at 127, down to 0 at 0 and 254.
    const double fromMiddle = (value - 127) / 127.0;
    return 0.667 * (1 - fromMiddle * fromMiddle);
}

ByteTable BalanceTable(int32_t amount, int32_t range) {
    amount = std::clamp(amount, -100, 100);
    return TableOf([&](int32_t value) {
        // Darkening the shadows acts most on dark samples, and lightening the highlights most on
        // light ones. The other cases use the arch, so raising the shadows leaves black at 0. For
        // highlights and an amount of 50, sample 112 has weight 0.95 and gains 47.5, cut to 47.
        const double weight = range <= kToneShadows && amount < 0      ? RisingWeight(255 - value)
                              : range >= kToneHighlights && amount > 0 ? RisingWeight(value)
                                                                       : ArchedWeight(value);
        return value + static_cast<int32_t>(amount * weight);
    });
}

void BalanceKeepingLightness(const Pixels& block, const ChannelTables& tables) {
    block.ForEachPixel([&](uint8_t* pixel) {
        const Rgb color = RgbAt(pixel);
        Hls shifted =
            RgbToHls({tables[kRed][color.red], tables[kGreen][color.green], tables[kBlue][color.blue]});
        // Hue and saturation come from the shifted colour, lightness from the stored one, so it
        // must be read before Store overwrites the pixel.
        shifted.lightness = RgbLightness(color);
        Store(pixel, HlsToRgb(shifted));
    });
}

} // namespace

ZelLayer* zopColorBalance(ZelLayer* layer, const ColorBalanceParams* params, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kColor24);

        // In the order blue, green, red; a positive amount raises the channel that the parameter
        // names last.
        const ChannelTables tables{BalanceTable(params->yellowBlue, params->range),
                                   BalanceTable(params->magentaGreen, params->range),
                                   BalanceTable(params->cyanRed, params->range)};
        if (!params->preserveLuminosity)
            return MapThrough(layer, tables, {progress});
        // Lightness depends on all three channels together, so separate tables cannot do this.
        return MapPixels(layer, {progress},
                         [&](const Pixels& block) { BalanceKeepingLightness(block, tables); });
    });
}
