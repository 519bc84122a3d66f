/*
 * Runs the tone and colour operations on small layers and compares the samples that come out,
 * stored blue, green, red for colour. CallOf binds an operation to its parameters and leaves a
 * call that takes a layer, a progress record and an error, so one loop can run them all. Hue
 * turning is checked against a reference written out in the test, and operations that measure the
 * layer get pixel counts chosen to sit at their limits. The table at the end hands each operation
 * to the shared suite EveryOperation with its formats and extreme parameters.
 */
#include "ops/adjust/adjust.h"
#include "ops/adjust/illuminants.h"
#include "ops/frame/color_models.h"
#include "ops/test_operations.h"

#include <cmath>

namespace {

// The formats with one byte for each sample, as flags that the table at the end combines with
// others.
constexpr uint32_t kBytes = kGrey8 | kColor24;
constexpr int32_t kMin = INT32_MIN, kMax = INT32_MAX;
// kPlain maps each value to itself. kLifted stretches 10 to 200 over the full range with gamma 2:
// 105 lies halfway, the square root of 0.5 is 0.707, and times 255 that gives 180.
constexpr LevelsParams kPlain{0, 255, 1, 0, 255}, kLifted{10, 200, 2, 0, 255};

using FourLevels = std::array<LevelsParams, 4>;
using Tint = std::array<uint8_t, 3>;

// zopLevels reads four records through a bare pointer. Taking the array as a whole fixes that
// count, and a null is passed on so that the operation itself meets it.
ZelLayer* Levels(ZelLayer* layer, const FourLevels* params, FilterProgress* progress, int32_t* error) {
    return zopLevels(layer, params ? params->data() : nullptr, progress, error);
}

ZelLayer* ColorTone(ZelLayer* layer, const Tint* tint, FilterProgress* progress, int32_t* error) {
    return zopColorTone(layer, tint ? tint->data() : nullptr, progress, error);
}

struct Example {
    const char* name;
    OperationCall call;
    int32_t bits;
    Samples before, after;
};

// So many of each pixel, in one row.
OwnedLayer LayerOf(int32_t bits, const std::vector<std::pair<int32_t, Samples>>& pixels) {
    // The count of each pixel sets the layer's histogram, and the order of the list tells at which
    // x each colour starts.
    Samples row;
    for (const auto& [count, pixel] : pixels)
        for (int32_t i = 0; i < count; ++i)
            row.insert(row.end(), pixel.begin(), pixel.end());
    return RowLayer(bits, row);
}

} // namespace

