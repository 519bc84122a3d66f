/*
 * Checks the search for a seam on small cost maps whose best way can be worked out by hand, and
 * then the leading of a found seam through a chosen point. The maps cost the same everywhere or
 * have one cheap slanted valley, and cells marked as uncovered cut rows off or split the overlap.
 * FindSeam gives the first seam. RerouteSeam takes a map, an earlier seam and a pull made of a
 * point and two anchors, and returns nothing when it refuses. Results are compared as packed words
 * or row by row.
 */
#include "stitch/blend/seam_search.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr uint16_t kNone = SeamMap::kUncovered;

SeamMap Map(int width, int height, uint16_t value) {
    // The width is widened first, so that the product isn't formed as an int.
    return {width, height, std::vector<uint16_t>(size_t(width) * height, value)};
}

// Cheap along a slanted line from column 10.
SeamMap Valley() {
    SeamMap map = Map(60, 64, 100);
    // The valley moves one column every four rows, from 10 to 10 + 63 / 4 = 25, well within the
    // one column per row that a seam can move.
    for (int row = 0; row < 64; ++row)
        map.Row(row)[10 + row / 4] = 1;
    return map;
}

TEST(SeamSearch, FollowsTheCheapestWay) {
    const SeamLine seam = FindSeam(Valley());
    // Word 0 counts all the words and word 1 is the last row, so 64 rows take 64 + 2 = 66.
    // Asserted, since the words are indexed next.
    ASSERT_EQ(seam.Words().size(), 66u);
    EXPECT_EQ(seam.Words()[0], 66);
    EXPECT_EQ(seam.Words()[1], 63);
    for (int row = 0; row < 64; ++row)
        EXPECT_EQ(seam.Column(row), 10 + row / 4);
}

