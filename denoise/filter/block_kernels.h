// Private: the arithmetic on blocks that the level filter calls for every block, in vector code. The values
// are those of plain_kernels.h, which also says what each function does.
#pragma once

#include "denoise/filter/plain_kernels.h"

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

namespace denoise {

using plain::WeightOf;

#if defined(__SSE2__)

// Sums the absolute differences of the 8 x 8 samples, squares that sum and divides it by 64. The
// largest sum, 64 * 255 = 16320, has the square 266,342,400, which still fits 32 bits, and gives
// 4,161,600.
inline uint32_t BlockDistance(const uint8_t* a, const uint8_t* b, int stride) {
    const auto twoRows = [stride](const uint8_t* row) {
        // Each load takes exactly eight bytes, so nothing right of the block is read, and the rows
        // need no alignment.
        return _mm_unpacklo_epi64(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(row)),
                                  _mm_loadl_epi64(reinterpret_cast<const __m128i*>(row + stride)));
    };
    __m128i sum = _mm_setzero_si128();
    for (int y = 0; y < 8; y += 2)
        sum = _mm_add_epi32(sum, _mm_sad_epu8(twoRows(a + y * stride), twoRows(b + y * stride)));
    // _mm_sad_epu8 leaves a separate sum in each 64-bit half, here one per row of the pair, so the
    // two halves are added at the end.
    const uint32_t difference = _mm_cvtsi128_si32(sum) + _mm_cvtsi128_si32(_mm_srli_si128(sum, 8));
    return difference * difference >> 6;
}

// Entry y * kWindowRow + x belongs to the block at offset (x - radius, y - radius). Callers align
// distances to 32 bytes and weights to 16.
void WindowDistances(const uint8_t* block, int stride, int radius, uint32_t* distances);
int32_t WeighWindow(const uint32_t* distances, int radius, uint32_t similarity, int16_t* weights);

// The accumulating functions add to sums and do not clear it, so several calls can build one
// average before WriteBack turns it into samples. The caller zeroes sums first.
#define BLOCK_KERNELS(Sample)                                                                                \
    void AccumulateBlock(int32_t* sums, const Sample* block, int stride, int32_t weight, int size);          \
    void AccumulateWindow(int32_t* sums, const Sample* block, int stride, const int16_t* weights,            \
                          int radius, int size);                                                             \
    void WriteBack(const Sample* unfiltered, int stride, int32_t totalWeight, int keep, int size,            \
                   Sample* out, int outStride, const int32_t* sums);                                         \
    BlockStatistics Statistics(const Sample* block, int stride);                                             \
    void BlendTowardValue(Sample* block, int stride, int32_t value, int keep, int size);
BLOCK_KERNELS(uint8_t)
BLOCK_KERNELS(int8_t)
BLOCK_KERNELS(uint16_t)
BLOCK_KERNELS(int16_t)
#undef BLOCK_KERNELS

void BlendTowardCoarse(const uint8_t* coarse, int coarseStride, uint8_t* block, int stride, int keep,
                       int size);
void BlendTowardCoarse(const uint16_t* coarse, int coarseStride, uint16_t* block, int stride, int keep,
                       int size);

#else

using plain::AccumulateBlock;
using plain::AccumulateWindow;
using plain::BlendTowardCoarse;
using plain::BlendTowardValue;
using plain::BlockDistance;
using plain::Statistics;
using plain::WeighWindow;
using plain::WindowDistances;
using plain::WriteBack;

#endif

} // namespace denoise
