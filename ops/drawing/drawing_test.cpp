/*
 * Runs the drawing, edge and pattern effects on small synthetic layers and compares the pixels
 * that come out. The first test checks that the split into blocks leaves no trace in the result,
 * the following ones check known values or bounds on flat layers, ramps and a single odd pixel.
 * The table at the end hands every effect to the shared EveryOperation suite with its formats,
 * ordinary parameters and, for many, extreme or refused ones. Effects that draw random numbers can
 * be compared exactly only after the same seed, so a test that does so has to seed before each
 * call.
 */
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"
#include "ops/test_operations.h"

#include <cmath>

namespace {

// The speck sits in the exact middle, 20 pixels from the left and right sides and 15 from the top
// and bottom, so what an effect does at the layer's border stays away from the values read around
// it.
Image Speck(int32_t ground, int32_t speck) {
    return Image(41, 31, 8,
                 [=](int32_t x, int32_t y, int32_t) { return x == 20 && y == 15 ? speck : ground; });
}

} // namespace

TEST(Drawings, DoNotDependOnTheBlocks) {
    // Noise differs from pixel to pixel, so a wrong neighbour at a block border is likely to show.
    const Image source(NoiseLayer({0, 0, 90, 70}, 24));
    for (const OperationCall& call :
         {CallOf(zopCrossHatch, {12}), CallOf(zopEmboss, {7, kEmbossOnPicture, 0, 3}),
          CallOf(zopContourDrawing, {0, 1}), CallOf(zopFindContour, {128, 0, 1}), CallOf(zopLightMarker, {7}),
          CallOf(zopPointillism, {11}), CallOf(zopMosaic, {30, 7}), CallOf(zop3DGrid, {1, 0, 1}),
          CallOf(zopOilPainting, 4), CallOf(zopOldPhoto, {1, 0, 1, 1, 0})}) {
        const auto inBlocksOf = [&](SIZE size) {
            // Seeded before each run, so that both draw the same random numbers and only the block
            // size differs.
            SeedRandom(5);
            return ImageOf(call(source.ToLayer({}, size), nullptr, nullptr));
        };
        // A block of 256 x 256 holds the whole 90 x 70 layer, which makes the second result the
        // one without inner block borders.
        EXPECT_EQ(inBlocksOf(kTestBlock), inBlocksOf({256, 256}));
    }
}

TEST(Drawings, CharcoalIsGreyRepeatableAndReachesTheSides) {
    // Rises from 0 at the left to 238 at the right, with channels one apart, so that a grey result
    // cannot come from a grey source.
    const OwnedLayer ramp =
        Image(120, 40, 24, [](int32_t x, int32_t, int32_t channel) { return 2 * x + channel; }).ToLayer();
    const Image drawing = ResultOf(zopCharcoal, {10, 10, 1}, ramp);
    EXPECT_EQ(drawing, ResultOf(zopCharcoal, {10, 10, 1}, ramp));
    // All three samples must equal the first.
    EXPECT_EQ(drawing.Pixel(0, 20), Samples(3, drawing(0, 20)));
    EXPECT_LT(drawing(0, 20), 80);
    EXPECT_LT(drawing(8, 20), 80);
    EXPECT_GT(drawing(112, 20), 190);
    // The same ramp reversed, with its dark end at the right: 240 - 2 * 119 = 2 in the last
    // column. It shows that the right side is drawn as well as the left.
    const OwnedLayer darkEnd = Image(120, 40, 8, [](int32_t x, auto...) { return 240 - 2 * x; }).ToLayer();
    EXPECT_LT(ResultOf(zopCharcoal, {10, 10, 1}, darkEnd)(119, 20), 80);
}

TEST(Drawings, CrossHatchCoversAFlatLayerWithLighterStrokes) {
    const Image hatched = ResultOf(zopCrossHatch, {10}, FlatImage(80, 60, 8, 100).ToLayer());
    EXPECT_THAT(hatched.samples, testing::Each(testing::AllOf(testing::Ge(78), testing::Le(137))));
    // 108 is the main line of an unclipped stroke. Rising, its 10 main, 9 faint and 9 strong
    // pixels sum to 1000 + 9 * 20 + 9 * 92 = 2008 with weight 5124; the mean 2008 * 255 / 5124 is
    // cut to 99, and 99 * 1.1 to 108. Falling strokes, with 8 faint and 8 strong pixels, arrive at
    // the same value.
    EXPECT_GT(std::ranges::count(hatched.samples, 108), 80 * 60 / 4);
}

