// The columns are shifted by a cosine and cut to a band; what lies outside it is white and transparent.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"

#include <cmath>
#include <numbers>

using namespace ops;

// Draws the picture and its mask through the same column shifts, so that both are cut to the same
// band. Each plane is first filled with its outside value, and Remap then leaves that value
// wherever a place falls outside the layer. A layer without a mask gets a fully opaque one first,
// since the cut needs a mask to show.
ZelLayer* zopRibbon(ZelLayer* layer, const RibbonParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->waves >= 0 && params->waves <= 100);
        Require(params->amplitude >= 0 && params->amplitude <= 100);
        CheckLayer(layer, kDistortFormats);

        const RECT bounds = BoundsOf(layer);
        // Amplitude 100 on a height of 400 gives 300. The shifts run from 0 to this value, and 20
        // waves make one whole cosine across the width.
        const auto largest = static_cast<int32_t>(int64_t{params->amplitude} * bounds.bottom * 3 / 400);
        std::vector<int32_t> shifts(bounds.right);
        for (int32_t x = 0; x < bounds.right; ++x)
            shifts[x] = static_cast<int32_t>(
                largest * (std::cos(x * (params->waves * 0.1 / bounds.right) * std::numbers::pi) + 1) * 0.5);
        const auto waved = [&](ZelLayer* plane, uint8_t outside, const Progress& share) {
            return DrawBlocks(plane, {share}, [&](const Pixels& block, const LayerReader& source) {
                block.FillBytes(outside);
                Remap(block, source, [&](int32_t x, int32_t y) {
                    // Source rows above `largest` are cut in every column, which leaves a band of
                    // constant height.
                    return POINT{x, y + shifts[x] < largest ? -1 : y + shifts[x]};
                });
            });
        };

        OwnedLayer mask = CoverageOf(layer);
        if (!mask) {
            mask = Made(NewMaskFor(layer));
            Expect(FillPixels(mask, bounds, 255));
        }
        const Progress whole(progress);
        OwnedLayer result = waved(Made(zelCloneLayer(layer, 1, nullptr)), 255, whole.Share(0, 1, 2));
        AttachMask(result, waved(mask, 0, whole.Share(1, 2, 2)));
        return result;
    });
}
