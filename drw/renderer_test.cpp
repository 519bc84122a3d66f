/*
 * Fills paths and checks the pixels in four ways: against pictures in text, against the fill of a
 * plainer path, against the same path without a clip box, and against a sum of pixel values under
 * a transform. The last test calls the drawing functions itself and sets the quality level before
 * the transform.
 */
#include "drw/test_paths.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <random>

namespace {

TEST(Fills, CoverTheSamplesInside) {
    // A dot is an empty pixel, # a full one, and a digit the covered sixteenths in hexadecimal.
    // The first shape starts at x 1.25, so its left pixels keep 12 of 16 samples (c). The slope
    // leaves 4 + 3 + 2 + 1 = 10 samples (a) in a pixel at quality 1, but 3 of 4 (c) at quality 2.
    const struct {
        const char* what;
        const char* path;
        int32_t fillMode;
        int32_t quality;
        const char* picture;
    } cases[] = {
        {"quarters of pixels", "M 1.25 1 L 5.5 1 L 5.5 3.75 L 1.25 3.75 L 1.25 1", 1, 1, R"(
.......
.c###8.
.c###8.
.9ccc6.
.......
)"},
        {"against the clock", "M 1.25 1 L 1.25 3.75 L 5.5 3.75 L 5.5 1 L 1.25 1", 1, 1, R"(
.......
.c###8.
.c###8.
.9ccc6.
.......
)"},
        {"a slope", "M 1 1 L 6 1 L 1 6 L 1 1", 1, 1, R"(
.......
.####a.
.###a..
.##a...
.#a....
.a.....
.......
)"},
        {"2 x 2 samples", "M 1 1 L 6 1 L 1 6 L 1 1", 1, 2, R"(
.......
.####c.
.###c..
.##c...
.#c....
.c.....
.......
)"},
        {"one sample", "M 1 1 L 6 1 L 1 6 L 1 1", 1, 3, R"(
.......
.#####.
.####..
.###...
.##....
.#.....
.......
)"},
        {"everything with a count", "M 1 1 L 5 1 L 5 5 L 1 5 L 1 1 M 3 3 L 7 3 L 7 7 L 3 7 L 3 3", 1, 1, R"(
........
.####...
.####...
.######.
.######.
...####.
...####.
........
)"},
        {"odd counts", "M 1 1 L 5 1 L 5 5 L 1 5 L 1 1 M 3 3 L 7 3 L 7 7 L 3 7 L 3 3", 2, 1, R"(
........
.####...
.####...
.##..##.
.##..##.
...####.
...####.
........
)"},
        {"a quadratic curve", "M 1 9 Q 7 -5 13 9 L 1 9", 1, 1, R"(
..............
..............
....1aff91....
....d####a....
...a######9...
..6########3..
..e########c..
.6##########3.
.e##########a.
..............
)"},
        {"a circle", "M 9 5 A 4 4 0 0 1 1 5 A 4 4 0 0 1 9 5", 1, 1, R"(
..........
..4b#fa1..
.5#####e1.
.e######7.
.#######c.
)"},
    };
    for (const auto& c : cases) {
        const std::string picture = c.picture;
        // The raw string starts with a line break, so the first row ends at index width + 1. The
        // first picture has 41 characters and gives 7 x 5.
        const auto width = static_cast<int32_t>(picture.find('\n', 1)) - 1;
        const auto height = static_cast<int32_t>(picture.size() - 1) / (width + 1);
        EXPECT_EQ(Sketch(width, height, c.quality).Fill(c.path, c.fillMode).Picture(), picture) << c.what;
    }
}

TEST(Fills, SimplifyCurvesWithoutAPull) {
    // An arc with one radius of zero becomes a line to its end. With both at zero not even its end
    // point remains, and the next line starts from 1 1.
    const char* const pairs[][2] = {
        {"M 1 1 Q 1 1 9 5 L 1 9 L 1 1", "M 1 1 L 9 5 L 1 9 L 1 1"},
        {"M 1 1 C 8 2 8 2 9 9 L 1 1", "M 1 1 Q 8 2 9 9 L 1 1"},
        {"M 1 1 C 1 1 8 2 9 9 L 1 1", "M 1 1 Q 8 2 9 9 L 1 1"},
        {"M 1 1 A 0 0 0 0 1 9 9 L 9 1 L 1 9 L 1 1", "M 1 1 L 9 1 L 1 9 L 1 1"},
        {"M 1 1 A 5 0 0 0 1 9 9 L 9 1 L 1 1", "M 1 1 L 9 9 L 9 1 L 1 1"},
    };
    for (const auto& pair : pairs)
        EXPECT_EQ(Sketch(10, 10).Fill(pair[0]).Picture(), Sketch(10, 10).Fill(pair[1]).Picture()) << pair[0];
}

bool IsFlat(const Sketch& sketch, int x, int y) {
    for (int i = 0; i < 9; i++)
        if (sketch.Gray(x + i % 3 - 1, y + i / 3 - 1) != sketch.Gray(x, y))
            return false;
    return true;
}

// Shapes that come in over any side of the clip box look as they do on a canvas that holds all of them.
TEST(Fills, AreCutToTheClipBox) {
    constexpr int kSide = 96;
    std::mt19937 random(3);
    const auto place = [&] { return std::to_string(random() % (4 * kSide) / 4.0); };
    for (int round = 0; round < 60; round++) {
        const std::string start = place() + " " + place();
        std::string path = "M " + start;
        for (int i = 0; i < 7; i++) {
            path += random() % 2 ? " L " : " Q " + place() + " " + place() + " ";
            path += place() + " " + place();
        }
        path += " L " + start;
        const int32_t quality = 1 + round % 3;
        // The sides shift with the round, so they also cut through units of 2 and 4 pixels.
        const int32_t left = 20 + round % 7, top = 24 + round % 5, right = 71 + round % 6, bottom = 70;
        Sketch whole(kSide, kSide, quality), cut(kSide, kSide, quality);
        drwSetClipBox(cut.Context(), left, top, right, bottom);
        whole.Fill(path, 1 + round % 2);
        cut.Fill(path, 1 + round % 2);
        // At quality 1 every pixel in the box is compared. With fewer samples a single one weighs
        // more, at quality 3 the whole pixel, so there only pixels amid equal neighbours count.
        int outside = 0, different = 0;
        for (int y = 0; y < kSide; y++)
            for (int x = 0; x < kSide; x++) {
                if (x < left || x >= right || y < top || y >= bottom) {
                    outside += cut.Gray(x, y) != 0;
                } else if (quality == 1 || IsFlat(whole, x, y)) {
                    // Where a line is cut moves it by a sample at most.
                    different += std::abs(cut.Gray(x, y) - whole.Gray(x, y)) > 80;
                }
            }
        EXPECT_EQ(outside, 0) << path;
        EXPECT_LT(different, quality) << path << ", quality " << quality;
    }
}

TEST(Fills, FollowTransformAndOrigin) {
    TestCanvas canvas(kDrawGray8, 8, 4, 100, 50);
    DrawContext* const context = canvas.context.get();
    const auto white = Owned(drwCreateSolidBrush(0xFFFFFFFF));
    // x becomes 2y + 100 and y becomes x + 50. The square thus covers 102 to 106 by 51 to 53,
    // which the origin 100, 50 brings to columns 2 to 5 of rows 1 and 2.
    const double matrix[6] = {0, 2, 100, 1, 0, 50};
    for (int32_t quality = 1; quality <= 3; quality++) {
        drwSetQualityLevel(context, quality);
        drwSetTransform(context, matrix);
        drwBeginShape(context, 1, 1, nullptr);
        drwSetBrush(context, white.get());
        Trace(context, "M 1 1 L 3 1 L 3 3 L 1 3 L 1 1");
        drwEndShape(context);
        int sum = 0;
        for (int i = 0; i < 32; i++)
            sum += canvas.Pixel(i % 8, i / 8)[0];
        EXPECT_EQ(sum, 8 * 255);
        // Two opposite corners fix the place, and 510 needs both at 255.
        EXPECT_EQ(canvas.Pixel(2, 1)[0] + canvas.Pixel(5, 2)[0], 510);
    }
}

} // namespace
