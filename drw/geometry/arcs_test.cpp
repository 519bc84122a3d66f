/*
 * Checks the curves from drwArcToBezier and the centre from drwGetEllipseCenter: known points of a
 * circle, all four flag combinations on a tilted ellipse, and radii too small for their chord.
 * Even indexes hold points on the arc, odd ones control points. An arc needs at most 17: its start
 * and two for each of eight eighths.
 */
#include "drw/drw.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

TEST(Arcs, BecomeEighthsOfACircle) {
    DrawPoint points[17];
    const std::vector<DrawPoint> half = {{10, 0}, {10, 4.1421356},  {7.0710678, 7.0710678},  {4.1421356, 10},
                                         {0, 10}, {-4.1421356, 10}, {-7.0710678, 7.0710678}, {-10, 4.1421356},
                                         {-10, 0}};
    for (const int32_t sweep : {1, 0}) {
        ASSERT_EQ(drwArcToBezier(points, 10, 0, 10, 10, 0, 0, sweep, -10, 0), 9);
        for (int i = 0; i < 9; i++) {
            EXPECT_NEAR(points[i].x, half[i].x, 1e-9);
            EXPECT_NEAR(points[i].y, sweep ? half[i].y : -half[i].y, 1e-9);
        }
    }
    // Two points are added for each eighth begun: 90 degrees take two eighths, the 36.9 degrees to
    // (8, 6) one.
    EXPECT_EQ(drwArcToBezier(points, 10, 0, 10, 10, 0, 0, 1, 0, 10), 5);
    EXPECT_EQ(drwArcToBezier(points, 10, 0, 10, 10, 0, 0, 1, 8, 6), 3);
    EXPECT_EQ(drwArcToBezier(nullptr, 10, 0, 10, 10, 0, 0, 1, 8, 6), -1);
}

// Every end point lies on the ellipse, and the arc takes the way that the flags ask for.
TEST(Arcs, StayOnTheirEllipse) {
    const double rx = 9, ry = 4, degrees = 30;
    for (int flags = 0; flags < 4; flags++) {
        const int32_t large = flags & 1, sweep = flags >> 1;
        const DrawPoint center = drwGetEllipseCenter(2, 3, rx, ry, degrees, large, sweep, 8, 5);
        DrawPoint points[17];
        const int32_t count = drwArcToBezier(points, 2, 3, rx, ry, degrees, large, sweep, 8, 5);
        double turned = 0, before = 0;
        for (int32_t i = 0; i < count; i += 2) {
            const double cosine = std::cos(degrees * M_PI / 180), sine = std::sin(degrees * M_PI / 180);
            const double dx = points[i].x - center.x, dy = points[i].y - center.y;
            const double x = (dx * cosine + dy * sine) / rx, y = (dy * cosine - dx * sine) / ry;
            EXPECT_NEAR(std::hypot(x, y), 1, 1e-6);
            const double angle = std::atan2(y, x);
            // Takes the short way round, so that a step from 170 to -170 degrees counts as 20 and
            // not as -340.
            if (i > 0)
                turned += std::remainder(angle - before, 2 * M_PI);
            before = angle;
        }
        EXPECT_EQ(turned > 0, sweep == 1);
        EXPECT_EQ(std::abs(turned) > M_PI, large == 1);
        // Exact, since the end is copied from the arguments and not computed.
        EXPECT_EQ(points[count - 1].x, 8);
        EXPECT_EQ(points[count - 1].y, 5);
    }
}

TEST(Arcs, GrowUntilTheyReachBothEnds) {
    // A chord of 10 needs a radius of 5; with 2 the root is clamped to 0, which puts the centre
    // halfway.
    const DrawPoint center = drwGetEllipseCenter(0, 0, 2, 2, 0, 0, 1, 10, 0);
    EXPECT_EQ(center.x, 5);
    EXPECT_EQ(center.y, 0);
    DrawPoint points[17];
    ASSERT_EQ(drwArcToBezier(points, 0, 0, 2, 2, 0, 0, 1, 10, 0), 9);
    EXPECT_NEAR(points[4].x, 5, 1e-9);
    EXPECT_NEAR(points[4].y, -5, 1e-9);
}

} // namespace
