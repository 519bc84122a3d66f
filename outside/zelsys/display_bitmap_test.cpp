/*
 * Draws small bitmaps through zelDisplayBitmap and its Ex variants onto a test canvas and compares
 * the canvas, read back as text with one character a pixel, with the expected picture. The first
 * test varies row order and stretching at 24 bits. The second makes several draws on one canvas,
 * so the picture of one draw is what the next is combined with.
 */
#include "outside/zelsys/zelsys.h"
#include "platform/drawing/test_canvas.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

// A bitmap at (10, 20) of 3 x 2 pixels; in memory red green blue, then black white black.
static const RECT kBitmap{10, 20, 13, 22};
// A row is 3 pixels of 3 bytes, blue first, padded from 9 to 12 bytes because rows of a
// device-independent bitmap end on a multiple of four.
static const std::vector<uint8_t> kRows = {0, 0, 255, 0,   255, 0,   255, 0, 0, 0, 0, 0,
                                           0, 0, 0,   255, 255, 255, 0,   0, 0, 0, 0, 0};

TEST(DisplayBitmap, ShowsAPartWithItsFirstRowOnTopOrAtTheBottom) {
    // The bitmap begins at x = 10, so this leaves out its first column: green blue and white black
    // remain. Stretched to 4 pixels in the last case, each is doubled, "gb" to "ggbb".
    const RECT source{11, 20, 13, 22};
    const struct {
        RECT destination;
        int rows;
        const char* picture;
    } cases[] = {{{1, 0, 3, 2}, 1, ".gb..\n..#..\n.....\n"},
                 {{1, 0, 3, 2}, 0, "..#..\n.gb..\n.....\n"},
                 {{0, 0, 4, 2}, 1, "ggbb.\n..##.\n.....\n"}};
    for (const auto& expected : cases) {
        TestCanvas canvas(5, 3, 24);
        EXPECT_EQ(zelDisplayBitmap(canvas.context, &expected.destination, kRows.data(), &kBitmap, &source, 24,
                                   nullptr, expected.rows),
                  1);
        EXPECT_EQ(canvas.Picture(), expected.picture);
    }
}

TEST(DisplayBitmap, CombinesAPaletteWithWhatIsThere) {
    TestCanvas canvas(4, 1, 32);
    const RECT left{0, 0, 2, 1}, bitmap{0, 0, 4, 1};
    FillRect(canvas.context, &left, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    const std::array<uint8_t, 4> outline = {255, 0, 255, 0};
    std::array<RGBQUAD, 256> palette{};
    // Black, the colour of 0, changes nothing under SRCPAINT, while white wins. White black white
    // black over black black white white gives ".#..".
    palette[255] = {255, 255, 255, 0};
    EXPECT_EQ(zelDisplayBitmapEx(canvas.context, &bitmap, outline.data(), &bitmap, &bitmap, 8, palette.data(),
                                 SRCPAINT, 1),
              1);
    EXPECT_EQ(canvas.Picture(), ".#..\n");
    // With the colours swapped, SRCAND lets white keep what is there and black darken it: ".#.."
    // becomes "###.".
    palette[0] = {255, 255, 255, 0};
    palette[255] = {0, 0, 0, 0};
    EXPECT_EQ(zelDisplayBitmapEx(canvas.context, &bitmap, outline.data(), &bitmap, &bitmap, 8, palette.data(),
                                 SRCAND, 1),
              1);
    EXPECT_EQ(canvas.Picture(), "###.\n");
    EXPECT_EQ(zelDisplayBitmapEx2(canvas.context, &bitmap, outline.data(), &bitmap, &bitmap, 8, nullptr,
                                  SRCCOPY, 1, 2),
              1);
    EXPECT_EQ(canvas.Picture(), ".#.#\n") << "without a palette the numbers are greys";
    EXPECT_EQ(zelDisplayBitmap(canvas.context, &bitmap, nullptr, &bitmap, &bitmap, 24, nullptr, 1), 0);
    EXPECT_EQ(zelDisplayBitmap(canvas.context, &bitmap, outline.data(), &bitmap, &bitmap, 12, nullptr, 1), 0);
}
