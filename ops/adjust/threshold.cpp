// Black and white, with nothing between.
#include "ops/adjust/adjust.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

using namespace ops;

ZelLayer* zopThreshold(ZelLayer* layer, const int32_t* threshold, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(threshold);
        const int32_t bits = CheckLayer(layer, kGrey8 | kColor24);

        // Only what is above the limit turns white: at 255 all is black, at 0 only 0 is.
        const int32_t limit = std::clamp(*threshold, 0, 255);
        if (bits == kPixel8)
            return MapThrough(layer, TableOf([&](int32_t value) { return value > limit ? 255 : 0; }),
                              {progress});
        return MapPixels(layer, {progress}, [limit](const Pixels& block) {
            block.ForEachPixel([limit](uint8_t* pixel) {
                // The weights add up to 255, so comparing with 255 times the limit needs no
                // division and treats a grey pixel like a grey layer. At limit 100, (200, 50, 50)
                // gives 24150 against 25500 and turns black.
                const int32_t luminance = 76 * pixel[kRed] + 150 * pixel[kGreen] + 29 * pixel[kBlue];
                std::fill_n(pixel, kChannels, luminance > 255 * limit ? 255 : 0);
            });
        });
    });
}
