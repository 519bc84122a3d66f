/*
 * Checks what the create functions for pens and brushes store and what they refuse, then paints
 * with brushes of unknown type. Objects that should exist are wrapped in Owned, while refused ones
 * are only compared with null. The last test needs a context and a canvas, because such a brush is
 * created like any other and differs only once it is used.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using testing::ElementsAreArray;

TEST(Pens, KeepTheirDashesAsATable) {
    const struct {
        std::vector<double> dashes;
        std::vector<double> table;
    } cases[] = {
        {{4, 2}, {6, 4, 2}},
        {{5}, {10, 5, 5}},
        {{3, 1, 2}, {12, 3, 1, 2, 3, 1, 2}},
        // Patterns that would never end leave a solid pen.
        {{}, {}},
        {{0, 0}, {}},
        {{4, -1}, {}},
        {{4, NAN}, {}},
        {{INFINITY, 1}, {}},
    };
    for (const auto& [dashes, table] : cases) {
        const DrawPenSpec spec = {4, 0xFF000000, kDrawCapButt,           kDrawJoinMiter,
                                  2, 1.5,        int32_t(dashes.size()), dashes.data()};
        const auto pen = Owned(drwCreatePen(&spec));
        ASSERT_TRUE(pen);
        // Half the width of 4 times the factor 2.
        EXPECT_EQ(pen->miterLimit, 4);
        EXPECT_EQ(pen->dashOffset, 1.5);
        // A solid pen has a null table and a count of 0, so the range is empty and matches {}.
        EXPECT_THAT(std::vector<double>(pen->dashes, pen->dashes + pen->dashCount), ElementsAreArray(table));
    }
    // Two dashes are announced but no array is given: the pen is created and stays solid.
    DrawPenSpec spec = {1, 0, 0, 0, 0, 0, 2, nullptr};
    EXPECT_EQ(Owned(drwCreatePen(&spec))->dashCount, 0);
    spec.dashCount = -1;
    EXPECT_FALSE(drwCreatePen(&spec));
    EXPECT_FALSE(drwCreatePen(nullptr));
}

TEST(Brushes, RefuseWhatCantBePainted) {
    const DrawGradientStop stop = {0, 0};
    EXPECT_FALSE(drwCreateGradientBrush(2, 0, &stop, 1, 0, 0, nullptr, nullptr));
    EXPECT_FALSE(drwCreateGradientBrush(2, 1, nullptr, 1, 0, 0, nullptr, nullptr));
    EXPECT_FALSE(drwCreateGradientBrush(4, 1, &stop, 1, 0, 0, nullptr, nullptr));

    const uint8_t pixel = 0;
    const DrawImageDesc image = {8, 1, 1, 8, 1, &pixel, nullptr, 0};
    EXPECT_TRUE(Owned(drwCreateBmpBrush(4, &image, nullptr, 0, nullptr, nullptr)));
    EXPECT_FALSE(drwCreateBmpBrush(2, &image, nullptr, 0, nullptr, nullptr));
    // Each copy spoils one field, so a refusal can be traced to a single check.
    DrawImageDesc flat = image, narrow = image, missing = image;
    flat.height = 0;
    narrow.width = 0;
    missing.bits = nullptr;
    for (const DrawImageDesc* bad :
         std::initializer_list<const DrawImageDesc*>{&flat, &narrow, &missing, nullptr})
        EXPECT_FALSE(drwCreateBmpBrush(4, bad, nullptr, 0, nullptr, nullptr));
}

TEST(Brushes, OfAnUnknownTypePaintNothing) {
    const DrawGradientStop stop = {0, Rgba(1, 2, 3)};
    const uint8_t pixel = 9;
    const DrawImageDesc image = {8, 1, 1, 8, 1, &pixel, nullptr, 0};
    const DrawMatrix matrix;
    const DrawColorTransform transform;
    // Neither create function excludes these values, so both return a brush.
    for (const int32_t type : {-1, 0, 6}) {
        const auto gradient = Owned(drwCreateGradientBrush(type, 1, &stop, 1, 0, 0, &matrix, &transform));
        const auto bitmap = Owned(drwCreateBmpBrush(type, &image, nullptr, 0, &matrix, &transform));
        for (const DrawBrush* brush : std::initializer_list<const DrawBrush*>{gradient.get(), bitmap.get()}) {
            ASSERT_TRUE(brush);
            // Each brush gets a fresh canvas. The stop's colour and the pixel's value differ from
            // 0, so full paint would show.
            TestCanvas canvas(24, 1, 1);
            drwSetBrush(canvas.context.get(), brush);
            canvas.FillAll();
            EXPECT_THAT(canvas.Pixel(0, 0), ElementsAreArray({0, 0, 0}));
        }
    }
}

} // namespace
