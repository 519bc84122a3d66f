/*
 * Draws strokes into small sketches and compares them with pictures typed as text, where # is a
 * covered pixel, a dot an empty one and other signs stand for pixels on an edge. A pen and a path
 * usually go straight to Sketch::Stroke; tests of transforms, of pens set in mid-shape and of
 * masks also call the drw functions on the sketch's context. Others compare two sketches with each
 * other, or work out from the geometry which pixels have to be covered.
 */
#include "drw/test_paths.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// width, colour, cap, join, miter factor, offset into the dashes
DrawPenSpec Pen(double width, uint16_t cap = kDrawCapButt, uint16_t join = kDrawJoinMiter, double miter = 4,
                double dashOffset = 0) {
    // The pen has no dashes of its own; tests that want some hand them to Stroke separately.
    return {width, 0, cap, join, miter, dashOffset, 0, nullptr};
}

// The right angle is drawn in both directions because Join treats right and left turns in separate
// branches. A miter limit of 0 gives the same corner as a bevel. In the path closed all but
// exactly, the last step is about 1e-14 long: LineTo has to drop it as dust, or its direction
// would spoil the join with the start.
TEST(Strokes, HaveCapsAndJoins) {
    const struct {
        const char* what;
        DrawPenSpec pen;
        const char* path;
        const char* picture;
    } cases[] = {
        {"round caps", Pen(4, kDrawCapRound), "M 4 3 L 9 3", R"(
.............
..6######f4..
..########c..
..########d..
..9######f6..
.............
)"},
        {"butt caps", Pen(4), "M 4 3 L 9 3", R"(
.............
....#####....
....#####....
....#####....
....#####....
.............
)"},
        {"square caps", Pen(4, kDrawCapSquare), "M 9 3 L 4 3", R"(
.............
..#########..
..#########..
..#########..
..#########..
.............
)"},
        {"a round join", Pen(4, kDrawCapButt, kDrawJoinRound), "M 1 3 L 6 3 L 6 8", R"(
.........
.#####f4.
.######c.
.#######.
.#######.
....####.
....####.
....####.
.........
)"},
        {"a miter join", Pen(4), "M 1 3 L 6 3 L 6 8", R"(
.........
.#######.
.#######.
.#######.
.#######.
....####.
....####.
....####.
.........
)"},
        {"a bevel join", Pen(4, kDrawCapButt, kDrawJoinBevel), "M 1 3 L 6 3 L 6 8", R"(
.........
.#####6..
.######6.
.#######.
.#######.
....####.
....####.
....####.
.........
)"},
        {"a miter join without a limit", Pen(4, kDrawCapButt, kDrawJoinMiter, 0), "M 6 8 L 6 3 L 1 3", R"(
.........
.#####6..
.######6.
.#######.
.#######.
....####.
....####.
....####.
.........
)"},
        {"a closed path", Pen(2), "M 2 2 L 7 2 L 7 6 L 2 6 L 2 2", R"(
.........
.#######.
.#######.
.##...##.
.##...##.
.#######.
.#######.
.........
)"},
        {"a path closed all but exactly", Pen(2),
         "M 2 2 L 7 2 L 7 6 L 2 6 L 2.00000000000001 1.99999999999999 L 2 2", R"(
.........
.#######.
.#######.
.##...##.
.##...##.
.#######.
.#######.
.........
)"},
        {"a path that stops short", Pen(2), "M 2 2 L 7 2 L 7 6 L 2 6 L 2 3", R"(
.........
..######.
..######.
.##...##.
.##...##.
.#######.
.#######.
.........
)"},
        {"a curve", Pen(2), "M 2 7 Q 2 2 7 2", R"(
.........
...4be#..
..a####..
.5##74...
.d#6.....
.##1.....
.#c......
.........
)"},
    };
    for (const auto& c : cases) {
        const std::string picture = c.picture;
        // A picture opens with a line break and ends each row with one. For 13 x 6 pixels the
        // second break is at 14, which gives the width 13, and the size is 85, which gives 84 / 14
        // = 6 rows.
        const auto width = static_cast<int32_t>(picture.find('\n', 1)) - 1;
        const auto height = static_cast<int32_t>(picture.size() - 1) / (width + 1);
        EXPECT_EQ(Sketch(width, height).Stroke(c.pen, c.path).Picture(), picture) << c.what;
    }
}

