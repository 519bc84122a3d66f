/*
 * Draws through the exported calls into small canvases and checks the pixels. Two tests compare an
 * 8-bit canvas with coverage worked out by hand, one for a fill and one for a translucent stroke.
 * The last combines odd paths, pens, transforms and quality levels, and asks only that the calls
 * return and the border around the clip box stays untouched. Each test follows the same order:
 * begin a shape, choose brush or pen, trace the path, end the shape.
 */
#include "drw/test_canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {

using Rows = std::vector<std::vector<int>>;

// Takes one byte for a pixel, so it suits 8-bit canvases only. Rows start a stride apart, and
// bytes beyond the width are left out.
Rows Pixels(const TestCanvas& canvas) {
    Rows rows;
    for (int32_t row = 0; row < canvas.bitmap.height; row++) {
        const auto first = canvas.bytes.begin() + row * canvas.stride;
        rows.emplace_back(first, first + canvas.bitmap.width);
    }
    return rows;
}

TEST(Drawing, FillsPolygonsIntoMasks) {
    TestCanvas canvas(8, 6, 4);
    DrawContext* const context = canvas.context.get();
    const auto white = Owned(drwCreateSolidBrush(0xFFFFFFFF));
    const DrawBrush* const brushes[] = {nullptr, white.get()};
    // One sample a pixel is enough here because the edges lie on pixel borders, so each pixel is
    // covered either wholly or not at all.
    drwSetQualityLevel(context, 3);
    ASSERT_EQ(drwBeginCanvas(context, 1), 1);
    drwBeginShape(context, 2, 1, nullptr);
    drwSetBrushes(context, brushes, 2);
    // The outline runs right, down, left and up with y pointing down, so its inside lies to the
    // right of the edges, where brush 1 is.
    drwUseBrush(context, 0, 1);
    drwMoveTo(context, 1, 1);
    for (const DrawPoint& p : {DrawPoint{5, 1}, {5, 3}, {1, 3}, {1, 1}})
        drwLineTo(context, p.x, p.y);
    EXPECT_EQ(drwEndShape(context), 1);
    drwEndCanvas(context, 1);
    // The rectangle from (1, 1) to (5, 3) covers columns 1 to 4 of rows 1 and 2.
    EXPECT_EQ(
        Pixels(canvas),
        (Rows{
            {0, 0, 0, 0, 0, 0}, {0, 255, 255, 255, 255, 0}, {0, 255, 255, 255, 255, 0}, {0, 0, 0, 0, 0, 0}}));
}

TEST(Drawing, DrawsTranslucentLines) {
    TestCanvas canvas(8, 6, 3);
    DrawContext* const context = canvas.context.get();
    const DrawPenSpec spec = {1.5, 0x80FFFFFF, kDrawCapButt, kDrawJoinMiter, 0, 0, 0, nullptr};
    const auto pen = Owned(drwCreatePen(&spec));
    const DrawPen* const pens[] = {nullptr, pen.get()};
    drwBeginShape(context, 2, 1, nullptr);
    drwSetPens(context, pens, 2);
    drwUsePen(context, 1);
    drwMoveTo(context, 1, 1.75);
    drwLineTo(context, 4.5, 1.75);
    EXPECT_EQ(drwEndShape(context), 1);
    // The line of width 1.5 around y 1.75 covers y from 1 to 2.5, and butt caps end it at x 1 and
    // 4.5. Alpha 0x80 gives 128 where a pixel is full, 64 where half of it is covered, as in
    // column 4 or row 2, and 32 in the corner where both halves meet.
    EXPECT_EQ(Pixels(canvas), (Rows{{0, 0, 0, 0, 0, 0}, {0, 128, 128, 128, 64, 0}, {0, 64, 64, 64, 32, 0}}));
}

