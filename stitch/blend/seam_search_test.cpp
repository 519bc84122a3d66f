#include "stitch/blend/seam_search.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr uint16_t kNone = SeamMap::kUncovered;

SeamMap Map(int width, int height, uint16_t value) {
    return {width, height, std::vector<uint16_t>(size_t(width) * height, value)};
}

// Cheap along a slanted line from column 10.
SeamMap Valley() {
    SeamMap map = Map(60, 64, 100);
    for (int row = 0; row < 64; ++row)
        map.Row(row)[10 + row / 4] = 1;
    return map;
}

TEST(SeamSearch, FollowsTheCheapestWay) {
    const SeamLine seam = FindSeam(Valley());
    ASSERT_EQ(seam.Words().size(), 66u);
    EXPECT_EQ(seam.Words()[0], 66);
    EXPECT_EQ(seam.Words()[1], 63);
    for (int row = 0; row < 64; ++row)
        EXPECT_EQ(seam.Column(row), 10 + row / 4);
}

TEST(SeamSearch, KeepsToRowsThatThePicturesShare) {
    SeamMap map = Map(20, 64, 5);
    std::fill(map.Row(0), map.Row(3), kNone);
    std::fill(map.Row(50), map.Row(51), kNone); // the pictures part in the lower half
    const SeamLine seam = FindSeam(map);
    EXPECT_EQ(seam.FirstRow(), 3);
    EXPECT_EQ(seam.LastRow(), 49);
    EXPECT_EQ(FindSeam(Map(20, 64, kNone)).Rows(), 0);
}

TEST(SeamSearch, LeavesRowsOutThatCannotBeReached) {
    // The pictures share the left half, but for some rows the right half.
    SeamMap map = Map(21, 64, 5);
    auto apart = [](int row) { return row >= 20 && row < 25; };
    for (int row = 0; row < 64; ++row)
        std::fill_n(map.Row(row) + (apart(row) ? 0 : 10), 11, kNone);
    const SeamLine seam = FindSeam(map);
    ASSERT_EQ(seam.Rows(), 64);
    for (int row = 0; row < 64; ++row) {
        EXPECT_EQ(seam.Column(row) == SeamLine::kNoColumn, apart(row)) << row;
        EXPECT_TRUE(apart(row) || seam.Column(row) < 10) << row;
    }
}

TEST(SeamSearch, LeadsThroughAPointBetweenItsAnchors) {
    const SeamMap map = Valley();
    const SeamLine old = FindSeam(map);
    const POINT none{-1, -1}, upper{old.Column(10), 10}, lower{old.Column(50), 50};
    const auto seam = RerouteSeam(map, old, {{30, 30}, upper, lower});
    ASSERT_TRUE(seam);
    EXPECT_EQ(seam->Column(30), 30);
    for (int row = 0; row < 64; ++row) {
        EXPECT_TRUE((row > 10 && row < 50) || seam->Column(row) == old.Column(row)) << row;
        EXPECT_LE(std::abs(seam->Column(row) - seam->Column(std::max(row - 1, 0))), 1) << row;
    }

    SeamMap holed = map;
    holed.Row(30)[30] = kNone;
    const struct {
        const char* why;
        const SeamMap& map;
        SeamPull pull;
    } refused[] = {
        {"on the seam already", map, {{old.Column(30), 30}, none, none}},
        {"the pictures don't share the point", holed, {{30, 30}, none, none}},
        {"beyond an anchor", map, {{30, 5}, upper, lower}},
        {"too far from an anchor", map, {{50, 45}, none, lower}},
        {"outside", map, {{60, 30}, none, none}},
    };
    for (const auto& [why, where, pull] : refused)
        EXPECT_FALSE(RerouteSeam(where, old, pull)) << why;
    // Without a point the seam is searched anew.
    EXPECT_EQ(RerouteSeam(map, *seam, {none, none, none})->Words(), old.Words());
}

} // namespace
