/*
 * Draws two pictures of one made-up world with a known shift between them, lines them up, and
 * checks both what must join and what must stay. Tables of cases hold a look, a function that
 * paints one pixel for a row, a column and one of the two pictures. Lining up changes a scene in
 * place, so a second scene drawn from the same look serves for comparison. Other tests hand small
 * pictures, shifts or cells straight to LineUp, FollowShifts, FarthestMove and ReadCells, where
 * single pixels or numbers can be foretold.
 */
#include "stitch/blend/drawn_seam.h"
#include "stitch/blend/seam_shift.h"

#include <gtest/gtest.h>

namespace {

constexpr int kRows = DrawnSeam::kRows, kWidth = DrawnSeam::kWidth, kSeam = DrawnSeam::kSeam;

// Both pictures show the same, but for something else in a few columns beside the seam.
void LookPastStranger(int columns, double row, double column, bool isSecond, uint8_t* pixel) {
    LookAtWorld(row - isSecond * 9, column, pixel);
    // The stranger ends at column kSeam + 16 and grows towards the seam: 13 columns start at kSeam
    // + 4, 14 at kSeam + 3.
    const bool isStranger = column <= kSeam + 16 && column > kSeam + 16 - columns;
    // Waves of about 7 rows in the first picture and 5 in the second, so that no shift makes them
    // fit for long.
    Paint(pixel, isStranger ? 120 + 60 * std::sin(row * (isSecond ? 1.2 : 0.9)) : pixel[1]);
}

// A wall that shows hardly more than noise.
void LookAtWall(double contrast, double row, double column, uint8_t* pixel) {
    LookAtWorld(row, column, pixel);
    // Contrast scales the distance from the middle level: at 0.5 a level of 228 becomes 200.5, at
    // 0.08 only 158.5.
    Paint(pixel, 150.5 + contrast * (pixel[1] - 128));
}

TEST(LineUp, LinesGoOnThroughTheSeam) {
    const struct {
        const char* name;
        DrawnSeam::Look look;
        // The first is a lower bound, the second an upper one: a case must start out broken by
        // more than breaks and end with less than isLeft.
        double breaks, isLeft; // at the seam, before and after
        // Further values of a case fill these in order, so the one that needs askew has to repeat
        // the two defaults before it.
        int width = kWidth, firstEnds = kWidth, askew = 0;
    } cases[] = {
        {"all that can be seen",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // What the first picture shows at row 100, column 50, the second shows at row 109,
             // column 44.
             LookAtWorld(row - isSecond * 9, column + isSecond * 6, pixel);
         },
         10, 2},
        {"what is very near",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 4, column - isSecond * 30, pixel);
         },
         10, 2},
        {"ground that lies askew",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The shift grows with the column: 8 rows at the seam, 13 rows 20 columns to its
             // right. No single shift fits all columns, hence the looser bound.
             const double along = row - isSecond * (8 + 0.25 * (column - kSeam));
             LookAtWorld(along, column, pixel);
         },
         10, 4},
        {"grass that lies more askew than a window can follow", LookAtGrass, 10, 2.25},
        {"shelves at arm's length, which are no larger in one picture", LookAtShelves, 10, 0.3},
        {"shelves right before the camera, larger in one picture",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The shift changes along the seam: 28 rows at the middle, 32 rows 50 rows below it
             // and 24 as far above.
             LookAtWorld(row - isSecond * (28 + 0.08 * (row - kRows / 2.0)), column, pixel);
         },
         10, 2},
        {"larger in the other one",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row + isSecond * (31 + 0.08 * (row - kRows / 2.0)), column, pixel);
         },
         10, 2},
        {"tiles, which fit in several places",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The pattern repeats every 12.6 pixels, and also after half of that in both
             // directions at once. A shift of about -1.3 rows and -2.3 columns therefore fits as
             // well as 5 and 4, and any that joins the lines will do.
             Paint(pixel,
                   128 + 50 * std::sin((row - isSecond * 5) * 0.5) * std::sin((column - isSecond * 4) * 0.5));
         },
         10, 1},
        {"a narrow overlap",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 9, column, pixel);
         },
         10, 2, 50},
        {"a wall in a very narrow one, whose edges are no lines",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWall(0.5, row, column - isSecond * 6, pixel);
         },
         5, 2, 20},
        {"as far as is searched",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 32, column - isSecond * 32, pixel);
         },
         10, 0.5},
        {"as far to the other side",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row + isSecond * 32, column + isSecond * 32, pixel);
         },
         10, 0.5},
        {"a seam from what is far to what is near",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Columns left of kSeam agree, those from it on lie 9 rows apart, so the right shift
             // depends on which side is looked at.
             LookAtWorld(row - isSecond * (column < kSeam ? 0 : 9), column, pixel);
         },
         5, 3, kWidth, kWidth, 120},
        {"what lies at the edge of the overlap, and is nearer than all else",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * (column < kSeam - 16 ? 0 : 9), column, pixel);
         },
         10, 2, kSeam + 4},
        {"the first picture ends beside the seam",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The second picture lies 12 columns off, but the first one goes on for only 3
             // columns beyond the seam.
             LookAtWorld(row, column + isSecond * 12, pixel);
         },
         10, 2, kWidth, kSeam + 3},
        {"a thin line across a wall",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // At kSeam the line lies at row 200 in the first picture and at row 208 in the
             // second. Since it rises by half a row a column, a shift of 16 columns would join it
             // just as well. The bounds are small because few rows show anything.
             Paint(pixel, 180 - 120 * Line(row - isSecond * 8 - 200 - 0.5 * (column - kSeam), 3));
         },
         2, 0.5},
        {"a cable before a sky, which fits a little less between the pixels",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             Paint(pixel, 180 - 120 * Line(row - isSecond * 6 - 200 - 0.3 * (column - kSeam), 2));
         },
         1, 0.3},
        {"leaves that are far, and near from the middle on: no line is bent there",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The upper half agrees and the lower half lies 16 columns off, so the shift jumps
             // from one row to the next.
             LookAtWorld(row, column - isSecond * (row < kRows / 2 ? 0 : 16), pixel);
             Paint(pixel, pixel[1]);
         },
         10, 4},
        {"what lies between the pixels",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Whole pixels would leave half a pixel in both directions; the bound of 1 asks for
             // fractions.
             LookAtWorld(row - isSecond * 8.5, column - isSecond * 4.5, pixel);
         },
         10, 1},
        {"a wall's faint grain",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Just strong enough to be told from noise: the same wall with the same shift at a
             // contrast of 0.06 has to stay, in the next test.
             LookAtWall(0.08, row - isSecond * 9, column, pixel);
         },
         1, 0.3},
        {"fine print beside something else that stands out more",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // With one more column of the stranger nothing may move, as the next test checks; the
             // two cases enclose the limit from both sides.
             LookPastStranger(13, row, column, isSecond, pixel);
         },
         10, 2},
    };
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(sideBySide);
            const DrawnSeam before(c.look, sideBySide, c.width, c.firstEnds, c.askew);
            DrawnSeam scene(c.look, sideBySide, c.width, c.firstEnds, c.askew);
            scene.LineUp();
            // Keeps a case from passing only because its look has nothing to join.
            EXPECT_GT(before.Breaks(), c.breaks);
            EXPECT_LT(scene.Breaks(), c.isLeft);
            // The moves have to die out on the way from the seam, so the first picture's first
            // column and the second one's last hardly change.
            EXPECT_LT(scene.Difference(scene.a, before, before.a, 0), 1);
            EXPECT_LT(scene.Difference(scene.b, before, before.b, c.width - 1), 1);
        }
}

