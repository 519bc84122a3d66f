/*
 * Runs the three frame filters on small layers and compares single samples with worked numbers.
 * Most layers are flat, so the difference from the starting value is the shade a filter added.
 * Flat builds such a layer, and Framed applies one filter without progress or error record and
 * returns a picture. The numbers follow from the offsets and widths in the filters, so changing a
 * constant there means working them out again. The table at the end passes the same filters to the
 * shared EveryOperation tests.
 */
#include "ops/borders/borders.h"
#include "ops/test_operations.h"

namespace {

OwnedLayer Flat(int32_t width, int32_t height, int32_t bits, int32_t value) {
    return Image(width, height, bits, [=](auto...) { return value; }).ToLayer({5, -9});
}

// Params is deduced from the operation alone, as a braced list offers nothing to deduce from. This
// lets the tests write bare values.
template <class Params>
Image Framed(OperationWith<const Params> operation, ZelLayer* layer, Params params) {
    return ImageOf(operation(layer, &params, nullptr, nullptr));
}

} // namespace

TEST(ClearFrame, ShadesBandsBevelsAndCorners) {
    // The corners have radius 4 + 3 + 1 = 8, with centres at x 8 and 32 and, from the bottom, y 8
    // and 22. Pixel (4, 25) is 5 from the upper left centre, which gives (8 - 5) * 30 / 4 = 22.
    const Image image = Framed(zopClearFrame, Flat(40, 30, kPixel24, 200), {4, 3, 100});
    const struct {
        int32_t x, fromBottom, offset;
    } cases[] = {{4, 15, 30},    {5, 15, -180}, {7, 15, -190},  {20, 0, 0},   {20, 4, -60},
                 {20, 5, 30},    {36, 15, -60}, {33, 15, 30},   {20, 29, 7},  {20, 28, 15},
                 {20, 25, -175}, {20, 15, 0},   {0, 0, 0},      {8, 8, -200}, {4, 4, -8},
                 {4, 25, 22},    {35, 4, -45},  {33, 24, -150}, {35, 26, -5}};
    // The filter counts rows from the bottom, the picture from the top. At (8, 8) the shade is
    // -250, but the sample stops at 0, so -200 remains.
    for (const auto& [x, fromBottom, offset] : cases)
        EXPECT_EQ(image(x, 29 - fromBottom) - 200, offset) << x << ", " << fromBottom;
    // Half of -175 is -87.5. Colour cuts that to -87 before adding, grey cuts only the sum, hence
    // 13 here and 12 below.
    EXPECT_EQ(Framed(zopClearFrame, Flat(40, 30, kPixel24, 100), {4, 3, 50})(20, 4), 13);
    EXPECT_EQ(Framed(zopClearFrame, Flat(40, 30, kPixel8, 100), {4, 3, 50})(20, 4), 12);
    // Nine rows leave 9 / 2 - 3 - 1 = 0 for the band, so the layer must come back unchanged.
    const OwnedLayer narrow = Flat(40, 9, kPixel8, 100);
    EXPECT_EQ(Framed(zopClearFrame, narrow, {4, 3, 100}), Image(narrow));
}

TEST(InnerFrame, RaisesABandAndSoftensRows) {
    const Image image = Framed(zopInnerFrame, Flat(100, 80, kPixel24, 150), {36, 18});
    // The band covers columns 10 to 15. At its edges a raised pixel is mixed with a plain one:
    // (150 + 214 + 1) / 2 = 182.
    EXPECT_THAT((Samples{image(9, 40), image(10, 40), image(15, 40), image(16, 40), image(50, 40)}),
                ElementsAre(150, 182, 214, 182, 150));
    EXPECT_THAT((Samples{image(50, 12), image(13, 12), image(88, 40), image(50, 67)}),
                ElementsAre(214, 255, 22, 22));
    // Row 0 lies outside the band, so the softening acts alone. Column 0 stays 255 because its
    // missing left neighbour repeats it.
    const OwnedLayer edge =
        Image(40, 40, kPixel8, [](int32_t x, auto...) { return x == 0 || x >= 19 ? 255 : 0; }).ToLayer();
    const Image soft = Framed(zopInnerFrame, edge, {36, 18});
    EXPECT_THAT((Samples{soft(0, 0), soft(18, 0), soft(19, 0), soft(20, 0)}), ElementsAre(255, 0, 128, 255));
}

