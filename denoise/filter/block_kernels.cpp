/*
 * Computes the inner loops of a block-matching filter on blocks of 4 x 4 or 8 x 8 samples.
 * WindowDistances compares a block with its neighbours at every offset of a small window,
 * WeighWindow turns the distances into weights and returns their total, AccumulateWindow and
 * AccumulateBlock add weighted samples to 32-bit sums, and WriteBack divides by the total weight
 * and mixes in some of the unfiltered sample. Statistics and the two blends work on blocks
 * directly. Some kernels choose AVX2 at run time and otherwise use plain code. Without SSE2, only
 * the weight table is compiled here.
 */
#include "denoise/filter/block_kernels.h"

#include "platform/vector_code.h"

#include <cstring>

namespace denoise {

// Weights fall from 64 at index 0 by a factor of e every 64 steps: index 64 gives 64 / e = 23.5,
// rounded to 24. The extra last entry stays 0, for blocks too far away to count. WeighWindowAvx2
// computes the same values without the table, so a change here has to be made there too.
const std::array<int32_t, kWeights + 1> kWeightTable = [] {
    std::array<int32_t, kWeights + 1> table = {};
    for (int i = 0; i < kWeights; ++i)
        table[i] = static_cast<int32_t>(std::lround(64 * std::exp(-i / 64.0)));
    return table;
}();

} // namespace denoise

#if defined(__SSE2__)

#include <immintrin.h>

#define ALWAYS_INLINE __attribute__((always_inline)) inline
// Compiles a single function for AVX2 while the rest of the file keeps to the baseline, so such a
// function may only be reached after a check of kHasAvx2. A lambda doesn't inherit the target from
// the function around it and has to repeat it.
#define WITH_AVX2 __attribute__((target("avx2")))

namespace denoise {

namespace {

// ---- Distances and weights

const bool kHasAvx2 = HasAvx2();

// One instruction compares four samples with those at eight neighbouring offsets, in two rows at once.
template <int kRadius>
WITH_AVX2 void WindowDistancesAvx2(const uint8_t* block, int stride, uint32_t* distances) {
    // Leaves in each entry the squared sum of absolute differences over 8 x 8 samples, divided by
    // 64. Whole vectors are loaded, so 16 bytes must be readable from the window's left column and
    // from the block's own. All eight columns of a row are written, also those outside the window,
    // which WeighWindowAvx2 masks out.
    constexpr int kSide = 2 * kRadius + 1;
    const auto twoRows = [stride](const uint8_t* row) WITH_AVX2 {
        return _mm256_inserti128_si256(
            _mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(row))),
            _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + stride)), 1);
    };
    __m256i reference[4], sums[kSide];
    for (int i = 0; i < 4; ++i)
        reference[i] = twoRows(block + 2 * i * stride);
    for (__m256i& sum : sums)
        sum = _mm256_setzero_si256();
    const uint8_t* window = block - kRadius * (stride + 1);
#pragma GCC unroll 16
    // Each pair of window rows is loaded once and serves every vertical offset it belongs to.
    // Block rows 2i and 2i + 1 meet window rows dy + 2i and dy + 2i + 1, hence dy = row - 2i; the
    // last useful row is kSide - 1 + 6. Unrolling turns the range check into a constant.
    for (int row = 0; row < kSide + 6; ++row) {
        const __m256i samples = twoRows(window + row * stride);
#pragma GCC unroll 4
        for (int i = 0; i < 4; ++i) {
            const int dy = row - 2 * i;
            if (dy < 0 || dy >= kSide)
                continue;
            // The first call compares columns 0 to 3 of the block, the second columns 4 to 7, both
            // at the same eight horizontal offsets. The total can't overflow 16 bits: 64 * 255 =
            // 16320.
            sums[dy] = _mm256_add_epi16(sums[dy], _mm256_mpsadbw_epu8(samples, reference[i], 0));
            sums[dy] = _mm256_add_epi16(sums[dy], _mm256_mpsadbw_epu8(samples, reference[i], 0b101101));
        }
    }
    for (int dy = 0; dy < kSide; ++dy) {
        const __m256i differences = _mm256_cvtepu16_epi32(
            _mm_add_epi16(_mm256_castsi256_si128(sums[dy]), _mm256_extracti128_si256(sums[dy], 1)));
        // If all 64 samples differ by 2, the sum is 128 and the entry 128 * 128 / 64 = 256, the
        // same as the sum of squares 64 * 4. The largest square, 16320 * 16320, fits in 32 bits.
        // The store is aligned, so distances must start at a multiple of 32 bytes.
        _mm256_store_si256(reinterpret_cast<__m256i*>(distances + dy * kWindowRow),
                           _mm256_srli_epi32(_mm256_mullo_epi32(differences, differences), 6));
    }
}