// Whatever a path holds, the calls come back, and nothing outside the clip box changes.
TEST(Drawing, HoldsStrangePaths) {
    const double huge = 1e300;
    // Each step turns by about 144 degrees, so five lines visit every second corner of a pentagon
    // and come back to the start after two turns. The outline crosses itself, and its middle is
    // wound round twice.
    const auto star = [](DrawContext* c, double x, double y, double size) {
        drwMoveTo(c, x, y - size);
        for (int i = 1; i <= 5; i++)
            drwLineTo(c, x + size * std::sin(i * 2.513274123), y - size * std::cos(i * 2.513274123));
    };
    const std::pair<const char*, std::function<void(DrawContext*)>> paths[] = {
        {"no points", [](DrawContext*) {}},
        {"one point", [](DrawContext* c) { drwMoveTo(c, 3, 3); }},
        {"no start", [](DrawContext* c) { drwLineTo(c, 3, 9); }},
        {"the same point",
         [](DrawContext* c) { drwMoveTo(c, 3, 3), drwLineTo(c, 3, 3), drwCurveTo(c, 3, 3, 3, 3); }},
        {"far away", [&](DrawContext* c) { star(c, 5, 5, 1e9); }},
        {"farther than numbers go", [&](DrawContext* c) { star(c, 5, 5, huge); }},
        {"beside everything", [&](DrawContext* c) { star(c, -1e7, 1e7, 30); }},
        {"infinity",
         [](DrawContext* c) { drwMoveTo(c, 1, 1), drwLineTo(c, INFINITY, 2), drwLineTo(c, 4, -INFINITY); }},
        {"no numbers",
         [](DrawContext* c) { drwMoveTo(c, NAN, 1), drwLineTo(c, 5, NAN), drwLineTo(c, 9, 9); }},
        {"huge curves",
         [&](DrawContext* c) {
             // Control points far outside the range of the end points, then one without a number
             // and one at infinity.
             drwMoveTo(c, 1, 1), drwCurveTo(c, huge, -huge, 9, 9), drwCubicCurveTo(c, 1e8, 1, 1, -1e8, 2, 2);
             drwCubicCurveTo(c, NAN, 1, INFINITY, 1, 1, 1);
         }},
        {"arcs",
         [&](DrawContext* c) {
             // In turn: both radii 0, one radius huge, a radius and an angle that are no numbers,
             // radii far too small to span the distance, and a single radius of 0.
             drwMoveTo(c, 1, 1), drwArcTo(c, 0, 0, 0, 0, 0, 5, 5), drwArcTo(c, huge, 1, 30, 1, 1, 9, 1);
             drwArcTo(c, NAN, 2, NAN, 0, 1, 3, 3), drwArcTo(c, 1e-300, 1e-300, 5, 0, 0, 8, 8);
             drwArcTo(c, 5, 0, 0, 0, 0, 2, 9);
         }},
    };
    // A pattern whose period is 0, one that is short compared with the pen's width, and one with
    // an odd number of lengths that starts with 0.
    const double empty[] = {0, 0}, tiny[] = {1, 0.5}, odd[] = {0, 3, 0};
    const DrawPenSpec pens[] = {
        {0, 0xFFFFFFFF, 0, 0, 0, 0, 0, nullptr},     {3, 0xFFFFFFFF, 0, 0, 0, 0, 0, nullptr},
        {1e9, 0xFFFFFFFF, 1, 1, 1e9, 0, 0, nullptr}, {NAN, 0xFFFFFFFF, 2, 2, NAN, 0, 0, nullptr},
        {2, 0xFFFFFFFF, 1, 1, 4, 0, 2, empty},       {2, 0x80FFFFFF, 2, 1, 4, -7, 2, tiny},
        {2, 0xFFFFFFFF, 0, 0, 4, INFINITY, 3, odd},
    };
    // The identity, one that moves every point to (5, 5), one with a huge and a missing number,
    // and a skewed one with an offset.
    const double matrices[][6] = {
        {1, 0, 0, 0, 1, 0}, {0, 0, 5, 0, 0, 5}, {huge, 0, 0, 0, NAN, 0}, {0.5, 2, 0, -1, 1, 9}};

    for (const auto& [what, path] : paths)
        for (int pen = 0; pen < 7; pen++)
            for (int i = 0; i < 4; i++) {
                // Runs through 1, 2 and 3, so each pen and each matrix meets all three levels. The
                // value serves as fill mode and line mode too, which brings in both fill rules.
                const int quality = 1 + (pen + i) % 3;
                SCOPED_TRACE(testing::Message() << what << ", pen " << pen << ", quality " << quality);
                TestCanvas canvas(24, 13, 11);
                DrawContext* const context = canvas.context.get();
                const auto brush = Owned(drwCreateSolidBrush(0xFFFFFFFF));
                const auto made = Owned(drwCreatePen(&pens[pen]));
                drwSetQualityLevel(context, quality);
                // Leaves a border one pixel wide on the canvas of 13 by 11: columns 0 and 12, rows
                // 0 and 10.
                drwSetClipBox(context, 1, 1, 12, 10);
                drwSetTransform(context, matrices[i]);
                drwBeginShape(context, quality, quality, nullptr);
                drwSetBrush(context, brush.get());
                drwSetPen(context, made.get());
                path(context);
                drwEndShape(context);
                // Adds up the first channel over that border. Brush and pens are white, so paint
                // that strays there makes the sum differ from 0.
                int outside = 0;
                for (int at = 0; at < 13 * 11; at++)
                    if (at % 13 % 12 == 0 || at / 13 % 10 == 0)
                        outside += canvas.Pixel(at % 13, at / 13)[0];
                EXPECT_EQ(outside, 0);
            }
}

} // namespace
