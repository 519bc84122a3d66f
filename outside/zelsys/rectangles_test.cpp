/*
 * Checks intersection and union against a table of worked results, then carries one rectangle
 * through moving, growing, asking and shrinking.
 */
#include "outside/zelsys/zelsys.h"

#include <gtest/gtest.h>

static bool operator==(const RECT& a, const RECT& b) {
    return zelRectIsEqual(&a, &b);
}

TEST(Rectangles, IntersectAndUnion) {
    // The rows are a true overlap, a shared edge, a rectangle without width and one with crossed
    // edges.
    struct Case {
        RECT a, b, shared, both;
    } cases[] = {
        {{0, 0, 10, 10}, {5, -5, 20, 5}, {5, 0, 10, 5}, {0, -5, 20, 10}},
        {{0, 0, 10, 10}, {10, 0, 20, 10}, {0, 0, 0, 0}, {0, 0, 20, 10}},
        {{0, 0, 10, 10}, {3, 3, 3, 9}, {0, 0, 0, 0}, {0, 0, 10, 10}},
        {{5, 5, 1, 1}, {9, 9, 12, 12}, {0, 0, 0, 0}, {9, 9, 12, 12}},
    };
    for (const Case& c : cases) {
        RECT result = c.a;
        // The result is also the first input here, which checks that reading ends before writing.
        // The second call swaps the inputs and passes no destination.
        EXPECT_EQ(zelRectIntersect(&result, &result, &c.b) != 0, !zelRectIsEmpty(&c.shared));
        EXPECT_TRUE(result == c.shared);
        EXPECT_EQ(zelRectIntersect(nullptr, &c.b, &c.a) != 0, !zelRectIsEmpty(&c.shared));
        zelRectUnion(&result, &c.a, &c.b);
        EXPECT_TRUE(result == c.both);
    }
}

TEST(Rectangles, MoveGrowAndAsk) {
    RECT r = {1, 2, 3, 4};
    zelRectOffset(&r, 10, -10);
    zelRectInflate(&r, 2, 1);
    // Left is 1 + 10 - 2, top 2 - 10 - 1, right 3 + 10 + 2 and bottom 4 - 10 + 1.
    EXPECT_TRUE((r == RECT{9, -9, 15, -5}));
    EXPECT_TRUE(zelRectIsPtIn(&r, 9, -9));
    EXPECT_FALSE(zelRectIsPtIn(&r, 15, -9));
    zelRectInflate(&r, -3, 0);
    // Taking 3 from both sides of 9 to 15 leaves 12 to 12.
    EXPECT_TRUE(zelRectIsEmpty(&r));
    RECT far = {2147483000, 0, 2147483647, 1};
    zelRectOffset(&far, 2147483647, 0);
    EXPECT_EQ(far.right, 2147483647);
}