// Looking up single entries is slow, so they are computed: an entry is the product of two powers of e, one
// for the high and one for the low half of its index. The factors are chosen so that every product rounds to
// its entry.
struct PowerTable {
    // The 16-bit powers are split into bytes because the shuffle in LookUp fetches single bytes
    // from a table of 16.
    alignas(16) uint8_t low[16], high[16];

    PowerTable(double largest, double step) {
        for (int i = 0; i < 16; ++i) {
            const long power = std::lround(largest * std::exp(-i * step));
            low[i] = static_cast<uint8_t>(power);
            high[i] = static_cast<uint8_t>(power >> 8);
        }
    }
};
// An index is 16 * high + low, so the high half steps by 16 / 64 and the low half by 1 / 64. For
// index 64 the high power is 32756 / e = 12050 and the low one 32767; their product scaled by 64
// rounds to 24, as in kWeightTable.
const PowerTable kHighPowers(32756, 1 / 4.0), kLowPowers(32767, 1 / 64.0);

// The indexes are bytes below 16; their powers come out in the order of unpacked bytes.
WITH_AVX2 ALWAYS_INLINE void LookUp(const PowerTable& table, __m256i indexes, __m256i (&powers)[2]) {
    const __m128i lowBytes = _mm_load_si128(reinterpret_cast<const __m128i*>(table.low));
    const __m128i highBytes = _mm_load_si128(reinterpret_cast<const __m128i*>(table.high));
    const __m256i low = _mm256_shuffle_epi8(_mm256_broadcastsi128_si256(lowBytes), indexes);
    const __m256i high = _mm256_shuffle_epi8(_mm256_broadcastsi128_si256(highBytes), indexes);
    // Interleaving the low and high bytes rebuilds the 16-bit powers, separately in each half of
    // the register. The caller packs its rows to suit this order.
    powers[0] = _mm256_unpacklo_epi8(low, high);
    powers[1] = _mm256_unpackhi_epi8(low, high);
}

template <int kRadius>
WITH_AVX2 int32_t WeighWindowAvx2(const uint32_t* distances, uint32_t similarity, int16_t* weights) {
    // Both radii have an odd number of rows, while the loop takes four at a time and stores two;
    // rows past the window are given no weight and aren't written. The similarity must not be 0,
    // for which __builtin_clz has no defined result.
    constexpr int kSide = 2 * kRadius + 1;
    // What is farther has no weight, and its product could exceed 32 bits.
    const __m256i farthest =
        _mm256_set1_epi32(static_cast<int32_t>(0x40000000u >> (31 - __builtin_clz(similarity))));
    // The similarity is a factor in units of 1/2048, and 1024 rounds the index. A distance of 256
    // at similarity 512 gives (131072 + 1024) >> 11 = 64, and so a weight of 24.
    const __m256i scale = _mm256_set1_epi32(static_cast<int32_t>(similarity)), half = _mm256_set1_epi32(1024);
    const auto indexes = [&](int row) WITH_AVX2 {
        if (row >= kSide)
            return _mm256_set1_epi32(kWeights);
        // For a similarity of 1000 the limit is 2^30 >> 9 = 2097152, and the product 2097152000
        // still stays below 2^31. The index of anything cut off here is at least 2^19, so its
        // weight remains 0.
        const __m256i distance =
            _mm256_min_epu32(_mm256_load_si256(reinterpret_cast<const __m256i*>(distances) + row), farthest);
        return _mm256_srai_epi32(_mm256_add_epi32(_mm256_mullo_epi32(distance, scale), half), 11);
    };
    const __m256i last = _mm256_set1_epi16(kWeights - 1), ones = _mm256_set1_epi16(1);
    const __m256i columns = _mm256_setr_epi16(0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3, 4, 5, 6, 7);
    // Columns beyond the window get weight 0. AddWindow relies on it, since it takes columns in
    // pairs and reads one more than the window has.
    const __m256i used = _mm256_cmpgt_epi16(_mm256_set1_epi16(kSide), columns);
    __m256i total = _mm256_setzero_si256();
    const auto store = [&](int row, __m256i high, __m256i low, __m256i far) WITH_AVX2 {
        if (row >= kSide)
            return;
        // Each of these multiplications divides by 32768 with rounding. The powers are scaled to
        // nearly 32768, so the last factor brings the weight to 0..64.
        __m256i weight = _mm256_mulhrs_epi16(_mm256_mulhrs_epi16(high, low), _mm256_set1_epi16(64));
        // Back to the order of rows.
        weight =
            _mm256_and_si256(_mm256_permute4x64_epi64(_mm256_andnot_si256(far, weight), 0b11011000), used);
        total = _mm256_add_epi16(total, weight);
        // The last row of the window stands alone, and a full store would write past the end of
        // the weights. Its half-width store is aligned, so weights must start at a multiple of 16
        // bytes.
        if (row + 1 < kSide)
            _mm256_storeu_si256(reinterpret_cast<__m256i*>(weights + row * kWindowRow), weight);
        else
            _mm_store_si128(reinterpret_cast<__m128i*>(weights + row * kWindowRow),
                            _mm256_castsi256_si128(weight));
    };
#pragma GCC unroll 2
    for (int row = 0; row < kSide; row += 4) {
        // Packing saturates, so an index above 255 becomes 255 in the bytes and would still find a
        // small weight. The 16-bit indexes are therefore compared with the last valid one, and the
        // mask removes those weights in store.
        const __m256i first = _mm256_packs_epi32(indexes(row), indexes(row + 1));
        const __m256i second = _mm256_packs_epi32(indexes(row + 2), indexes(row + 3));
        const __m256i bytes = _mm256_packus_epi16(first, second), nibble = _mm256_set1_epi8(15);
        __m256i high[2], low[2];
        LookUp(kHighPowers, _mm256_and_si256(_mm256_srli_epi16(bytes, 4), nibble), high);
        LookUp(kLowPowers, _mm256_and_si256(bytes, nibble), low);
        store(row, high[0], low[0], _mm256_cmpgt_epi16(first, last));
        store(row + 2, high[1], low[1], _mm256_cmpgt_epi16(second, last));
    }
    // Sums the lanes into the total weight that the caller divides by later. It is at most 49 * 64
    // = 3136 for radius 3 and 576 for radius 1.
    total = _mm256_madd_epi16(total, ones);
    __m128i sum = _mm_add_epi32(_mm256_castsi256_si128(total), _mm256_extracti128_si256(total, 1));
    sum = _mm_add_epi32(sum, _mm_srli_si128(sum, 8));
    return _mm_cvtsi128_si32(sum) + _mm_cvtsi128_si32(_mm_srli_si128(sum, 4));
}

