#include "drw/test_canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {

// Whatever a path holds, the calls come back, and nothing outside the clip box changes.
TEST(Drawing, HoldsStrangePaths) {
    const double huge = 1e300;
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
             drwMoveTo(c, 1, 1), drwCurveTo(c, huge, -huge, 9, 9), drwCubicCurveTo(c, 1e8, 1, 1, -1e8, 2, 2);
             drwCubicCurveTo(c, NAN, 1, INFINITY, 1, 1, 1);
         }},
        {"arcs",
         [&](DrawContext* c) {
             drwMoveTo(c, 1, 1), drwArcTo(c, 0, 0, 0, 0, 0, 5, 5), drwArcTo(c, huge, 1, 30, 1, 1, 9, 1);
             drwArcTo(c, NAN, 2, NAN, 0, 1, 3, 3), drwArcTo(c, 1e-300, 1e-300, 5, 0, 0, 8, 8);
             drwArcTo(c, 5, 0, 0, 0, 0, 2, 9);
         }},
    };
    const double empty[] = {0, 0}, tiny[] = {1, 0.5}, odd[] = {0, 3, 0};
    const DrawPenSpec pens[] = {
        {0, 0xFFFFFFFF, 0, 0, 0, 0, 0, nullptr},     {3, 0xFFFFFFFF, 0, 0, 0, 0, 0, nullptr},
        {1e9, 0xFFFFFFFF, 1, 1, 1e9, 0, 0, nullptr}, {NAN, 0xFFFFFFFF, 2, 2, NAN, 0, 0, nullptr},
        {2, 0xFFFFFFFF, 1, 1, 4, 0, 2, empty},       {2, 0x80FFFFFF, 2, 1, 4, -7, 2, tiny},
        {2, 0xFFFFFFFF, 0, 0, 4, INFINITY, 3, odd},
    };
    const double matrices[][6] = {
        {1, 0, 0, 0, 1, 0}, {0, 0, 5, 0, 0, 5}, {huge, 0, 0, 0, NAN, 0}, {0.5, 2, 0, -1, 1, 9}};

    for (const auto& [what, path] : paths)
        for (int pen = 0; pen < 7; pen++)
            for (int quality = 1; quality <= 3; quality++)
                for (const auto& matrix : matrices) {
                    SCOPED_TRACE(testing::Message() << what << ", pen " << pen << ", quality " << quality);
                    TestCanvas canvas(24, 13, 11);
                    DrawContext* const context = canvas.context.get();
                    const auto brush = Owned(drwCreateSolidBrush(0xFFFFFFFF));
                    const auto made = Owned(drwCreatePen(&pens[pen]));
                    drwSetQualityLevel(context, quality);
                    drwSetClipBox(context, 1, 1, 12, 10);
                    drwSetTransform(context, matrix);
                    drwBeginShape(context, quality, quality, nullptr);
                    drwSetBrush(context, brush.get());
                    drwSetPen(context, made.get());
                    path(context);
                    drwEndShape(context);
                    int outside = 0;
                    for (int i = 0; i < 13 * 11; i++)
                        if (i % 13 % 12 == 0 || i / 13 % 10 == 0)
                            outside += canvas.Pixel(i % 13, i / 13)[0];
                    EXPECT_EQ(outside, 0);
                }
}

} // namespace