// Here a wrong move is worse than none: the rows named by a case must not change by a single
// level, even right at the seam.
TEST(LineUp, WhatCantBeToldStaysAsItIs) {
    const struct {
        const char* name;
        DrawnSeam::Look look;
        // A case that gives one number sets only the first row; the last then keeps its default.
        int first = 40, last = kRows - 40; // the rows that stay
    } cases[] = {
        {"less than half a pixel",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Together about 0.36 of a pixel.
             LookAtWorld(row - isSecond * 0.3, column - isSecond * 0.2, pixel);
         }},
        {"a wall's noise", [](double row, double column, bool isSecond,
                              uint8_t* pixel) { LookAtWall(0.06, row - isSecond * 9, column, pixel); }},
        {"hardly more than something else",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookPastStranger(14, row, column, isSecond, pixel);
         }},
        {"a pole beside the seam",
         [](double, double column, bool isSecond, uint8_t* pixel) {
             // The pole looks the same in every row, and it stands at kSeam + 16 to kSeam + 24 in
             // the first picture but 10 columns farther right in the second.
             Paint(pixel, std::abs(column - isSecond * 10 - kSeam - 20) < 5 ? 30 : 200);
         }},
        {"something else", [](double row, double column, bool isSecond,
                              uint8_t* pixel) { LookAtWorld(row, column + isSecond * 400, pixel); }},
        {"what lies farther away than is searched",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // A shift of 32 rows has to be found, in the test above; 37 is beyond the search and
             // must not lead to some nearer, wrong one.
             LookAtWorld(row - isSecond * 37, column, pixel);
         }},
        {"a bush here, a tree there",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Alike in their coarse shapes.
             LookAtWorld(row * 0.25, (column - isSecond * 12) * 0.25, pixel);
             // Fine detail comes from places 400 rows apart and weighs twice as much as the coarse
             // shapes. These alone would fit at 12 columns, so coarse likeness must not be enough.
             uint8_t fine[3];
             LookAtWorld(row * 3 + 400 * isSecond, column * 3, fine);
             Paint(pixel, 128 + 0.5 * (pixel[1] - 128) + (fine[1] - 128));
         }},
        {"something else below what is hardly larger",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Above row 200 the shift shrinks evenly, from 5 rows at row 100 to none; below, the
             // second picture shows another place. Rows from 240 on must not inherit the trend.
             LookAtWorld(row + isSecond * (row < 200 ? 0.05 * (row - 200) : 400), column, pixel);
         },
         240},
        {"a wall behind something near",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Rows below 100 lie 12 columns off, all others are flat and fit any shift. A shift
             // found above has to fade before row 250.
             LookAtWorld(row, column - isSecond * (row < 100 ? 12 : 0), pixel);
             if (row >= 100)
                 Paint(pixel, 150);
         },
         250},
        {"something far between near things",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Rows 171 to 229 agree already while those on both sides lie 12 rows off. Their
             // shift must not be carried across the rows between.
             const bool isFar = std::abs(row - 200) < 30;
             LookAtWorld(row - isSecond * (isFar ? 0 : 12), column, pixel);
             if (isFar)
                 Paint(pixel, pixel[1]);
         },
         180, 220},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const DrawnSeam before(c.look, true);
        DrawnSeam scene(c.look, true);
        scene.LineUp();
        // The moves are largest at the seam, so this is the column where a wrong one would show
        // first.
        EXPECT_EQ(scene.Difference(scene.a, before, before.a, kSeam, c.first, c.last), 0);
        EXPECT_EQ(scene.Difference(scene.b, before, before.b, kSeam, c.first, c.last), 0);
    }
}