// ---- Weighted sums

// Eight samples as signed 16-bit values. Those of 16 unsigned bits lose their lowest bit in blocks of 4 x 4,
// where the weight is doubled, and are moved down by kMoved in larger ones.
constexpr int32_t kMoved = 32768;

template <int kSize>
ALWAYS_INLINE __m128i LoadEight(const uint8_t* samples) {
    return _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(samples)), _mm_setzero_si128());
}
template <int kSize>
ALWAYS_INLINE __m128i LoadEight(const int8_t* samples) {
    const __m128i bytes = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(samples));
    // Each byte stands twice in its lane, and the arithmetic shift keeps the upper copy with its
    // sign: 0xFEFE becomes -2.
    return _mm_srai_epi16(_mm_unpacklo_epi8(bytes, bytes), 8);
}
template <int kSize>
ALWAYS_INLINE __m128i LoadEight(const int16_t* samples) {
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(samples));
}
template <int kSize>
ALWAYS_INLINE __m128i LoadEight(const uint16_t* samples) {
    const __m128i values = _mm_loadu_si128(reinterpret_cast<const __m128i*>(samples));
    // The multiplication takes signed 16-bit values, which samples above 32767 don't fit. In a 4 x
    // 4 block 40001 becomes 20000 and its weight of 64 becomes 128; in a larger one flipping the
    // top bit subtracts 32768, so 40000 becomes 7232.
    return kSize == 4 ? _mm_srli_epi16(values, 1) : _mm_xor_si128(values, _mm_set1_epi16(INT16_MIN));
}

template <class Sample, int kSize>
constexpr int kWeightShift = std::is_same_v<Sample, uint16_t>&& kSize == 4 ? 1 : 0;

template <class Sample, int kSize>
ALWAYS_INLINE void PutBackMoved(int32_t* sums, int32_t weight) {
    // Undoes the move: 7232 * 64 + 64 * 32768 = 2560000, which is 40000 * 64. The weight must be
    // the whole weight just added to each sum, or the means shift.
    if constexpr (std::is_same_v<Sample, uint16_t> && kSize == 8) {
        for (int i = 0; i < kSize * kSize; ++i)
            sums[i] += weight * kMoved;
    }
}

