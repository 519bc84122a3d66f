// Film grain and coloured noise. Both go on with the random numbers wherever those stand.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"
#include "ops/frame/random.h"

using namespace ops;

namespace {

// change(samples of a pixel)
template <class Change>
OwnedLayer ChangeInTurn(ZelLayer* layer, FilterProgress* progress, Change change) {
    CheckLayer(layer, kGrey8 | kColor24);
    const PixelWork work = [&](const Pixels& block) {
        block.ForEachPixel([&](uint8_t* pixel) { change(std::span(pixel, block.pixelSize)); });
    };
    // All pixels draw from one sequence of random numbers. Blocks done side by side would share it
    // out differently each time, and the same seed would no longer give the same picture.
    return MapPixels(layer, {progress, Order::kInTurn}, work, EmptyCells::kCountAsBlack);
}

} // namespace

ZelLayer* zopFilmGrain(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(amount);
        const int32_t spread = std::clamp(*amount, 1, 100);
        return ChangeInTurn(layer, progress, [&](std::span<uint8_t> pixel) {
            // One number serves all samples of a pixel, so the grain has no colour of its own.
            // Amount 100 gives offsets from 50 down to -49, and amount 1 changes nothing.
            const int32_t offset = spread / 2 - NextRandom() % spread;
            for (uint8_t& sample : pixel)
                sample = Clamped(sample + offset);
        });
    });
}

ZelLayer* zopAddNoise(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(amount && *amount >= 1 && *amount <= 100);
        const auto limit = static_cast<int32_t>(*amount * 0.01 * kRandomMax);
        return ChangeInTurn(layer, progress, [&](std::span<uint8_t> pixel) {
            // Each pixel uses up one number for the choice, and a chosen one uses another for each
            // sample.
            if (NextRandom() < limit)
                std::ranges::generate(pixel, [] { return static_cast<uint8_t>(NextRandom()); });
        });
    });
}
