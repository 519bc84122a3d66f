// Shifts rows and columns by two random walks.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"
#include "ops/frame/random.h"

using namespace ops;

namespace {

// Makes a running sum of random steps of -1, 0 or 1, one entry per column or row, by which
// zopWrinkle then shifts the pixels. Both walks are finished before any block is drawn, so
// neighbouring blocks agree on the shifts.
std::vector<int32_t> RandomWalk(int32_t length, int32_t amount) {
    constexpr int32_t kChances = 1000;
    std::vector<int32_t> walk(length);
    int32_t place = 0;
    for (int32_t& entry : walk) {
        const int32_t draw = NextRandom() % kChances;
        // Amount 10 steps up for draws 0 to 49 and down for 951 to 999; the other 901 draws keep
        // the place.
        entry = place += (draw < 5 * amount) - (draw > kChances - 5 * amount);
    }
    return walk;
}

} // namespace

ZelLayer* zopWrinkle(ZelLayer* layer, const WrinkleParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->amount >= 1 && params->amount <= 100);
        CheckLayer(layer, kDistortFormats);

        const RECT bounds = BoundsOf(layer);
        // The seed comes from the layer alone, and the column walk draws first. Swapping the two
        // walks would change the picture.
        SeedRandom(static_cast<uint32_t>(AreaOf(layer)));
        const std::vector<int32_t> ofColumns = RandomWalk(bounds.right, params->amount);
        const std::vector<int32_t> ofRows = RandomWalk(bounds.bottom, params->amount);
        const uint8_t fill[] = {uint8_t(params->color >> 16), uint8_t(params->color >> 8),
                                uint8_t(params->color)};
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
            // Shows wherever a shifted place falls outside the layer, as Remap skips those pixels.
            block.Fill(fill);
            Remap(block, source, [&](int32_t x, int32_t y) {
                return POINT{x + ofRows[y], y + ofColumns[x]};
            });
        });
    });
}
