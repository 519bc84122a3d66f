/*
 * Checks the distortions mainly by asking where a pixel came from. Places writes each pixel's
 * column and row into its blue and green, so the samples of a result name their source, and a
 * distortion that moves nothing returns an equal picture. CallOf binds an operation to its
 * parameters, and the calls here pass neither progress nor error record. Noise replaces the places
 * where two whole results are compared. The table at the end passes the operations to the shared
 * EveryOperation tests.
 */
#include "ops/distort/distort.h"
#include "ops/frame/tables.h"
#include "ops/test_operations.h"

namespace {

constexpr uint32_t kFormats = kGrey8 | kColor24;

// Each pixel tells where it is: blue its column, green its row.
Image Places(int32_t width, int32_t height) {
    // Samples are bytes, so neither side may exceed 256 or places would repeat. Red is a constant
    // 7, which tells a moved pixel from a white or black filling.
    return Image(width, height, 24, [](int32_t x, int32_t y, int32_t channel) {
        return channel == 0 ? x : channel == 1 ? y : 7;
    });
}

using Curve = std::array<uint8_t, 256>;
// The parameters keep just a pointer to the curve, so these must outlive every call that uses
// them.
const Curve kRising = TableOf([](int32_t i) { return i; });
const Curve kFalling = TableOf([](int32_t i) { return 255 - i; });
const Curve kFolded = TableOf([](int32_t i) { return std::min(i, 255 - i); });

} // namespace

TEST(Distortions, TheMirrorFollowsItsCurve) {
    const Image places = Places(41, 30);
    const auto mirrored = [&](int32_t mode, const Curve& curve) {
        return ImageOf(CallOf(zopZelicMirror, {mode, curve.data(), 0})(places.ToLayer(), nullptr, nullptr));
    };
    // The rising curve returns its input. The lead is then 0, which means a scale of 1 or no turn,
    // and columns and rows map to themselves.
    for (int32_t mode : {kMirrorColumns, kMirrorRows, kMirrorMagnify, kMirrorTurn})
        EXPECT_EQ(mirrored(mode, kRising), places) << mode;
    // The last column is 40, so column 3 reads 40 - 3 = 37; below, row 5 of 30 reads 29 - 5 = 24.
    EXPECT_THAT(mirrored(kMirrorColumns, kFalling).Pixel(3, 5), ElementsAre(37, 5, 7));
    EXPECT_THAT(mirrored(kMirrorRows, kFalling).Pixel(3, 5), ElementsAre(3, 24, 7));
}

TEST(Distortions, TheRibbonIsWhiteAndTransparentOutsideItsBand) {
    // No waves and an amplitude of 40 percent of three quarters of 20 rows shift the picture by 6.
    // Row 0 shows row 6, and from row 14 on nothing is left to show.
    const OwnedLayer ribbon =
        Made(CallOf(zopRibbon, {0, 40})(Places(10, 20).ToLayer({5, -7}), nullptr, nullptr));
    EXPECT_THAT(Image(ribbon).Pixel(4, 0), ElementsAre(4, 6, 7));
    EXPECT_THAT(Image(ribbon).Pixel(4, 14), ElementsAre(255, 255, 255));
    EXPECT_EQ(Image(MaskOf(ribbon)),
              Image(10, 20, 8, [](int32_t, int32_t y, int32_t) { return y < 14 ? 255 : 0; }));
    // The mask must lie where the layer lies, which a layer at the origin might not reveal.
    EXPECT_EQ(EdgesOf(RectOf(MaskOf(ribbon))), EdgesOf(RectOf(ribbon)));
}

TEST(Distortions, RadialOnesMoveOnlyWhatIsInTheEllipse) {
    const OwnedLayer layer = Places(201, 201).ToLayer({4, 4});
    // The centre is (100, 100), so the pixel tested is 50 to its right. Both whirls read at the
    // same distance: (130, 60) is 30 and 40 away, again 50. The sphere and the quarter turn get
    // amount 1 because they must ignore it.
    const struct {
        OperationWith<const RadialParams> operation;
        RadialParams params;
        Samples halfwayRight; // where the pixel (150, 100) comes from
    } cases[] = {{zopBulge, {100, kRadialBulged}, {117, 100, 7}},
                 {zopPinch, {100, kRadialPinched}, {176, 100, 7}},
                 {zopBubble, {1, kRadialSphere}, {133, 100, 7}},
                 {zopWhirl, {50, kWhirlAtRim}, {100, 50, 7}},
                 {zopWhirl, {1, kWhirlQuarterTurn}, {130, 60, 7}}};
    for (const auto& c : cases) {
        const Image result = ImageOf(c.operation(layer, &c.params, nullptr, nullptr));
        EXPECT_EQ(result.Pixel(150, 100), c.halfwayRight);
        // 90 and 80 from the centre make about 120, outside the ellipse, so this pixel stays.
        EXPECT_THAT(result.Pixel(190, 20), ElementsAre(190, 20, 7));
    }
}

