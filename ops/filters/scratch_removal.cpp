// A pixel that is far from nearly the median of the square around it takes that value; all others stay.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"
#include "ops/frame/rank_filter.h"

using namespace ops;

ZelLayer* zopScratchRemoval(ZelLayer* layer, const ScratchRemovalParams* params, FilterProgress* progress,
                            int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kColor24);

        const int32_t threshold = std::clamp(params->threshold, 0, 128),
                      radius = std::clamp(params->radius, 1, 100);
        // A difference equal to the threshold is still near. With threshold 0 just equal samples
        // are.
        const auto isNear = [&](int32_t one, int32_t other) { return std::abs(one - other) <= threshold; };
        return DrawBlocks(layer, {.progress = progress, .cancelEvery = 1},
                          [&](const Pixels& block, const LayerReader& source) {
                              const PixelBuffer fetched =
                                  source.FetchPadded(Inflated(block.rect, radius, radius));
                              // The rank is one below the median: 4 of 9 for radius 1. The block
                              // now holds ranked values throughout, while the originals remain in
                              // fetched.
                              RankFilter(fetched, radius, 2 * radius * (radius + 1), block);
                              // Puts back the pixels that were fine. All three samples must be
                              // near, so a single one that is far off replaces the whole pixel and
                              // no colour is mixed from old and new samples.
                              for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
                                  for (int32_t x = block.rect.left; x < block.rect.right; ++x)
                                      if (const uint8_t* own = fetched.At(x, y);
                                          std::equal(own, own + kChannels, block.At(x, y), isNear))
                                          std::memcpy(block.At(x, y), own, kChannels);
                          });
    });
}
