/*
 * Checks the paintings and the weather effects on small made-up layers whose results can be worked
 * out by hand, and the glass window and the mirrored blur directly. ResultOf runs an operation
 * with its parameters and gives the picture to compare. The suite at the end puts the operations
 * through the common checks, with ordinary, extreme and refused parameters. Weave supplies the
 * texture for both the texture test and that suite, and MeltOrFail fits zopMelt to the suite's
 * idea of a cancel.
 */
#include "ops/frame/effects.h"
#include "ops/painting/glass_window.h"
#include "ops/painting/mirrored_box.h"
#include "ops/painting/painting.h"
#include "ops/test_operations.h"

#include <cmath>

namespace {

// Six by five, darker in each column.
BlockRecord* Weave(int32_t bits) {
    // Static, as the records returned point into these bytes. Both records share them: the grey
    // one uses the first 30, the coloured one 90.
    static uint8_t bytes[6 * 5 * kChannels];
    static BlockRecord grey{1, bytes, {0, 0, 6, 5}, 8, 0}, color{1, bytes, {0, 0, 6, 5}, 24, 0};
    // In 24 bits a run of six bytes spans two pixels, so the columns alternate between the colours
    // 178, 158, 138 and 118, 98, 78.
    for (size_t i = 0; i < sizeof(bytes); ++i)
        bytes[i] = static_cast<uint8_t>(178 - 20 * (i % 6));
    return bits == 8 ? &grey : &color;
}

// An early cancel of this one counts as a refusal.
ZelLayer* MeltOrFail(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
    ZelLayer* result = zopMelt(layer, amount, progress, error);
    // Calls without a progress keep kFilterArgument, so refused parameters can still be told
    // there. With a progress, error is read and must not be null.
    if (progress && *error == kFilterArgument)
        *error = kFilterFailed;
    return result;
}

} // namespace

TEST(Paintings, PastelStrokesOnlyAtClearDifferences) {
    for (int32_t difference : {10, 11}) {
        // The columns alternate between 120 and 120 + difference, and strokes begin at a
        // difference of 11. With 10 nothing but the toning may show.
        const Image stripes(40, 40, 8, [&](int32_t x, int32_t, int32_t) { return 120 + x % 2 * difference; });
        // Amount 25 is limited to 20, and the toning is then (60 - 20) / 60, or two thirds.
        const Image toned(40, 40, 8, [&](int32_t x, int32_t y, int32_t) { return stripes(x, y) * 2 / 3; });
        EXPECT_EQ(ResultOf(zopPastel, 25, stripes.ToLayer()) == toned, difference == 10);
    }
}

TEST(Paintings, GlassChoosesItsWindowBySize) {
    // The cell size stays at 50, so a change in the number of panes comes from the size of the
    // layer.
    const struct {
        SIZE size;
        int32_t panes;
    } cases[] = {{{100, 100}, 2}, {{300, 200}, 3}, {{300, 300}, 7}, {{1000, 200}, 7}, {{640, 480}, 21}};
    for (const auto& c : cases) {
        int32_t panes = 0;
        DesignWindow(c.size, 50)->ForPanes(RectAt({}, c.size), [&](auto, auto) { ++panes; });
        EXPECT_EQ(panes, c.panes) << c.size.cx;
    }
}

TEST(Paintings, GlassFindsEveryPaneAndLeadNearABlock) {
    const RECT all{0, 0, 500, 400};
    for (int32_t cellSize : {2, 9, 40}) {
        const auto window = DesignWindow({all.right, all.bottom}, cellSize);
        for (const RECT& block : CellsOf(all, {128, 96})) {
            // Counts what meets the block among the leads and triangles reported for an area.
            // Asking for the block alone must find as many as asking for the whole window, or a
            // pane or lead would break off at a block's border.
            const auto meeting = [&](const RECT& area) {
                int32_t count = 0;
                const auto add = [&](POINT a, POINT b) {
                    // Shapes reported without touching the block are not counted, so a window may
                    // report more than needed but not less.
                    count += !IsEmpty(Intersect(RectSpanning(a, b), block));
                };
                window->ForLeads(area, add);
                window->ForPanes(area, [&](auto, auto shape) {
                    for (const Triangle& triangle : shape)
                        add(triangle.a, triangle.c);
                });
                return count;
            };
            EXPECT_EQ(meeting(block), meeting(all));
        }
    }
}