TEST(LineUp, AShortSeamStaysAsItIs) {
    for (const int rows : {8, 96}) {
        Plane<uint8_t> world(40, rows), shared(40, rows);
        // All cells count as shared, so that only the length decides: 8 rows give no shifts at
        // all, 96 give one for each full window.
        std::ranges::fill(shared.cells, uint8_t{1});
        EXPECT_EQ(FollowShifts({world, world, shared}, std::vector<int>(rows, 20)).size(),
                  rows == 8 ? 0 : rows / kRowsPerWindow);
    }
}

// The pictures are the same, but flat for 39 columns to either side of the seam. A flat strip fits
// every shift equally well, and a guess made there would drag the texture beside it along.
TEST(LineUp, NothingMovesBesideAnEmptySeam) {
    constexpr int kBeside = 40;
    const DrawnSeam::Look look = [](double row, double column, bool, uint8_t* pixel) {
        LookAtWorld(row, column, pixel);
        Paint(pixel, std::abs(column - kSeam) < kBeside ? 150 : pixel[1]);
    };
    const DrawnSeam before(look, true);
    DrawnSeam scene(look, true);
    scene.LineUp();
    // Five columns into the texture on both sides, where a move can be seen.
    for (const int column : {kSeam - kBeside - 5, kSeam + kBeside + 5}) {
        EXPECT_EQ(scene.Difference(scene.a, before, before.a, column), 0) << column;
        EXPECT_EQ(scene.Difference(scene.b, before, before.b, column), 0) << column;
    }
}