// Two neighbouring offsets at a time: each 32-bit lane holds the samples of both for one column.
template <int kSize, int kRadius, class Sample>
ALWAYS_INLINE void AddWindow(int32_t* sums, const Sample* block, int stride, const int16_t* weights) {
    // Adds to each of the block's sums the weighted samples at all offsets of the window. The sums
    // are packed, kSize to a row, must be aligned to 16 bytes, and are added to rather than
    // replaced, so windows and single blocks can be combined. The weights must be 0 in the column
    // after the window, which completes the last pair and whose samples are read as well.
    constexpr int kSide = 2 * kRadius + 1, kPairs = kRadius + 1, kVectors = kSize / 4;
    __m128i pairWeights[kSide][kPairs], total[kSize][kVectors];
    int32_t totalWeight = 0;
    for (int dy = 0; dy < kSide; ++dy) {
        for (int pair = 0; pair < kPairs; ++pair) {
            int32_t both;
            // Takes the weights of two neighbouring columns at once, the left one in the low half.
            // Weights are never negative, so the halves can be separated again for the total.
            memcpy(&both, weights + dy * kWindowRow + 2 * pair, sizeof(both));
            pairWeights[dy][pair] = _mm_slli_epi16(_mm_set1_epi32(both), kWeightShift<Sample, kSize>);
            totalWeight += (both & 0xFFFF) + (both >> 16);
        }
    }
    for (auto& row : total) {
        for (__m128i& sum : row)
            sum = _mm_setzero_si128();
    }
    const Sample* window = block - kRadius * (stride + 1);
#pragma GCC unroll 16
    // As with the distances, each row of samples is loaded once and used for every block row i
    // whose offset dy = row - i lies in the window.
    for (int row = 0; row < kSize + 2 * kRadius; ++row) {
#pragma GCC unroll 4
        for (int pair = 0; pair < kPairs; ++pair) {
            const Sample* samples = window + row * stride + 2 * pair;
            const __m128i first = LoadEight<kSize>(samples);
            // For four columns the eight samples already loaded include the fifth, so a shift by
            // one sample replaces a second load.
            const __m128i second = kSize == 4 ? _mm_srli_si128(first, 2) : LoadEight<kSize>(samples + 1);
            // Pairs each sample with its right neighbour. The multiplication then yields sample *
            // left weight + neighbour * right weight in one 32-bit lane, that is, both offsets for
            // one column of the block.
            const __m128i columns[2] = {_mm_unpacklo_epi16(first, second), _mm_unpackhi_epi16(first, second)};
#pragma GCC unroll 8
            for (int i = 0; i < kSize; ++i) {
                const int dy = row - i;
                if (dy < 0 || dy >= kSide)
                    continue;
                for (int v = 0; v < kVectors; ++v)
                    total[i][v] =
                        _mm_add_epi32(total[i][v], _mm_madd_epi16(columns[v], pairWeights[dy][pair]));
            }
        }
    }
    for (int i = 0; i < kSize; ++i) {
        for (int v = 0; v < kVectors; ++v) {
            auto* sum = reinterpret_cast<__m128i*>(sums + i * kSize + 4 * v);
            _mm_store_si128(sum, _mm_add_epi32(_mm_load_si128(sum), total[i][v]));
        }
    }
    // The total was taken before the weights were doubled, which is right: the samples that are
    // moved down have undoubled weights.
    PutBackMoved<Sample, kSize>(sums, totalWeight);
}

// Adds one block with a single weight. The weight must stay below 32768 after any doubling, as
// only the low 16 bits of each factor take part.
template <int kSize, class Sample>
ALWAYS_INLINE void AddBlock(int32_t* sums, const Sample* block, int stride, int32_t weight) {
    // Every other sample is 0, so that the products stay alone in their lanes.
    const __m128i factor = _mm_set1_epi32(weight << kWeightShift<Sample, kSize>);
    const __m128i zero = _mm_setzero_si128();
    for (int y = 0; y < kSize; ++y) {
        const __m128i samples = LoadEight<kSize>(block + y * stride);
        auto* sum = reinterpret_cast<__m128i*>(sums + y * kSize);
        _mm_store_si128(sum, _mm_add_epi32(_mm_load_si128(sum),
                                           _mm_madd_epi16(_mm_unpacklo_epi16(samples, zero), factor)));
        if constexpr (kSize == 8)
            _mm_store_si128(sum + 1,
                            _mm_add_epi32(_mm_load_si128(sum + 1),
                                          _mm_madd_epi16(_mm_unpackhi_epi16(samples, zero), factor)));
    }
    PutBackMoved<Sample, kSize>(sums, weight);
}

// ---- Write-back and blending