TEST(Paintings, GlassHasLeadsAndLight) {
    const Image window =
        ResultOf(zopStainedGlass, {50, 7, 0x0000FF, 10}, FlatImage(101, 101, 24, 40).ToLayer());
    // The lead colour 0x0000FF is red, and samples are stored blue first.
    EXPECT_THAT(window.Pixel(90, 10), ElementsAre(0, 0, 255));
    // The corner lies outside the octagon of light and keeps its 40.
    EXPECT_THAT(window.Pixel(2, 2), ElementsAre(40, 40, 40));
    // This is 20 rows above the centre, and the light reaches 50: (1 - 20 / 50) * 255 = 153, and
    // 40 + 153 = 193.
    EXPECT_THAT(window.Pixel(50, 30), ElementsAre(193, 193, 193));
}

TEST(Paintings, TextureIsLaidInThreeDirections) {
    const OwnedLayer layer = FlatImage(8, 1, 8, 100).ToLayer();
    const auto printed = [&](int32_t direction, double scale) {
        return ResultOf(zopTexture, {Weave(8), direction, scale, 100}, layer).samples;
    };
    // The samples are 228 less those of the texture, as in 228 - 178 = 50, and start again after
    // its six columns.
    EXPECT_THAT(printed(kTextureUpright, 100), ElementsAre(50, 70, 90, 110, 130, 150, 50, 70));
    // Half of six columns is three, so the row starts with the fourth value, 110.
    EXPECT_THAT(printed(kTextureShifted, 100), ElementsAre(110, 130, 150, 50, 70, 90, 110, 130));
    EXPECT_THAT(printed(kTextureTurned, 100), ElementsAre(150, 130, 110, 90, 70, 50, 150, 130));
    // At 50 percent the six columns shrink to three.
    EXPECT_THAT(printed(kTextureUpright, 50), ElementsAre(50, 100, 150, 50, 100, 150, 50, 100));
    EXPECT_GT(printed(kTextureUpright, 400)[0], 80); // the seam is smoothed

    int32_t error = 0;
    EXPECT_EQ(CallOf(zopTexture, {nullptr, 1, 100, 50})(layer, nullptr, &error), nullptr);
    EXPECT_EQ(error, kFilterFormat);
}

TEST(Paintings, WaterColorDarkensAndDropsSpecks) {
    EXPECT_THAT(ResultOf(zopWaterColor, {1, 3}, RowLayer(24, {128, 128, 128, 128, 128, 250})).samples,
                ElementsAre(64, 64, 64, 128, 128, 250));
    for (int32_t bits : {8, 24}) {
        // The specks stand 7 pixels apart both ways, so a square of 7 by 7, which is what radius 3
        // spans, holds no more than one of them among its 49 pixels.
        const Image speckled(
            50, 40, bits, [](int32_t x, int32_t y, int32_t) { return x % 7 == 3 && y % 7 == 5 ? 240 : 90; });
        EXPECT_EQ(ResultOf(zopWaterColor, {3, 0}, speckled.ToLayer()), FlatImage(50, 40, bits, 90));
    }
}

TEST(Paintings, WaterColorMakesNoStripes) {
    // Both greys fall into one bin, which shows their mean.
    const Image checks(50, 40, 24, [](int32_t x, int32_t y, int32_t) { return (x + y) % 2 ? 98 : 118; });
    const Image flat = ResultOf(zopWaterColor, {4, 0}, checks.ToLayer({}, {256, 256}));
    // Ten columns at either side are left out, to keep the edges of the layer out of the
    // comparison.
    for (int32_t x = 10; x < 40; ++x)
        EXPECT_NEAR(flat(x, 20), 108, 2) << x;

    // A step rings for a pixel, not along the row.
    const Image step(50, 9, 24, [](int32_t x, int32_t, int32_t) { return x < 10 ? 40 : 200; });
    const Image sharp = ResultOf(zopWaterColor, {1, 0}, step.ToLayer({}, {256, 256}));
    EXPECT_THAT((Samples{sharp(8, 4), sharp(9, 4), sharp(10, 4), sharp(11, 4), sharp(12, 4)}),
                ElementsAre(40, 0, 255, 200, 200));
}

