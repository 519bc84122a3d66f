// The mixture along a seam.
#include "stitch/blend/pyramid_blend.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Checks BlendPyramids on small made-up pictures: that a strip cut out with kBlendReach spare rows
// blends as it does within the whole, that rows and columns are treated alike, that very narrow
// bands work, and that extreme levels neither wrap nor fade much beside an edge. Pattern supplies
// repeatable noise, while Rows and Turned cut and transpose pictures and weights alike, so that
// two ways to one result can be compared.
Plane<int16_t> Pattern(int width, int height, int seed) {
    Plane<int16_t> plane(width, height);
    // The seed stays below 65537, so the product fits an int. Seed 1 gives 149 and then 241; seed
    // 2 begins with 224.
    for (int16_t& cell : plane.cells)
        cell = static_cast<int16_t>((seed = (seed * 75 + 74) % 65537) % 256);
    return plane;
}

template <class T>
Plane<T> Rows(const Plane<T>& plane, int first, int last) {
    Plane<T> part(plane.width, last - first);
    // One copy for all rows works only because the rows of a Plane follow each other without gaps.
    std::copy(plane.Row(first), plane.Row(last), part.Row(0));
    return part;
}

TEST(PyramidBlend, MixesAlikeInPiecesAndAsAWhole) {
    constexpr int kWidth = 37, kHeight = 203;
    const Plane<int16_t> a = Pattern(kWidth, kHeight, 1), b = Pattern(kWidth, kHeight, 2);
    Plane<int32_t> weights(kWidth, kHeight);
    for (size_t i = 0; i < weights.cells.size(); ++i)
        weights.cells[i] = kFullWeight - static_cast<int>(i % kWidth) * kFullWeight / kWidth;
    const WeightPyramid whole = MakeWeightPyramid(weights);
    const Plane<uint8_t> mixed = BlendPyramids(a, b, whole);
    // Both ends must lie within the 203 rows, so the reach may be 83 at most. Row 100 of the whole
    // is row kBlendReach of the piece.
    const int first = 100 - kBlendReach, last = 120 + kBlendReach;
    const Plane<uint8_t> piece = BlendPyramids(Rows(a, first, last), Rows(b, first, last),
                                               MakeWeightPyramid(Rows(weights, first, last)));
    for (int row = 100; row < 120; ++row)
        EXPECT_TRUE(std::equal(mixed.Row(row), mixed.Row(row + 1), piece.Row(row - first))) << row;

    // A picture mixed with itself must come back whatever the weights are, but for one level of
    // rounding.
    const Plane<uint8_t> alone = BlendPyramids(a, a, whole);
    for (size_t i = 0; i < alone.cells.size(); ++i)
        EXPECT_NEAR(alone.cells[i], a.cells[i], 1);
}

template <class T>
Plane<T> Turned(const Plane<T>& plane) {
    Plane<T> turned(plane.height, plane.width);
    for (int y = 0; y < plane.height; ++y)
        for (int x = 0; x < plane.width; ++x)
            turned.Row(x)[y] = plane.Row(y)[x];
    return turned;
}

TEST(PyramidBlend, MixesAlikeAcrossAndDown) {
    constexpr int kWidth = 37, kHeight = 50;
    const Plane<int16_t> a = Pattern(kWidth, kHeight, 1), b = Pattern(kWidth, kHeight, 2);
    Plane<int32_t> weights(kWidth, kHeight);
    // A staircase along the diagonal, so that the weights change both across and down; in row 10,
    // columns 0 to 9 have full weight.
    for (size_t i = 0; i < weights.cells.size(); ++i)
        weights.cells[i] = i % kWidth < i / kWidth ? kFullWeight : 0;
    EXPECT_EQ(Turned(BlendPyramids(a, b, MakeWeightPyramid(weights))).cells,
              BlendPyramids(Turned(a), Turned(b), MakeWeightPyramid(Turned(weights))).cells);
}

TEST(PyramidBlend, MixesBandsTooNarrowForAllLevels) {
    for (const int width : {1, 2, 3}) {
        const Plane<int16_t> a = Pattern(width, 32, 1);
        const WeightPyramid weights = MakeWeightPyramid(Plane<int32_t>(width, 32));
        const Plane<uint8_t> mixed = BlendPyramids(Pattern(width, 32, 2), a, weights);
        for (size_t i = 0; i < mixed.cells.size(); ++i)
            EXPECT_NEAR(mixed.cells[i], a.cells[i], 1) << width;
    }
}

TEST(PyramidBlend, WhiteBesideAnEdgeStaysWhiteAndBlackStaysBlack) {
    constexpr int kWidth = 40, kEdge = 20;
    for (const int level : {0, 255}) {
        Plane<int16_t> a(kWidth, 8), b(kWidth, 8);
        Plane<int32_t> weights(kWidth, 8);
        for (int i = 0; i < kWidth * 8; ++i) {
            // From the edge on both pictures show the same level, so whatever differs there has
            // leaked from the left of the first one. At 255 an overshoot that wrapped round would
            // come out nearly black.
            a.cells[i] = int16_t(i % kWidth < kEdge ? 255 - level : level);
            b.cells[i] = int16_t(level);
            weights.cells[i] = i % kWidth == kEdge ? kFullWeight : 0;
        }
        const Plane<uint8_t> mixed = BlendPyramids(a, b, MakeWeightPyramid(weights));
        EXPECT_EQ(mixed.Row(4)[kEdge], level);
        for (int x = kEdge; x < kWidth; ++x)
            EXPECT_NEAR(mixed.Row(4)[x], level, 60) << x;
    }
}

} // namespace
