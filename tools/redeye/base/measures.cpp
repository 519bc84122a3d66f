/*
 * Turns pixels into the numbers by which an eye is judged: running sums over a plane, integer
 * roots, a histogram's dividing level, edge strength by distance from a centre, and redness inside
 * and outside a circle. RadialEdgeHistogram gives one bin per pixel of distance, the form in which
 * StrongestRadius looks for a peak. MeanRednessInOut takes its area from EyeBox and gives nothing
 * when that does. No function keeps state between calls; the integral tables are written to the
 * caller's memory, which needs one entry per sample.
 */
#include "tools/redeye/base/measures.h"

#include <bit>
#include <cmath>

namespace redeye {
namespace {

template <class Weigh>
void Integrate(const Plane& plane, const Integral& out, Weigh weigh) {
    int32_t* to = out.sums;
    for (int y = 0; y < plane.height; ++y) {
        int32_t row = 0;
        for (int x = 0; x < plane.width; ++x, ++to) {
            // Each entry is the row's sum so far plus the entry above. For the rows 1 2 and 3 4
            // the last one is 7 + 3 = 10.
            row += weigh(plane.At(x, y));
            *to = row + (y > 0 ? to[-plane.width] : 0);
        }
    }
}

int MeanLevel(const Histogram& histogram, int first, int last) {
    int64_t sum = 0, count = 0;
    for (int level = first; level <= last; ++level) {
        sum += int64_t{level} * histogram[level];
        count += histogram[level];
    }
    return count == 0 ? 0 : static_cast<int>(sum / count);
}

} // namespace

uint32_t IntSqrt(uint32_t value) {
    constexpr int kSteps = 10;
    if (value == 0)
        return 0;
    uint32_t guess = 1;
    // The reach is 64 bits wide because it goes from 2^30 to 2^36 for the largest values; in 32
    // bits it would wrap to 0 and the loop would not end.
    for (uint64_t reach = 64; value > reach; reach *= 64)
        guess *= 8;
    while (guess * guess < value >> 2)
        guess *= 2;
    // For some values the guess swings between two neighbours and the step count ends it: 3 gives
    // 2, 1, 2 and so on, and comes out as 2.
    for (int step = 1; step < kSteps; ++step) {
        const uint32_t better = (guess + value / guess) >> 1;
        if (better == guess)
            break;
        guess = better;
    }
    return guess;
}

uint32_t IntSqrt64(uint64_t value) {
    constexpr int kSteps = 15;
    if (value == 0)
        return 0;
    // Starts above the root, by the bits beyond the lower 32: 2^40 has nine there, so groups is 5
    // and the guess 2^21 - 1, for a root of 2^20.
    const int groups = (static_cast<int>(std::bit_width(value >> 32)) + 1) / 2;
    uint32_t guess = UINT32_MAX >> (16 - groups);
    for (int step = 0; step < kSteps; ++step) {
        const auto quotient = static_cast<uint32_t>(value / guess);
        // Halving first keeps the average within 32 bits; the last term restores the 1 lost when
        // both are odd, as in 7 and 5: 3 + 2 + 1 = 6.
        const uint32_t better = quotient / 2 + guess / 2 + (quotient & guess & 1);
        if (better == guess || better == 0)
            break;
        guess = better;
    }
    return guess;
}

uint32_t ExactSqrt(uint32_t value) {
    return ExactSqrt64(value);
}

uint32_t ExactSqrt64(uint64_t value) {
    return static_cast<uint32_t>(std::sqrt(static_cast<double>(value)));
}

void IntegralImage(const Plane& plane, const Integral& sums) {
    Integrate(plane, sums, [](int sample) { return sample; });
}

void IntegralPair(const Plane& plane, const Integral& sums, const Integral& squares) {
    IntegralImage(plane, sums);
    Integrate(plane, squares, [](int sample) { return sample * sample; });
}

int SplitThresholdBounded(const Histogram& histogram, int lower, int upper) {
    int first = 0, last = 255;
    while (first < 255 && histogram[first] == 0)
        ++first;
    while (last > 0 && histogram[last] == 0)
        --last;
    first = std::max(first, lower);
    last = std::min(last, upper);
    // The middle stands when no level lies between the bounds.
    int threshold = (first + last) >> 1, widest = -1;
    for (int split = first + 1; split < last; ++split) {
        // The classes reach over all levels, not just the bounded ones, and the split level
        // belongs to neither. Equal gaps keep the lowest split: with levels 20 and 100 alone, 21
        // wins.
        const int gap = MeanLevel(histogram, split + 1, 255) - MeanLevel(histogram, 0, split - 1);
        if (gap > widest) {
            widest = gap;
            threshold = split;
        }
    }
    return threshold;
}

std::vector<int> RadialEdgeHistogram(const Plane& plane, int floor, int centerX, int centerY, const Box& box,
                                     uint32_t (*root)(uint32_t)) {
    constexpr int kFaintEdge = 35;
    const uint32_t last = root(SquaredLength(std::max(centerX - box.left, box.right - centerX),
                                             std::max(centerY - box.top, box.bottom - centerY)));
    std::vector<int> bins(last + 1);
    ForBox(box, [&](int x, int y) {
        const auto at = [&](int dx, int dy) { return std::max<int>(plane.At(x + dx, y + dy), floor); };
        const int gy = 2 * (at(0, -1) - at(0, 1)) + at(1, -1) + at(-1, -1) - at(1, 1) - at(-1, 1);
        const int gx = 2 * (at(-1, 0) - at(1, 0)) + at(-1, -1) + at(-1, 1) - at(1, -1) - at(1, 1);
        const int dx = x - centerX, dy = y - centerY, strength = std::abs(gx) + std::abs(gy);
        const int64_t along = int64_t{gx} * dx + int64_t{gy} * dy;
        // The gradient points to the centre or away from it, within 27 degrees.
        if (strength > kFaintEdge &&
            int64_t{SquaredLength(gx, gy)} * SquaredLength(dx, dy) * 80 < along * along * 100)
            bins[std::min(last, root(SquaredLength(dx, dy)))] += strength >> 2;
    });
    // A larger circle has more pixels to add, so 600 at distance 12 becomes 5000. Bin 0 and the
    // last bin stay unscaled, and StrongestRadius stops before the last.
    for (uint32_t i = 1; i < last; ++i)
        bins[i] = static_cast<int>(int64_t{bins[i]} * 100 / i);
    return bins;
}

int StrongestRadius(std::span<const int> edges, int expected, int least) {
    // The search runs from 0.7 to below 1.2 of the expected radius: for 20, from 14 to 23, if
    // `least` and the bins allow it.
    const int end = std::min(expected * 12 / 10, static_cast<int>(edges.size()) - 1);
    int radius = 0, strongest = 0;
    for (int i = std::max(7 * expected / 10, least); i < end; ++i) {
        if (edges[i] > strongest) {
            strongest = edges[i];
            radius = i;
        }
    }
    return radius;
}

std::optional<Box> EyeBox(const RgbPicture& picture, const Eye& eye) {
    const Box wide = picture.Around(eye.x, eye.y, eye.radius <= 1 ? 10 : 5 * eye.radius);
    // Rounded inwards to an even start and an odd end, so both sides have an even length: 7 to 30
    // becomes 8 to 29.
    const Box even{(wide.left + 1) & ~1, (wide.top + 1) & ~1, (wide.right & ~1) - 1, (wide.bottom & ~1) - 1};
    return even.Area() > 0 ? std::optional(even) : std::nullopt;
}

std::optional<RednessInOut> MeanRednessInOut(const RgbPicture& picture, const Eye& eye) {
    const std::optional<Box> box = EyeBox(picture, eye);
    if (!box)
        return std::nullopt;
    int64_t sums[2] = {}, counts[2] = {};
    ForBox(*box, [&](int x, int y) {
        // A pixel exactly at the radius counts as outside. With radius 0 the inside is empty and
        // its mean is 0.
        const bool isOutside = SquaredLength(x - eye.x, y - eye.y) >= SquaredLength(eye.radius, 0);
        sums[isOutside] += RednessByte(picture.At(x, y));
        ++counts[isOutside];
    });
    const auto mean = [&](int side) {
        return static_cast<int>(sums[side] / std::max<int64_t>(counts[side], 1));
    };
    return RednessInOut{mean(0), mean(1)};
}

} // namespace redeye
