// Pictures of one hue: a duotone of any colour, cool, and sepia.
#include "ops/adjust/adjust.h"
#include "ops/frame/color_models.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

using namespace ops;

namespace {

constexpr double kCoolGreen = 0.4;                                // of the way from the smallest channel up
// The two shares add up to 1, so green stays between the smallest and the largest channel.
constexpr double kSepiaOfLargest = 0.23, kSepiaOfSmallest = 0.77; // green

// Black and white stay; the greys between lean by up to a quarter of the difference.
ByteTable Leaning(int32_t difference) {
    // The product is 0 at both ends and largest in the middle, which keeps black and white. A
    // difference of 100 takes grey 128 to 152.
    return TableOf([&](int32_t grey) { return grey + difference * (255 - grey) * grey / 255 / 255; });
}

// Hands each pixel to recolor as an Rgb and stores what comes back in its place. What recolor
// returns has to fit the channels already.
template <class Recolor>
OwnedLayer MapColors(ZelLayer* layer, const Progress& progress, EmptyCells emptyCells, Recolor recolor) {
    const auto change = [&](const Pixels& block) {
        block.ForEachPixel([&](uint8_t* pixel) { Store(pixel, recolor(RgbAt(pixel))); });
    };
    return MapPixels(layer, {progress}, change, emptyCells);
}

} // namespace

ZelLayer* zopColorTone(ZelLayer* layer, const uint8_t* tint, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(tint);
        CheckLayer(layer, kColor24);

        const GreyShares shares;
        const Rgb wanted{tint[0], tint[1], tint[2]};
        // Only the distance of each channel from the tint's own grey counts, not how bright the
        // tint is.
        const int32_t tintGrey = shares.Sum(wanted);
        const ByteTable red = Leaning(wanted.red - tintGrey), green = Leaning(wanted.green - tintGrey),
                        blue = Leaning(wanted.blue - tintGrey);
        // The pixel's own hue is dropped: its grey alone picks the entry in all three tables.
        return MapColors(layer, progress, EmptyCells::kStayEmpty, [=](Rgb color) {
            const int32_t grey = shares.Sum(color);
            return Rgb{red[grey], green[grey], blue[grey]};
        });
    });
}

ZelLayer* zopCool(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kColor24);
        return MapColors(layer, progress, EmptyCells::kCountAsBlack, [](Rgb color) {
            // Red takes the smallest channel and blue the largest, whatever the hue was: (200,
            // 100, 50) becomes (50, 110, 200). Greys stay, as both are equal.
            const int32_t max = Largest(color), min = Smallest(color);
            return Rgb{min, static_cast<int32_t>((max - min) * kCoolGreen + min), max};
        });
    });
}

ZelLayer* zopSepia(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kColor24);
        return MapColors(layer, progress, EmptyCells::kStayEmpty, [](Rgb color) {
            // The reverse order of the cool tone, with green nearer to the smallest: (200, 100,
            // 50) becomes (200, 84, 50).
            const int32_t max = Largest(color), min = Smallest(color);
            return Rgb{max, static_cast<int32_t>(kSepiaOfLargest * max + kSepiaOfSmallest * min), min};
        });
    });
}
