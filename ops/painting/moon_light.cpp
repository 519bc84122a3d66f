// A night view: only the brightness is kept, in a cold blue.
#include "ops/frame/color_models.h"
#include "ops/frame/effects.h"
#include "ops/frame/tables.h"
#include "ops/painting/painting.h"

using namespace ops;

ZelLayer* zopMoonLight(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        // A share loses its fraction before the three are added. White gives 76 + 150 + 28 = 254,
        // not 255, and so ends as red 167, green 206 and blue 239.
        const auto shares = [](double weight) {
            return TableOf([&](int32_t value) { return value * weight; });
        };
        const ByteTable red = shares(0.3), green = shares(0.59), blue = shares(0.11);
        const auto moonlit = [&](Rgb color) {
            const int32_t light = red[color.red] + green[color.green] + blue[color.blue];
            return Rgb{168 * light / 255, 207 * light / 255, 240 * light / 255};
        };
        if (isGrey) {
            // A grey layer cannot hold the blue, so the tinted colour is turned back into its
            // grey. The result depends on the value alone, so a table made once serves the whole
            // layer.
            const ByteTable greys = TableOf([&](int32_t value) {
                const Rgb color = moonlit({value, value, value});
                return GreyOf(color.red, color.green, color.blue);
            });
            return MapThrough(layer, greys, {progress}, EmptyCells::kCountAsBlack);
        }
        const auto tint = [&](const Pixels& block) {
            block.ForEachPixel([&](uint8_t* pixel) { Store(pixel, moonlit(RgbAt(pixel))); });
        };
        return MapPixels(layer, {progress}, tint, EmptyCells::kCountAsBlack);
    });
}