TEST(SolidFrame, PaintsFourShadedBands) {
    const OwnedLayer layer = Flat(100, 80, kPixel24, 100);
    const Image flat = Framed(zopSolidFrame, layer, {10, 10, 100, kSolidFrameFlat, 255, 255, 255});
    // The lit left band starts at 255 - 10 = 245; the bottom row gets the full fall, 255 - 150 =
    // 105.
    EXPECT_THAT((Samples{flat(0, 40), flat(9, 40), flat(50, 79), flat(99, 40), flat(50, 0)}),
                ElementsAre(245, 255, 105, 120, 248));
    // Bands::At still counts a depth of 10 as band at top and bottom, but the hole already spares
    // those rows.
    EXPECT_THAT((Samples{flat(10, 40), flat(90, 40), flat(50, 9), flat(50, 69)}), testing::Each(100));
    // Halfway in, opacity is 0.5 and shade 0.5 * (25 - 10) = 7.5. Blue is 50 + 7, as each part is
    // cut separately.
    EXPECT_THAT(Framed(zopSolidFrame, layer, {10, 10, 100, kSolidFrameFading, 255, 100, 0}).Pixel(5, 40),
                ElementsAre(57, 107, 185));
    EXPECT_EQ(Framed(zopSolidFrame, Flat(50, 50, kPixel8, 9), {9, 9, 100, kSolidFrameFlat, 1, 2, 3})(0, 25),
              60);

    const SolidFrameParams unknownMode{1, 1, 100, 2, 0, 0, 0};
    int32_t error = 0;
    EXPECT_EQ(zopSolidFrame(layer, &unknownMode, nullptr, &error), nullptr);
    EXPECT_EQ(error, kFilterFormat);
}

// INT32_MAX as a width checks that the band is narrowed in ClearFrame and that the products in
// SolidFrame fit, being 64 bits wide.
INSTANTIATE_TEST_SUITE_P(Borders, EveryOperation,
                         testing::Values(RowOf("ClearFrame", kGrey8 | kColor24, zopClearFrame, {40, 8, 100})
                                             .Limits(zopClearFrame, {{INT32_MAX, 1, INT32_MIN}, {1, 15, 0}})
                                             .Refuses(zopClearFrame,
                                                      {{0, 1, 0}, {1, 0, 0}, {1, 16, 0}, {1, 1, 101}}),
                                         RowOf("InnerFrame", kGrey8 | kColor24, zopInnerFrame, {60, 30})
                                             .Limits(zopInnerFrame, {{1, 1}, {1, 100}, {100, 100}})
                                             .Refuses(zopInnerFrame, {{0, 1}, {1, 101}}),
                                         RowOf("SolidFrame", kGrey8 | kColor24, zopSolidFrame,
                                               {50, 35, 90, kSolidFrameFlat, 190, 120, 40})
                                             .Limits(zopSolidFrame, {{INT32_MAX, INT32_MAX, 1, 0, 0, 0, 0},
                                                                     {1, INT32_MAX, 100, 1, 0, 0, 0}})
                                             .Refuses(zopSolidFrame, {{0, 1, 1, 0, 0, 0, 0},
                                                                      {1, 0, 1, 0, 0, 0, 0},
                                                                      {1, 1, 0, 0, 0, 0, 0},
                                                                      {1, 1, 101, 0, 0, 0, 0}})),
                         NameOfRow);
