// Private: the arithmetic on blocks of samples, written for the reader. The vector forms in block_kernels.h
// give the same values and are tested against these; processors without them use these.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <type_traits>

namespace denoise {

struct BlockStatistics {
    int32_t sum;    // of the 64 samples
    int32_t energy; // 4096 times their variance, taken on the high bytes of 16-bit samples
};

// Windows that are searched reach up to 3 samples in every direction.
constexpr int kWindowRow = 8, kWindowEntries = 7 * kWindowRow;

// The weight for a scaled distance; the last entry stands for everything that is too far.
constexpr int kWeights = 256;
extern const std::array<int32_t, kWeights + 1> kWeightTable;

template <class Sample, class Value>
Sample SaturatedSample(Value value) {
    constexpr auto kLow = std::numeric_limits<Sample>::min(), kHigh = std::numeric_limits<Sample>::max();
    return static_cast<Sample>(std::clamp<Value>(value, kLow, kHigh));
}

} // namespace denoise

// Strides count samples. `size` is that of a square block: 4 or 8.
namespace denoise::plain {

// Grows with the square of the difference between two blocks of 8 x 8.
inline uint32_t BlockDistance(const uint8_t* a, const uint8_t* b, int stride) {
    uint32_t difference = 0;
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 8; ++x)
            difference += std::abs(a[y * stride + x] - b[y * stride + x]);
    }
    return difference * difference >> 6;
}

// The distances of the block to itself moved by -radius..radius in both directions. The window's rows are
// kWindowRow entries apart; those that a row doesn't use hold anything.
inline void WindowDistances(const uint8_t* block, int stride, int radius, uint32_t* distances) {
    for (int dy = -radius; dy <= radius; ++dy, distances += kWindowRow) {
        for (int dx = -radius; dx <= radius; ++dx)
            distances[dx + radius] = BlockDistance(block, block + dy * stride + dx, stride);
    }
}

// The weight falls from 64 to 0 with the distance, the faster the larger `similarity` is.
inline int32_t WeightOf(uint32_t distance, uint32_t similarity) {
    const uint64_t index = (uint64_t(distance) * similarity + 1024) >> 11;
    return kWeightTable[std::min<uint64_t>(index, kWeights)];
}

// Weighs a window of distances and answers the sum of the weights. Unused entries become 0.
inline int32_t WeighWindow(const uint32_t* distances, int radius, uint32_t similarity, int16_t* weights) {
    int32_t total = 0;
    for (int y = 0; y <= 2 * radius; ++y) {
        for (int x = 0; x < kWindowRow; ++x) {
            const int32_t weight = x <= 2 * radius ? WeightOf(distances[y * kWindowRow + x], similarity) : 0;
            weights[y * kWindowRow + x] = static_cast<int16_t>(weight);
            total += weight;
        }
    }
    return total;
}

// Adds weight x block to the sums. 16-bit samples of 4 x 4 blocks count without their lowest bit.
template <class Sample>
void AccumulateBlock(int32_t* sums, const Sample* block, int stride, int32_t weight, int size) {
    const int dropped = std::is_same_v<Sample, uint16_t> && size == 4 ? 1 : 0;
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x)
            sums[y * size + x] += (block[y * stride + x] >> dropped) * (weight << dropped);
    }
}

// The same for the block moved by every offset of a window.
template <class Sample>
void AccumulateWindow(int32_t* sums, const Sample* block, int stride, const int16_t* weights, int radius,
                      int size) {
    for (int dy = -radius; dy <= radius; ++dy, weights += kWindowRow) {
        for (int dx = -radius; dx <= radius; ++dx)
            AccumulateBlock(sums, block + dy * stride + dx, stride, weights[dx + radius], size);
    }
}

// Writes the weighted mean, pulled back toward the unfiltered samples: `keep` is their share in 1/256.
template <class Sample>
void WriteBack(const Sample* unfiltered, int stride, int32_t totalWeight, int keep, int size, Sample* out,
               int outStride, const int32_t* sums) {
    // Whole blocks of bytes are computed in single precision, everything else in integers.
    const bool inFloat = sizeof(Sample) == 1 && size == 8;
    const float reciprocal = static_cast<float>(1.0 / totalWeight), share = static_cast<float>(keep) / 256;
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            const int32_t sum = sums[y * size + x];
            const int32_t sample = unfiltered[y * stride + x];
            Sample& target = out[y * outStride + x];
            if (inFloat) {
                const float mean = static_cast<float>(sum) * reciprocal;
                const float value = mean + (static_cast<float>(sample) - mean) * share;
                target = SaturatedSample<Sample>(std::nearbyint(value));
            } else {
                const int32_t mean = (sum + (totalWeight >> 1)) / totalWeight;
                target = SaturatedSample<Sample>((mean * 256 + (sample - mean) * keep + 128) >> 8);
            }
        }
    }
}

// Of a block of 8 x 8.
template <class Sample>
BlockStatistics Statistics(const Sample* block, int stride) {
    int32_t sum = 0, highSum = 0, squares = 0;
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 8; ++x) {
            const int32_t sample = block[y * stride + x];
            const int32_t high = sizeof(Sample) == 2 ? sample >> 8 : sample;
            sum += sample;
            highSum += high;
            squares += high * high;
        }
    }
    return {sum, 64 * squares - highSum * highSum};
}

// Blends a block toward one value.
template <class Sample>
void BlendTowardValue(Sample* block, int stride, int32_t value, int keep, int size) {
    if (sizeof(Sample) == 1 && keep >= 255)
        return;
    const float share = static_cast<float>(keep) / 256;
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            Sample& sample = block[y * stride + x];
            if constexpr (sizeof(Sample) == 2)
                sample = SaturatedSample<Sample>(((256 - keep) * value + keep * sample + 128) >> 8);
            else
                sample = SaturatedSample<Sample>(
                    std::nearbyint(static_cast<float>(value) + static_cast<float>(sample - value) * share));
        }
    }
}

// Blends a block toward the doubled samples of the next coarser level.
template <class Sample>
void BlendTowardCoarse(const Sample* coarse, int coarseStride, Sample* block, int stride, int keep,
                       int size) {
    const bool wholeBytes = sizeof(Sample) == 1 && size == 8;
    if (wholeBytes && keep >= 255)
        return;
    const auto blend = [&](Sample& sample, int32_t target) {
        sample = wholeBytes ? static_cast<Sample>((sample * keep + target * (256 - keep)) >> 8)
                            : SaturatedSample<Sample>((target * 256 + (sample - target) * keep + 128) >> 8);
    };
    for (int i = 0; i < size / 2; ++i) {
        for (int j = 0; j < size / 2; ++j) {
            const Sample* corner = coarse + i * coarseStride + j;
            const int32_t a = corner[0], b = corner[1], c = corner[coarseStride],
                          d = corner[coarseStride + 1];
            Sample* group = block + 2 * i * stride + 2 * j;
            blend(group[0], a);
            blend(group[1], (a + b + 1) >> 1);
            blend(group[stride], (a + c + 1) >> 1);
            blend(group[stride + 1],
                  wholeBytes ? (((a + c + 1) >> 1) + ((b + d + 1) >> 1) + 1) >> 1 : (a + b + c + d + 2) >> 2);
        }
    }
}

} // namespace denoise::plain