TEST(Paintings, BoxMeansMirrorTheEdges) {
    const OwnedLayer row = RowLayer(8, {0, 30, 90, 200});
    // The first mean is (30 + 0 + 30) / 3 = 20, the last (90 + 200 + 90) / 3 = 126. The layer has
    // one row, which is counted three times and changes no mean.
    EXPECT_THAT(Image(MirroredBoxMeans(row, 3, Mirror::kAboutEdgePixel, EmptyCells::kStayEmpty, {})).samples,
                ElementsAre(20, 40, 106, 126));
    // Here the edge pixel itself is repeated: (0 + 0 + 30) / 3 = 10 and (90 + 200 + 200) / 3 =
    // 163.
    EXPECT_THAT(Image(MirroredBoxMeans(row, 3, Mirror::kBeyondEdgePixel, EmptyCells::kStayEmpty, {})).samples,
                ElementsAre(10, 40, 106, 163));

    const Image noise(NoiseLayer({0, 0, 60, 50}, 24));
    // A blendBack of 255 leaves no stroke, so what remains of the frost must be the plain blur
    // with its crystal size, 30.
    EXPECT_EQ(ResultOf(zopFrost, {30, 5, 50, 255}, noise.ToLayer()),
              Image(MirroredBoxMeans(noise.ToLayer({}, {256, 256}), 30, Mirror::kBeyondEdgePixel,
                                     EmptyCells::kStayEmpty, {})));
}

TEST(Paintings, WetBrushBendsTheBrightness) {
    // A flat layer looks the same after a blur, so the values show brightness and contrast alone.
    // Even the neutral 50 and 50 give 99 for 100, so they are not an exact copy.
    const struct {
        int32_t brightness, contrast, value;
    } cases[] = {{50, 50, 99}, {50, 0, 127}, {50, 100, 0}, {100, 50, 142}};
    for (const auto& c : cases)
        EXPECT_EQ(ResultOf(zopWetBrush, {10, c.brightness, c.contrast}, FlatImage(30, 30, 24, 100).ToLayer()),
                  FlatImage(30, 30, 24, c.value));

    // The hue is rounded to whole degrees on the way, and not alike for red and blue.
    const Image pink(30, 30, 24, [](int32_t, int32_t, int32_t c) { return Samples{150, 100, 200}[c]; });
    EXPECT_THAT(ResultOf(zopWetBrush, {10, 50, 50}, pink.ToLayer()).Pixel(5, 5), ElementsAre(147, 99, 199));
}

TEST(Weather, MeltLetsBrightPixelsClimbBelowTheFirstRow) {
    const Image ramp(4, 50, 8, [](int32_t, int32_t y, int32_t) { return y; });
    Image melted = ResultOf(zopMelt, 100, ramp.ToLayer());
    EXPECT_EQ(melted(2, 0), 0);
    // More than 40 means that a pixel from the last nine rows has climbed to the second.
    EXPECT_GT(melted(2, 1), 40);
    // Sorted, the samples must be the ramp again: melting moves pixels about but neither loses nor
    // doubles one.
    std::ranges::sort(melted.samples);
    EXPECT_EQ(melted, ramp);
}

TEST(Weather, KnownValues) {
    EXPECT_THAT(SamplesOf(zopMoonLight(RowLayer(24, {255, 255, 255, 0, 0, 0}), nullptr, nullptr)),
                ElementsAre(239, 206, 167, 0, 0, 0));
    const OwnedLayer greys = RowLayer(8, {20, 50, 150, 200, 220});
    // The range is 200 and amount 50 takes a quarter of it, 50. Values above 220 - 50 + 1 = 171
    // turn white, or in the dark mode those below 20 + 50 - 1 = 69.
    EXPECT_THAT(ResultOf(zopSnow, {50, kSnowOnBright}, greys).samples, ElementsAre(20, 50, 150, 255, 255));
    EXPECT_THAT(ResultOf(zopSnow, {50, kSnowOnDark}, greys).samples, ElementsAre(255, 255, 150, 200, 220));
    EXPECT_EQ(ResultOf(zopSnow, {0, kSnowOnDark}, greys), Image(greys));

    const OwnedLayer noise = NoiseLayer({0, 0, 40, 30}, 24);
    // The scatter is seeded from the size, so two runs must agree.
    EXPECT_EQ(ResultOf(zopSplash, 9, noise), ResultOf(zopSplash, 9, noise));
}

