// The two Gaussian blurs differ in how the bell's size is given and in how far it has fallen at its ends.
#include "ops/filters/filtering.h"
#include "ops/filters/filters.h"
#include "ops/frame/bell_filter.h"
#include "platform/numbers.h"

using namespace ops;

ZelLayer* zopGaussianBlur(ZelLayer* layer, const int32_t* size, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(size);
        CheckLayer(layer, kFilterFormats);
        return BellFilter(layer, {std::clamp(*size, 2, 32)}, progress, FilterMasking(layer));
    });
}

ZelLayer* zopGaussianBlur2(ZelLayer* layer, const GaussianBlur2Params* params, FilterProgress* progress,
                           int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kGrey8 | kColor24);
        const int32_t size = std::clamp(ToInt((params->radius - 1) * 3 + 0.5), 2, 128);
        return BellFilter(layer, {size, kNarrowBell}, progress, FilterMasking(layer));
    });
}
