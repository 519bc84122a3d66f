// Full-size blocks use the fast transform of Arai, Agui and Nakajima, whose scale factors are folded into the
// quantisation. The inverse ones in integers work in 64 bits, which no coefficient of a damaged stream can
// overflow. They are for previews: they cut off half a level on average.
#include "raw/jpeg/transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <type_traits>

namespace raw::jpeg {
namespace {

template <typename Number>
using LineOf = std::array<Number, kBlockSide>;
using Line = LineOf<int64_t>;

// The largest magnitude of 10 bits, the longest AC value that the standard Huffman tables have a
// code for.
constexpr int kMaxAcValue = 1023;

// The factor of the row times that of the column: 1 at position 0, about 1.387 * 1.387 = 1.924 at
// position 9.
double ExactScaleFactor(int position) {
    const auto factor = [](int k) {
        return k == 0 ? 1.0 : std::numbers::sqrt2 * std::cos(k * std::numbers::pi / (2 * kBlockSide));
    };
    return factor(position / kBlockSide) * factor(position % kBlockSide);
}

// With 14 fraction bits.
int64_t ScaleFactor(int position) {
    return std::lround((1 << 14) * ExactScaleFactor(position));
}

// Works in place on eight values that lie `step` apart: 1 for a row, 8 for a column. The results
// still contain their scale factors and, after both passes, a factor of 8; the divisors take out
// both.
void ForwardLine(int32_t* line, int step) {
    constexpr int32_t k0_383 = 98, k0_541 = 139, k0_707 = 181, k1_307 = 334;
    const auto times = [](int32_t value, int32_t constant) { return value * constant >> 8; };
    const auto at = [=](int index) -> int32_t& { return line[index * step]; };
    int32_t sum[4], difference[4];
    // All inputs are read here, before the first result overwrites one. Sums of mirrored values
    // lead to the even results, differences to the odd ones.
    for (int i = 0; i < 4; ++i) {
        sum[i] = at(i) + at(7 - i);
        difference[i] = at(i) - at(7 - i);
    }
    const int32_t outer = sum[0] - sum[3], turned = times(sum[1] - sum[2] + outer, k0_707);
    at(0) = sum[0] + sum[3] + sum[1] + sum[2];
    at(4) = sum[0] + sum[3] - sum[1] - sum[2];
    at(2) = outer + turned;
    at(6) = outer - turned;

    const int32_t low = difference[3] + difference[2], high = difference[1] + difference[0];
    const int32_t shared = times(low - high, k0_383), middle = times(difference[2] + difference[1], k0_707);
    const int32_t lowTurned = times(low, k0_541) + shared, highTurned = times(high, k1_307) + shared;
    at(5) = difference[0] - middle + lowTurned;
    at(3) = difference[0] - middle - lowTurned;
    at(1) = difference[0] + middle + highTurned;
    at(7) = difference[0] + middle - highTurned;
}

// The factors have 8 fraction bits, or all of them.
template <typename Number>
LineOf<Number> InverseLineOf8(const LineOf<Number>& in) {
    constexpr bool kIsExact = std::is_floating_point_v<Number>;
    constexpr Number k1_082 = kIsExact ? 1.0823922002923940 : 277,
                     k1_414 = kIsExact ? std::numbers::sqrt2 : 362,
                     k1_848 = kIsExact ? 1.8477590650225735 : 473,
                     k2_613 = kIsExact ? 2.6131259297527531 : 669;
    const auto times = [](Number value, Number constant) {
        if constexpr (kIsExact)
            return value * constant;
        else
            return (value * constant + 128) >> 8;
    };
    // The even inputs give a part that mirrored outputs share, the odd ones a part that changes
    // its sign between them. A lone in[0] comes out unchanged in all eight.
    const Number sum04 = in[0] + in[4], difference04 = in[0] - in[4], sum26 = in[2] + in[6];
    const Number turned = times(in[2] - in[6], k1_414) - sum26;
    const Number even[] = {sum04 + sum26, difference04 + turned, difference04 - turned, sum04 - sum26};

    const Number sum53 = in[5] + in[3], difference53 = in[5] - in[3];
    const Number sum17 = in[1] + in[7], difference17 = in[1] - in[7];
    const Number shared = times(difference53 + difference17, k1_848);
    const Number odd0 = sum17 + sum53;
    // From here each odd term builds on the one before, so the order is fixed.
    const Number odd1 = times(difference53, -k2_613) + shared - odd0;
    const Number odd2 = times(sum17 - sum53, k1_414) - odd1;
    const Number odd3 = times(difference17, k1_082) - shared + odd2;
    return {even[0] + odd0, even[1] + odd1, even[2] + odd2, even[3] - odd3,
            even[3] + odd3, even[2] - odd2, even[1] - odd1, even[0] - odd0};
}

// With 14 fraction bits.
std::array<int64_t, 4> InverseLineOf4(const Line& in) {
    // The constants are the numbers in their names times 2^13, thus half of them at 14 fraction
    // bits: a result is the mean of two neighbouring full-size samples. in[4] cancels out in such
    // a mean and is not read.
    constexpr int64_t k0_211 = 1730, k0_510 = 4176, k0_601 = 4926, k0_765 = 6270, k0_900 = 7373,
                      k1_062 = 8697, k1_452 = 11893, k1_848 = 15137, k2_173 = 17799, k2_563 = 20995;
    const int64_t mean = in[0] * (1 << 14), even = in[2] * k1_848 - in[6] * k0_765;
    const int64_t inner = in[1] * k1_062 - in[3] * k2_173 + in[5] * k1_452 - in[7] * k0_211;
    const int64_t outer = in[1] * k2_563 + in[3] * k0_900 - in[5] * k0_601 - in[7] * k0_510;
    return {mean + even + outer, mean - even + inner, mean - even - inner, mean + even - outer};
}

// With 15 fraction bits.
std::array<int64_t, 2> InverseLineOf2(const Line& in) {
    // Again times 2^13, here a quarter at 15 fraction bits, for a mean of four samples. In it the
    // even inputs after in[0] cancel out.
    constexpr int64_t k0_721 = 5906, k0_850 = 6967, k1_273 = 10426, k3_625 = 29692;
    const int64_t mean = in[0] * (1 << 15);
    const int64_t odd = in[1] * k3_625 - in[3] * k1_273 + in[5] * k0_850 - in[7] * k0_721;
    return {mean + odd, mean - odd};
}

// Only the low 10 bits count, as a signed value.
uint8_t ToSample(int64_t value) {
    constexpr int64_t kRange = 1024;
    // 600 becomes 1112 & 1023 = 88, then -424, and ends as 0; 200 stays 200 and is clamped to 255.
    const int64_t wrapped = ((value + kRange / 2) & (kRange - 1)) - kRange / 2;
    return static_cast<uint8_t>(std::clamp<int64_t>(wrapped + kMidGrey, 0, UINT8_MAX));
}

// Transforms the eight columns first, then the rows that come out of them, as many as `transform`
// returns values.
template <auto transform, int columnShift, int rowShift>
void InverseBlock(const Coefficients& block, const BlockValues& multipliers, uint8_t* samples,
                  size_t stride) {
    constexpr size_t kSide = std::tuple_size_v<decltype(transform(Line{}))>;
    Line rows[kSide];
    for (int x = 0; x < kBlockSide; ++x) {
        Line column;
        for (int y = 0; y < kBlockSide; ++y)
            column[y] = int64_t{block[y * kBlockSide + x]} * multipliers[y * kBlockSide + x];
        const auto result = transform(column);
        for (size_t y = 0; y < kSide; ++y)
            rows[y][x] = result[y] >> columnShift;
    }
    for (size_t y = 0; y < kSide; ++y) {
        const auto result = transform(rows[y]);
        for (size_t x = 0; x < kSide; ++x)
            samples[y * stride + x] = ToSample(result[x] >> rowShift);
    }
}

} // namespace

ExactValues ExactMultipliersFor(const QuantizationTable& table) {
    ExactValues multipliers;
    // The division takes out the factor of 8 that the two passes leave, so no scaling is needed
    // after them.
    for (int i = 0; i < kBlockSize; ++i)
        multipliers[i] = table[i] * ExactScaleFactor(i) / kBlockSide;
    return multipliers;
}

void InverseTransformExactly(const Coefficients& block, const ExactValues& multipliers, uint8_t* samples,
                             size_t stride) {
    LineOf<double> rows[kBlockSide];
    for (int x = 0; x < kBlockSide; ++x) {
        LineOf<double> column;
        for (int y = 0; y < kBlockSide; ++y)
            column[y] = block[y * kBlockSide + x] * multipliers[y * kBlockSide + x];
        const LineOf<double> result = InverseLineOf8(column);
        for (int y = 0; y < kBlockSide; ++y)
            rows[y][x] = result[y];
    }
    for (int y = 0; y < kBlockSide; ++y) {
        const LineOf<double> result = InverseLineOf8(rows[y]);
        // Adding 0.5 before the truncating cast rounds to nearest. The clamp has to precede the
        // cast, since converting a double that doesn't fit is undefined.
        for (int x = 0; x < kBlockSide; ++x)
            samples[y * stride + x] =
                static_cast<uint8_t>(std::clamp<double>(result[x] + kMidGrey + 0.5, 0, UINT8_MAX));
    }
}

BlockValues DivisorsFor(const QuantizationTable& table) {
    BlockValues divisors;
    // Of 14 fraction bits 3 remain, which matches the factor of 8 from the forward passes. With a
    // step of 1 the smallest scale factor, at position 63, still gives (1247 + 1024) >> 11 = 1, so
    // steps from 1 up yield no zero divisor.
    for (int i = 0; i < kBlockSize; ++i)
        divisors[i] = static_cast<int32_t>((table[i] * ScaleFactor(i) + (1 << 10)) >> 11);
    return divisors;
}

Coefficients ForwardTransform(BlockValues samples, const BlockValues& divisors) {
    for (int y = 0; y < kBlockSide; ++y)
        ForwardLine(&samples[y * kBlockSide], 1);
    for (int x = 0; x < kBlockSide; ++x)
        ForwardLine(&samples[x], kBlockSide);
    Coefficients block;
    for (int i = 0; i < kBlockSize; ++i) {
        // Dividing the magnitude rounds both signs alike. A flat block of 20 sums up to 1280, and
        // a step of 16 has the divisor 128 there, which gives 10.
        int32_t size = (std::abs(samples[i]) + divisors[i] / 2) / divisors[i];
        if (i > 0) // the coarse divisors of the highest quality leave no margin for rounding
            size = std::min(size, kMaxAcValue);
        block[i] = static_cast<int16_t>(samples[i] < 0 ? -size : size);
    }
    return block;
}

BlockValues MultipliersFor(const QuantizationTable& table, int shrink) {
    BlockValues multipliers;
    // The reduced transforms have the scale factors in their constants and take the plain steps,
    // so `shrink` must be the one later given to InverseTransform. In full size 2 fraction bits
    // remain: a step of 16 becomes 64 at position 0.
    for (int i = 0; i < kBlockSize; ++i)
        multipliers[i] =
            shrink > 1 ? table[i] : static_cast<int32_t>((table[i] * ScaleFactor(i) + (1 << 11)) >> 12);
    return multipliers;
}

void InverseTransform(const Coefficients& block, const BlockValues& multipliers, int shrink, uint8_t* samples,
                      size_t stride) {
    // The shifts remove the fraction bits and divide by 8: 2 + 3 bits in full size, 2 * 14 + 3 and
    // 2 * 15 + 3 in the reduced ones. A lone first coefficient of 10 at step 16 thus gives 20
    // above mid-grey whatever the size, as in 640 >> 5 or 160 >> 3.
    if (shrink == 1)
        InverseBlock<InverseLineOf8<int64_t>, 0, 5>(block, multipliers, samples, stride);
    else if (shrink == 2)
        InverseBlock<InverseLineOf4, 12, 19>(block, multipliers, samples, stride);
    else if (shrink == 4)
        InverseBlock<InverseLineOf2, 13, 20>(block, multipliers, samples, stride);
    else
        *samples = ToSample(int64_t{block[0]} * multipliers[0] >> 3);
}

} // namespace raw::jpeg
