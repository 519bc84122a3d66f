/*
 * Tests bitmaps through the bytes in their memory and through the picture of a TestCanvas, where #
 * is black, . is white and r, g and b are pure colours. Two byte arrays hold one small picture in
 * both row orders, to be drawn from or compared with. The tests go from memory shared with the
 * program, through stretching and raster operations, to reading pixels back with GetDIBits. Each
 * makes its own canvases, so none depends on another.
 */
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/pixel_rows.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/test_canvas.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <vector>

static BITMAPINFO Header(int width, int height, int bits) {
    BITMAPINFO info{};
    info.bmiHeader = {
        sizeof(BITMAPINFOHEADER), width, height, 1, static_cast<WORD>(bits), BI_RGB, 0, 0, 0, 0, 0};
    return info;
}

// Three pixels a row, padded: red green blue above black white black.
static const std::vector<uint8_t> kTopDown = {0, 0, 255, 0,   255, 0,   255, 0, 0, 0, 0, 0,
                                              0, 0, 0,   255, 255, 255, 0,   0, 0, 0, 0, 0};
// The same two rows swapped. Each has 3 * 3 = 9 bytes of colour and 3 of padding.
static const std::vector<uint8_t> kBottomUp = {0, 0, 0,   255, 255, 255, 0,   0, 0, 0, 0, 0,
                                               0, 0, 255, 0,   255, 0,   255, 0, 0, 0, 0, 0};

