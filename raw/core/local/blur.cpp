/*
 * Blurs an image in place with a Gaussian split into two passes, first along the rows and then
 * down the columns. The row pass leaves 32-bit sums in a buffer with one spare zero row, and the
 * column pass reads that buffer, so it can start only when all rows are summed. Taps outside the
 * image add nothing, and the last step divides by the weights that did lie inside.
 */
#include "raw/core/local/blur.h"

#include "raw/stages/machine.h"

#include <cmath>
#include <vector>

namespace raw {
namespace {

// With kFixedOne, from the middle outwards.
using Weights = std::vector<uint32_t>;

// The middle weight is kFixedOne itself. The others are not scaled to a common sum, so whoever
// uses them must divide by TotalAt.
Weights WeightsFor(double sigma, int32_t radius) {
    Weights weights;
    for (int32_t k = 0; k <= radius; ++k)
        weights.push_back(
            static_cast<uint32_t>(float(std::exp(-k * k / (2 * sigma * sigma))) * kFixedOne + 0.5));
    return weights;
}

// Of the taps that lie among `count` places.
int64_t TotalAt(const Weights& weights, int32_t place, int32_t count) {
    // The middle tap is inside for any valid place. A further weight counts once for each side on
    // which it hits: at place 0 of 3, k = 1 counts once and k = 3 not at all.
    int64_t total = weights[0];
    for (int32_t k = 1; k < std::ssize(weights); ++k)
        total += weights[k] * ((place - k >= 0) + (place + k < count));
    return total;
}

// The samples have zeros on both sides, as far as the weights reach. Their sums fit 32 bits.
VECTOR_CODE void SumAlongRow(const uint16_t* __restrict samples, size_t count, const Weights& weights,
                             uint32_t* __restrict sums) {
    for (size_t i = 0; i < count; ++i)
        sums[i] = weights[0] * samples[i];
    for (size_t k = 1; k < weights.size(); ++k) {
        const uint16_t *before = samples - k * kSamplesPerPixel, *after = samples + k * kSamplesPerPixel;
        const uint32_t weight = weights[k];
        for (size_t i = 0; i < count; ++i)
            sums[i] += weight * (before[i] + after[i]);
    }
    // Takes one factor of kFixedOne out again, after all taps are in, so that a sum loses less
    // than one unit.
    for (size_t i = 0; i < count; ++i)
        sums[i] /= kFixedOne;
}

// The sums down the columns need more than 32 bits. Doubles hold them exactly, and vector code divides those.
VECTOR_CODE void AddRows(const uint32_t* __restrict upper, const uint32_t* __restrict lower, size_t count,
                         double weight, double* __restrict sums) {
    // The signed cast needs the two rows together to stay below 2^31.
    for (size_t i = 0; i < count; ++i)
        sums[i] += weight * static_cast<int32_t>(upper[i] + lower[i]);
}

VECTOR_CODE void Normalize(const double* __restrict sums, const double* __restrict totalsAcross, size_t count,
                           double totalDown, uint16_t* __restrict samples) {
    for (size_t i = 0; i < count; ++i) {
        // The row pass has divided by kFixedOne once, so the product of the totals is too. It is
        // rounded up: 2.5 becomes 3.
        const auto divisor =
            static_cast<int32_t>((totalDown * totalsAcross[i] + (kFixedOne - 1)) / kFixedOne);
        samples[i] = static_cast<uint16_t>(std::min(static_cast<int32_t>(sums[i] / divisor), kMaxSample));
    }
}

} // namespace

void LocalGaussianBlur(Pixels image, double sigma, int32_t radius) {
    const Weights weights = WeightsFor(sigma, radius);
    const size_t count = size_t(image.width) * kSamplesPerPixel, rim = size_t(radius) * kSamplesPerPixel;
    // One more row stays 0, and stands for all beyond the image.
    Buffer<uint32_t> across = kProcessor.Allocate<uint32_t>(count * (image.height + 1));
    // With a height of 10, rows -2 and 13 both give row 10, the spare one.
    const auto rowAt = [&](int32_t y) {
        return &across[count * (y < 0 ? image.height : std::min(y, image.height))];
    };
    ForEachRow(image.height, [&](int32_t y) {
        // The vector starts out as zeros, which gives SumAlongRow the rim it reads on both sides.
        std::vector<uint16_t> padded(count + 2 * rim);
        std::copy_n(image.At(0, y), count, &padded[rim]);
        SumAlongRow(&padded[rim], count, weights, rowAt(y));
    });

    std::vector<double> totalsAcross;
    for (int32_t x = 0; x < image.width; ++x)
        totalsAcross.insert(totalsAcross.end(), kSamplesPerPixel, double(TotalAt(weights, x, image.width)));
    ForEachRow(image.height, [&](int32_t y) {
        std::vector<double> sums(count);
        // For k = 0 the lower row is the spare one, or the middle row would count twice.
        for (int32_t k = 0; k <= radius; ++k)
            AddRows(rowAt(y - k), rowAt(k > 0 ? y + k : image.height), count, weights[k], sums.data());
        Normalize(sums.data(), totalsAcross.data(), count, double(TotalAt(weights, y, image.height)),
                  image.At(0, y));
    });
}

} // namespace raw
