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
    EXPECT_NEAR(*tip->At(17, 17), 140, 30);
    EXPECT_NEAR(*tip->At(3, 3), *tip->At(17, 17), 1);
}

TEST(Tips, UniteWithTheMaskAndAreCutToIt) {
    Patch mask({10, 10, 50, 11}, 1, 100);
    StampTip(mask, Patch({0, 0, 40, 3}, 1, 100), {9, 9, 49, 12});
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
    EXPECT_EQ(DabsAlong(0, {3}), (std::vector{0, 1, 2, 3}));
}

} // namespace
} // namespace tools::brushes
