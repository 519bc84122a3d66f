// A colour laid over the layer in slats, and the layer's brightness in the colours of fire.
#include "ops/drawing/drawing.h"
#include "ops/frame/color_models.h"
#include "ops/frame/effects.h"
#include "ops/frame/tables.h"
#include "platform/drawing/drawing_objects.h"

using namespace ops;

ZelLayer* zopBlinds(ZelLayer* layer, const BlindsParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && (params->orientation == kBlindsUpright || params->orientation == kBlindsLevel));
        // A period of at least 2 also keeps the divisions below from dividing by zero.
        Require((params->rampFlag == 1 || params->rampFlag == 2) && params->period >= 2);
        Require(params->opacity >= 1 && params->opacity <= 100);
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        uint8_t color[] = {GetBValue(params->colour), GetGValue(params->colour), GetRValue(params->colour)};
        // A grey pixel has one sample, so only the first entry is read later. It takes the
        // colour's brightness: pure green, 255, gives 178.
        if (isGrey)
            *color = static_cast<uint8_t>(0.1 * color[kBlue] + 0.2 * color[kRed] + 0.7 * color[kGreen]);
        const bool isUpright = params->orientation == kBlindsUpright;
        const int64_t period = params->period, opacity = static_cast<int64_t>(params->opacity);
        std::vector<uint8_t> shares(isUpright ? BoundsOf(layer).right : BoundsOf(layer).bottom);
        // The share depends on the column or on the row alone, so one table entry serves a whole
        // line of pixels.
        for (int64_t i = 0; i < std::ssize(shares); ++i) {
            // With period 4 the ramp runs 0, 1, 2, 3 where flag and orientation are equal,
            // otherwise 4, 3, 2, 1. The same flag therefore cannot rise in both orientations.
            const int64_t ramp = params->rampFlag == params->orientation ? i % period : period - i % period;
            // Rounds to the nearest: opacity 50, period 4 and ramp 3 give 38450 / 400 = 96. The
            // largest result, at full opacity and ramp, is 255.
            shares[i] = static_cast<uint8_t>((255 * opacity * ramp + 50 * period) / (100 * period));
        }
        const auto overlay = [&](const Pixels& block) {
            for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
                for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
                    const int32_t share = shares[isUpright ? x : y];
                    uint8_t* pixel = block.At(x, y);
                    // Both parts are cut down separately, so the sum cannot pass 255 but may lose
                    // one: 100 over 100 with share 128 gives 49 + 50 = 99.
                    for (int32_t i = 0; i < block.pixelSize; ++i)
                        pixel[i] =
                            static_cast<uint8_t>(pixel[i] * (255 - share) / 255 + color[i] * share / 255);
                }
        };
        return MapPixels(layer, {progress}, overlay, EmptyCells::kCountAsBlack);
    });
}

ZelLayer* zopFireLight(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kColor24);

        const GreyShares shares;
        return MapPixels(layer, {progress}, [&](const Pixels& block) {
            block.ForEachPixel([&](uint8_t* pixel) {
                // Heat fills one sample after the other. Brightness 100 gives 300 and so 255, 45,
                // 0; brightness 200 gives 600 and so 255, 255, 90.
                const int32_t heat = 3 * shares.Sum(RgbAt(pixel));
                Store(pixel, {Clamped(heat), Clamped(heat - 255), Clamped(heat - 510)});
            });
        });
    });
}