TEST(Weather, WindBlowsLightOneWayAndStopsAtJumps) {
    // The right half is the brighter one, so a leftward wind alone can carry light into the dark.
    // A rise of 100 is still blown, 101 is not.
    const auto edge = [](int32_t rise) {
        return Image(60, 20, 8, [=](int32_t x, int32_t, int32_t) { return x < 30 ? 50 : 50 + rise; });
    };
    EXPECT_NE(ResultOf(zopWind, {kWindLeftwards, kWindGale}, edge(100).ToLayer()), edge(100));
    EXPECT_EQ(ResultOf(zopWind, {kWindRightwards, kWindGale}, edge(100).ToLayer()), edge(100));
    EXPECT_EQ(ResultOf(zopWind, {kWindLeftwards, kWindGale}, edge(101).ToLayer()), edge(101));
}

// The paintings limit their values, so the extremes of int32_t stand among their Limits. The
// weather effects refuse, so they get values just outside their ranges. Melt goes through
// MeltOrFail for the common checks, but its limits and refusals call zopMelt itself.
INSTANTIATE_TEST_SUITE_P(
    Paintings, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("Pastel", kEffectFormats, zopPastel, 5).Limits(zopPastel, {INT32_MIN, INT32_MAX}),
        RowOf("StainedGlass", kColor24, zopStainedGlass, {12, 3, 0x202020, 3})
            .Limits(zopStainedGlass, {{INT32_MIN, INT32_MIN, 0, INT32_MIN},
                                      {INT32_MAX, INT32_MAX, 0, INT32_MAX},
                                      {7, 1, 0, 0},
                                      {10, 20, 0, 0}})
            .With(&OperationRow::stores, Stores::kRefusals),
        RowOf("Texture", kEffectFormats, zopTexture, {Weave(8), kTextureUpright, 300, 60})
            .Limits(zopTexture, {{Weave(24), INT32_MIN, NAN, INT32_MIN},
                                 {Weave(24), INT32_MAX, 1e300, INT32_MAX},
                                 {Weave(8), 2, 110, 1}}),
        RowOf("WaterColor", kEffectFormats, zopWaterColor, {3, 1})
            .Limits(zopWaterColor, {{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}}),
        RowOf("WetBrush", kEffectFormats, zopWetBrush, {6, 55, 60})
            .Limits(zopWetBrush, {{INT32_MIN, INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX, INT32_MAX}}),
        RowOf("Frost", kEffectFormats, zopFrost, {3, 3, 20, 60})
            .Limits(zopFrost, {{1, 1, 100, 1}, {100, 100, 100, 255}})
            .Refuses(zopFrost, {{0, 1, 1, 1}, {1, 101, 1, 1}, {1, 1, 1, 256}}),
        RowOf("Melt", kEffectFormats, MeltOrFail, 30).Limits(zopMelt, {1, 100}).Refuses(zopMelt, {0, 101}),
        RowOf("MoonLight", kEffectFormats, zopMoonLight),
        RowOf("Snow", kEffectFormats, zopSnow, {65, kSnowOnBright})
            .Limits(zopSnow, {{100, kSnowOnDark}})
            .Refuses(zopSnow, {{101, 1}, {1, 3}}),
        RowOf("Splash", kEffectFormats, zopSplash, 12)
            .Limits(zopSplash, {1, 100})
            .Refuses(zopSplash, {0, 101}),
        RowOf("Wind", kEffectFormats, zopWind, {kWindLeftwards, kWindGale})
            .Limits(zopWind, {{1, 1}, {1, 3}, {2, 2}, {2, 3}})
            .Refuses(zopWind, {{0, 1}, {1, 4}}),
    }),
    NameOfRow);