TEST(Distortions, DoNotDependOnTheBlocks) {
    // Neighbouring pixels of noise differ, so a source that is off by one shows up. The same
    // picture is laid out in two ways, and the results must match exactly.
    const Image source(NoiseLayer({0, 0, 300, 280}, 24));
    for (const OperationCall& call :
         {CallOf(zopWhirl, {100, kWhirlAtRim}), CallOf(zopTwist, {80, 3}), CallOf(zopRipple, {100}),
          CallOf(zopWrinkle, {100, 0x102030}), CallOf(zopLens, {-100, 100}), OperationCall(zopStretch)})
        EXPECT_EQ(ImageOf(call(source.ToLayer(), nullptr, nullptr)),
                  ImageOf(call(source.ToLayer({}, {256, 256}), nullptr, nullptr)));
}

TEST(Distortions, KnownValues) {
    const Image places = Places(41, 41);
    EXPECT_EQ(ImageOf(CallOf(zopTwist, {0, 1})(places.ToLayer(), nullptr, nullptr)), places);
    // With an even size the centre falls between pixels, and even amount 0 moves this one.
    EXPECT_THAT(ImageOf(CallOf(zopTwist, {0, 1})(Places(40, 40).ToLayer(), nullptr, nullptr)).Pixel(20, 10),
                ElementsAre(19, 11, 7));
    EXPECT_EQ(ImageOf(CallOf(zopLens, {0, 0})(places.ToLayer(), nullptr, nullptr)), places);
    EXPECT_THAT(ImageOf(CallOf(zopLens, {-100, -100})(places.ToLayer(), nullptr, nullptr)).Pixel(0, 0),
                ElementsAre(0, 0, 0));
    EXPECT_THAT(SamplesOf(zopStretch(RowLayer(8, {10, 200}), nullptr, nullptr)), ElementsAre(199, 199));
    // A COLORREF keeps blue in its third byte, so grey takes 0x5A. At full amount all three pixels
    // come from outside.
    EXPECT_THAT(SamplesOf(CallOf(zopWrinkle, {100, 0x5A0000})(RowLayer(8, {1, 2, 3}), nullptr, nullptr)),
                testing::Each(0x5A));
}

// Pinch shares the range tests of Bubble, being the same operation. Ripple and Lens limit their
// values instead of refusing them, so they get the extreme integers under Limits. An unknown
// profile is accepted too, hence INT32_MIN for Bubble, while an unknown mirror mode is refused.
INSTANTIATE_TEST_SUITE_P(
    Distortions, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("Bubble", kFormats, zopBubble, {50, kRadialSphere})
            .Limits(zopBubble, {{100, INT32_MIN}})
            .Refuses(zopBubble, {{0, 1}, {101, 1}}),
        RowOf("Pinch", kFormats, zopPinch, {70, kRadialPinched}),
        RowOf("Bulge", kFormats, zopBulge, {50, kRadialBulged}).Refuses(zopBulge, {{50, kRadialPinched}}),
        RowOf("Whirl", kFormats, zopWhirl, {50, kWhirlAtCentre})
            .Limits(zopWhirl, {{100, 1}, {100, 3}, {100, 4}}),
        RowOf("Twist", kFormats, zopTwist, {40, 3})
            .Limits(zopTwist, {{-100, 20}})
            .Refuses(zopTwist, {{101, 1}, {-101, 1}, {0, 0}, {0, 21}}),
        RowOf("Ripple", kFormats, zopRipple, {60}).Limits(zopRipple, {{INT32_MIN}, {INT32_MAX}}),
        RowOf("Wrinkle", kFormats, zopWrinkle, {60, 0xFFFFFF}).Refuses(zopWrinkle, {{0, 0}, {101, 0}}),
        RowOf("Lens", kColor24, zopLens, {-60, -60}).Limits(zopLens, {{INT32_MIN, INT32_MAX}}),
        RowOf("Ribbon", kFormats, zopRibbon, {30, 25})
            .Limits(zopRibbon, {{0, 0}, {100, 100}})
            .Refuses(zopRibbon, {{-1, 0}, {0, 101}}),
        RowOf("ZelicMirror", kFormats, zopZelicMirror, {kMirrorColumns, kFolded.data(), 0})
            .Limits(zopZelicMirror,
                    {{1, kFalling.data(), 8}, {2, kFalling.data(), 0}, {3, kFalling.data(), 0}})
            .Refuses(zopZelicMirror, {{4, kRising.data(), 0}, {0, nullptr, 0}, {0, kRising.data(), 9}}),
        RowOf("Stretch", kFormats, zopStretch),
    }),
    NameOfRow);
