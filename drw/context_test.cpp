/*
 * Tests a context through the exported calls: which bitmaps are refused, what a clear touches, how
 * the clip box follows the quality level and which fills get selected. Canvases are placed away
 * from the origin where the shift between canvas coordinates and pixel indexes matters. Pixels
 * show the result of clearing, while clip and fill selection are read straight from the context's
 * state.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(Context, RefusesBitmapsThatCantBeDrawnOn) {
    uint8_t bytes[64] = {};
    // Four pixels of three bytes fill the 12-byte stride exactly, so each case below differs from
    // a bitmap that is accepted by a single property or two.
    const DrawBitmap good = {0, 0, 4, 4, 24, 12, bytes};
    const struct {
        const char* what;
        DrawBitmap bitmap;
    } cases[] = {
        {"no width", {0, 0, 0, 4, 24, 12, bytes}},
        {"a negative height", {0, 0, 4, -1, 24, 12, bytes}},
        {"no pixels", {0, 0, 4, 4, 24, 12, nullptr}},
        {"an unknown format", {0, 0, 4, 4, 23, 12, bytes}},
        {"no format", {0, 0, 4, 4, INT32_MIN, 12, bytes}},
        {"rows that overlap", {0, 0, 4, 4, 24, 11, bytes}},
        {"more than 2 GB", {0, 0, 4, 70000, 24, 70000, bytes}},
    };
    for (const auto& c : cases)
        EXPECT_FALSE(drwCreate(&c.bitmap)) << c.what;
    EXPECT_FALSE(drwCreate(nullptr));
    DrawContext* const context = drwCreate(&good);
    ASSERT_TRUE(context);
    EXPECT_EQ(drwGetLastError(context), 0);
    drwDestroy(context);
    drwDestroy(nullptr);
    drwSetBrush(nullptr, nullptr);
    // Each call must give 0 without a context; the sum checks the three at once.
    EXPECT_EQ(drwBeginCanvas(nullptr, 1) + drwMoveTo(nullptr, 0, 0) + drwEndCanvas(nullptr, 1), 0);
    EXPECT_EQ(drwGetLastError(nullptr), -1);
}

TEST(Context, ClearsItsClipBox) {
    // Negative 24 exchanges red and blue. The canvas has 8 by 6 pixels and its top left one is at
    // (100, 50).
    TestCanvas canvas(-24, 8, 6, 100, 50);
    const auto clear = [&](std::vector<uint8_t> color) {
        return drwClear(canvas.context.get(), color.data());
    };
    // Less the origin this is columns 2 to 4 and rows -10 to 2, cut to 0 to 2: two by two pixels,
    // hence the count of 4 below.
    drwSetClipBox(canvas.context.get(), 102, 40, 104, 52);
    clear({1, 2, 3, 255});
    int cleared = 0;
    for (int i = 0; i < 48; i++)
        cleared += canvas.Pixel(i % 8, i / 8) == std::vector<int>{1, 2, 3};
    EXPECT_EQ(cleared, 4);
    EXPECT_THAT(canvas.Pixel(2, 0), ElementsAre(1, 2, 3))
        << "red comes first in a bitmap with exchanged colours";
    EXPECT_THAT(canvas.Pixel(4, 0), ElementsAre(0, 0, 0));

    clear({9, 9, 9, 0});
    EXPECT_THAT(canvas.Pixel(2, 0), ElementsAre(1, 2, 3)) << "a clear colour clears only what has alpha";

    // The right and bottom edges fall on the canvas's first column and row, which lie outside the
    // box, so nothing is left to clear.
    drwSetClipBox(canvas.context.get(), 0, 0, 100, 50);
    clear({9, 9, 9, 255});
    EXPECT_THAT(canvas.Pixel(0, 0), ElementsAre(0, 0, 0)) << "an empty clip box";

    TestCanvas translucent(4128, 1, 1);
    translucent.SetPixel(0, 0, {9, 9, 9, 9});
    // With alpha 0 the colour bytes are ignored and all four bytes of the pixel become 0.
    const uint8_t nothing[4] = {1, 1, 1, 0};
    drwClear(translucent.context.get(), nothing);
    EXPECT_THAT(translucent.Pixel(0, 0), ElementsAre(0, 0, 0, 0));
}

TEST(Context, ClipBoxesFollowTheQualityLevel) {
    TestCanvas canvas(24, 10, 10, 100, 100);
    DrawContext* const context = canvas.context.get();
    drwSetClipBox(context, 101, 90, 107, 106);
    // Set after the clip box, so the values below show that the box is derived anew for the new
    // level.
    drwSetQualityLevel(context, 2);
    const DrawClipRecord& clip = context->state.clip;
    // Columns 1 to 7 and rows 0 to 6, times the scale of 0.5 at level 2. Row 90 lies above the
    // canvas and was cut to 0.
    EXPECT_THAT((std::vector<double>{clip.inner.xmin, clip.inner.xmax, clip.inner.ymin, clip.inner.ymax}),
                ElementsAre(0.5, 3.5, 0, 3));
    EXPECT_THAT((std::vector<int>{clip.firstColumn, clip.endColumn, clip.firstRow, clip.endRow}),
                ElementsAre(1, 7, 0, 6));
}

TEST(Context, SelectsFillsThatExist) {
    TestCanvas canvas(24, 1, 1);
    DrawContext* const context = canvas.context.get();
    const auto brush = Owned(drwCreateSolidBrush(Rgba(1, 2, 3)));
    const DrawBrush* const brushes[] = {nullptr, brush.get(), nullptr};
    const auto fills = [&] { return std::vector<int>{context->state.leftFill, context->state.rightFill}; };
    // No table has been set yet, so the request for entry 1 ends at 0.
    drwUseBrush(context, 0, 1);
    EXPECT_THAT(fills(), ElementsAre(0, 0));
    drwSetBrushes(context, brushes, 3);
    // Both indexes exceed the table of three and are held to its last entry, 2.
    drwUseBrush(context, 5, 9);
    EXPECT_THAT(fills(), ElementsAre(2, 2));
    drwSetBrush(context, brush.get());
    EXPECT_THAT(fills(), ElementsAre(0, 1));
    // Only the selection goes back to entry 0; the table of two stays.
    drwSetBrush(context, nullptr);
    EXPECT_THAT(fills(), ElementsAre(0, 0));
}

} // namespace
