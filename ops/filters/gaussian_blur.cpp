// Blurs with a sampled bell, along rows and then along columns. Its weights add up to exactly one, so a flat
// layer stays flat.
#include "ops/filters/filtering.h"
#include "platform/numbers.h"
#include "platform/vector_code.h"

#include <cmath>
#include <numeric>

using namespace ops;

namespace {

constexpr int32_t kOne = 65536;
constexpr double kWideBell = -2, kNarrowBell = -3.5;

using Weights = std::vector<uint16_t>;

// It begins size / 2 before the pixel.
Weights GaussianKernel(int32_t size, double exponent) {
    const int32_t half = size / 2;
    std::vector<double> bell(size);
    for (int32_t i = 0; i < size; ++i) {
        const double distance = double(std::abs(i - half)) / half;
        bell[i] = std::pow(2.7182818, exponent * (distance * distance));
    }
    const double scale = kOne / std::accumulate(bell.begin(), bell.end(), 0.0);
    Weights weights(size);
    std::ranges::transform(bell, weights.begin(),
                           [&](double height) { return static_cast<uint16_t>(height * scale + 0.5); });
    const int32_t surplus = std::accumulate(weights.begin(), weights.end(), -kOne),
                  count = std::min(std::abs(surplus), size);
    for (uint16_t& weight : std::span(weights).subspan((size - count) / 2, count))
        weight += surplus < 0 ? 1 : -1;
    return weights;
}

// The taps of each result lie `step` samples apart.
template <class Sample>
VECTOR_CODE void Convolve(const Sample* from, ptrdiff_t step, const Weights& weights,
                          uint32_t* __restrict sums, Sample* __restrict to, size_t count) {
    std::fill_n(sums, count, kOne / 2);
    for (const uint16_t weight : weights) {
        for (size_t i = 0; i < count; ++i)
            sums[i] += uint32_t{weight} * uint16_t{from[i]};
        from += step;
    }
    for (size_t i = 0; i < count; ++i)
        to[i] = static_cast<Sample>(sums[i] >> 16);
}

template <class Sample>
void BlurBlock(const Pixels& block, const LayerReader& source, const Weights& weights) {
    const int32_t before = static_cast<int32_t>(weights.size() / 2),
                  after = static_cast<int32_t>(weights.size()) - before - 1;
    const auto [left, top, right, bottom] = block.rect;
    const PixelBuffer fetched =
        source.FetchPadded({left - before, top - before, right + after, bottom + after});
    const PixelBuffer rows({left, top - before, right, bottom + after}, block.pixelSize);
    std::vector<uint32_t> sums(block.RowSize() / sizeof(Sample));
    for (int32_t y = rows.rect.top; y < rows.rect.bottom; ++y)
        Convolve(fetched.Row<Sample>(y), block.pixelSize / sizeof(Sample), weights, sums.data(),
                 rows.Row<Sample>(y), sums.size());
    for (int32_t y = top; y < bottom; ++y)
        Convolve(rows.Row<Sample>(y - before), sums.size(), weights, sums.data(), block.Row<Sample>(y),
                 sums.size());
}

OwnedLayer Blur(HANDLE layer, const Weights& weights, FilterProgress* progress) {
    const auto blur = BitsOf(layer) == kPixel48 ? BlurBlock<uint16_t> : BlurBlock<uint8_t>;
    return DrawBlocks(
        layer, {progress},
        [&](const Pixels& block, const LayerReader& source) { blur(block, source, weights); },
        FilterMasking(layer));
}

} // namespace

HANDLE zopGaussianBlur(HANDLE layer, const int32_t* size, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(size);
        CheckLayer(layer, kFilterFormats);
        return Blur(layer, GaussianKernel(std::clamp(*size, 2, 32), kWideBell), progress);
    });
}

HANDLE zopGaussianBlur2(HANDLE layer, const GaussianBlur2Params* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kGrey8 | kColor24);
        return Blur(layer,
                    GaussianKernel(std::clamp(ToInt((params->radius - 1) * 3 + 0.5), 2, 128), kNarrowBell),
                    progress);
    });
}
