/*
 * Multiplies pixels by a fixed-point matrix in batches, in a loop that suits vectors.
 * MultiplyByMatrix cuts each run into batches, computes one into a local buffer and then copies
 * it, or its table entries, to the image. The sums are 32 bits wide and unchecked, so
 * SuitsVectorBody must have accepted the matrix first.
 */
#include "raw/core/rendering/vector_matrix.h"

#include "platform/vector_code.h"
#include "raw/core/context/switches.h"
#include "raw/jpeg/simd_level.h"

namespace raw {
namespace {

constexpr size_t kBatchPixels = 512; // their results stay in the nearest cache

// Source and result must not overlap, as __restrict promises the compiler.
VECTOR_CODE void MultiplyBatch(const uint16_t* __restrict source, uint16_t* __restrict result, size_t count,
                               const FixedMatrix& matrix, const ClipLevels& clip) {
    const int32_t m0 = matrix[0], m1 = matrix[1], m2 = matrix[2], m3 = matrix[3], m4 = matrix[4],
                  m5 = matrix[5], m6 = matrix[6], m7 = matrix[7], m8 = matrix[8];
    const uint16_t blueLimit = clip[0], greenLimit = clip[1], redLimit = clip[2];
    for (size_t i = 0; i < count * kSamplesPerPixel; i += kSamplesPerPixel) {
        const uint16_t blue = source[i], red = source[i + 2];
        const uint16_t green = source[i + 1] < greenLimit ? source[i + 1] : greenLimit;
        const uint16_t clippedBlue = blue < blueLimit ? blue : blueLimit;
        const uint16_t clippedRed = red < redLimit ? red : redLimit;
        // Green is clipped in each row, but blue and red enter their own rows unclipped.
        const int32_t sums[] = {m0 * blue + m1 * green + m2 * clippedRed,
                                m3 * clippedBlue + m4 * green + m5 * clippedRed,
                                m6 * clippedBlue + m7 * green + m8 * red};
        for (int32_t c = 0; c < kSamplesPerPixel; ++c) {
            // Negative sums become 0. With the upper limit below, a result can index a table of
            // kMaxSample + 1 entries.
            const int32_t sample = sums[c] > 0 ? sums[c] / kFixedOne : 0;
            result[i + c] = static_cast<uint16_t>(sample < kMaxSample ? sample : kMaxSample);
        }
    }
}

} // namespace

bool SuitsVectorBody(const FixedMatrix& matrix) {
    // INT32_MAX / 65535 is 32768, a third of it 10922. Three products of 65535 and 10922 sum to
    // 2147319810, just below the limit of 2147483647.
    constexpr int32_t kLargestWeight = INT32_MAX / UINT16_MAX / kSamplesPerPixel;
    return switches.vectorBodies && GetSimdLevel() >= kSimdSse2 &&
           std::ranges::max(matrix) <= kLargestWeight && std::ranges::min(matrix) >= -kLargestWeight;
}

void MultiplyByMatrix(const uint16_t* source, PixelBlock image, const FixedMatrix& matrix,
                      const ClipLevels& clip, const uint16_t* table) {
    ForEachRun(image.Count(), [&](size_t first, size_t end) {
        // A batch is read completely before any of it is written back, which is what lets the
        // source be the image itself.
        uint16_t results[kBatchPixels * kSamplesPerPixel];
        for (; first < end; first += kBatchPixels) {
            const size_t count = std::min(end - first, kBatchPixels), offset = first * kSamplesPerPixel;
            MultiplyBatch(source + offset, results, count, matrix, clip);
            if (table)
                std::transform(results, results + count * kSamplesPerPixel, image.samples + offset,
                               [table](uint16_t sample) { return table[sample]; });
            else
                std::copy_n(results, count * kSamplesPerPixel, image.samples + offset);
        }
    });
}

} // namespace raw