TEST(Drawings, KnownValuesAroundASpeck) {
    const struct {
        OperationCall call;
        Samples row; // from two left of the speck to two right of it
    } cases[] = {{CallOf(zopEmboss, {1, kEmbossChannels, 0, 5}), {128, 88, 168, 128, 128}},
                 {CallOf(zopEmboss, {2, kEmbossOnColor, 0x500000, 4}), {120, 80, 40, 80, 80}},
                 {CallOf(zopEmboss, {1, kEmbossOnPicture, 0, 5}), {100, 60, 140, 140, 100}},
                 {CallOf(zopContourDrawing, {80, 0}), {0, 80, 0, 80, 0}},
                 {CallOf(zopContourDrawing, {81, 1}), {255, 255, 255, 255, 255}},
                 {CallOf(zopFindContour, {120, 2, 1}), {0, 0, 255, 0, 0}},
                 {CallOf(zopFindContour, {120, 0, 0}), {0, 255, 0, 255, 0}},
                 {CallOf(zopLightMarker, {3}), {140, 140, 140, 140, 100}},
                 {CallOf(zopDarkMarker, {2}), {100, 100, 100, 100, 100}},
                 {CallOf(zopOilPainting, 1), {96, 96, 96, 96, 96}},
                 {CallOf(zopMosaic, {2, 2}), {100, 100, 110, 110, 100}},
                 {CallOf(zopBlinds, {kBlindsUpright, 1, 10, 100, 0xFFFFFF}), {224, 239, 140, 115, 131}},
                 {CallOf(zopOldPhoto, {1, 0, 1, 1, 0}), {101, 104, 106, 104, 101}}};
    // Some rows can be followed by hand. Emboss of depth 1 in direction 5 takes each pixel minus
    // its right neighbour: 128 + 100 - 140 = 88 left of the speck and 128 + 140 - 100 = 168 on it.
    // The mosaic's 2 x 2 cell with the speck has the mean (140 + 3 * 100) / 4 = 110. The contour
    // strength beside the speck is 80, so threshold 80 keeps it and 81 leaves plain white.
    for (const auto& c : cases) {
        const Image result = ImageOf(c.call(Speck(100, 140).ToLayer(), nullptr, nullptr));
        EXPECT_EQ(Samples({result(18, 15), result(19, 15), result(20, 15), result(21, 15), result(22, 15)}),
                  c.row);
    }
}

TEST(Drawings, GridFireAndDots) {
    // Cells of 16 pixels with a shade of 92: row 0 is a grid line and stays 200, row 1 darkens to
    // 108, and row 14 would reach 292 and stops at 255. Columns 1 and 14 are lit the other way
    // round.
    const Image grid = ResultOf(zop3DGrid, {1, 0, 0}, FlatImage(20, 20, 8, 200).ToLayer());
    EXPECT_THAT(Samples({grid(5, 0), grid(5, 1), grid(5, 14), grid(1, 5), grid(14, 5)}),
                ElementsAre(200, 108, 255, 255, 108));
    EXPECT_THAT(SamplesOf(zopFireLight(RowLayer(24, {128, 128, 128}), nullptr, nullptr)),
                ElementsAre(0, 129, 255));

    const OwnedLayer flat = FlatImage(59, 59, 8, 60).ToLayer();
    // Where all pixels are equal, this effect must give back its source exactly.
    EXPECT_EQ(ResultOf(zopImpressionistic, {10}, flat), Image(flat));
    const Samples dots = ResultOf(zopPointillism, {10}, flat).samples;
    EXPECT_THAT(dots, testing::AllOf(testing::Contains(255), testing::Contains(testing::Lt(60))));
}

TEST(Drawings, AnOldPhotoIsWarmWithinAWhiteBorder) {
    const OwnedLayer layer = FlatImage(200, 150, 24, 147).ToLayer();
    const Image old = ResultOf(zopOldPhoto, {0, kOldPhotoBorderLast, 1, 0, 40}, layer);
    EXPECT_THAT(old.Pixel(2, 2), ElementsAre(255, 255, 255));
    // The source has 147 in each channel, so the lead of red over blue comes from the effect
    // alone.
    EXPECT_GT(old(100, 75, kRed), old(100, 75, kBlue) + 40);
    // The two widths just outside the range: 1 is below 2, and 75 is half of the shorter side.
    for (int32_t width : {1, 75})
        EXPECT_EQ(CallOf(zopOldPhoto, {0, kOldPhotoBorderFirst, 0, 0, width})(layer, nullptr, nullptr),
                  nullptr);
}

