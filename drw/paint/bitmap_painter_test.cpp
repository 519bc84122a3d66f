/*
 * Exercises bitmap brushes at several depths: colours read straight from the painter, spans
 * painted to a canvas, and painting through a mask. Matrix entries are 20 times the wanted scale,
 * since the painter takes twenty units for one source pixel. Pixels and image data live as long as
 * each brush is used, because the brush reads them while painting.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

constexpr DrawMatrix kPixelForPixel = {20, 0, 0, 0, 20, 0};

TEST(BitmapBrushes, ReadEverySourceFormat) {
    // The same bytes serve both palette layouts: index 1 reads 40, 50, 60 with three-byte entries
    // and 50, 60, 70, 80 with four-byte ones.
    const uint8_t palette[] = {10, 20, 30, 40, 50, 60, 70, 80};
    // An alpha of 77 in an expected colour shows that the reader took it from the plane.
    const uint8_t plane[] = {77, 255};
    const struct {
        uint32_t format;
        uint16_t storage;
        std::vector<uint8_t> pixel;
        uint32_t color;
    } cases[] = {
        {8, 8, {5}, Rgba(5, 5, 5, 77)},
        {24, 8, {1}, Rgba(40, 50, 60, 77)},
        {280, 8, {1}, Rgba(60, 70, 80, 50)},
        {24, 8, {2}, 0}, // beyond the palette
        {12, 16, {0x0F, 0x80}, Rgba(0xF0, 0x80, 0, 77)},
        {15, 16, {0x7F, 0xFF}, Rgba(255, 255, 255)},
        {15, 16, {0, 0}, Rgba(7, 7, 7)},
        {24, 24, {1, 2, 3}, Rgba(1, 2, 3, 77)},
        {32, 32, {9, 1, 2, 3}, Rgba(1, 2, 3, 77)},
        {280, 32, {0x80, 10, 20, 30}, Rgba(10, 20, 30, 128)},
    };
    for (const auto& c : cases) {
        const DrawImageDesc image = {c.format, 1, 1, c.storage, 4, c.pixel.data(), palette, 2};
        const auto brush = Owned(drwCreateBmpBrush(4, &image, plane, 2, &kPixelForPixel, nullptr));
        TestCanvas canvas(24, 1, 1);
        drwSetBrush(canvas.context.get(), brush.get());
        // The image has one pixel, so column 3, row 5 reaches it by repeating.
        EXPECT_EQ(canvas.context->state.painters.At(1)->ColorAt(3, 5, false), c.color)
            << "format " << c.format << " in " << c.storage << " bits";
    }
}

TEST(BitmapBrushes, InterpolateSpansAndRepeatOrClamp) {
    const uint8_t pixels[] = {0, 100, 200, 40, 140, 240};
    const DrawImageDesc image = {8, 3, 2, 8, 3, pixels, nullptr, 0};
    // At twice the size places advance by 0.5: the fourth pixel lies at 1.5, between 100 and 200,
    // and the sixth at 2.5, between 200 and the repeated 0. With a shift of 0.2 the first pixel
    // lies at -0.2, which wraps to 2.8 and gives 200 - 0.8 * 200 = 40.
    const struct {
        const char* what;
        int32_t type;
        DrawMatrix matrix;
        std::vector<int> row;
    } cases[] = {
        {"tiled", 4, kPixelForPixel, {0, 100, 200, 0, 100, 200}},
        {"clamped", 5, kPixelForPixel, {0, 100, 200, 200, 200, 200}},
        {"tiled twice as large", 4, {40, 0, 0, 0, 40, 0}, {0, 50, 100, 150, 200, 100}},
        {"tiled at half size", 4, {10, 0, 0, 0, 10, 0}, {0, 200, 100, 0, 200, 100}},
        {"between two rows, and beside the image", 5, {20, 0, 0, 0, 20, -0.5}, {20, 120, 220, 200, 200, 200}},
        {"clamped from the left", 5, {20, 0, 2, 0, 20, 0}, {0, 0, 0, 100, 200, 200}},
        {"tiled from the left", 4, {20, 0, 0.2, 0, 20, 0}, {40, 80, 180, 40, 80, 180}},
        {"turned", 5, {0, -20, 0, 20, 0, 0}, {0, 0, 0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        const auto brush = Owned(drwCreateBmpBrush(c.type, &image, nullptr, 0, &c.matrix, nullptr));
        TestCanvas canvas(8, 6, 1);
        drwSetBrush(canvas.context.get(), brush.get());
        canvas.FillAll();
        std::vector<int> row;
        for (int32_t column = 0; column < 6; column++)
            row.push_back(canvas.Pixel(column, 0)[0]);
        // Mixing cuts fractions off, so a share that is not exact in binary may come out one level
        // low.
        for (int32_t column = 0; column < 6; column++)
            EXPECT_NEAR(row[column], c.row[column], 1) << c.what;
    }
}

TEST(BitmapBrushes, HoldOutsidePlaces) {
    const uint8_t pixels[] = {1, 2, 3, 4};
    const DrawImageDesc image = {8, 2, 2, 8, 2, pixels, nullptr, 0};
    // Huge and not-a-number entries in turn. No pixel is compared; the calls only have to finish.
    for (const DrawMatrix& matrix :
         {DrawMatrix{1e-9, 0, 1e12, 0, 1e-9, 0}, DrawMatrix{NAN, 0, 0, 0, 1, 0},
          DrawMatrix{1, 0, NAN, 0, 1, INFINITY}, DrawMatrix{1e300, 0, 0, 0, 1e-300, 0}})
        for (int32_t type : {4, 5}) {
            const auto brush = Owned(drwCreateBmpBrush(type, &image, nullptr, 0, &matrix, nullptr));
            TestCanvas canvas(8, 5, 1);
            drwSetBrush(canvas.context.get(), brush.get());
            canvas.FillAll();
            canvas.FillBox(2, 1, 7, 3);
        }
}

TEST(BitmapBrushes, FollowMasksAndExchangedColors) {
    const uint8_t pixels[] = {200, 100, 0};
    const DrawImageDesc image = {24, 1, 1, 24, 3, pixels, nullptr, 0};
    const auto brush = Owned(drwCreateBmpBrush(4, &image, nullptr, 0, &kPixelForPixel, nullptr));
    TestCanvas canvas(-24, 2, 1);
    DrawContext* const context = canvas.context.get();
    drwBeginCanvas(context, 2);
    drwSetBrush(context, brush.get());
    canvas.FillBox(0, 0, 2, 4);
    drwEndCanvas(context, 2);
    // A painter copies the canvas type and channel order when it is built, so one made for the
    // mask doesn't suit the canvas painted next.
    drwSetBrush(context, brush.get());
    canvas.FillAll();
    // 200 and 100 at about half weight, with fractions cut along the way.
    EXPECT_THAT(canvas.Pixel(0, 0), ElementsAre(99, 49, 0)) << "half of the mask";
    EXPECT_THAT(canvas.Pixel(1, 0), ElementsAre(0, 0, 0));
}

} // namespace
