/*
 * Checks a shadow made as a layer of its own and one merged under its layer. The tests compare
 * rectangles, colours and coverage with fixed values for a flat square of 20 by 20 pixels. The
 * table at the end hands both operations to the common test, together with extreme parameters.
 */
#include "ops/selection/selection.h"
#include "ops/test_operations.h"

namespace {

OwnedLayer GreySquare() {
    return Image(20, 20, kPixel24, [](auto...) { return 200; }).ToLayer({100, 100});
}

} // namespace

TEST(Shadow, IsTheBlurredSilhouetteInOneColour) {
    const CreateShadowParams params{10, 20, 0x700 + 30, 10, 5, 4, 50};
    const OwnedLayer shadow = Made(zopCreateShadow(GreySquare(), &params, nullptr, nullptr));
    // Moved by (10, 5) and widened by the blur of 4: 100 + 10 - 4 = 106 on the left, 120 + 5 + 4 =
    // 129 at the bottom.
    EXPECT_THAT(EdgesOf(RectOf(shadow)), ElementsAre(106, 101, 134, 129));
    EXPECT_EQ(EdgesOf(RectOf(MaskOf(shadow))), EdgesOf(RectOf(shadow)));
    EXPECT_EQ(PropertyOf(shadow, kLayerOpacity), 128);
    // Only the low byte of 0x700 + 30 counts. This corner lies beyond the silhouette and is
    // coloured all the same, as the mask gives the shape.
    EXPECT_THAT(Image(shadow).Pixel(27, 27), ElementsAre(30, 20, 10));
    const Image mask(MaskOf(shadow));
    // The silhouette begins at column 4, where the ramp is half way up.
    EXPECT_THAT((Samples{mask(2, 14), mask(3, 14), mask(4, 14), mask(5, 14), mask(6, 14)}),
                ElementsAre(0, 64, 128, 191, 255));
}

TEST(Shadow, IsMergedUnderTheLayer) {
    const AddShadowParams params{255, 0, 0, -10, 8, 2, 100};
    const OwnedLayer merged = Made(zopAddShadow(GreySquare(), &params, nullptr, nullptr));
    // The shadow alone covers 88, 106, 112, 130; this is its union with the square.
    EXPECT_THAT(EdgesOf(RectOf(merged)), ElementsAre(88, 100, 120, 130));
    const Image colors(merged), coverage(CoverageOf(merged));
    EXPECT_THAT(colors.Pixel(15, 15), ElementsAre(200, 200, 200));
    EXPECT_THAT(colors.Pixel(6, 22), ElementsAre(0, 0, 255));
    EXPECT_THAT((Samples{coverage(15, 15), coverage(6, 22), coverage(0, 0), coverage(31, 29)}),
                ElementsAre(255, 255, 0, 0));
}

TEST(Shadow, IsAsOpaqueInEveryFormat) {
    const AddShadowParams params{255, 0, 0, -10, 8, 2, 40};
    for (int32_t bits : {8, 16, 24, 48}) {
        const OwnedLayer merged =
            Made(zopAddShadow(FlatImage(20, 20, bits, 200).ToLayer(), &params, nullptr, nullptr));
        // 40 % of 255, at a place that only the shadow reaches.
        EXPECT_EQ(Image(CoverageOf(merged))(6, 22), 102) << bits;
    }
}

INSTANTIATE_TEST_SUITE_P(Shadows, EveryOperation,
                         testing::ValuesIn(std::vector<OperationRow>{
                             RowOf("CreateShadow", kAnyFormat, zopCreateShadow, {90, 0, 0, 20, 20, 15, 60})
                                 .Limits(zopCreateShadow, {{0, 0, -1, INT32_MAX, INT32_MIN, -5, -5},
                                                           {0, 0, 0, 0, 0, INT32_MAX, 900}})
                                 .With(&OperationRow::stores, Stores::kFailures),
                             RowOf("AddShadow", kAnyFormat, zopAddShadow, {0, 0, 0, 20, 20, 15, 60})
                                 .Limits(zopAddShadow, {{0, 0, 0, 1 << 29, -(1 << 29), -5, INT32_MAX}})
                                 .With(&OperationRow::stores, Stores::kFailures),
                         }),
                         NameOfRow);