TEST(Adjustments, KnownValues) {
    // Exposure 50 moves 100 half of the way to 255, and 177.5 is cut to 177. Saturation 50 halves
    // each distance to the largest sample, so 0 beside 200 becomes 100; -50 widens it by half, so
    // 20 would fall to -70 and stops at 0. Four levels lie 85 apart, which puts 42 at 0 and 43 at
    // 85. Stretching all channels together over 50 to 150 takes 60 to 25.5, rounded to 26;
    // stretched separately, each channel has two values, which become 0 and 255.
    const Example examples[] = {
        {"no change", CallOf(zopBriAndCont, {0, 0, 0}), 8, {0, 1, 7, 255}, {0, 1, 7, 255}},
        {"brighter", CallOf(zopBriAndCont, {64, 0, 0}), 8, {0, 137, 188, 255}, {0, 167, 217, 255}},
        {"darker", CallOf(zopBriAndCont, {-65, 0, 0}), 8, {0, 137, 188, 255}, {0, 110, 157, 255}},
        {"contrast", CallOf(zopBriAndCont, {0, 128, 0}), 8, {0, 64, 128, 192, 255}, {0, 32, 128, 224, 255}},
        {"deep contrast",
         CallOf(zopBriAndCont, {0, 128, 0}),
         48,
         {16384, 32768, 49152},
         {8192, 32768, 57344}},
        {"exposure", CallOf(zopExposure, 50), 24, {0, 100, 255}, {127, 177, 255}},
        {"midtones", CallOf(zopColorBalance, {100, 0, -100, 1, 0}), 24, {127, 127, 127}, {61, 127, 193}},
        {"shadows", CallOf(zopColorBalance, {-50, 0, 50, 0, 0}), 24, {63, 63, 63}, {87, 63, 14}},
        {"highlights", CallOf(zopColorBalance, {-50, 0, 50, 2, 0}), 24, {191, 191, 191}, {240, 191, 167}},
        {"same lightness", CallOf(zopColorBalance, {100, 0, 0, 1, 1}), 24, {127, 127, 127}, {83, 83, 170}},
        {"duotone",
         CallOf(ColorTone, {255, 0, 0}),
         24,
         {128, 128, 128, 255, 255, 255},
         {110, 110, 172, 255, 255, 255}},
        {"hue", CallOf(zopHueAndSaturation, {120, 0}), 24, {0, 0, 255, 9, 9, 9}, {0, 255, 0, 9, 9, 9}},
        {"deep hue", CallOf(zopHueAndSaturation, {-30, 0}), 48, {0, 0, 60000}, {30000, 0, 60000}},
        {"towards grey", CallOf(zopHueAndSaturation, {0, 50}), 24, {0, 100, 200}, {100, 150, 200}},
        {"from grey", CallOf(zopHueAndSaturation, {0, -50}), 24, {20, 100, 200}, {0, 50, 200}},
        {"cool", zopCool, 24, {10, 128, 215}, {215, 92, 10}},
        {"sepia", zopSepia, 24, {0, 128, 255}, {0, 58, 255}},
        {"levels",
         CallOf(Levels, {kLifted, kPlain, kPlain, kPlain}),
         8,
         {10, 11, 105, 199, 200},
         {0, 18, 180, 254, 255}},
        {"blue levels",
         CallOf(Levels, {kPlain, kLifted, kPlain, kPlain}),
         24,
         {105, 105, 105},
         {180, 105, 105}},
        {"logarithm", zopLogarithm, 8, {0, 1, 15, 255}, {0, 32, 128, 255}},
        {"negative", zopNegative, 16, {0, 1000}, {65535, 64535}},
        {"threshold", CallOf(zopThreshold, -5), 8, {0, 1}, {0, 255}},
        {"colour threshold", CallOf(zopThreshold, 100), 24, {0, 170, 0, 1, 170, 0}, {0, 0, 0, 255, 255, 255}},
        {"highlights up", CallOf(zopToneAdjustment, {20, 0, 0, 0}), 8, {100, 235}, {109, 255}},
        {"red midtones",
         CallOf(zopToneAdjustment, {0, 100, 0, kChannelRed}),
         24,
         {64, 64, 64},
         {64, 64, 119}},
        {"solarization", zopSolarization, 8, {127, 128, 255}, {127, 127, 0}},
        {"four levels", CallOf(zopColorReduction, {4, 0}), 24, {42, 43, 230}, {0, 85, 255}},
        {"one level", CallOf(zopColorReduction, {1, kChannelBlue}), 24, {1, 2, 3}, {255, 2, 3}},
        {"no channel", CallOf(zopColorReduction, {1, 9}), 24, {1, 2, 3}, {1, 2, 3}},
        {"neutral light", CallOf(zopWhiteBalence, {0, 0, 0, nullptr}), 24, {6, 7, 25}, {0, 13, 22}},
        {"cloudy", CallOf(zopWhiteBalence, {3, 0, 0, nullptr}), 24, {128, 128, 128}, {127, 146, 159}},
        {"contrast of all", zopAutoContrast, 24, {50, 60, 70, 130, 140, 150}, {0, 26, 51, 204, 230, 255}},
        {"level of each", zopAutoLevel, 24, {50, 60, 70, 130, 140, 150}, {0, 0, 0, 255, 255, 255}},
        {"equalised", zopEqualization, 8, {5, 6, 6, 200}, {0, 51, 51, 153}},
        {"exposed more", zopAutoExposure, 8, {0, 30, 100}, {0, 86, 236}},
        {"exposed less", zopAutoExposure, 8, {0, 100, 255}, {0, 97, 255}},
        {"colours exposed less", zopAutoExposure, 24, {100, 200, 255}, {97, 195, 249}},
    };
    // Progress and error are null throughout, so each example also shows that its operation works
    // without them.
    for (const Example& example : examples)
        EXPECT_EQ(SamplesOf(example.call(RowLayer(example.bits, example.before), nullptr, nullptr)),
                  example.after)
            << example.name;
}

TEST(Adjustments, DeepBrightnessFollowsTheSameCurve) {
    const OperationCall brighter = CallOf(zopBriAndCont, {64, 0, 0});
    // 257 spreads a byte over 16 bits, as 255 * 257 is 65535. The 8-bit curve takes 188 to 217;
    // the deep one may land between byte steps, so anything within one step of 217 is accepted,
    // while both ends have to stay exact.
    EXPECT_THAT(SamplesOf(brighter(RowLayer(16, {0, 188 * 257, 65535}), nullptr, nullptr)),
                ElementsAre(0, testing::AllOf(testing::Gt(216 * 257), testing::Lt(218 * 257)), 65535));
}

