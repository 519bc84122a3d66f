// Every sample becomes the median of the square around it.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"
#include "ops/frame/rank_filter.h"

using namespace ops;

ZelLayer* zopMedian(ZelLayer* layer, const int32_t* radius, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(radius);
        CheckLayer(layer, kGrey8 | kColor24);

        // The square has (2 * reach + 1)² samples and middle is the rank of its median, counted
        // from 1: reach 2 gives 25 and 13.
        const int32_t reach = std::clamp(*radius, 2, 32), middle = 2 * reach * (reach + 1) + 1;
        const LayerReader source(layer);
        return MapPixels(layer, {progress}, [&](const Pixels& block) {
            // The padding gives pixels at the block's edge a full square too.
            RankFilter(source.FetchPadded(Inflated(block.rect, reach, reach)), reach, middle, block);
        });
    });
}