// To the nearest integer, ties to even, for values below 2^22.
ALWAYS_INLINE float Rounded(float value) {
    // This is 1.5 * 2^23. Near it neighbouring floats are 1 apart, so the addition itself drops
    // the fraction: 2.5 becomes 2 and 3.5 becomes 4. The half on top of 2^23 keeps negative values
    // in the same range. Arithmetic that reorders the two steps would undo the rounding.
    constexpr float kLarge = 12582912;
    return (value + kLarge) - kLarge;
}

// Clamps before narrowing, because a plain cast would wrap, turning 256 into 0 for uint8_t.
template <class Sample, class Value>
ALWAYS_INLINE Sample Saturated(Value value) {
    constexpr Value kLow = std::numeric_limits<Sample>::min(), kHigh = std::numeric_limits<Sample>::max();
    value = value < kLow ? kLow : value;
    return static_cast<Sample>(value > kHigh ? kHigh : value);
}

template <int kSize, class Sample>
ALWAYS_INLINE void WriteMean(const Sample* __restrict unfiltered, int stride, int32_t totalWeight, int keep,
                             Sample* __restrict out, int outStride, const int32_t* __restrict sums) {
    // Writes the weighted mean, moved toward the unfiltered sample by keep / 256: 0 gives the mean
    // alone, 256 the sample. The total weight must be positive, and the output may overlap neither
    // the input nor the sums, as __restrict promises. This path for 8 x 8 bytes works in floats
    // and rounds once at the end; the other one rounds the mean first, so results can differ by
    // one.
    if constexpr (sizeof(Sample) == 1 && kSize == 8) {
        const float reciprocal = static_cast<float>(1.0 / totalWeight),
                    share = static_cast<float>(keep) / 256;
        for (int y = 0; y < kSize; ++y) {
            for (int x = 0; x < kSize; ++x) {
                const float mean = static_cast<float>(sums[y * kSize + x]) * reciprocal;
                const float sample = unfiltered[y * stride + x];
                out[y * outStride + x] = static_cast<Sample>(
                    static_cast<int32_t>(Saturated<Sample>(Rounded(mean + (sample - mean) * share))));
            }
        }
        return;
    }
    // The quotient of integers: half a unit keeps the product clear of the next one.
    const double reciprocal = 1.0 / totalWeight;
    // Half the weight added to the sum turns truncation into rounding.
    const int32_t half = totalWeight >> 1;
    for (int y = 0; y < kSize; ++y) {
        for (int x = 0; x < kSize; ++x) {
            const int32_t sum = sums[y * kSize + x] + half;
            // With weight 7 and 707 after adding the half, the product with an inexact reciprocal
            // might fall just under 101 and be cut to 100. Adding 0.5 gives about 101.07, and even
            // 713.5 / 7 stays below 102. Negative sums are moved the other way, since the cast
            // cuts toward zero.
            const auto mean = static_cast<int32_t>((sum + (sum < 0 ? -0.5 : 0.5)) * reciprocal);
            const int32_t sample = unfiltered[y * stride + x];
            // With mean 100, sample 120 and keep 64 this is (25600 + 1280 + 128) >> 8 = 105. The
            // 128 rounds to the nearest value.
            out[y * outStride + x] =
                Saturated<Sample, int32_t>((mean * 256 + (sample - mean) * keep + 128) >> 8);
        }
    }
}

// A row of a block, in 32 bits each.
template <int kSize, class Sample>
WITH_AVX2 ALWAYS_INLINE void LoadRow(const Sample* samples, __m256i& lanes) {
    const auto* row = reinterpret_cast<const __m128i*>(samples);
    __m128i values;
    // The width of the load follows the size of a row, so nothing beyond the block is read. For
    // blocks of four the upper lanes are zero.
    if constexpr (kSize * sizeof(Sample) == 16)
        values = _mm_loadu_si128(row);
    else if constexpr (kSize * sizeof(Sample) == 8)
        values = _mm_loadl_epi64(row);
    else
        values = _mm_loadu_si32(row);
    if constexpr (sizeof(Sample) == 2)
        lanes = std::is_signed_v<Sample> ? _mm256_cvtepi16_epi32(values) : _mm256_cvtepu16_epi32(values);
    else
        lanes = std::is_signed_v<Sample> ? _mm256_cvtepi8_epi32(values) : _mm256_cvtepu8_epi32(values);
}

