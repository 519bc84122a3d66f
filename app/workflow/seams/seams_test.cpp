/*
 * Checks with small numbers the conversions between the screen and the engine: the order of
 * picture pairs, the turned paths, the anchors of an edit and the shift of points after a new
 * stitch. The cases for seams lie right at the limits, one pixel to either side, so a changed
 * comparison or a lost -1 shows up.
 */
#include "app/workflow/seams/marks.h"
#include "app/workflow/seams/picture_pair.h"
#include "app/workflow/seams/seam_line.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::FieldsAre;

namespace {

TEST(PicturePairs, FollowTheEnginesOverlaps) {
    EXPECT_THAT(PairsOf(StitchMode::kHorizontal, 3, 0),
                ElementsAre(PicturePair{0, 0, true, 0, 1}, PicturePair{1, 0, true, 1, 2}));
    EXPECT_THAT(PairsOf(StitchMode::kVertical, 3, 0),
                ElementsAre(PicturePair{0, 0, false, 1, 0}, PicturePair{0, 1, false, 2, 1}));
    EXPECT_EQ(PairsOf(StitchMode::k360, 6, 0).back(), (PicturePair{5, 0, true, 5, 0}));
    const std::vector<PicturePair> grid = PairsOf(StitchMode::kTile, 12, 4);
    // Twelve pictures in four columns make three rows with three pairs each, and two more between
    // the rows.
    ASSERT_EQ(grid.size(), 11u);
    EXPECT_EQ(grid[5], (PicturePair{2, 1, true, 6, 7}));
    EXPECT_EQ(grid[10], (PicturePair{0, 1, false, 8, 4}));
}

TEST(SeamLines, TurnTheEnginesPathOverAndLeaveOutItsGaps) {
    constexpr uint16_t kPath[] = {5, 49, 7, 0xFFFF, 9};
    SeamLine down({10, 100, 70, 150}, true), right({10, 100, 70, 150}, false);
    down.SetPath(kPath);
    right.SetPath(kPath);
    EXPECT_THAT(down.Course(), ElementsAre(FieldsAre(17, 100), FieldsAre(19, 102)));
    // Running to the right, 49 counts from the left edge: 10 + 49 is 59, and the 7 lies 7 rows
    // above 149.
    EXPECT_THAT(right.Course(), ElementsAre(FieldsAre(59, 142), FieldsAre(57, 140)));
    down.SetPath(nullptr);
    EXPECT_TRUE(down.Course().empty());
}

TEST(SeamLines, TakeNoPointAtTheEdgeOrTooFarAside) {
    SeamLine line({0, 0, 200, 100}, false);
    line.Insert({100, 50});
    // The margin of 5 includes its left limit but not its right one. The point at 100, 60 fails
    // because it does not advance from 100, 50 at all.
    const std::pair<POINT, bool> cases[] = {{{4, 50}, false},   {{5, 50}, true},   {{195, 50}, false},
                                            {{120, 30}, false}, {{120, 31}, true}, {{100, 60}, false},
                                            {{80, 70}, false},  {{80, 69}, true}};
    for (const auto& [point, fits] : cases)
        EXPECT_EQ(line.CanInsert(point), fits) << point.x << ", " << point.y;
}

TEST(SeamLines, AnchorAnEditAtItsNeighbours) {
    SeamLine line({0, 0, 100, 100}, true);
    EXPECT_THAT(line.Insert({50, 19}), FieldsAre(50, 80, -1, -1, -1, -1));
    EXPECT_THAT(line.Insert({52, 79}), FieldsAre(52, 20, -1, -1, 50, 80));
    EXPECT_THAT(line.Insert({51, 49}), FieldsAre(51, 50, 52, 20, 50, 80));
    // The middle point is selected, and row 85 would lie beyond its neighbour in row 79.
    EXPECT_FALSE(line.CanMoveSelected({51, 85}));
    // The next point is now both the one to go through and the first anchor.
    EXPECT_THAT(line.RemoveSelected(), FieldsAre(52, 20, 52, 20, 50, 80));
    EXPECT_THAT(line.RemoveSelected(), FieldsAre(50, 80, -1, -1, 50, 80));
    EXPECT_THAT(line.RemoveSelected(), FieldsAre(-1, -1, -1, -1, -1, -1));
}

TEST(SeamLines, FollowTheirOverlapToAnotherPlace) {
    SeamLine before({100, 0, 200, 300}, true), after({130, 10, 232, 290}, true);
    before.Insert({107, 20});
    before.Insert({150, 200});
    before.Insert({160, 294});
    // Across, the points move by 31; down, by 0, as the middle stays in row 150. Only the last one
    // meets a limit, and goes from row 294 to 284.
    EXPECT_THAT(after.PointsFrom(before),
                ElementsAre(FieldsAre(138, 20), FieldsAre(181, 200), FieldsAre(191, 284)));
}

TEST(PlacementMarks, ThatAreSpreadWillDoForAStitch) {
    for (const bool isSideBySide : {true, false}) {
        MarkedPair pair = {MarkedPicture{{640, 480}}, MarkedPicture{{640, 480}}};
        // Marks start out all at 0, 0, which counts as one line.
        EXPECT_TRUE(IsDegenerateTriangle(pair[0].marks));
        SpreadMarks(pair, isSideBySide);
        EXPECT_FALSE(IsDegenerateTriangle(pair[0].marks));
        EXPECT_EQ(TriangleDifference(pair), 0);
    }
}

} // namespace
