// The brightest or the darkest pixels turn white.
#include "ops/frame/effects.h"
#include "ops/painting/painting.h"

using namespace ops;

namespace {

double BrightnessOf(const uint8_t* pixel, int32_t samples) {
    return samples == 1 ? *pixel : SumOfSamples(pixel, kChannels) * (1.0 / 3);
}

struct Extremes {
    // These starting values lie outside or at the end of the brightness range of 0 to 255, so the
    // first Add replaces them, and merging an unused entry changes nothing.
    double darkest = 10000, brightest = 0;

    void Add(const Extremes& other) {
        darkest = std::min(darkest, other.darkest);
        brightest = std::max(brightest, other.brightest);
    }
};

Extremes ExtremesOf(ZelLayer* layer, const Progress& progress) {
    PerCore<Extremes> found;
    ScanBlocks(layer, {progress}, [&](const Pixels& block) {
        // A block gathers its own extremes first, so the shared entry is taken once per block and
        // not once per pixel.
        Extremes own;
        block.ForEachPixel([&](const uint8_t* pixel) {
            const double brightness = BrightnessOf(pixel, block.pixelSize);
            own.Add({brightness, brightness});
        });
        found.Use([&](Extremes& extremes) { extremes.Add(own); });
    });
    Extremes all;
    for (const Extremes& extremes : found.All())
        all.Add(extremes);
    return all;
}

} // namespace

ZelLayer* zopSnow(ZelLayer* layer, const SnowParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->amount >= 0 && params->amount <= 100);
        Require(params->mode == kSnowOnBright || params->mode == kSnowOnDark);
        CheckLayer(layer, kEffectFormats);

        const Progress whole(progress);
        const int32_t middle = (whole.Start() + whole.End()) / 2;
        const Extremes range = ExtremesOf(layer, whole.Between(whole.Start(), middle));
        // The scan had the first half of the progress. MapPixels gets the caller's record again,
        // so its start is moved for the second half.
        if (progress)
            progress->start = middle;

        const bool isOnBright = params->mode == kSnowOnBright;
        // Grows with the square of the amount, for fine control at the low end: 10 covers a
        // hundredth of the range, 50 a quarter and 100 the whole.
        const double depth =
            params->amount * params->amount * ((range.brightest - range.darkest) / (100 * 100));
        // The extra 1 puts the threshold past the extreme itself, so amount 0, or a layer of one
        // brightness, leaves the pixels as they are.
        const double threshold = isOnBright ? range.brightest - depth + 1 : depth + range.darkest - 1;
        const auto whiten = [&](const Pixels& block) {
            block.ForEachPixel([&](uint8_t* pixel) {
                const double brightness = BrightnessOf(pixel, block.pixelSize);
                if (isOnBright ? brightness > threshold : brightness < threshold)
                    std::fill_n(pixel, block.pixelSize, 255);
            });
        };
        return MapPixels(layer, {progress}, whiten, EmptyCells::kCountAsBlack);
    });
}