template <int kSize, class Sample>
WITH_AVX2 ALWAYS_INLINE void StoreRow(Sample* samples, const __m256i& lanes) {
    const __m128i low = _mm256_castsi256_si128(lanes), high = _mm256_extracti128_si256(lanes, 1);
    // Packing saturates to the range of the sample type, which stands in for Saturated here: for
    // uint8_t 300 becomes 255 and -5 becomes 0.
    __m128i values =
        std::is_same_v<Sample, uint16_t> ? _mm_packus_epi32(low, high) : _mm_packs_epi32(low, high);
    if constexpr (sizeof(Sample) == 1)
        values =
            std::is_signed_v<Sample> ? _mm_packs_epi16(values, values) : _mm_packus_epi16(values, values);
    auto* row = reinterpret_cast<__m128i*>(samples);
    // Exactly one row of the block is written. Samples to its right belong to another block and
    // must stay as they are.
    if constexpr (kSize * sizeof(Sample) == 16)
        _mm_storeu_si128(row, values);
    else if constexpr (kSize * sizeof(Sample) == 8)
        _mm_storel_epi64(row, values);
    else
        _mm_storeu_si32(row, values);
}

template <int kSize, class Sample>
WITH_AVX2 void BlendTowardValueAvx2(Sample* block, int stride, int32_t value, int keep) {
    const __m256i kept = _mm256_set1_epi32(keep), target = _mm256_set1_epi32(value);
    // The part of the value and the rounding are the same for the whole block, so they are added
    // up once.
    const __m256i taken = _mm256_set1_epi32((256 - keep) * value + 128);
    const __m256 share = _mm256_set1_ps(static_cast<float>(keep) / 256);
    for (int y = 0; y < kSize; ++y, block += stride) {
        __m256i row;
        LoadRow<kSize>(block, row);
        // The two ways differ on ties. For sample 30, value 20 and keep 64 the exact result is
        // 22.5: the integers give (1920 + 3840 + 128) >> 8 = 23, while the floats round to the
        // even 22.
        if constexpr (sizeof(Sample) == 2) {
            row = _mm256_srai_epi32(_mm256_add_epi32(_mm256_mullo_epi32(row, kept), taken), 8);
        } else {
            const __m256 change = _mm256_mul_ps(_mm256_cvtepi32_ps(_mm256_sub_epi32(row, target)), share);
            row = _mm256_cvtps_epi32(_mm256_add_ps(_mm256_cvtepi32_ps(target), change));
        }
        StoreRow<kSize>(block, row);
    }
}

template <int kSize, class Sample>
WITH_AVX2 void BlendTowardCoarseAvx2(const Sample* coarse, int coarseStride, Sample* block, int stride,
                                     int keep) {
    // Doubles a coarse picture by linear interpolation and blends the block toward it in place. A
    // block of kSize needs kSize / 2 + 1 rows and columns of the coarse picture, though each row
    // is loaded eight samples wide. Blocks of 8 x 8 bytes use shorter arithmetic without the
    // rounding half, so their results can differ by one from those of the other path.
    constexpr bool kWholeBytes = sizeof(Sample) == 1 && kSize == 8;
    const __m256i kept = _mm256_set1_epi32(keep), taken = _mm256_set1_epi32(256 - keep);
    const __m256i half = _mm256_set1_epi32(kWholeBytes ? 0 : 128);
    const auto blend = [&](Sample* samples, __m128i target) WITH_AVX2 {
        __m256i row;
        LoadRow<kSize>(samples, row);
        row = _mm256_add_epi32(_mm256_mullo_epi32(row, kept),
                               _mm256_mullo_epi32(_mm256_cvtepu16_epi32(target), taken));
        StoreRow<kSize>(samples, _mm256_srai_epi32(_mm256_add_epi32(row, half), 8));
    };
    const auto corners = [&](int row) WITH_AVX2 {
        const auto* samples = reinterpret_cast<const __m128i*>(coarse + row * coarseStride);
        return sizeof(Sample) == 2 ? _mm_loadu_si128(samples) : _mm_cvtepu8_epi16(_mm_loadl_epi64(samples));
    };
    for (int i = 0; i < kSize / 2; ++i) {
        // Each coarse sample a has a right neighbour b, a lower one c and a diagonal one d. They
        // cover two by two fine samples: a itself, the mean of a and b, the mean of a and c, and
        // the mean of all four.
        const __m128i a = corners(i), b = _mm_srli_si128(a, 2);
        const __m128i c = corners(i + 1), d = _mm_srli_si128(c, 2);
        const __m128i below = _mm_avg_epu16(a, c);
        __m128i between;
        if constexpr (kWholeBytes) {
            // An average of averages, each rounded up. With a = 1 and the others 0 it gives 1,
            // where the exact way below gives (1 + 2) >> 2 = 0.
            between = _mm_avg_epu16(below, _mm_avg_epu16(b, d));
        } else {
            // Four 16-bit samples can add up to 262140, so their sum needs 32 bits.
            const __m128i upper = _mm_add_epi32(_mm_cvtepu16_epi32(a), _mm_cvtepu16_epi32(b));
            const __m128i lower = _mm_add_epi32(_mm_cvtepu16_epi32(c), _mm_cvtepu16_epi32(d));
            between = _mm_srli_epi32(_mm_add_epi32(_mm_add_epi32(upper, lower), _mm_set1_epi32(2)), 2);
            between = _mm_packus_epi32(between, between);
        }
        // Interleaving puts the coarse samples in the even columns and the means in the odd ones.
        blend(block + 2 * i * stride, _mm_unpacklo_epi16(a, _mm_avg_epu16(a, b)));
        blend(block + (2 * i + 1) * stride, _mm_unpacklo_epi16(below, between));
    }
}

