// Ages a photograph: a blur, faded warm greys, dark spots, and a torn white border before or after these.
#include "ops/adjust/adjust.h"
#include "ops/drawing/drawing.h"
#include "ops/drawing/torn_edge.h"
#include "ops/frame/bell_filter.h"
#include "ops/frame/color_models.h"
#include "ops/frame/effects.h"
#include "ops/frame/tables.h"

using namespace ops;

namespace {

constexpr int32_t kBlurSize = 5, kSpotSize = 9, kLargestBorderBlur = 32, kSpotsInHundred = 7;
// The steps' shares of the progress.
constexpr int32_t kBorderWeight = 37, kBlurWeight = 33, kFadeWeight = 14, kSpotsWeight = 16;

// Where the mask is below 255, the layer gives way to the ground.
OwnedLayer OnGround(ZelLayer* layer, ZelLayer* mask, uint8_t ground, const Progress& progress) {
    // The mask has one byte a pixel and is read by a pointer that moves on once a pixel. This
    // needs the rows of shares to lie without gaps and in the order ForEachPixel takes.
    const LayerReader reader(mask);
    return MapPixels(
        layer, {progress},
        [&](const Pixels& block) {
            const PixelBuffer shares = reader.Fetch(block.rect);
            const uint8_t* share = shares.data;
            block.ForEachPixel([&](uint8_t* pixel) {
                // The ground must be 0 or 255, as only then does the bitwise "and" act as a
                // product. On 255, sample 100 with share 51 gives 20 + 204 = 224. The first part
                // is at most the share, so the sum stays within 255.
                for (uint8_t& sample : std::span(pixel, kChannels))
                    sample = static_cast<uint8_t>(sample * *share / 255 + (ground & (255 - *share)));
                ++share;
            });
        },
        EmptyCells::kCountAsBlack);
}

// The torn mask is softened by the blur and then lets white through at the sides. A grey layer
// comes back as a copy, but only after its width has passed the same check.
OwnedLayer WithBorder(ZelLayer* layer, int32_t width, const Progress& progress) {
    // Width 10 is blurred over 10 pixels, width 50 over 32. The cast keeps 16 bits, so 40000 turns
    // into -25536 and fails the next check.
    const int32_t blur = std::min<int32_t>(static_cast<int16_t>(width), kLargestBorderBlur);
    const RECT bounds = BoundsOf(layer);
    // Something must remain inside the border: on 200 x 100 pixels width 49 passes and 50 does
    // not. Doubling in 64 bits cannot overflow.
    Expect(blur >= 2 && width > 0 && 2 * int64_t{width} < std::min(bounds.right, bounds.bottom));
    if (DepthOf(layer) != kPixel24)
        return CopyOf(layer);
    const OwnedLayer mask =
        FineBellFilter(TornEdgeMask(layer, width, progress.Silent()), {blur}, progress.Share(0, 7, 10));
    return OnGround(layer, mask, 255, progress.Share(7, 10, 10));
}

OwnedLayer Faded(ZelLayer* layer, const Progress& progress) {
    // Lifts black and lowers white: 0 becomes 15, 128 becomes 113 and 255 becomes 209.
    const ByteTable flatter = TableOf([](int32_t value) { return (255 * value + 5267) / 335; });
    const OwnedLayer greys = MapPixels(
        layer, {progress.Share(0, 2, 3)},
        [&](const Pixels& block) {
            block.ForEachPixel(
                [&](uint8_t* pixel) { std::fill_n(pixel, kChannels, flatter[RgbLightness(RgbAt(pixel))]); });
        },
        EmptyCells::kCountAsBlack);
    constexpr ColorBalanceParams kWarmShadows = {30, 0, -30, kToneShadows, 1};
    // The colour balance takes its progress as a FilterProgress, so the last third of this share
    // is turned into one.
    FilterProgress rest = progress.Share(2, 3, 3).Record();
    return Made(zopColorBalance(greys, &kWarmShadows, &rest, nullptr));
}

// About 7 in 100 mask pixels get a random value and the rest 255; the blur spreads them into soft
// spots, which then darken the layer. Nothing here seeds the numbers.
OwnedLayer WithSpots(ZelLayer* layer, const Progress& progress) {
    const RECT bounds = BoundsOf(layer);
    const OwnedLayer noise = Made(NewMaskFor(layer));
    for (const RECT& rows : CellsOf(bounds, {bounds.right, BlockSizeOf(layer).cy})) {
        progress.CheckCancel();
        const PixelBuffer band(rows, 1);
        band.ForEachPixel([](uint8_t* value) {
            *value = NextRandom() % 100 < kSpotsInHundred ? static_cast<uint8_t>(NextRandom()) : 255;
        });
        WritePixels(noise, band);
    }
    return OnGround(layer, FineBellFilter(noise, {kSpotSize}, progress.Share(1, 5, 5)), 0, progress.Silent());
}

} // namespace

ZelLayer* zopOldPhoto(ZelLayer* layer, const OldPhotoParams* params, FilterProgress* progress,
                      int32_t* error) {
    return Operation(error, Stores::kFailures, [&] {
        const bool isColor = DepthOf(layer) == kPixel24;
        Expect(params && (isColor || IsGreyLayer(layer)));

        const Progress whole(progress);
        // Only the chosen steps count. With blur and fade the sum is 47, so the blur takes 33/47
        // of the progress and the fade the rest. With no step the sum is 0, but then share is not
        // called either.
        const int32_t weights = kBlurWeight * !!params->blur + kBorderWeight * !!params->border +
                                kFadeWeight * !!params->fade + kSpotsWeight * !!params->spots;
        // Each call starts where the one before ended, so it must be called once a step, in the
        // order in which the steps run.
        auto share = [&, position = whole.Start()](int32_t weight) mutable {
            const int32_t start =
                std::exchange(position, position + whole.At(weight, weights) - whole.Start());
            return whole.Between(start, position);
        };

        OwnedLayer work = CopyOf(layer);
        // A border laid first is blurred, faded and spotted with the picture; one laid last stays
        // as it is.
        if (params->border == kOldPhotoBorderFirst)
            work = WithBorder(work, params->borderWidth, share(kBorderWeight));
        if (params->blur)
            work = FineBellFilter(work, {kBlurSize}, share(kBlurWeight));
        if (params->fade && isColor)
            work = Faded(work, share(kFadeWeight));
        if (params->spots && isColor)
            work = WithSpots(work, share(kSpotsWeight));
        if (params->border == kOldPhotoBorderLast)
            work = WithBorder(work, params->borderWidth, share(kBorderWeight));
        // Fade and spots are weighted for a grey layer too although they are passed over, so the
        // end has to be reported separately.
        whole.Report(1, 1);
        whole.CheckCancel();
        return work;
    });
}