TEST(LineUp, PostsBesideTheSeamStayStraight) {
    const struct {
        const char* name;
        DrawnSeam::Look look;
        // Where false, the lines behind must stay broken, since joining them would bend the post.
        bool goesOn; // what lies behind them
    } cases[] = {
        {"what is behind lies beside itself from the middle on",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The post keeps its column in both pictures; only what lies behind it moves by 8
             // columns in the lower half.
             LookPastPost(row, column - isSecond * (row < kRows / 2 ? 0 : 8), kSeam + 25, column, pixel);
         },
         false},
        {"only the second picture shows one",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // At column -99 the first picture's post lies outside it.
             LookPastPost(row, column - isSecond * (row < kRows / 2 ? 0 : 8), isSecond ? kSeam + 25 : -99,
                          column, pixel);
         },
         false},
        {"a thin pole farther off, before leaves",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // A pole three columns wide and nearly black. The leaves are squeezed into levels of
             // 80 to 207, so they never get as dark as it.
             LookAtWorld(row, column - isSecond * (row < kRows / 2 ? 0 : 8), pixel);
             Paint(pixel, std::abs(column - kSeam - 45) < 2 ? 10 : 80 + pixel[1] / 2);
         },
         false},
        {"it lies above itself",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // A shift by rows slides an upright post along itself, so here the lines can be
             // joined without bending it.
             LookPastPost(row - isSecond * (row < kRows / 2 ? 0 : 8), column, kSeam + 25, column, pixel);
         },
         true},
    };
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(sideBySide);
            DrawnSeam scene(c.look, sideBySide);
            scene.LineUp();
            EXPECT_LT(scene.Strays(), 0.3);
            EXPECT_EQ(scene.Breaks() < 2, c.goesOn);
        }
}

// Moving by fractions mixes neighbouring pixels. Both pictures are of one level where they are
// covered, so a pixel of any other level shows that something uncovered was mixed in.
TEST(LineUp, WhatAPictureDoesNotCoverIsNotMixedIntoItsEdge) {
    constexpr int kSide = 200, kHalf = kSide / 2, kLevel = 100;
    const SeamCourse seam{{{0, 0, kSide, kSide}, true}, std::vector<int>(kSide, kHalf)};
    // They go on beside their overlap.
    Layer round(Inflated(seam.overlap, 30, 10), 0), whole(round.Place(), 0);
    const RECT& place = round.Place();
    for (Layer* layer : {&round, &whole})
        for (int y = place.top; y < place.bottom; y++)
            for (int x = place.left; x < place.right; x++)
                if (layer == &whole || std::hypot(x - kHalf, y - kHalf) < 60) {
                    // Only a disc of radius 60 is covered in the first picture. The rest of it
                    // keeps level 0, which would darken the rim at once.
                    SetRun(layer->mask.Row(y - place.top), x - place.left, x - place.left + 1);
                    std::fill_n(layer->Pixel(x, y), kChannels, uint8_t(kLevel));
                }
    LineUp(seam, 1, std::vector<SeamShift>(20, {3.3f, 2.7f}), kSide, seam.overlap, round, whole);
    for (int y = place.top; y < place.bottom; y++)
        for (int x = place.left; x < place.right; x++)
            ASSERT_EQ(*round.Pixel(x, y), round.mask.Get(x - place.left, y - place.top) ? kLevel : 0)
                << x << ", " << y;
}

