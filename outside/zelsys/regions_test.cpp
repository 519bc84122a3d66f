/*
 * Cuts several holes out of one rectangle and then asks for every pixel how many pieces hold it,
 * so the test does not depend on how the remainder is divided. Afterwards it empties the region,
 * and a second one by subtracting it from itself.
 */
#include "outside/zelsys/zelsys.h"

#include <gtest/gtest.h>

TEST(Regions, SubtractLeavesEveryOtherPixelOnce) {
    RECT whole = {0, 0, 20, 10};
    ZelRegion region = zelRgnCreateRect(&whole);
    EXPECT_EQ(zelRgnGetRects(region), 1);
    // The second hole overlaps the first and sticks out on the right, the third misses, and the
    // last removes the top row, so the bounds start at y = 1.
    const RECT holes[] = {{5, 2, 9, 6}, {7, 4, 25, 8}, {100, 100, 110, 110}, {0, 0, 20, 1}};
    for (const RECT& hole : holes) {
        ZelRegion other = zelRgnCreateRect(&hole);
        EXPECT_TRUE(zelRgnSubtract(&region, &other));
        zelRgnDelete(&other);
        EXPECT_EQ(other, nullptr);
    }
    RECT bounds, piece;
    // With more than one, rectangle 1 is the bounding box and the pieces start at 2, as the loop
    // below expects.
    ASSERT_GT(zelRgnGetRects(region), 1);
    EXPECT_TRUE(zelRgnGetRect(region, &bounds, 1));
    RECT expected = {0, 1, 20, 10};
    EXPECT_TRUE(zelRectIsEqual(&bounds, &expected));
    for (int y = 0; y < 10; y++)
        for (int x = 0; x < 20; x++) {
            int covered = 0;
            for (int i = 2; zelRgnGetRect(region, &piece, i); i++)
                covered += zelRectIsPtIn(&piece, x, y);
            bool inHole = false;
            for (const RECT& hole : holes)
                inHole |= zelRectIsPtIn(&hole, x, y) != 0;
            // The count must be exactly 1 outside the holes; 2 would betray overlapping pieces.
            EXPECT_EQ(covered, !inHole) << x << ", " << y;
        }
    ZelRegion all = zelRgnCreateRect(&whole);
    zelRgnSubtract(&region, &all);
    EXPECT_TRUE(zelRgnIsEmpty(region));
    EXPECT_FALSE(zelRgnGetRect(region, &piece, 1));
    zelRgnSubtract(&all, &all);
    EXPECT_TRUE(zelRgnIsEmpty(all));
    zelRgnDelete(&region);
    zelRgnDelete(&all);
}