template <class Sample>
void BlendTowardCoarseFast(const Sample* coarse, int coarseStride, Sample* block, int stride, int keep,
                           int size) {
    // Without a rounding half, keep 255 would pull samples down: 100 over a target of 0 gives
    // 25500 >> 8 = 99. Such blocks are left untouched.
    if (sizeof(Sample) == 1 && size == 8 && keep >= 255)
        return;
    if (!kHasAvx2)
        plain::BlendTowardCoarse(coarse, coarseStride, block, stride, keep, size);
    else if (size == 4)
        BlendTowardCoarseAvx2<4>(coarse, coarseStride, block, stride, keep);
    else
        BlendTowardCoarseAvx2<8>(coarse, coarseStride, block, stride, keep);
}

// Returns the sum of 8 x 8 samples and 64 times their sum of squares less the squared sum, which
// is 4096 times the variance. For 32 samples of 10 and 32 of 14 that is 64 * 9472 - 768 * 768 =
// 16384, a variance of 4.
template <class Sample>
ALWAYS_INLINE BlockStatistics Measure(const Sample* block, int stride) {
    // 16-bit samples are summed by their high and low bytes.
    const __m128i lowByte = _mm_set1_epi16(255), ones = _mm_set1_epi16(1), zero = _mm_setzero_si128();
    __m128i highSums[2] = {zero, zero}, lowSums[2] = {zero, zero}, squares[2] = {zero, zero};
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y) {
        __m128i high;
        if constexpr (sizeof(Sample) == 2) {
            const __m128i samples = _mm_loadu_si128(reinterpret_cast<const __m128i*>(block + y * stride));
            // The arithmetic shift suits negative samples too: -1 splits into -1 and 255, and -1 *
            // 256 + 255 is -1 again.
            high = std::is_signed_v<Sample> ? _mm_srai_epi16(samples, 8) : _mm_srli_epi16(samples, 8);
            lowSums[y % 2] = _mm_add_epi16(lowSums[y % 2], _mm_and_si128(samples, lowByte));
        } else {
            high = LoadEight<8>(block + y * stride);
        }
        highSums[y % 2] = _mm_add_epi16(highSums[y % 2], high);
        // For 16-bit samples only the high bytes are squared, which keeps everything within 32
        // bits. The variance is then in units of 256 * 256, and differences within one high byte
        // go unnoticed.
        squares[y % 2] = _mm_add_epi32(squares[y % 2], _mm_madd_epi16(high, high));
    }
    const __m128i high = _mm_madd_epi16(_mm_add_epi16(highSums[0], highSums[1]), ones);
    const __m128i low = _mm_madd_epi16(_mm_add_epi16(lowSums[0], lowSums[1]), ones);
    const __m128i square = _mm_add_epi32(squares[0], squares[1]);
    // The three sums come to stand in one vector.
    const __m128i both = _mm_add_epi32(_mm_unpacklo_epi32(high, low), _mm_unpackhi_epi32(high, low));
    const __m128i third = _mm_add_epi32(_mm_unpacklo_epi32(square, zero), _mm_unpackhi_epi32(square, zero));
    alignas(16) int32_t sums[4];
    _mm_store_si128(reinterpret_cast<__m128i*>(sums),
                    _mm_add_epi32(_mm_unpacklo_epi64(both, third), _mm_unpackhi_epi64(both, third)));
    // The largest terms are 64 * 64 * 255 * 255 and 16320 * 16320, both 266342400, so neither
    // overflows.
    return {sizeof(Sample) == 2 ? sums[0] * 256 + sums[1] : sums[0], 64 * sums[2] - sums[0] * sums[0]};
}

} // namespace