TEST(HueAndSaturation, TurnsEveryColourThroughItsSextants) {
    const auto turned = [](Rgb color, int32_t degrees) {
        // Hue is counted in degrees times range, which keeps it a whole number without dividing.
        // One sextant is then 60 * range, and the full circle six of them.
        const int32_t max = Largest(color), range = max - Smallest(color), sextant = 60 * range;
        // Grey has no hue, and its range of 0 would make the remainders below divide by zero.
        if (range == 0)
            return color;
        // The largest channel picks the third of the circle, and the difference of the other two
        // gives the place around its middle. With red largest and more blue than green the result
        // is negative.
        int32_t hue = color.red == max     ? 60 * (color.green - color.blue)
                      : color.green == max ? 60 * (color.blue - color.red) + 2 * sextant
                                           : 60 * (color.red - color.green) + 4 * sextant;
        // The remainder of a negative number is negative in C++, so a full circle is added first.
        // The lowest case, one sextant below red turned by -180 degrees, is -4 sextants and
        // becomes 2.
        hue = (hue + degrees * range + 6 * sextant) % (6 * sextant);
        // How far the middle channel lies under the largest, times 60. It falls through odd
        // sextants and rises through even ones. With range 200 at 30 degrees, hue is 6000 of
        // 12000, so below is 6000 and the channel lies 100 under the maximum; the added 30 rounds
        // to nearest.
        const int32_t below = hue / sextant % 2 ? hue % sextant : sextant - hue % sextant;
        return ColorInSextant(hue / sextant, max, max - (below + 30) / 60, max - range);
    };
    for (int32_t bits : {24, 48})
        for (int32_t degrees : {-180, -77, 1, 130, 180}) {
            const OwnedLayer layer = NoiseLayer({0, 0, 60, 30}, bits);
            const Image before(layer);
            EXPECT_EQ(ImageOf(CallOf(zopHueAndSaturation, {degrees, 0})(layer, nullptr, nullptr)),
                      Image(60, 30, bits, [&](int32_t x, int32_t y, int32_t channel) {
                          // Without a channel, before gives the first sample, which is blue.
                          const Rgb color =
                              turned({before(x, y, kRed), before(x, y, kGreen), before(x, y)}, degrees);
                          return Samples{color.blue, color.green, color.red}[channel];
                      }));
        }
}

TEST(Stretching, IgnoresHalfAPercentAtEachEndAndFailsOnAFlatLayer) {
    // Of 1000 pixels, the five 3s are exactly half a percent and are ignored, so 54 becomes black
    // as well. The seven 255s are more than that: were they ignored too, 154 would be the top and
    // come out as 255 instead of 128. Pixel 5 is the first 54, and pixel 500 is a 154.
    const OwnedLayer layer = LayerOf(8, {{5, {3}}, {494, {54}}, {494, {154}}, {7, {255}}});
    const Image stretched = ImageOf(zopAutoContrast(layer, nullptr, nullptr));
    EXPECT_THAT((Samples{stretched(0, 0), stretched(5, 0), stretched(500, 0)}), ElementsAre(0, 0, 128));
    int32_t error = 0;
    // One single value leaves no range to stretch, which gives null and a code instead of a copy.
    EXPECT_EQ(zopAutoLevel(LayerOf(8, {{9, {50}}}), nullptr, &error), nullptr);
    EXPECT_EQ(error, kFilterFailed);
}

TEST(AutoColor, MakesTheFrequentColourNearestToGreyGrey) {
    // The green is more than twice as frequent but far from grey, so the rarer, nearly grey colour
    // is the one that gets neutral.
    const OwnedLayer cast = LayerOf(24, {{400, {110, 120, 140}}, {900, {20, 180, 40}}});
    EXPECT_THAT(ImageOf(zopAutoColor(cast, nullptr, nullptr)).Pixel(0, 0), ElementsAre(124, 125, 124));
    // The same colour fills this layer, yet 90 pixels are too few to judge by, and the layer comes
    // back unchanged.
    const OwnedLayer tooFew = LayerOf(24, {{90, {110, 120, 140}}});
    EXPECT_EQ(ImageOf(zopAutoColor(tooFew, nullptr, nullptr)), Image(tooFew));
}

