/*
 * Checks the geometry queries against fixed numbers and against the point maps, with which they
 * have to agree. The same parameters give other rectangles and points when switches.isScale or
 * switches.rotationExt changes, so the tests set these before the calls that depend on them.
 */
#include "raw/core/geometry/inner_rect.h"
#include "raw/test_picture.h"

namespace raw {
namespace {

using Geometry = PictureTest;

Rect InnerOf(GeometryParam geometry) {
    Rect rect;
    EXPECT_EQ(ispGetInnerRectByParam(&geometry, &rect.left, &rect.right, &rect.top, &rect.bottom), kIspOk);
    return rect;
}

TEST_F(Geometry, TheInnerRectangleHoldsNoBorderAndCannotGrow) {
    switches.isScale = false;
    // A positive distortion takes nothing away, since InnerRect narrows the picture for negative
    // amounts only.
    EXPECT_EQ(InnerOf({4000, 3000, 60, 0, 0, 0}), (Rect{0, 4000, 0, 3000}));
    for (bool onCanvas : {false, true})
        for (const GeometryParam& geometry : {GeometryParam{4000, 3000, -80, 0, 0, 0},
                                              {4000, 3000, 0, 40, -70, 0},
                                              {4000, 3000, 0, 0, 0, 10},
                                              {4000, 3000, 0, 0, 0, -170}}) {
            switches.rotationExt = onCanvas;
            const auto touchesBorder = [&](Rect rect) {
                bool touches = false;
                // Right and bottom are exclusive, so the last column and row are one less.
                for (int32_t x : {rect.left, (rect.left + rect.right) / 2, rect.right - 1})
                    for (int32_t y : {rect.top, (rect.top + rect.bottom) / 2, rect.bottom - 1}) {
                        const Point source = PointBefore(geometry, {x, y});
                        touches |= source.x <= 0 || source.x >= 4000 || source.y <= 0 || source.y >= 3000;
                    }
                return touches;
            };
            // Shrunk by 3 pixels the rectangle has to miss the border, and grown by 4 it has to
            // meet it. The slack allows for the truncation in each map.
            EXPECT_FALSE(touchesBorder(InnerOf(geometry).Grown(-3))) << geometry.rotation;
            EXPECT_TRUE(touchesBorder(InnerOf(geometry).Grown(4))) << geometry.rotation;
        }
}

TEST_F(Geometry, QuarterTurnsCountOnlyOnTheCanvas) {
    // 100 degrees split into a quarter turn and a rest of 10, and without the canvas the quarter
    // turn is dropped.
    EXPECT_EQ(InnerOf({4000, 3000, 0, 0, 0, 100}), InnerOf({4000, 3000, 0, 0, 0, 10}));
    switches.rotationExt = true;
    switches.isScale = false;
    const GeometryParam geometry = {4000, 3000, 0, 0, 0, 90};
    Size canvas, inner;
    Point corner;
    ASSERT_EQ(ispGetLargeAndInnerSize(&geometry, &canvas.width, &canvas.height, &corner.x, &corner.y,
                                      &inner.width, &inner.height),
              kIspOk);
    EXPECT_EQ(canvas, (Size{5008, 5008}));
    EXPECT_EQ(inner, (Size{3000, 4000}));
    // The picture's lower left pixel 0, 2999 becomes the top left one: 2000 - 1499 + 504 = 1005
    // across and 1500 - 2000 + 1000 = 500 down, where 504 and 1000 are the canvas margins.
    EXPECT_EQ(corner, (Point{1005, 500}));

    Rect turned = {1, 2, 3, 4};
    const auto turn = [&](int32_t degrees) {
        ispRotationRect(4000, 3000, 504, 604, 1000, 1050, &turned.left, &turned.right, &turned.top,
                        &turned.bottom, degrees);
        return turned;
    };
    // Not a quarter turn, so the four numbers from before have to stay.
    EXPECT_EQ(turn(45), (Rect{1, 2, 3, 4}));
    EXPECT_EQ(turn(90), (Rect{3955, 4005, 500, 600}));
    EXPECT_EQ(turn(270), (Rect{1004, 1054, 4401, 4501}));
    EXPECT_EQ(turn(-180), (Rect{4405, 4505, 3951, 4001}));

    Record().viewImage = {4000, 3000};
    ASSERT_EQ(ispGetRealImageSize(&info, &canvas.width, &canvas.height), kIspOk);
    // The plain diagonal of 4000 by 3000, without the 8 pixels that the canvas above has in
    // addition.
    EXPECT_EQ(canvas, (Size{5000, 5000}));
}

TEST_F(Geometry, LinesAndPointsMeetTheTurnedPicture) {
    switches.isScale = false;
    GeometryParam geometry = {400, 300, 0, 0, 0, 0};
    Point a, b;
    const auto cross = [&](Point from, Point to) {
        return ispIntersectImage(&geometry, from.x, from.y, to.x, to.y, &a.x, &a.y, &b.x, &b.y);
    };
    EXPECT_EQ(cross({5, 5}, {5, 5}), kIspBadArgument);
    EXPECT_EQ(cross({0, 400}, {10, 400}), kIspBadArgument);
    ASSERT_EQ(cross({10, 10}, {20, 20}), kIspOk); // through a corner
    // The line meets the left and the top side in the same corner, which has to count once.
    EXPECT_EQ(std::pair(a, b), std::pair(Point{0, 0}, Point{299, 299}));
    ASSERT_EQ(cross({70, 10}, {70, 20}), kIspOk);
    EXPECT_EQ(std::pair(a, b), std::pair(Point{70, 0}, Point{70, 299}));

    switches.rotationExt = true;
    geometry.rotation = 30;
    int32_t xs[4], ys[4], inside = -1;
    ASSERT_EQ(ispGetFourPointsCorrdinate(&geometry, xs, ys), kIspOk);
    // The corners come row by row, so index 1 is the right end of the top side.
    EXPECT_EQ((Point{xs[1], ys[1]}), PointAfter(geometry, {400, 0}));
    for (int32_t step : {-4, 4}) {
        ASSERT_EQ(ispIsInImage(&geometry, xs[0], ys[0] + step, &inside), kIspOk);
        EXPECT_EQ(inside, step > 0);
    }
    geometry.width = 0;
    EXPECT_EQ(ispIsInImage(&geometry, 0, 0, &inside), kIspBadArgument);
}

} // namespace
} // namespace raw