// Rows of the result are kWindowRow entries apart, with the offset -radius first. The plain loop
// fills only 2 * radius + 1 entries of a row, so callers can't count on the rest.
void WindowDistances(const uint8_t* block, int stride, int radius, uint32_t* distances) {
    if (kHasAvx2 && radius == 3)
        return WindowDistancesAvx2<3>(block, stride, distances);
    if (kHasAvx2 && radius == 1)
        return WindowDistancesAvx2<1>(block, stride, distances);
    for (int dy = -radius; dy <= radius; ++dy, distances += kWindowRow) {
        for (int dx = -radius; dx <= radius; ++dx)
            distances[dx + radius] = BlockDistance(block, block + dy * stride + dx, stride);
    }
}

// Takes the distances as WindowDistances lays them out and returns the sum of the weights, which
// WriteBack needs as its divisor once everything is accumulated.
int32_t WeighWindow(const uint32_t* distances, int radius, uint32_t similarity, int16_t* weights) {
    if (kHasAvx2 && radius == 3)
        return WeighWindowAvx2<3>(distances, similarity, weights);
    if (kHasAvx2 && radius == 1)
        return WeighWindowAvx2<1>(distances, similarity, weights);
    return plain::WeighWindow(distances, radius, similarity, weights);
}

// Defines the kernels for one sample type and turns the size and radius given at run time into
// template arguments, so that loops have constant lengths. Any size but 4 is treated as 8. An
// unexpected radius falls to 1 for small blocks and to 3 for large ones, so callers must keep to 4
// or 8 and 1 or 3. BlendTowardValue leaves 8-bit blocks alone from keep 255 on, where at most a
// 256th of the difference would be taken.
#define BLOCK_KERNELS(Sample)                                                                                \
    VECTOR_CODE void AccumulateBlock(int32_t* sums, const Sample* block, int stride, int32_t weight,         \
                                     int size) {                                                             \
        if (size == 4)                                                                                       \
            AddBlock<4>(sums, block, stride, weight);                                                        \
        else                                                                                                 \
            AddBlock<8>(sums, block, stride, weight);                                                        \
    }                                                                                                        \
    VECTOR_CODE void AccumulateWindow(int32_t* sums, const Sample* block, int stride,                        \
                                      const int16_t* weights, int radius, int size) {                        \
        if (size == 4 && radius == 3)                                                                        \
            AddWindow<4, 3>(sums, block, stride, weights);                                                   \
        else if (size == 4)                                                                                  \
            AddWindow<4, 1>(sums, block, stride, weights);                                                   \
        else if (radius == 1)                                                                                \
            AddWindow<8, 1>(sums, block, stride, weights);                                                   \
        else                                                                                                 \
            AddWindow<8, 3>(sums, block, stride, weights);                                                   \
    }                                                                                                        \
    VECTOR_CODE void WriteBack(const Sample* unfiltered, int stride, int32_t totalWeight, int keep,          \
                               int size, Sample* out, int outStride, const int32_t* sums) {                  \
        if (size == 4)                                                                                       \
            WriteMean<4>(unfiltered, stride, totalWeight, keep, out, outStride, sums);                       \
        else                                                                                                 \
            WriteMean<8>(unfiltered, stride, totalWeight, keep, out, outStride, sums);                       \
    }                                                                                                        \
    BlockStatistics Statistics(const Sample* block, int stride) {                                            \
        return Measure(block, stride);                                                                       \
    }                                                                                                        \
    void BlendTowardValue(Sample* block, int stride, int32_t value, int keep, int size) {                    \
        if (sizeof(Sample) == 1 && keep >= 255)                                                              \
            return;                                                                                          \
        if (!kHasAvx2)                                                                                       \
            plain::BlendTowardValue(block, stride, value, keep, size);                                       \
        else if (size == 4)                                                                                  \
            BlendTowardValueAvx2<4>(block, stride, value, keep);                                             \
        else                                                                                                 \
            BlendTowardValueAvx2<8>(block, stride, value, keep);                                             \
    }
BLOCK_KERNELS(uint8_t)
BLOCK_KERNELS(int8_t)
BLOCK_KERNELS(uint16_t)
BLOCK_KERNELS(int16_t)
#undef BLOCK_KERNELS

void BlendTowardCoarse(const uint8_t* coarse, int coarseStride, uint8_t* block, int stride, int keep,
                       int size) {
    BlendTowardCoarseFast(coarse, coarseStride, block, stride, keep, size);
}
// The blend toward a coarse picture exists for unsigned samples only, as it widens the coarse
// samples without a sign.
void BlendTowardCoarse(const uint16_t* coarse, int coarseStride, uint16_t* block, int stride, int keep,
                       int size) {
    BlendTowardCoarseFast(coarse, coarseStride, block, stride, keep, size);
}

} // namespace denoise

#endif
