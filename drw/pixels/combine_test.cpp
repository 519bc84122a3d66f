/*
 * Checks the exact bytes drwCombineOffScr leaves in several formats, then which pixels it touches
 * and which bitmaps it turns down. In the calls that succeed one canvas is both background and
 * output, so combining in place is covered as well.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAreArray;

// In the last case the background gives 255 * 127 >> 8 = 126, so the colours become 64 + 126 = 190
// and alpha 128 + 126 = 254.
TEST(CombineOffScreen, KeepsWhatTheSourceLetsThrough) {
    const struct {
        int32_t format;
        std::vector<int> source;
        std::vector<int> background;
        std::vector<int> output;
    } cases[] = {
        {12, {0, 0, 0, 0}, {0xFF, 0x0F}, {0xEE, 0x0E}},
        {12, {0x10, 0x20, 0x30, 255}, {0xFF, 0x0F}, {0x21, 0x03}},
        {15, {8, 16, 24, 255}, {0xFF, 0x7F}, {0x41, 0x0C}},
        {15, {0, 0, 0, 128}, {0xFF, 0x7F}, {0xCE, 0x39}},
        {16, {8, 16, 24, 255}, {0xFF, 0xFF}, {0x81, 0x18}},
        {16, {0, 0, 0, 0}, {0xFF, 0xFF}, {0xBE, 0xF7}},
        {24, {0, 0, 0, 0}, {200, 100, 50}, {199, 99, 49}},
        {24, {10, 20, 30, 255}, {200, 100, 50}, {10, 20, 30}},
        {32, {10, 20, 30, 255}, {200, 100, 50, 9}, {10, 20, 30, 255}},
        {4128, {64, 64, 64, 128}, {255, 255, 255, 255}, {190, 190, 190, 254}},
    };
    for (const auto& c : cases) {
        TestCanvas source(4128, 1, 1), canvas(c.format, 1, 1);
        source.SetPixel(0, 0, c.source);
        canvas.SetPixel(0, 0, c.background);
        EXPECT_EQ(drwCombineOffScr(&source.bitmap, &canvas.bitmap, &canvas.bitmap), 1);
        EXPECT_THAT(canvas.Pixel(0, 0), ElementsAreArray(c.output)) << "format " << c.format;
    }
}

TEST(CombineOffScreen, WorksWhereAllThreeMeet) {
    // The source starts at 10, 10, so it covers only the last two rows and columns of the canvas.
    TestCanvas source(4128, 4, 4, 10, 10), canvas(24, 12, 12);
    std::fill(source.bytes.begin(), source.bytes.end(), 255);
    EXPECT_EQ(drwCombineOffScr(&source.bitmap, &canvas.bitmap, &canvas.bitmap), 1);
    for (int i = 0; i < 12; i++)
        EXPECT_EQ(canvas.Pixel(i, i)[0], i < 10 ? 0 : 255);

    // The first of these starts at column 12, just where the canvas ends: they touch but share no
    // pixel.
    TestCanvas apart(4128, 4, 4, 12, 0), other(16, 12, 12), swapped(-4128, 4, 4);
    EXPECT_EQ(drwCombineOffScr(&apart.bitmap, &canvas.bitmap, &canvas.bitmap), 0);
    EXPECT_EQ(drwCombineOffScr(&source.bitmap, &canvas.bitmap, &other.bitmap), 0);
    EXPECT_EQ(drwCombineOffScr(&swapped.bitmap, &canvas.bitmap, &canvas.bitmap), 0);
    EXPECT_EQ(drwCombineOffScr(nullptr, &canvas.bitmap, &canvas.bitmap), 0);
}

} // namespace
