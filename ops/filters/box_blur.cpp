// Blurring with the mean of a square, plain or with more weight on the pixel's own row.
#include "ops/filters/filtering.h"
#include "ops/filters/filters.h"
#include "ops/frame/box_filter.h"

using namespace ops;

ZelLayer* zopAverage(ZelLayer* layer, const int32_t* size, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(size);
        CheckLayer(layer, kFilterFormats);
        // A size out of range is limited here, whereas zopBlur refuses it.
        return BoxFilter(layer, {std::clamp(*size, 2, 1000)}, progress, FilterMasking(layer));
    });
}

ZelLayer* zopBlur(ZelLayer* layer, const BlurParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->size >= 1 && params->size <= 100);
        const int32_t weight = params->centreWeight;
        Require(weight == 0 || weight == 2 || weight == 3 || weight == 7);
        CheckLayer(layer, kFilterFormats);
        // The size goes first here, unlike in BlurParams. The weight is added to the pixel's own
        // row and to the divisor: with size 3 and weight 2 that row counts 3/5 and its two
        // neighbours 1/5 each.
        return BoxFilter(layer, {params->size, weight}, progress, FilterMasking(layer));
    });
}