TEST(Strokes, KeepTheirRoundEndWhereACurveTurnsBack) {
    // The control point lies just beyond the end.
    EXPECT_EQ(Sketch(24, 14).Stroke(Pen(10, kDrawCapRound), "M 7 7 Q 16.1 7 16 7").Picture(),
              Sketch(24, 14).Stroke(Pen(10, kDrawCapRound), "M 7 7 L 16 7").Picture());
}

// An odd list is run through twice, so {3} means 3 drawn and 3 left out. With {4, 2} the pattern
// repeats after 6, which makes an offset of -1 the same as 5: one more unit of gap, then a dash.
// The far start lies 600,000,000 before x = 1, a multiple of 6, so the row matches the first one;
// Dashes::Skip gets there by a remainder instead of walking through each dash.
TEST(Strokes, FollowTheirDashes) {
    const struct {
        const char* what;
        std::vector<double> dashes;
        double offset;
        const char* path;
        const char* row; // of pixels along y = 1
    } cases[] = {
        {"two lengths", {4, 2}, 0, "M 1 1 L 15 1", ".####..####..##."},
        {"an odd number", {3}, 0, "M 1 1 L 15 1", ".###...###...##."},
        {"from the middle of a gap", {4, 2}, 5, "M 1 1 L 15 1", "..####..####..#."},
        {"counted from the end", {4, 2}, -1, "M 1 1 L 15 1", "..####..####..#."},
        {"on through points", {4, 2}, 0, "M 1 1 L 3 1 L 6 1 Q 8 1 10 1 L 15 1", ".####..####..##."},
        {"one begins at a point", {3, 2}, 0, "M 1 1 L 6 1 L 15 1", ".###..###..###.."},
        {"nothing but gaps", {0, 2}, 0, "M 1 1 L 15 1", "................"},
        {"from far away", {4, 2}, 0, "M -599999999 1 L 15 1", ".####..####..##."},
    };
    for (const auto& c : cases) {
        const std::string picture =
            Sketch(16, 2).Stroke(Pen(2, kDrawCapButt, 1, 4, c.offset), c.path, c.dashes).Picture();
        // Position 0 holds the line break. The pen of width 2 around y = 1 covers both rows alike,
        // so the first is enough.
        EXPECT_EQ(picture.substr(1, 16), c.row) << c.what;
    }
}

// A dash that begins at a corner has a cap there and no join with the gap before it.
TEST(Strokes, BeginDashesAtCorners) {
    // The first side is 7 long, just one dash of 5 and one gap of 2, so the next dash starts
    // exactly at the corner. A join would show in the row above it.
    EXPECT_EQ(Sketch(10, 9).Stroke(Pen(2), "M 1 2 L 8 2 L 8 8", {5, 2}).Picture(), R"(
..........
.#####....
.#####.##.
.......##.
.......##.
.......##.
.......##.
..........
..........
)");
}

// Whatever a pen covers stays covered, however tight its path turns.
TEST(Strokes, HaveNoHoles) {
    // At radii below half the width, 10, the inner edge of the pen folds over itself, which is
    // where the detours through the path's own points in Join and Pivot matter. The largest
    // radius, 11.7, still keeps the outer edge at 21.7 within the sketch.
    for (uint16_t join = 0; join < 3; join++)
        for (double radius = 0.5; radius < 12; radius += 0.7) {
            Sketch sketch(50, 50);
            const double width = 20;
            std::ostringstream path;
            path << "M " << 25 + radius << " 25 A " << radius << " " << radius << " 0 0 1 " << 25 - radius
                 << " 25 A " << radius << " " << radius << " 0 0 1 " << 25 + radius << " 25";
            sketch.Stroke(Pen(width, kDrawCapButt, join), path.str());
            int wrong = 0;
            for (int y = 0; y < 50; y++)
                for (int x = 0; x < 50; x++) {
                    // Pixel x has its middle at x + 0.5 and the circle is centred on 25, hence
                    // 24.5. Pixels within 1 of either edge are left out, as they may be covered in
                    // part.
                    const double distance = std::hypot(x - 24.5, y - 24.5);
                    if (distance < radius + width / 2 - 1 && distance > radius - width / 2 + 1)
                        wrong += sketch.Gray(x, y) != 255;
                    if (distance > radius + width / 2 + 1 || distance < radius - width / 2 - 1)
                        wrong += sketch.Gray(x, y) != 0;
                }
            EXPECT_EQ(wrong, 0) << "radius " << radius << ", join " << join;
        }
}

