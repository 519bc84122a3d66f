/*
 * Draws pairs of pictures, gives ChooseSeam a map of how much they differ and checks between which
 * columns the seam comes out. A look paints a pixel from its row and column along the seam, so
 * each case runs both for pictures side by side and for pictures above each other. Cells are
 * single pixels here, which makes bands 32 rows long and blocks 8 by 8. The second test uncovers
 * parts of the map instead.
 */
#include "stitch/blend/seam_choice.h"

#include "stitch/blend/drawn_seam.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

constexpr int kRows = DrawnSeam::kRows, kWidth = DrawnSeam::kWidth;

TEST(SeamChoice, CutsNoNearThings) {
    const struct {
        const char* name;
        DrawnSeam::Look look;
        int first, last;     // where the seam may run
        int shared = kWidth; // columns; the rest only one of them shows
    } cases[] = {
        {"a table's leg lies in two places on a floor in another light, darker here and brighter there",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // In columns 20 to 29 both pictures show a leg, 10 and 10, so the map is 0 there,
             // while the floor costs 120 or 150. The least difference would thus lead through both
             // legs. The floor's light changes every four bands, so one light for the whole seam
             // wouldn't do.
             const double leg = isSecond ? 20 : 0, floor = isSecond ? (int(row) / 128 % 2 ? 60 : 150) : 100;
             Paint(pixel, column >= leg && column < leg + 30 ? 10 : floor);
         },
         50, kWidth - 1},
        {"of another light a little stays in sight, least where it's dark",
         [](double, double column, bool isSecond, uint8_t* pixel) {
             const double leg = isSecond ? 15 : 0, dark = isSecond ? 36 : 40;
             Paint(pixel, column >= leg && column < leg + 30 ? 10
                          : column >= 170                    ? dark
                          : isSecond                         ? 60
                                                             : 100);
         },
         168, kWidth - 1},
        {"hardly anything is cut where the pictures differ least",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             const double grain = int(row + column) % 2 ? 10 : -10;
             Paint(pixel, 100 + isSecond * (std::abs(column - 60) < 10 ? 2 : grain));
         },
         50, 70},
        {"an even wall, whose light differs by parts of a level",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // These sixteenths vary from pixel to pixel, so a fraction of a level shows in the
             // mean of many. The light makes 85.5 of 90 and 77.9 of 82: steps of 4.5 and 4.1.
             const double parts = int(5 * row + 3 * column) % 16 / 16.0;
             Paint(pixel, (isSecond ? 0.95 : 1) * (std::abs(column - 60) < 16 ? 82 : 90) + parts);
         },
         40, 80},
        {"a large thing that only the second picture shows is no other light",
         [](double, double column, bool isSecond, uint8_t* pixel) {
             Paint(pixel, isSecond && column < 160 ? 10 : 100);
         },
         160, kWidth - 1},
        {"nor are rugs that lie in nearly whole rows",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             Paint(pixel, isSecond && column < 185 && int(row / 96) % 2 == 0 ? 70 : 100);
         },
         180, kWidth - 1},
        {"clouds show where the second sky is burnt out",
         [](double, double, bool isSecond, uint8_t* pixel) {
             // The map compares channel 0 alone, 255 in both pictures, and so starts at 0 all
             // over. Only what MeasureThings adds for burnt-out pixels leads the seam: it falls
             // from 100 at the left to nearly 0 at the right.
             Paint(pixel, 255);
             pixel[2] = isSecond ? 255 : 180; // red
         },
         kWidth - 2, kWidth - 1},
        {"clouds show where the first sky is burnt out",
         [](double, double, bool isSecond, uint8_t* pixel) {
             Paint(pixel, 255);
             pixel[0] = isSecond ? 180 : 255;
         },
         0, 1},
        {"a bright wall that one of the pictures shows burnt out is no other thing",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The wall costs 135 in the map, the pattern 120 or nothing. As 210 and 255 both
             // reach kBright, the map of things charges nothing for the wall's own pixels,
             // whichever picture is burnt out.
             const double wall = isSecond == (row < kRows / 2) ? 255 : 210,
                          pattern = int(row / 16 + column / 16) % 2 ? 60 : 20;
             Paint(pixel, column < kWidth / 2 ? wall : isSecond ? pattern : 20);
         },
         0, kWidth / 2},
        {"and wires before it hide little of it",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Wires take 8 of a block's 64 pixels. The bright ones between them count as pixels
             // too, so the block's mean stays small.
             const double wall = isSecond ? 255 : 210, wire = isSecond ? 10 : 100;
             const double leaves = !isSecond ? 100 : int(row + column) % 2 ? 200 : 10;
             Paint(pixel, column < kWidth / 2 ? leaves : int(column) % 8 == 4 ? wire : wall);
         },
         kWidth - 10, kWidth - 1},
        {"but what is darker may be one",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             const double grain = int(row + column) % 2 ? 30 : -30;
             const double wall = isSecond == (row < kRows / 2) ? 255 : 130;
             Paint(pixel, column < kWidth / 2 ? wall : 100 + isSecond * grain);
         },
         kWidth / 2, kWidth - 1},
        {"grass is cut rather at the edges of its tufts than through every blade",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // A tuft fills a block, but blades cancel out within one. With what lies around,
             // tufts cost about 24 a cell among the things and blades 18. That is less than 1.5
             // times as much, so the seam of least difference, 6 against 18, stays.
             const bool isTuft = (int(row / 8) + int(column / 8)) % 2, isBlade = int(row + 1.25 * column) % 2;
             Paint(pixel, 100 + isSecond * (column < kWidth / 2 ? (isTuft ? 2 : -2) : isBlade ? 6 : -6));
         },
         0, kWidth / 2 + 2},
        {"between things it runs where less of them lies around, above and below, too",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // Two things with a gap each, and a pillar between them.
             const int gap = column < kWidth / 2 ? 36 : 164, block = int(std::min(row, kRows - 1 - row)) / 8;
             // The left thing fills the second row of blocks from either end, the right one the
             // outermost. So the left one raises the mean around three rows of blocks, by a half,
             // a third and a third of its own, the right one only two, by a half and a third.
             const bool isThing = std::abs(column - gap) > 1 && block == (column < kWidth / 2);
             const bool isPillar = std::abs(column - kWidth / 2) < 20;
             Paint(pixel, isSecond && (isThing || isPillar) ? (column < kWidth / 2 ? 10 : 28) : 100);
         },
         kWidth / 2, kWidth - 1},
        {"what the second picture doesn't show is neither light nor a thing",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             // The step of 40 lies only in uncovered columns. If it counted as light, the even 15
             // at the left would seem to match and columns 90 to 99 to differ.
             const double grain = int(row + column) % 2 ? 8 : -8;
             Paint(pixel, 100 + isSecond * (column >= 100  ? 40
                                            : column >= 90 ? 0
                                            : column < 30  ? 15
                                                           : grain));
         },
         90, 99, 100},
    };
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(sideBySide);
            const DrawnSeam scene(c.look, sideBySide);
            SeamMap map{kWidth, kRows, std::vector<uint16_t>(size_t(kWidth) * kRows)};
            // For grey pixels three times one channel is the sum over all three.
            for (int row = 0; row < kRows; row++)
                for (int column = 0; column < kWidth; column++)
                    map.Row(row)[column] = static_cast<uint16_t>(
                        column >= c.shared ? SeamMap::kUncovered
                                           : 3 * std::abs(scene.Pixel(scene.a, row, column)[0] -
                                                          scene.Pixel(scene.b, row, column)[0]));
            const SeamPlace place{scene.a.Place(), sideBySide};
            // This changes the map, too: it comes back with the costs for burnt-out pixels added,
            // or replaced by the things.
            const SeamLine seam = ChooseSeam(place, 1, scene.a, scene.b, map);
            ASSERT_EQ(seam.Rows(), kRows);
            for (int row = 0; row < kRows; row++) {
                ASSERT_GE(seam.Column(row), c.first) << row;
                ASSERT_LE(seam.Column(row), c.last) << row;
            }
            // What is kept for moving it by hand finds the same again.
            EXPECT_EQ(FindSeam(map).Words(), seam.Words());
        }
}

TEST(SeamChoice, PicturesMayPartAlongTheSeam) {
    const DrawnSeam scene([](double, double, bool, uint8_t* pixel) { Paint(pixel, 100); }, true);
    SeamMap map{kWidth, kRows, std::vector<uint16_t>(size_t(kWidth) * kRows)};
    const auto isApart = [](int row) { return row >= 350 && row < 360; };
    for (int row = 0; row < kRows; row++) // they share one half, or the other
        std::fill_n(map.Row(row) + (isApart(row) ? 0 : kWidth / 2), kWidth / 2 + 1, SeamMap::kUncovered);
    // A seam may begin late: without any shared column, row 0 isn't part of it. Rows 350 to 359
    // lie within, so they are kept, but without a column.
    std::fill_n(map.Row(0), kWidth, SeamMap::kUncovered);
    const SeamLine seam = ChooseSeam({scene.a.Place(), true}, 1, scene.a, scene.b, map);
    EXPECT_EQ(seam.FirstRow(), 1);
    for (int row = 1; row < kRows; row++)
        EXPECT_EQ(seam.Column(row) == SeamLine::kNoColumn, isApart(row)) << row;
}

} // namespace