TEST(LineUp, EdgesMoveFromAnywhereAndStayBlackAndWhite) {
    constexpr int kSide = 400, kEdge = 55, kFarOff = 75; // where the seam's reach ends
    constexpr int kBehind = 300;
    for (const bool sideBySide : {true, false}) {
        SeamCourse seam{{{0, 0, kSide, kSide}, sideBySide}, std::vector<int>(kSide, kSide / 2)};
        // In row 0 the seam lies at column 260, in row 2 at 140, and at 200 elsewhere. The moves
        // must follow each row's own distance from its seam.
        seam.columns[0] += 60;
        seam.columns[2] -= 60;
        Layer part(seam.overlap, 0), whole(seam.overlap, 0);
        for (int row = 0; row < kSide; row++)
            for (int column = 0; column < kSide; column++) {
                const POINT at = seam.At(row, column);
                SetRun(whole.mask.Row(at.y), at.x, at.x + 1);
                const int edge = row == 2 ? kBehind : kEdge;
                std::fill_n(whole.Pixel(at.x, at.y), kChannels, uint8_t(column < edge ? 0 : 255));
            }
        // What lies there is moved by all of it, since the first picture shows nothing. Nor does that hide
        // it.
        constexpr int kSeen = 20;
        // The edge starts at column 55 and moves by 22.9 columns to about 78, which lies between
        // the two columns checked below.
        LineUp(seam, 1, std::vector<SeamShift>(50, {-22.9f, 0}), kSeen, seam.overlap, part, whole);
        const auto look = [&](int column, int row = 1) {
            const POINT at = seam.At(row, column);
            return *whole.Pixel(at.x, at.y);
        };
        // This pixel was white before, so black shows that the edge has moved past it.
        EXPECT_EQ(look(kFarOff), 0);
        // The stretched part must not fold back: levels may only rise from one column to the next.
        for (int column = kFarOff; column < kSide; column++)
            EXPECT_GE(look(column), look(column - 1)) << column;
        EXPECT_EQ(look(kFarOff + 10), 255);
        EXPECT_EQ(look(kFarOff, kSide - 1), 0) << "nor do edges of the picture";
        EXPECT_EQ(look(kFarOff, 0), 255) << "the seam runs too far away there";
        // Column 300 lies 160 from this row's seam. Were the seam at 200 as elsewhere, the
        // distance would be 100 and the edge would move.
        EXPECT_EQ(look(kBehind - 1, 2), 0) << "and here on its other side";
        EXPECT_EQ(look(kBehind, 2), 255);
    }
}

TEST(LineUp, RowsHangOnWhatMovesAsFarAsThem) {
    for (const auto way : {&SeamShift::column, &SeamShift::row})
        for (const float shift : {-100.0f, 100.0f}) {
            std::vector<SeamShift> shifts(200);
            // One window out of 200 moves, by 100 pixels at a cell size of 1.
            shifts[100].*way = shift;
            const auto farthest = [&](int row) { return FarthestMove(shifts, 1, {row, row + 1}); };
            // A row 95 above that window can be reached by a move of 100, one 150 above it can't.
            // Both directions and both signs count alike.
            EXPECT_GE(farthest(100 * kRowsPerWindow - 95), 100);
            EXPECT_LT(farthest(100 * kRowsPerWindow - 150), 10);
        }
}

TEST(LineUp, CellsThatOnePictureLacksAreTheOthers) {
    EXPECT_EQ(ShiftCell(300), 1);
    EXPECT_EQ(ShiftCell(8000), 2 * ShiftCell(4000));
    // The overlap has 8 by 2 pixels, so cells of 2 make one row of four. The first picture covers
    // x from 10 to 13 and the second 12 to 15: one cell shows only the first, one both, one only
    // the second, and the last neither.
    const SeamCourse seam{{{10, 5, 18, 7}, true}, {4, 4}};
    Layer a({7, 5, 18, 7}, 0x646464), b(seam.overlap, 0x3C3C3C);
    for (int y = 0; y < 2; y++) {
        SetRun(a.mask.Row(y), 3, 7);
        SetRun(b.mask.Row(y), 2, 6);
    }
    const GreyPair cells = ReadCells(seam, 2, a, b);
    // Levels are 100 for the first picture and 60 for the second. Its third cell is borrowed from
    // the other one, and the last stays 0.
    EXPECT_EQ(cells.a.cells, (std::vector<uint8_t>{100, 100, 60, 0}));
    EXPECT_EQ(cells.b.cells, (std::vector<uint8_t>{100, 60, 60, 0}));
    EXPECT_EQ(cells.shared.cells, (std::vector<uint8_t>{0, 1, 0, 0}));
}

} // namespace