TEST(Bitmaps, SectionsShareTheirRowsWithTheProgram) {
    TestCanvas up(2, 2, 24), down(2, -2, 24);
    for (TestCanvas* canvas : {&up, &down}) {
        const RECT topLeft{0, 0, 1, 1};
        FillRect(canvas->context, &topLeft, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    }
    // A row of 2 pixels takes 6 bytes, padded to 8. With the bottom row first, the top left corner
    // is at byte 8; with the top row first it is at byte 0.
    EXPECT_EQ(up.memory[8], 0);
    EXPECT_EQ(down.memory[0], 0);
    // Byte 8 begins the second row, which is y = 1 in this order.
    down.memory[8] = 255, down.memory[9] = down.memory[10] = 0; // blue comes first
    EXPECT_EQ(GetPixel(down.context, 0, 1), RGB(0, 0, 255));
    BITMAP record;
    EXPECT_EQ(GetObjectW(up.bitmap, sizeof record, &record), static_cast<int>(sizeof record));
    EXPECT_EQ(record.bmWidth, 2);
    EXPECT_EQ(record.bmWidthBytes, 8);
    EXPECT_EQ(record.bmBits, up.memory);

    void* bits;
    // 2^30 pixels of 3 bytes make a stride too large for an int, and 7 bits match no pixel format.
    const BITMAPINFO tooLarge = Header(1 << 30, 1 << 30, 24), odd = Header(4, 4, 7);
    EXPECT_EQ(CreateDIBSection(nullptr, &tooLarge, 0, &bits, nullptr, 0), nullptr);
    EXPECT_EQ(CreateDIBSection(nullptr, &odd, 0, &bits, nullptr, 0), nullptr);
}

TEST(Bitmaps, RowsArriveUprightInBothOrders) {
    for (const int bits : {24, 32}) {
        TestCanvas canvas(5, 4, bits);
        const BITMAPINFO up = Header(3, 2, 24), down = Header(3, -2, 24);
        EXPECT_EQ(SetDIBitsToDevice(canvas.context, 0, 0, 3, 2, 0, 0, 0, 2, kBottomUp.data(), &up, 0), 2);
        EXPECT_EQ(StretchDIBits(canvas.context, 3, 2, 2, 2, 1, 0, 2, 2, kTopDown.data(), &down, 0, SRCCOPY),
                  2);
        EXPECT_EQ(canvas.Picture(), "rgb..\n#.#..\n...gb\n....#\n");
        // Only the lower row, and a source rectangle that reaches over the picture.
        canvas.Clear(RGB(255, 255, 255));
        EXPECT_EQ(SetDIBitsToDevice(canvas.context, 0, 0, 3, 1, 0, 0, 0, 1, kBottomUp.data(), &up, 0), 1);
        // The source begins at column -1 and is 5 wide. Columns -1 and 3 have no pixels and leave
        // the canvas as it was, so the picture lands in columns 1 to 3.
        StretchDIBits(canvas.context, 0, 2, 5, 2, -1, 0, 5, 2, kBottomUp.data(), &up, 0, SRCCOPY);
        EXPECT_EQ(canvas.Picture(), "#.#..\n.....\n.rgb.\n.#.#.\n");
    }
}

TEST(Bitmaps, StretchAndMirror) {
    TestCanvas canvas(6, 4, 24);
    const BITMAPINFO up = Header(3, 2, 24);
    StretchDIBits(canvas.context, 0, 0, 6, 4, 0, 0, 3, 2, kBottomUp.data(), &up, 0, SRCCOPY);
    EXPECT_EQ(canvas.Picture(), "rrggbb\nrrggbb\n##..##\n##..##\n");
    // A width of -6 from x = 6 covers the same six columns, mirrored. The lower row looks alike
    // both ways.
    StretchDIBits(canvas.context, 6, 0, -6, 4, 0, 0, 3, 2, kBottomUp.data(), &up, 0, SRCCOPY);
    EXPECT_EQ(canvas.Picture(), "bbggrr\nbbggrr\n##..##\n##..##\n");
    TestCanvas half(3, 2, 24);
    // A height of -2 from y = 2 turns the picture upside down while it shrinks to half.
    StretchBlt(half.context, 0, 2, 3, -2, canvas.context, 0, 0, 6, 4, SRCCOPY);
    EXPECT_EQ(half.Picture(), "#.#\nbgr\n");
}

// A photograph that is shown smaller is averaged, and a part of it looks the same as in the whole.
TEST(Bitmaps, StretchSmoothlyAndTheSameInParts) {
    TestCanvas source(97, 61, 24);
    for (int y = 0; y < 61; ++y) {
        for (int x = 0; x < 97; ++x) {
            // Red and green rise evenly, so an average can be foretold from the place. Blue
            // alternates like a chessboard, so averaging differs from skipping pixels.
            SetPixel(source.context, x, y, RGB(x * 2, y * 4, (x ^ y) & 1 ? 255 : 1));
        }
    }
    for (const SIZE size : {SIZE{40, 25}, SIZE{200, 130}, SIZE{97, 30}}) {
        TestCanvas whole(size.cx, size.cy, 24), parts(size.cx, size.cy, 24);
        for (TestCanvas* canvas : {&whole, &parts}) {
            SetStretchBltMode(canvas->context, HALFTONE);
        }
        StretchBlt(whole.context, 0, 0, size.cx, size.cy, source.context, 0, 0, 97, 61, SRCCOPY);
        const HRGN clip = CreateRectRgn(0, 0, 17, 11);
        // The whole stretch is repeated for each tile of 17 by 11 while the clip lets just that
        // tile through. Together the tiles must equal the unclipped picture byte for byte.
        for (int y = 0; y < size.cy; y += 11) {
            for (int x = 0; x < size.cx; x += 17) {
                SetRectRgn(clip, x, y, x + 17, y + 11);
                SelectClipRgn(parts.context, clip);
                StretchBlt(parts.context, 0, 0, size.cx, size.cy, source.context, 0, 0, 97, 61, SRCCOPY);
            }
        }
        DeleteObject(clip);
        EXPECT_EQ(std::memcmp(whole.memory, parts.memory,
                              RowStride<size_t>(size.cx, 24) * static_cast<size_t>(size.cy)),
                  0);
        const COLORREF middle = GetPixel(whole.context, size.cx / 2, size.cy / 2);
        // The middle of the source is near x = 48.5 and y = 30.5, which makes red 97 and green
        // 122.
        EXPECT_NEAR(GetRValue(middle), 97, 4);
        EXPECT_NEAR(GetGValue(middle), 122, 6);
    }
    TestCanvas one(1, 1, 24);
    SetStretchBltMode(one.context, HALFTONE);
    StretchBlt(one.context, 0, 0, 1, 1, source.context, 0, 0, 2, 2, SRCCOPY);
    // The average of four pixels: red (0 + 2 + 0 + 2) / 4 = 1, green (0 + 0 + 4 + 4) / 4 = 2, blue
    // (1 + 255 + 255 + 1) / 4 = 128.
    EXPECT_EQ(GetPixel(one.context, 0, 0), RGB(1, 2, 128));
}

TEST(Bitmaps, RasterOperationsCombineWithWhatIsThere) {
    // The four pixels cover each pairing of black and white in source and target. Black has all
    // colour bits 0 and white all 1, so SRCERASE, source and not target, gives white at the third
    // pixel alone.
    const struct {
        DWORD operation;
        const char* picture; // source "##..", target "#.#.", brush blue
    } cases[] = {{SRCCOPY, "##..\n"},   {SRCAND, "###.\n"},     {SRCPAINT, "#...\n"},
                 {SRCINVERT, "#..#\n"}, {NOTSRCCOPY, "..##\n"}, {MERGEPAINT, "..#.\n"},
                 {SRCERASE, "##.#\n"},  {PATCOPY, "bbbb\n"},    {MERGECOPY, "##bb\n"},
                 {DSTINVERT, ".#.#\n"}, {BLACKNESS, "####\n"},  {WHITENESS, "....\n"}};
    const HBRUSH blue = CreateSolidBrush(RGB(0, 0, 255));
    for (const int bits : {24, 32}) {
        for (const auto& expected : cases) {
            TestCanvas source(4, 1, bits), target(4, 1, 24);
            const RECT left{0, 0, 2, 1}, first{0, 0, 1, 1}, third{2, 0, 3, 1};
            const auto black = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
            FillRect(source.context, &left, black);
            FillRect(target.context, &first, black);
            FillRect(target.context, &third, black);
            SelectObject(target.context, blue);
            BitBlt(target.context, 0, 0, 4, 1, source.context, 0, 0, expected.operation);
            EXPECT_EQ(target.Picture(), expected.picture) << std::hex << expected.operation;
        }
    }
    DeleteObject(blue);
}

TEST(Bitmaps, OverlappingRectanglesOfOnePictureMoveWhole) {
    TestCanvas canvas(5, 1, 32);
    const BITMAPINFO info = Header(3, -1, 24);
    SetDIBitsToDevice(canvas.context, 0, 0, 3, 1, 0, 0, 0, 1, kTopDown.data(), &info, 0);
    // Copying pixel by pixel from the left would read the red just written and spread it over the
    // row. The move back below needs the opposite order.
    BitBlt(canvas.context, 1, 0, 4, 1, canvas.context, 0, 0, SRCCOPY);
    EXPECT_EQ(canvas.Picture(), "rrgb.\n");
    BitBlt(canvas.context, 0, 0, 4, 1, canvas.context, 1, 0, SRCCOPY);
    EXPECT_EQ(canvas.Picture(), "rgb..\n");
}

TEST(Bitmaps, AreReadBackInEveryFormat) {
    TestCanvas canvas(3, 2, 24);
    std::memcpy(canvas.memory, kBottomUp.data(), kBottomUp.size());
    std::array<uint8_t, 24> rows{};
    // The canvas has its bottom row first and this header asks for the top row first, so the rows
    // must change places.
    BITMAPINFO info = Header(3, -2, 24);
    EXPECT_EQ(GetDIBits(canvas.context, canvas.bitmap, 0, 2, rows.data(), &info, 0), 2);
    EXPECT_EQ(std::memcmp(rows.data(), kTopDown.data(), 24), 0);
    EXPECT_EQ(info.bmiHeader.biSizeImage, 24u);
    rows.fill(9);
    info = Header(3, 2, 24);
    EXPECT_EQ(GetDIBits(canvas.context, canvas.bitmap, 1, 5, rows.data(), &info, 0), 1)
        << "only the upper row is left";
    EXPECT_EQ(std::memcmp(rows.data(), kTopDown.data(), 9), 0);

    // A mask drawn in black and white: white gives a number that is not 0.
    const HBITMAP mask = CreateBitmap(10, 2, 1, 1, nullptr);
    const HDC context = CreateCompatibleDC(nullptr);
    const HGDIOBJ before = SelectObject(context, mask);
    const RECT part{8, 0, 10, 1};
    FillRect(context, &part, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    // BITMAPINFO has room for one colour, but GetDIBits writes 256 of them for 8 bits.
    struct {
        BITMAPINFOHEADER head;
        RGBQUAD colours[256];
    } grey{};
    grey.head = Header(10, 2, 8).bmiHeader;
    EXPECT_EQ(GetDIBits(context, mask, 0, 2, rows.data(), reinterpret_cast<BITMAPINFO*>(&grey), 0), 2);
    EXPECT_EQ(rows[0], 0);
    // 10 pixels of 8 bits take 12 bytes a row, and the bottom row comes first. So 12 + 7 is column
    // 7 of the upper row, just left of the white part.
    EXPECT_EQ(rows[12 + 7], 0);
    EXPECT_NE(rows[12 + 8], 0);
    // The mask's own table has 2 colours rather than 256, so GetDIBits fills in greys, and white
    // is found at the entry with 255.
    EXPECT_EQ(grey.colours[rows[12 + 8]].rgbGreen, 255);
    // The mask has to leave the context before it is deleted.
    SelectObject(context, before);
    DeleteObject(mask);
    DeleteDC(context);
}
