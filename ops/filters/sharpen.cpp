// An unsharp mask: every sample is pushed away from the mean of the square around it.
#include "ops/filters/filtering.h"
#include "ops/filters/filters.h"
#include "ops/frame/box_filter.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

// The means are replaced by the result. Differences of 16-bit samples are taken in steps of 64, and one below
// the mean counts one step less than the same above it.
template <class Sample>
VECTOR_CODE void SharpenRow(const Sample* __restrict samples, Sample* __restrict means, size_t count,
                            SharpenParams params) {
    constexpr int32_t kStepBits = sizeof(Sample) == 1 ? 0 : 6;
    const int32_t threshold = params.threshold << (8 * (sizeof(Sample) - 1) - kStepBits);
    for (size_t i = 0; i < count; ++i) {
        const int32_t difference = (samples[i] - means[i]) >> kStepBits;
        const int32_t steps = difference < 0 ? ~difference : difference;
        const int32_t push = steps < threshold ? 0 : (50u + (steps << kStepBits) * params.amount) / 100;
        const int32_t pushed = samples[i] + (difference < 0 ? -push : push);
        means[i] = pushed < 0 ? 0 : pushed > kMaxSample<Sample> ? kMaxSample<Sample> : pushed;
    }
}

template <class Sample>
void SharpenBlock(const Pixels& source, const Pixels& means, const SharpenParams& params) {
    for (int32_t y = means.rect.top; y < means.rect.bottom; ++y)
        SharpenRow(source.Row<Sample>(y), means.Row<Sample>(y), means.RowSize() / sizeof(Sample), params);
}

} // namespace

ZelLayer* zopSharpen(ZelLayer* layer, const SharpenParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        Require(params);
        const int32_t bits = CheckLayer(layer, kFilterFormats);

        const SharpenParams limited{std::clamp(params->amount, 1, 500), std::clamp(params->size, 2, 32),
                                    std::clamp(params->threshold, 0, 255)};
        const auto sharpen = bits == kPixel48 ? SharpenBlock<uint16_t> : SharpenBlock<uint8_t>;
        return BoxFilter(layer, {limited.size}, progress, FilterMasking(layer),
                         [&](const Pixels& means, const LayerReader& source) {
                             sharpen(source.Fetch(means.rect), means, limited);
                         });
    });
}