// The ends of the integer range show that limiting the parameters does not overflow.
constexpr int32_t kLeast = INT32_MIN, kMost = INT32_MAX;

// The refused rows break one rule at a time: for emboss depth 0, then mode 5, then direction 9.
// Mosaic expects kImagingMemory when memory runs out, which zopMosaic puts in place of another
// code itself.
INSTANTIATE_TEST_SUITE_P(
    Drawings, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("Charcoal", kEffectFormats, zopCharcoal, {10, 10, 1})
            .Limits(zopCharcoal, {{kLeast, kLeast, kLeast}, {kMost, kMost, kMost}}),
        RowOf("CrossHatch", kEffectFormats, zopCrossHatch, {12}).Limits(zopCrossHatch, {{kLeast}, {kMost}}),
        RowOf("Emboss", kEffectFormats, zopEmboss, {2, kEmbossSummed, 0, 1})
            .Limits(zopEmboss, {{10, kEmbossOnPicture, 0, 8}, {10, kEmbossOnColor, 0x102030, 3}})
            .Refuses(zopEmboss, {{0, 1, 0, 1}, {1, 5, 0, 1}, {1, 1, 0, 9}}),
        RowOf("ContourDrawing", kEffectFormats, zopContourDrawing, {60, 1})
            .Limits(zopContourDrawing, {{kLeast, kLeast}}),
        RowOf("FindContour", kEffectFormats, zopFindContour, {128, 0, 1})
            .Limits(zopFindContour, {{kMost, kMost, 0}}),
        RowOf("Acrylic", kEffectFormats, zopAcrylic, {4}),
        RowOf("DarkMarker", kEffectFormats, zopDarkMarker, {3}).Limits(zopDarkMarker, {{kLeast}, {kMost}}),
        RowOf("LightMarker", kEffectFormats, zopLightMarker, {3}),
        RowOf("Impressionistic", kEffectFormats, zopImpressionistic, {8})
            .Limits(zopImpressionistic, {{kLeast}, {kMost}}),
        RowOf("Pointillism", kEffectFormats, zopPointillism, {8}).Limits(zopPointillism, {{kLeast}, {kMost}}),
        RowOf("Grid3D", kEffectFormats, zop3DGrid, {2, 0, 1})
            .Limits(zop3DGrid, {{kLeast, kLeast, kLeast}, {kMost, kMost, kMost}}),
        RowOf("Mosaic", kEffectFormats | kPalette8, zopMosaic, {12, 8})
            .Limits(zopMosaic, {{kLeast, kMost}})
            .With(&OperationRow::stores, Stores::kStatus)
            .With<int32_t>(&OperationRow::statusWithoutMemory, kImagingMemory),
        RowOf("Blinds", kEffectFormats, zopBlinds, {kBlindsLevel, 1, 24, 80, 0x204060})
            .Limits(zopBlinds, {{kBlindsUpright, 2, kMost, 100, 0}})
            .Refuses(zopBlinds, {{3, 1, 2, 1, 0}, {1, 0, 2, 1, 0}, {1, 1, 1, 1, 0}, {1, 1, 2, NAN, 0}}),
        RowOf("FireLight", kColor24, zopFireLight),
        RowOf("OilPainting", kEffectFormats, zopOilPainting, 3).Limits(zopOilPainting, {kLeast, kMost}),
        RowOf("OldPhoto", kEffectFormats, zopOldPhoto, {1, kOldPhotoBorderLast, 1, 1, 12})
            .Limits(zopOldPhoto, {{0, 0, 0, 0, 0},
                                  {1, 3, 0, 0, 0},
                                  {0, 1, 0, 0, 2},
                                  {0, 1, 0, 0, kLeast + 5},
                                  {0, 1, 0, 0, kMost}})
            .With(&OperationRow::stores, Stores::kFailures)
            .With(&OperationRow::needsContrast, true)
            .With(&OperationRow::refusesAsFailure, true),
    }),
    NameOfRow);
