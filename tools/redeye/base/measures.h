// Private: what both ways of finding an eye measure: sums over boxes, roots, edges around a centre, the level
// at which a histogram falls apart.
#pragma once

#include "tools/redeye/base/pictures.h"

#include <span>
#include <vector>

namespace redeye {

// Newton's method with a fixed number of steps: the result may be one too large.
uint32_t IntSqrt(uint32_t value);
uint32_t IntSqrt64(uint64_t value);
// Rounded down.
uint32_t ExactSqrt(uint32_t value);
uint32_t ExactSqrt64(uint64_t value);

inline uint32_t SquaredLength(int dx, int dy) {
    return static_cast<uint32_t>(int64_t{dx} * dx + int64_t{dy} * dy);
}

// Bytes in rows without padding.
struct Plane {
    uint8_t* samples;
    int width, height;

    uint8_t& At(int x, int y) const { return samples[ptrdiff_t{y} * width + x]; }
    Box Bounds() const { return {0, 0, width - 1, height - 1}; }
};

// At each place the sum of all samples up to and including its column and row.
struct Integral {
    int32_t* sums;
    int width;

    int32_t At(int x, int y) const { return sums[ptrdiff_t{y} * width + x]; }
    // The square must not begin in the first column or row.
    int32_t OfSquare(int x, int y, int side) const {
        const int right = x + side - 1, bottom = y + side - 1;
        return At(right, bottom) - At(x - 1, bottom) - (At(right, y - 1) - At(x - 1, y - 1));
    }
};

void IntegralImage(const Plane& plane, const Integral& sums);
void IntegralPair(const Plane& plane, const Integral& sums, const Integral& squares);

using Histogram = std::array<int, 256>;

// The level between the bounds that parts the histogram into the two classes whose means lie farthest apart.
int SplitThresholdBounded(const Histogram& histogram, int lower, int upper);

// For each distance from the centre, how strong the edges within the box are that run round it, per length of
// their circle. Samples below `floor` count as that. The box stays off the plane's border.
std::vector<int> RadialEdgeHistogram(const Plane& plane, int floor, int x, int y, const Box& box,
                                     uint32_t (*root)(uint32_t));

// The first distance near the expected one at which the edges are strongest; 0 when there are none.
int StrongestRadius(std::span<const int> edges, int expected, int least);

// Where an eye is measured against its surroundings; nothing when the picture has no room for that.
std::optional<Box> EyeBox(const RgbPicture& picture, const Eye& eye);

// Means of the redness byte.
struct RednessInOut {
    int inside, outside;
};
std::optional<RednessInOut> MeanRednessInOut(const RgbPicture& picture, const Eye& eye);

} // namespace redeye