TEST(Strokes, StretchWithTheTransform) {
    Sketch sketch(12, 8);
    // Only y is doubled, and the pen is stretched with it: the level line becomes 4 pixels thick,
    // the upright one stays 2 wide.
    const double matrix[6] = {1, 0, 0, 0, 2, 0};
    drwSetTransform(sketch.Context(), matrix);
    sketch.Stroke(Pen(2), "M 2 2 L 9 2 L 9 4");
    EXPECT_EQ(sketch.Picture(), R"(
............
............
..########..
..########..
..########..
..########..
........##..
........##..
)");
}

// Paths in coordinates so small that a transform has to enlarge them keep their directions.
TEST(Strokes, LookTheSameAtEveryScale) {
    const std::string plain = Sketch(20, 16).Stroke(Pen(3), "M 3 4 L 16 7 L 5 12").Picture();
    Sketch enlarged(20, 16);
    const double matrix[6] = {64, 0, 0, 0, 64, 0};
    drwSetTransform(enlarged.Context(), matrix);
    // These are the coordinates of the plain path divided by 64, such as 3 / 64 = 0.046875.
    // Dividing by a power of 2 is exact here, so both pictures can be expected to be equal.
    enlarged.Stroke(Pen(3 / 64.0), "M 0.046875 0.0625 L 0.25 0.109375 L 0.078125 0.1875");
    EXPECT_EQ(enlarged.Picture(), plain);
}

TEST(Strokes, CloseWhenPensAreChosenAtTheirEnds) {
    Sketch sketch(9, 8);
    const DrawPen pen = {2, 0xFFFFFFFF, kDrawCapButt, kDrawJoinMiter, 4, 0, 0, nullptr};
    drwBeginShape(sketch.Context(), 1, 1, nullptr);
    drwMoveTo(sketch.Context(), 2, 2);
    // The pen arrives after the start point is set and is replaced before the shape ends. The path
    // still has to count as closed: with two butt caps instead of a join, the upper left corner
    // would lack a pixel.
    drwSetPen(sketch.Context(), &pen);
    Trace(sketch.Context(), "L 7 2 L 7 6 L 2 6 L 2 2");
    drwUsePen(sketch.Context(), 0);
    drwEndShape(sketch.Context());
    EXPECT_EQ(sketch.Picture(), Sketch(9, 8).Stroke(Pen(2), "M 2 2 L 7 2 L 7 6 L 2 6 L 2 2").Picture());
}

// Between two shapes the owner of a pen may free it, whatever else is set before the next pen.
TEST(Strokes, LeaveTheirPenAloneAfterwards) {
    Sketch sketch(6, 3);
    DrawPen pen = {1, 0xFFFFFFFF, kDrawCapButt, kDrawJoinMiter, 0, 0, 0, nullptr};
    drwBeginShape(sketch.Context(), 1, 1, nullptr);
    drwSetPen(sketch.Context(), &pen);
    Trace(sketch.Context(), "M 1 1.5 L 5 1.5");
    drwEndShape(sketch.Context());
    pen.dashCount = 3; // as freed memory may look: dashes without a table
    // StartDashes reads the first entry of the table once dashCount is above 1, so it would read
    // through null if one of the calls up to the next pen made it look at this one.
    drwSetTransform(sketch.Context(), nullptr);
    drwSetQualityLevel(sketch.Context(), 1);
    drwBeginShape(sketch.Context(), 1, 1, nullptr);
    drwMoveTo(sketch.Context(), 1, 1);
    EXPECT_EQ(sketch.Stroke(Pen(1), "M 2 0.5 L 4 0.5").Picture(), R"(
..##..
.####.
......
)");
}

TEST(Strokes, AreNoPartOfMasks) {
    Sketch sketch(8, 8);
    drwBeginCanvas(sketch.Context(), 2);
    sketch.Stroke(Pen(4), "M 1 4 L 7 4");
    drwEndCanvas(sketch.Context(), 2);
    sketch.Fill("M 0 0 L 8 0 L 8 8 L 0 8 L 0 0");
    // The stroke would cover rows 2 to 5 here. If it counted towards the mask, the fill would show
    // at this pixel.
    EXPECT_EQ(sketch.Gray(4, 4), 0);
}

} // namespace