TEST(WhiteBalance, EstimatesTheLightAndTellsWhichItUsed) {
    EXPECT_EQ(IlluminantOfGains({1, 1, 1}), kNeutralLight);
    int32_t used[2];
    // The operation writes through this pointer, temperature first and then tint, so each call
    // below replaces what the one before it left in used.
    const WhiteBalanceParams estimate{kWhiteBalanceEstimated, 0, 0, used};
    const Samples bluish{160, 150, 140};
    const Image image(130, 130, kPixel24, [&](int32_t, int32_t, int32_t channel) { return bluish[channel]; });
    const Samples pixel = ImageOf(zopWhiteBalence(image.ToLayer(), &estimate, nullptr, nullptr)).Pixel(0, 0);
    // Bluish light has a high colour temperature, so the estimate has to lie above 5500; taking
    // the cast away brings the three samples within 2 of each other.
    EXPECT_GT(used[0], 5500);
    EXPECT_LE(std::ranges::max(pixel) - std::ranges::min(pixel), 2);

    // The same colour in a single pixel is too little for an estimate, and the fixed light of 5000
    // and 10 is used instead.
    ImageOf(zopWhiteBalence(RowLayer(24, bluish), &estimate, nullptr, nullptr));
    EXPECT_THAT(used, ElementsAre(5000, 10));
    ImageOf(
        CallOf(zopWhiteBalence, {kWhiteBalanceCustom, 1, 999, used})(RowLayer(24, bluish), nullptr, nullptr));
    // What is stored are the limited values, not those passed in: 1 is raised to 2000 and 999
    // lowered to 150.
    EXPECT_THAT(used, ElementsAre(2000, 150));
}

// Each row names the formats that its operation takes and a typical set of parameters. Limits adds
// extremes that have to be survived: INT32_MIN has no positive counterpart in 32 bits, and a gamma
// of 0, NAN or 1e-310, whose reciprocal is beyond a double, must not spoil the table. Refuses
// lists what has to be rejected. With changes one expectation, as for white balance, which can't
// be cancelled, or the two stretching operations, which need contrast in the layer. A new
// operation needs a row here to get these shared checks.
INSTANTIATE_TEST_SUITE_P(
    Adjustments, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("BriAndCont", kBytes | kGrey16 | kColor48, zopBriAndCont, {50, 60, 0})
            .Limits(zopBriAndCont, {{INT16_MIN, INT16_MAX, 0}, {INT16_MAX, INT16_MIN, 0}}),
        RowOf("Exposure", kBytes, zopExposure, 30).Refuses(zopExposure, {-1, 101}),
        RowOf("ColorBalance", kColor24, zopColorBalance, {60, 0, -40, kToneMidtones, 1})
            .Limits(zopColorBalance, {{kMin, kMax, kMin, kMax, 0}}),
        RowOf("ColorTone", kColor24, ColorTone, {0, 160, 255}),
        RowOf("HueAndSaturation", kColor24 | kColor48, zopHueAndSaturation, {90, -40})
            .Limits(zopHueAndSaturation, {{kMin, kMax}, {kMax, kMin}, {0, 0}})
            .With(&OperationRow::stores, Stores::kFailures),
        RowOf("Cool", kColor24, zopCool),
        RowOf("Sepia", kColor24, zopSepia),
        RowOf("WhiteBalance", kColor24, zopWhiteBalence, {kWhiteBalanceShade, 0, 0, nullptr})
            .Limits(zopWhiteBalence,
                    {{8, kMin, kMin, nullptr}, {8, kMin, kMax, nullptr}, {8, kMax, kMax, nullptr}})
            .Refuses(zopWhiteBalence, {{-1, 0, 0, nullptr}, {9, 0, 0, nullptr}})
            .With(&OperationRow::cancels, false),
        RowOf("Levels", kBytes, Levels, {kLifted, kPlain, kPlain, kPlain})
            .Limits(Levels,
                    {{{{kMin, kMax, 0, kMin, kMax}, {kMax, kMin, NAN, 0, 0}, {0, 9, 1e-310, 9, 0}, kPlain}}}),
        RowOf("Logarithm", kBytes | kPalette8, zopLogarithm),
        RowOf("Negative", kBytes | kGrey16 | kColor48, zopNegative),
        RowOf("Threshold", kBytes, zopThreshold, 120).Limits(zopThreshold, {kMin, kMax}),
        RowOf("ToneAdjustment", kBytes, zopToneAdjustment, {20, 40, -20, kChannelAll})
            .Limits(zopToneAdjustment, {{kMin, kMin, kMax, kMin}, {kMax, kMax, kMin, kMax}}),
        RowOf("Solarization", kBytes, zopSolarization),
        RowOf("ColorReduction", kColor24, zopColorReduction, {4, kChannelAll})
            .Limits(zopColorReduction, {{kMin, kMin}, {kMax, 0}}),
        RowOf("AutoColor", kColor24, zopAutoColor),
        RowOf("AutoContrast", kBytes, zopAutoContrast).With(&OperationRow::needsContrast, true),
        RowOf("AutoLevel", kBytes, zopAutoLevel).With(&OperationRow::needsContrast, true),
        RowOf("Equalization", kBytes, zopEqualization),
        RowOf("AutoExposure", kBytes, zopAutoExposure),
    }),
    NameOfRow);
