// Thick paint: each sample becomes the most frequent of 32 levels in the square around it.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"

using namespace ops;

namespace {

constexpr int32_t kLevels = 32, kLevelSize = 256 / kLevels;

// One channel of one row. `window` is the first sample of the first pixel's window.
void PaintRow(const uint8_t* window, const Pixels& source, int32_t side, uint8_t* sample, int32_t width) {
    int16_t keys[kLevels]; // the count times kLevels, plus more the darker the level is
    for (int32_t level = 0; level < kLevels; ++level)
        keys[level] = static_cast<int16_t>(kLevels - 1 - level);
    const auto count = [&](int32_t column, int16_t change) {
        const uint8_t* value = window + column * source.pixelSize;
        for (int32_t row = 0; row < side; ++row)
            keys[value[row * source.stride] / kLevelSize] += change;
    };
    for (int32_t column = 0; column < side - 1; ++column)
        count(column, kLevels);
    for (int32_t x = 0; x < width; ++x) {
        count(x + side - 1, kLevels);
        int16_t largest = 0;
        for (int16_t key : keys)
            largest = std::max(largest, key);
        sample[x * source.pixelSize] = static_cast<uint8_t>((kLevels - 1 - largest % kLevels) * kLevelSize);
        count(x, -kLevels);
    }
}

} // namespace

ZelLayer* zopOilPainting(ZelLayer* layer, const int32_t* radius, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(radius);
        CheckLayer(layer, kEffectFormats);

        const int32_t reach = std::clamp(*radius, 1, 15);
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& reader) {
            const PixelBuffer source = reader.FetchPadded(Inflated(block.rect, reach, reach));
            for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
                for (int32_t i = 0; i < block.pixelSize; ++i)
                    PaintRow(source.Row(y - reach) + i, source, 2 * reach + 1, block.Row(y) + i,
                             block.Width());
        });
    });
}
