/*
 * Pins down, on inputs small enough to work out by hand, the levels that tips, resampling and the
 * clone kernel give and the places where dabs fall. Patches are built in memory and read back
 * through `bytes` or `At`, which takes coordinates of the patch's own rectangle. No tool or
 * picture takes part.
 */
#include "tools/brushes/dabs.h"
#include "tools/brushes/kernels.h"
#include "tools/brushes/tips.h"

#include <gtest/gtest.h>

namespace tools::brushes {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(Tips, SoftOnesAreBells) {
    EXPECT_EQ(MakeSoftTip(-3)->bytes, Bytes{127});
    EXPECT_EQ(MakeSoftTip(1)->bytes, (Bytes{4, 34, 4, 34, 255, 34, 4, 34, 4}));
    // The bell is narrower from 13 on.
    EXPECT_EQ(*MakeSoftTip(12)->At(12 + 5, 12), 125);
    EXPECT_EQ(*MakeSoftTip(13)->At(13 + 5, 13), 123);
}

TEST(Tips, HardOnesAreDiscsWithASmoothRim) {
    EXPECT_EQ(MakeHardTip(0)->bytes, Bytes{255});
    const Tip tip = MakeHardTip(10);
    EXPECT_EQ(tip->bytes.size(), 21u * 21);
    EXPECT_EQ(*tip->At(10, 3), 255);
    EXPECT_EQ(*tip->At(0, 0), 0);
    // (17, 17) lies 9.9 pixels from the middle at (10, 10), on the rim of radius 10, so its level
    // is partial and gets a wide tolerance.
    EXPECT_NEAR(*tip->At(17, 17), 140, 30);
    EXPECT_NEAR(*tip->At(3, 3), *tip->At(17, 17), 1);
}

TEST(Tips, DiscsHaveAMarginAndMayBeInverted) {
    EXPECT_EQ(MakeDiscTip(300, 1, 9)->bytes, (Bytes{9, 255, 9, 255, 255, 255, 9, 255, 9}));
    // Without `keep` 55 becomes 255 - 55 = 200, and the margin turns the single pixel into 3 x 3.
    EXPECT_EQ(MakeDiscTip(55, 0, 9, false, 1)->bytes, (Bytes{9, 9, 9, 9, 200, 9, 9, 9, 9}));
}

TEST(Tips, ColorsAreResampledEachAloneWithOrWithoutAlignedCorners) {
    Patch ramp({4, 4, 9, 5}, kColorChannels);
    ramp.bytes = {0, 7, 200, 40, 7, 160, 80, 7, 120, 120, 7, 80, 160, 7, 40};
    // The sixth of ten pixels lies at 2.5 of the five, or at 2.22.
    for (const auto& [alignsCorners, blue] : {std::pair{false, 100}, {true, 89}}) {
        const Patch wide = ResampleBlock(ramp, {10, 2}, alignsCorners);
        // Between 80 and 120, blue at 2.5 is 100 and at 2.22 it is 89; red runs the other way.
        EXPECT_EQ(Bytes(wide.At(5, 1), wide.At(6, 1)), (Bytes{uint8_t(blue), 7, uint8_t(200 - blue)}));
    }
    EXPECT_TRUE(ResampleBlock(Patch({0, 0, 2, 2}, 4), {1, 1}).bytes.empty());
}

TEST(CloneKernel, RepeatsASmallSourceOrSkipsWhatLiesBeyondIt) {
    const RECT row = {0, 0, 6, 1}, part = {3, 0, 5, 1};
    LayerPatch source = {Patch(part, 1), Patch(part, 1, kOpaque)};
    source.pixels.bytes = {10, 20};
    const LayerPatch saved = {Patch(row, 1), Patch(row, 1, kOpaque)};
    for (const auto& [tiles, painted] :
         {std::pair{true, Bytes{20, 10, 20, 10, 20, 10}}, {false, Bytes{0, 0, 0, 10, 20, 0}}}) {
        Patch mask(row, 1, kOpaque);
        LayerPatch live = saved;
        // Tiles count from the source's own left edge at 3, so x = 0 falls on its second pixel,
        // 20.
        CloneKernel(mask, live, saved, source, kOpaque, false, tiles);
        EXPECT_EQ(live.pixels.bytes, painted);
    }
}

TEST(Tips, UniteWithTheMaskAndAreCutToIt) {
    Patch mask({10, 10, 50, 11}, 1, 100);
    StampTip(mask, Patch({0, 0, 40, 3}, 1, 100), {9, 9, 49, 12});
    // A union, not a sum: 255 - 155 x 155 / 255 is about 161. The right edge 49 is exclusive, so x
    // = 48 is the last pixel touched.
    EXPECT_EQ(*mask.At(10, 10), 161);
    EXPECT_EQ(*mask.At(48, 10), 161);
    EXPECT_EQ(*mask.At(49, 10), 100);
}

std::vector<int> DabsAlong(int32_t spacing, std::initializer_list<int> points) {
    DabList list({{0, 0}, 0}, spacing);
    for (int x : points)
        list.PlaceDabs({{x, 0}, 0});
    std::vector<int> places;
    for (const Dab& dab : list.TakePending())
        places.push_back(dab.at.x);
    return places;
}

TEST(Dabs, FollowTheSpacing) {
    EXPECT_EQ(DabsAlong(4, {10, 10}), (std::vector{0, 4, 8}));
    EXPECT_EQ(DabsAlong(4, {10, 20}), (std::vector{0, 4, 8, 9, 13, 16}));
    // A spacing of 0 works as 1.
    EXPECT_EQ(DabsAlong(0, {3}), (std::vector{0, 1, 2, 3}));
}

} // namespace
} // namespace tools::brushes
