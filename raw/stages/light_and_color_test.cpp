/*
 * Checks the light and colour stages on small synthetic pictures whose results can be worked out
 * by hand. A function of the place fills each picture, a stage rewrites it or fills a second
 * buffer, and the samples are compared exactly or within a tolerance. The fill light and automatic
 * tone tests also go through a ParamRecord, whose dirty flags decide whether a table is rebuilt,
 * so the order of raising flags and calling builders matters there.
 */
#include "raw/stages/auto_tone.h"
#include "raw/stages/box_downscale.h"
#include "raw/stages/color_adjust.h"
#include "raw/stages/fill_light.h"
#include "raw/stages/hsv.h"
#include "raw/stages/test_image.h"
#include "raw/stages/unsharp_mask.h"

#include <gtest/gtest.h>

namespace raw {
namespace {

// Colours are listed blue, green, red, the order of Channel.
TestImage Row(std::vector<TestColor> colors) {
    return TestImage(static_cast<int32_t>(colors.size()), 1, [&](int32_t x, int32_t) { return colors[x]; });
}

TEST(HsvStage, KnownColorsAndTheWayBack) {
    // Hue counts hundredths of a degree, and saturation runs to 16383. For {8000, 4000, 4000} the
    // hue is 240 degrees, so 24000, and the saturation is 4000 / 8000 of 16383, rounded to 8192.
    const std::pair<TestColor, TestColor> cases[] = {{Gray(700), {0, 0, 700}},
                                                     {{0, 0, 16383}, {0, 16383, 16383}},
                                                     {{0, 8000, 8000}, {6000, 16383, 8000}},
                                                     {{8000, 4000, 4000}, {24000, 8192, 8000}},
                                                     {{3000, 0, 6000}, {33000, 16383, 6000}}};
    for (const auto& [color, hsv] : cases) {
        TestImage image = Row({color});
        RgbToHsv16(image.data());
        EXPECT_EQ(image.At(0, 0), hsv);
        HsvToRgb16(image.data());
        EXPECT_EQ(image.At(0, 0), color);
    }
}

TEST(ColorAdjustStage, ChangesOnlyTheClassAndWhatIsAsked) {
    const TestColor red = {0, 0, 8000}, blue = {9001, 4003, 1007};
    // For the red class, index 0 turns the hue, 8 changes the saturation and 16 the brightness. A
    // hue value of 100 brings green up to half of red, which is 30 degrees; -100 does the same
    // with blue.
    const struct {
        int32_t index, value;
        TestColor becomes;
    } cases[] = {{0, 100, {0, 4000, 8000}},
                 {0, -100, {4000, 0, 8000}},
                 {8, -100, Gray(8000)},
                 {16, -500, {0, 0, 4000}}};
    for (const auto& [index, value, becomes] : cases) {
        ColorAdjustment values{};
        values[index] = value;
        EXPECT_TRUE(IsColorAdjustActive(values));
        TestImage image = Row({red, blue, Gray(5000)});
        ApplyColorAdjustment(image.View(), values);
        EXPECT_EQ(image.samples, Row({becomes, blue, Gray(5000)}).samples);
    }
}

TEST(MonoMixStage, WeighsTheChannels) {
    TestImage image = Row({{0, 0, 1024}, {1024, 0, 0}, Gray(16383)});
    // Weights that add up to 0 must leave the picture alone; the results below only fit the
    // untouched samples.
    MonoMixImage(image.View(), 1, -1, 0);
    // The weights come as red, green, blue and are divided by their sum: 1024 * 299 / 1000 gives
    // 306, and 1024 * 114 / 1000 rounds to 117.
    MonoMixImage(image.View(), 299, 587, 114);
    EXPECT_EQ(image.samples, Row({Gray(306), Gray(117), Gray(16383)}).samples);
}

TEST(BoxDownscaleStage, AveragesSignedBlocks) {
    const int16_t plane[] = {9, -4, -8, 10, 9, -4, -8, 20};
    std::array<int16_t, 2> reduced{};
    BoxDownscale16(plane, {4, 2}, 1, 1, 0, 1, reduced.data(), {2, 1}, 1);
    // The first block covers the two middle columns, (-4 - 8 - 4 - 8) / 4 = -6. The second runs
    // over the right edge and averages only what exists, (10 + 20) / 2 = 15.
    EXPECT_EQ(reduced, (std::array<int16_t, 2>{-6, 15}));
    BoxDownscale16(plane, {4, 2}, 2, 1, 0, 1, reduced.data(), {2, 1}, 1);
    EXPECT_EQ(reduced, (std::array<int16_t, 2>{-4, -8}));
}

TEST(UnsharpMaskStage, SteepensAnEdgeAndAWindowEqualsTheWhole) {
    TestImage image(12, 8, [](int32_t x, int32_t) { return Gray(x < 6 ? 4000 : 5600); });
    TestImage window(4, 1, [](int32_t, int32_t) { return Gray(0); });
    // The window shows columns 4 to 7 of row 3. A blur of 1 4 6 4 1 sixteenths fits the numbers:
    // beside the edge the detail is 1600 * 5 / 16 = 500, one pixel further 100. Rounding down
    // makes the two steps -977 and +976.
    UnsharpMaskStage(image.View(), window.View(), 4, 3, SharpeningOf(50, 0));
    // Details of 100 stay below the threshold of 150; those of 500 are added 500 / 256 times.
    EXPECT_EQ(window.samples, Row({Gray(4000), Gray(3023), Gray(6576), Gray(5600)}).samples);
    // Columns 9 to 12 would be needed, but the last is 11.
    EXPECT_EQ(Guarded([&] { UnsharpMaskStage(image.View(), window.View(), 9, 3, SharpeningOf(50, 0)); }),
              kIspBadArgument);
    UnsharpMaskStage(image.View(), image.View(), 0, 0, SharpeningOf(50, 0));
    EXPECT_EQ(image.At(5, 3), Gray(3023));
    // Row 1 is too near the top for a blur reaching two rows, so it keeps its value.
    EXPECT_EQ(image.At(5, 1), Gray(4000));
}

TEST(FillLightStage, LiftsShadowsAndRecoveryLowersHighlights) {
    const TestImage scene(101, 37, [](int32_t x, int32_t) { return Gray(x < 50 ? 100 : 12000); });
    TestImage image = scene;
    std::vector<int16_t> plane(101 * 37);
    // The optional is tested for having a value, so a suggested fill light of 0 would pass too.
    ASSERT_TRUE(ComputeRetinexGain(image.View(), plane.data()));
    ParamRecord record;
    ASSERT_TRUE(record.fillLightTables.Allocate(kGainTableCount * kGainTableSize));
    const auto tableOf = [&](GainTableKind kind) { return GainTable(record.fillLightTables.data(), kind); };
    const int16_t* table = tableOf(kFillLightTable);
    record.Raise(kAllDirty);
    BuildFillLightTable(record, 0);
    BuildFillLightTable(record, 1); // the flag is clear
    // The table pointer stands at the middle of its 65536 entries, because gains from the plane
    // are signed indices.
    EXPECT_EQ(std::count(table + INT16_MIN, table + INT16_MAX + 1, kUnitGain), 65536);
    record.Raise(kFillLightDirty);
    BuildFillLightTable(record, 1);
    EXPECT_EQ(table[INT16_MAX], 967);
    EXPECT_EQ(table[INT16_MIN], 237);
    ApplyGainTable(image.View(), plane.data(), table);
    EXPECT_GT(image.At(5, 9)[0], 200);
    EXPECT_NEAR(image.At(95, 9)[0], 11500, 500);

    for (bool highlights : {false, true}) {
        image = scene;
        record.Raise(kHighlightShadowDirty);
        BuildHighlightShadowTables(record, highlights ? 100 : 0, highlights ? 0 : 100);
        // The plane still fits, since it was computed from the same scene that was just restored.
        RecoverShadows(image.View(), plane.data(), tableOf(kHighlightTable), tableOf(kShadowTable));
        EXPECT_EQ(image.At(5, 9)[0] > 100, !highlights);
        EXPECT_EQ(image.At(95, 9)[0] < 12000, highlights);
    }
}

TEST(FillLightStage, APlainPictureHasOneGainAndADarkOneAsksForLight) {
    // One pixel cannot be halved, so the pyramid has no levels and copies its input; 5 x 3 goes
    // through 3 x 2 to 2 x 1.
    for (Size size : {Size{1, 1}, Size{5, 3}}) {
        TestImage image(size.width, size.height, [](int32_t, int32_t) { return Gray(271); });
        std::vector<int16_t> plane(size.width * size.height);
        // Half the natural logarithm of 737 / 271, the reference level over this one, is 0.5.
        EXPECT_NEAR(*ComputeRetinexGain(image.View(), plane.data()), 0.5, 0.01);
        EXPECT_EQ(plane, std::vector<int16_t>(plane.size(), 512));
    }
}

// Both as the camera saw it and as the default tone curve shows it, middle grey is right.
TEST(AutoToneStage, LeavesTheBrightnessOfAWellExposedPicture) {
    for (const int32_t level : {3000, 6200}) {
        TestImage image = Row({Gray(level)});
        ParamRecord record;
        const PixelBlock preview = {image.data(), {1, 1}};
        record.Raise(kAutoToneDirty);
        ComputeAutoTone(preview, record);
        EXPECT_EQ(record.autoBrightnessValue, 0);
    }
}

TEST(UnsharpMaskStage, ANegativeAmountSoftensAndNeverInverts) {
    TestImage image(9, 9, [](int32_t x, int32_t) { return Gray(x == 4 ? 9000 : 1000); });
    UnsharpMaskStage(image.View(), image.View(), 0, 0, SharpeningOf(-100, 0));
    // At -100 the result is the blur itself: 1000 + 8000 * 6 / 16 = 4000 here and 1000 + 8000 * 4
    // / 16 = 3000 beside it.
    EXPECT_EQ(image.At(4, 4), Gray(4000));
    EXPECT_EQ(image.At(3, 4), Gray(3000));
}

TEST(AutoToneStage, AimsAtMiddleGrayWithoutClipping) {
    // A gain of 4 takes 737 to 2948, about 18 percent of the range. With a pixel of 8192 the gain
    // stops at 2, which already brings that pixel to the top.
    for (const auto& [brightest, gain] : {std::pair{737, 4.0}, {8192, 2.0}}) {
        TestImage image(10, 1, [&](int32_t x, int32_t) { return Gray(x == 0 ? brightest : 737); });
        ParamRecord record;
        const PixelBlock preview = {image.data(), {10, 1}};
        record.autoExposure = record.autoBrightness = true;
        record.Raise(kAutoExposureDirty | kAutoToneDirty);
        ComputeAutoExposure(preview, record);
        ComputeAutoTone(preview, record);
        EXPECT_NEAR(record.exposureGain, gain, 0.01);
        EXPECT_GT(record.brightness, 0);
        EXPECT_GT(record.autoContrastValue, 1);
        // Automatic contrast was not switched on, so its value is worked out but not applied.
        EXPECT_EQ(record.contrast, 0);
        // Equality also proves that both automatic flags were cleared.
        EXPECT_EQ(record.dirty, kExposureDirty | kToneDirty | kCurveDirty | kGroupsDirty);
    }
}

} // namespace
} // namespace raw