TEST(SeamSearch, GoesStraightOnWhereWaysCostTheSame) {
    // In the first map columns 1 to 3 of the top row all reach the 1 below for 5 + 1, and the
    // straight way from column 2 wins. In the fourth, columns 0 and 1 tie at 5 + 1 and the edge
    // loses, but in the fifth a 4 at the edge is cheap enough to win.
    const struct {
        std::vector<uint16_t> cells; // two rows of four
        std::vector<uint16_t> columns;
    } cases[] = {
        {{9, 5, 5, 5, 9, 9, 1, 9}, {2, 2}}, {{9, 5, 9, 5, 9, 9, 1, 9}, {1, 2}},
        {{9, 5, 9, 4, 9, 9, 1, 9}, {3, 2}}, {{5, 5, 9, 9, 1, 9, 9, 9}, {1, 0}}, // but not along the edge
        {{4, 5, 9, 9, 1, 9, 9, 9}, {0, 0}}, {{1, 9, 9, 9, 5, 9, 9, 1}, {0, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(FindSeam({4, 2, c.cells}).Words(), SeamLine(0, c.columns).Words())
            << testing::PrintToString(c.cells);
    // In a white sky it ends as far from both edges as it can.
    EXPECT_EQ(FindSeam(Map(41, 64, 1)).Words(), SeamLine(0, std::vector<uint16_t>(64, 20)).Words());
    // A seam that is led there follows it.
    const SeamMap even = Map(4, 40, 5);
    EXPECT_EQ(RerouteSeam(even, FindSeam(even), {{0, 20}, {-1, -1}, {-1, -1}})->Words(),
              SeamLine(0, std::vector<uint16_t>(40, 0)).Words());
}

TEST(SeamSearch, KeepsToRowsThatThePicturesShare) {
    const struct {
        // Half-open. With 14 of 20 cells uncovered 6 are left, less than a third. The longer run
        // of the other rows is kept: without rows 10 and 11, rows 12 to 63 win over 0 to 9.
        int from, to; // the rows of which they share a third
        int first, last;
    } cases[] = {{0, 3, 3, 63}, {63, 64, 0, 62}, {10, 12, 12, 63}, {50, 51, 0, 49}, {0, 64, 1, 0}};
    for (const auto& c : cases) {
        SeamMap map = Map(20, 64, 5);
        for (int row = c.from; row < c.to; row++)
            std::fill_n(map.Row(row), 14, kNone);
        const SeamLine seam = FindSeam(map);
        EXPECT_EQ(seam.Rows(), c.last - c.first + 1) << c.from;
        EXPECT_TRUE(seam.Rows() == 0 || seam.LastRow() == c.last) << c.from;
    }
}

TEST(SeamSearch, GoesThroughPicturesAsLargeAsASeamCanTell) {
    // The count of words must fit into 16 bits: 65533 rows need 65535 words, one row more would
    // need 65536.
    for (const int height : {65533, 65534}) {
        const SeamLine seam = FindSeam(Map(2, height, 765));
        EXPECT_EQ(seam.Rows(), height == 65533 ? height : 0);
        EXPECT_TRUE(seam.Rows() == 0 || seam.Column(height / 2) != SeamLine::kNoColumn);
    }
    for (const int width : {65535, 65536})
        EXPECT_EQ(FindSeam(Map(width, 2, 765)).Rows(), width == 65535 ? 2 : 0);
}

TEST(SeamSearch, LeavesRowsOutThatCannotBeReached) {
    // The pictures share the left half, but for some rows the right half.
    SeamMap map = Map(21, 64, 5);
    // Every row shares 10 of 21 columns, either 0 to 9 or 11 to 20. No step of one column leads
    // from 9 to 11, so these five rows still count as rows of the seam but have no column.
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
    SeamLine seam = old;
    // The second time its anchors lie beside the cheapest way.
    for (const auto& [column, first, last] : {std::tuple(30, 10, 50), std::tuple(29, 22, 38)}) {
        const SeamLine before = seam;
        const auto led = RerouteSeam(
            map, before, {{column, 30}, {before.Column(first), first}, {before.Column(last), last}});
        ASSERT_TRUE(led);
        seam = *led;
        EXPECT_EQ(seam.Column(30), column);
        for (int row = 0; row < 64; ++row) {
            EXPECT_TRUE((row > first && row < last) || seam.Column(row) == before.Column(row)) << row;
            // Row 0 is compared with itself.
            EXPECT_LE(std::abs(seam.Column(row) - seam.Column(std::max(row - 1, 0))), 1) << row;
        }
    }

    SeamMap holed = map;
    holed.Row(30)[30] = kNone;
    // Each pull breaks one rule. The old seam is at 10 + 30 / 4 = 17 in row 30, and the point that
    // is too far lies 50 - 22 = 28 columns from its anchor with only 5 rows to get there.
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
        {"outside on the other side", map, {{-1, 30}, none, none}},
        {"an anchor beside the pictures", map, {{30, 30}, none, {1 << 20, 50}}},
        {"an anchor above them", map, {{30, 30}, {30, -(1 << 20)}, none}},
        {"an anchor below them", map, {{30, 30}, none, {30, 1 << 20}}},
    };
    for (const auto& [why, where, pull] : refused)
        EXPECT_FALSE(RerouteSeam(where, old, pull)) << why;
    // Without a point the seam is searched anew.
    EXPECT_EQ(RerouteSeam(map, seam, {none, none, none})->Words(), old.Words());
    // One row too few is refused even without a point, where a longer seam would be searched anew.
    for (const int rows : {kShortestSeam - 1, kShortestSeam})
        for (const POINT& point : {none, POINT{30, 10}, POINT{30, rows - 1}})
            EXPECT_EQ(
                RerouteSeam(Map(60, rows, 5), FindSeam(Map(60, rows, 5)), {point, none, none}).has_value(),
                rows == kShortestSeam);
    EXPECT_FALSE(RerouteSeam(map, SeamLine(), {{30, 30}, none, none}));
    // From one anchor to the other it is the cheapest way again.
    EXPECT_EQ(RerouteSeam(map, seam, {upper, upper, lower})->Words(), old.Words());
}

TEST(SeamSearch, ALedSeamEndsWhereThePicturesPart) {
    SeamMap map = Valley();
    // This leaves 20 of 60 columns, just a third. The seam has to stop short of these rows even
    // when it is led to column 59, which they still share.
    for (const int row : {0, 1, 2, 61, 62, 63})
        std::fill_n(map.Row(row), 40, kNone); // they hardly share these
    const SeamLine old = FindSeam(Valley());
    const POINT none{-1, -1}, lower{22, 55};
    // The pass without the gap comes first, because row 50 stays uncovered once it is filled. The
    // lower anchor in row 55 then lies behind the gap, and the seam ends at row 49 instead of
    // being refused.
    for (const bool areApart : {false, true}) {
        if (areApart)
            std::fill_n(map.Row(50), map.width, kNone);
        for (const int column : {0, 30, 59}) {
            const auto seam = RerouteSeam(map, old, {{column, 30}, none, areApart ? lower : none});
            ASSERT_TRUE(seam) << column;
            EXPECT_EQ(seam->FirstRow(), 3) << column;
            EXPECT_EQ(seam->LastRow(), areApart ? 49 : 60) << column;
            EXPECT_EQ(seam->Column(30), column);
            for (int row = 4; row <= seam->LastRow(); row++)
                EXPECT_LE(std::abs(seam->Column(row) - seam->Column(row - 1)), 1) << row;
        }
    }
}

} // namespace
