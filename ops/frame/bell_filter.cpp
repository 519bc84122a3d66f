/*
 * Blurs with a bell-shaped kernel in two passes, along the rows and then down the columns, which
 * costs two runs of taps per sample instead of a square. The kernel is made once per call in whole
 * numbers and shared by all blocks. Each block fetches its surroundings, blurs the rows into a
 * buffer and blurs that into the result. The types of sample and weight must be paired so that a
 * sum fits in 32 bits.
 */
#include "ops/frame/bell_filter.h"

#include "platform/vector_code.h"

#include <cmath>
#include <numeric>

namespace ops {
namespace {

// The bits of a weight's fraction, by its type.
template <class Weight>
constexpr int32_t kWeightBits = sizeof(Weight) == 2 ? 16 : 20;

// The size must be at least 2, or half is 0 and the distance is undefined. The bell peaks at index
// size / 2, so an even size has its extra tap before the peak.
template <class Weight>
std::vector<Weight> GaussianKernel(int32_t size, double exponent) {
    constexpr int32_t kOne = 1 << kWeightBits<Weight>;
    const int32_t half = size / 2;
    std::vector<double> bell(size);
    for (int32_t i = 0; i < size; ++i) {
        const double distance = double(std::abs(i - half)) / half;
        bell[i] = std::pow(2.7182818, exponent * (distance * distance));
    }
    const double scale = kOne / std::accumulate(bell.begin(), bell.end(), 0.0);
    std::vector<Weight> weights(size);
    std::ranges::transform(bell, weights.begin(),
                           [&](double height) { return static_cast<Weight>(height * scale + 0.5); });
    // Rounding can leave the sum a little off one. The middle weights, where it shows least, each
    // take 1 of the difference: a surplus of 2 lowers two of them. Flat areas keep their value
    // only with an exact sum, and with 16-bit samples one unit more would overflow: 65535 * 65536
    // + 32768 just fits in 32 bits.
    const int32_t surplus = std::accumulate(weights.begin(), weights.end(), -kOne),
                  count = std::min(std::abs(surplus), size);
    for (Weight& weight : std::span(weights).subspan((size - count) / 2, count))
        weight += surplus < 0 ? 1 : -1;
    return weights;
}

// The taps of each result lie `step` samples apart.
template <class Sample, class Weight>
VECTOR_CODE void Convolve(const Sample* from, ptrdiff_t step, const std::vector<Weight>& weights,
                          uint32_t* __restrict sums, Sample* __restrict to, size_t count) {
    // Starts at one half, so the shift at the end rounds.
    std::fill_n(sums, count, 1 << (kWeightBits<Weight> - 1));
    for (const Weight weight : weights) {
        for (size_t i = 0; i < count; ++i)
            sums[i] += uint32_t{weight} * uint16_t{from[i]};
        from += step;
    }
    for (size_t i = 0; i < count; ++i)
        to[i] = static_cast<Sample>(sums[i] >> kWeightBits<Weight>);
}

template <class Sample, class Weight>
void BlurBlock(const Pixels& block, const LayerReader& source, const std::vector<Weight>& weights) {
    // Size 2 reaches 1 before and 0 after, in line with the peak of the kernel.
    const int32_t before = static_cast<int32_t>(weights.size() / 2),
                  after = static_cast<int32_t>(weights.size()) - before - 1;
    const auto [left, top, right, bottom] = block.rect;
    const PixelBuffer fetched =
        source.FetchPadded({left - before, top - before, right + after, bottom + after});
    // Holds the extra rows above and below that the second pass reads.
    const PixelBuffer rows({left, top - before, right, bottom + after}, block.pixelSize);
    std::vector<uint32_t> sums(block.RowSize() / sizeof(Sample));
    for (int32_t y = rows.rect.top; y < rows.rect.bottom; ++y)
        Convolve(fetched.Row<Sample>(y), block.pixelSize / sizeof(Sample), weights, sums.data(),
                 rows.Row<Sample>(y), sums.size());
    // Starts at the topmost tap. The step is the length of a row in samples, so the rows of the
    // buffer must lie without gaps.
    for (int32_t y = top; y < bottom; ++y)
        Convolve(rows.Row<Sample>(y - before), sums.size(), weights, sums.data(), block.Row<Sample>(y),
                 sums.size());
}

template <class Sample, class Weight>
OwnedLayer Blur(ZelLayer* layer, Bell bell, const Progress& progress, Masking masking) {
    const auto weights = GaussianKernel<Weight>(bell.size, bell.exponent);
    const auto draw = [&](const Pixels& block, const LayerReader& source) {
        BlurBlock<Sample>(block, source, weights);
    };
    return DrawBlocks(layer, {progress}, draw, masking);
}

} // namespace

OwnedLayer BellFilter(ZelLayer* layer, Bell bell, const Progress& progress, Masking masking) {
    // 16-bit samples take 16-bit weights, as wider ones would overflow the sums.
    const auto blur = DepthOf(layer) == kPixel48 ? Blur<uint16_t, uint16_t> : Blur<uint8_t, uint16_t>;
    return blur(layer, bell, progress, masking);
}

// Has 20 bits of fraction in its weights instead of 16. It reads samples as bytes whatever the
// depth, so the layer must have 8-bit samples.
OwnedLayer FineBellFilter(ZelLayer* layer, Bell bell, const Progress& progress) {
    return Blur<uint8_t, uint32_t>(layer, bell, progress, Masking::kCopy);
}

} // namespace ops
