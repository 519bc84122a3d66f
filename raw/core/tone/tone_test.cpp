/*
 * Checks the tone tables and the passes that use them, mostly against levels worked out by hand.
 * The fixture's Build resets the context's mode values, raises all flags and runs the builders in
 * their required order, while settings a test has put in the record beforehand take effect. Other
 * tests call a single stage on one pixel, or go through the public functions. Pixels are written
 * blue, green, red throughout.
 */
#include "raw/core/context/tone_tables.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/rendering/hue_saturation.h"
#include "raw/core/rendering/work_space.h"
#include "raw/core/tone/channel_maps.h"
#include "raw/core/tone/exposure.h"
#include "raw/core/tone/foveon_tone.h"
#include "raw/core/tone/levels.h"
#include "raw/test_picture.h"

#include <cmath>

namespace raw {
namespace {

using Pixel = std::array<uint16_t, 3>;

// The block points at the caller's pixel, so a stage writes straight into it.
PixelBlock One(Pixel& pixel) {
    return {pixel.data(), {1, 1}};
}

class ToneStages : public PictureTest {
protected:
    // A picture without a tone curve of its own, and every table for it.
    void Build(float gain = 1) {
        // Makes the exposure map leave out the tone curve, so expected levels follow from the gain
        // alone.
        Context().hostImageMode = true;
        Context().modeGain = 1;
        Context().modeBrightness = Context().modeShadows = Context().modeContrast = 0;
        Record().base = {};
        Record().exposureGain = gain;
        // Without raised flags the builders would keep the tables of an earlier Build.
        Record().Raise(kAllDirty);
        AllocateToneTables(Record());
        BuildExposureTables(Context(), Record());
        BuildToneTable(Context(), Record());
        CommitCurveTable(Record());
        BuildContrastTable(Context(), Record());
        BuildLevelTables(Record());
        BuildHighlightsShadowsTable(Record());
    }
};

TEST_F(ToneStages, NeutralTablesKeepEveryLevel) {
    Build();
    for (int i = 0; i < kSampleCount; ++i) {
        ASSERT_EQ(Record().exposureMap[i], i);
        ASSERT_EQ(Record().workingCurve[i], i);
        // Curve points are 64 per level, so a neutral channel curve ends at 255 * 64 = 16320 and
        // stays there.
        ASSERT_EQ(Record().channelTables[1][i], std::min(i, 16320));
    }
}

TEST_F(ToneStages, AGrayRampStaysGrayAndRisesAtEveryExposure) {
    Record().brightness = 0.3f;
    Record().contrast = 1.25f;
    Record().highlightsShadows = {-40, 20, -20, 50, 20, 40, 80};
    // 0.99999994f is the largest float below 1. It takes the darkening path with almost no change,
    // next to a plain darkening and two brightening gains.
    for (float gain : {0.5f, 0.99999994f, 1.5f, 4.0f}) {
        Build(gain);
        std::vector<uint16_t> ramp;
        for (int i = 0; i < 256 * 3; ++i)
            ramp.push_back(static_cast<uint16_t>(i / 3 * 64));
        const PixelBlock image{ramp.data(), {16, 16}};
        Expose(image, image, ExposureTablesOf(Context(), Record()));
        ApplyTable(Record().workingCurve.data(), image);
        ColorSpaceStage(Context(), Record(), image);
        ApplyCurvesAndLevels(image, LevelTablesOf(Record()));
        // Inside a pixel all samples have to be equal. The first sample of a pixel is compared
        // with the last of the pixel before.
        for (size_t i = 3; i < ramp.size(); ++i)
            ASSERT_TRUE(i % 3 ? ramp[i] == ramp[i - 1] : ramp[i] >= ramp[i - 1]) << gain << " " << i;
        EXPECT_EQ(ramp.front(), 0);
        EXPECT_GT(ramp.back(), 16000);
    }
}

TEST_F(ToneStages, TablesMeetKnownLevels) {
    Build(0.5f);
    // Half of 1001 rounds to 501, and the table holds the ratio in units of 16383.
    EXPECT_EQ(Record().exposureCurve[1001], 501 * 16383 / 1001);
    // Level 128 lies at about 129.5 on the linear scale, so sample 129 is still below white and
    // 130 has reached it.
    Record().linearHigh = 128;
    Record().contrast = 1.5f;
    // Black at 64 is 0.251 of the range. Sample 4096 is 0.250 before contrast lowers it further,
    // so red ends at 0.
    Record().levelBlack[kIspRed] = 64;
    Build(4);
    EXPECT_EQ(Record().exposureMap[1000], 4000);
    EXPECT_EQ(Record().exposureMap[8191], kMaxSample);
    EXPECT_LT(Record().toneTable[129], kMaxSample);
    EXPECT_EQ(Record().toneTable[130], kMaxSample);
    EXPECT_EQ(Record().channelTables[0][4096], 2048);
    EXPECT_EQ(Record().channelTables[0][12288], 14336);
    EXPECT_EQ(Record().channelTables[2][4096], 0);

    const float xs[] = {10, 110}, ys[] = {20, 220};
    StoreDiscreteCurve(Record(), xs, ys, kIspGreen);
    const auto& curve = Record().channelCurves[kIspGreen];
    // The first and last values hold outside the points, at 0 and 256, and 60 lies halfway between
    // them.
    EXPECT_EQ((Pixel{curve[0], curve[60], curve[256]}), (Pixel{20 * 64, 120 * 64, 220 * 64}));
}

TEST(ParametricCurve, FollowsItsShapesAndSurvivesExtremePoints) {
    int32_t levels[101];
    HighlightsShadowsParam values{0, 100, 0, 0, 25, 50, 75};
    ASSERT_EQ(ispGetParamToneCurve(levels, 101, &values), kIspOk);
    // 33 and 85 are knots of the shape for full lights and neutral darks, which the spline meets
    // exactly.
    EXPECT_EQ(levels[30], 33);
    EXPECT_EQ(levels[70], 85);
    EXPECT_EQ(ispGetParamToneCurve(levels, 1, &values), kIspBadArgument);
    // Moved dividing points with all amounts at 0 have to leave the diagonal as it is.
    values = {0, 0, 0, 0, 20, 40, 70};
    ASSERT_EQ(ispGetParamToneCurve(levels, 101, &values), kIspOk);
    for (int i = 0; i <= 100; ++i)
        EXPECT_EQ(levels[i], i);
    // Mid points near either end squeeze one of the ranges, and the levels must still lie within
    // 0..100.
    for (int32_t mid : {2, 98}) {
        values = {100, -100, 100, -100, 1, mid, 99};
        ASSERT_EQ(ispGetParamToneCurve(levels, 101, &values), kIspOk);
        for (int32_t level : levels)
            EXPECT_TRUE(level >= 0 && level <= 100);
    }
}

TEST_F(ToneStages, HueSaturationAndSepia) {
    Build();
    Pixel source{1000, 1000, 9000}, pixel{};
    // Asks for the settings anew on each call, so that changes to the record take effect.
    const auto change = [&] {
        ApplyHueSaturation(One(source), One(pixel), HueSaturationOf(Record()).value());
    };
    change();
    EXPECT_EQ(pixel, source);
    Record().hue = 120;
    change();
    // A turn by 120 degrees carries red's 9000 over to green.
    EXPECT_EQ(pixel[1], 9000);
    EXPECT_NEAR(pixel[0], 1000, 4);
    EXPECT_NEAR(pixel[2], 1000, 4);
    ispSetParamSaturation(&info, -100);
    change();
    // Without saturation the samples meet at the largest one, not at their mean.
    EXPECT_NEAR(pixel[0], 9000, 1);
    pixel.fill(kMaxSample);
    ApplySepia(One(pixel));
    EXPECT_EQ(pixel, (Pixel{15999, 16127, 16191}));
}

TEST_F(ToneStages, GainsResumeAfterAnAbortAndTheMatrixClips) {
    RawContext& context = Context();
    context.cameraWbMultipliers = {1, 0.5f, 1};
    context.sampleBits = 12;
    context.whiteLevel = 4095;
    context.fullWidth = 1;
    context.fullHeight = 2;
    ASSERT_TRUE(context.fullImage.Allocate(6));
    std::fill_n(context.fullImage.data(), 6, 100);
    // The first call is aborted and the second has to finish the job. Going from 12 to 14 bits
    // takes 100 to 400, and the green gain of 0.5 makes 200. A sample scaled twice would show.
    EXPECT_EQ(Guarded([&] { ApplyWhiteBalanceGains(context, {[](void*) { return 1; }}); }), kIspAborted);
    ApplyWhiteBalanceGains(context, {});
    EXPECT_EQ((Pixel{context.fullImage[0], context.fullImage[4], context.fullImage[5]}),
              (Pixel{400, 200, 400}));

    context.modeSaturation = 0;
    Record().profileMatrix = Record().wbMatrixB = kIdentity;
    Record().wbNeutral = {0.25, 0.5, 1};
    Record().Raise(kScaleDirty);
    BuildColorScale(context, Record());
    Pixel source{9000, 9000, 300}, pixel{};
    ScaleColors(One(source), One(pixel), Record().scaleMatrix, Record().clipLevels);
    // Green clips at its neutral, 0.5, of the white 4 * 4095, which is 8190. Blue and red stay
    // below their limits.
    EXPECT_EQ(pixel, (Pixel{9000, 2 * 4095, 300}));
}

TEST_F(ToneStages, CamerasGetTheirToeOrRedBoost) {
    Record().workColorSpace = kIspProPhotoRgb;
    Record().colorModeMatrix = kIdentity;
    const Table14& encode = Sdk().gamma18Encode14;
    Context().nikonRedBoost = true;
    Pixel pixel{2000, 2000, 6000};
    ColorSpaceStage(Context(), Record(), One(pixel));
    // The expected values are linear levels sent through the encoding table: the boost raises red
    // from 6000 to 7000 and lowers the others from 2000 to 1500.
    EXPECT_EQ(pixel, (Pixel{encode[1500], encode[1500], encode[7000]}));
    Context().isPanasonic = true;
    pixel = {0, 4000, 8000};
    ColorSpaceStage(Context(), Record(), One(pixel));
    // The toe lifts black to 450 and leaves 4000 and 8000 alone, although nikonRedBoost is still
    // set.
    EXPECT_EQ(pixel, (Pixel{encode[450], encode[4000], encode[8000]}));
}

TEST_F(ToneStages, ControlPointsBecomeAChannelsCurve) {
    const float xs[] = {10, 100, 130, 250}, ys[] = {20, 250, 255, 255};
    float *curveXs = nullptr, *curveYs = nullptr;
    int32_t count = 0;
    ASSERT_EQ(ispGenerateBSplineAndSetCurve(&info, &curveXs, &curveYs, &count, xs, ys, 4, kIspRed), kIspOk);
    // One point for each whole level from 10 to 250, so index 90 is level 100.
    ASSERT_EQ(count, 241);
    EXPECT_EQ(curveXs[90], 100);
    EXPECT_EQ(*std::max_element(curveYs, curveYs + count), 255);
    // Index 45 is level 55, where a straight line from 20 to 250 would give 135.
    EXPECT_GT(curveYs[45], 140) << "bent, not straight";
    ispFreeDiscreteCurve(curveXs, curveYs);
    const auto& curve = Record().channelCurves[kIspRed];
    EXPECT_EQ((std::array{curve[0], curve[100], curve[256]}), (Pixel{20 * 64, 250 * 64, 255 * 64}));

    // Null output pointers are accepted when just the channel's curve is wanted.
    const auto set = [&](std::vector<float> places, int32_t channel) {
        return ispGenerateBSplineAndSetCurve(&info, nullptr, nullptr, nullptr, places.data(), ys,
                                             std::ssize(places), channel);
    };
    EXPECT_EQ(set({-1e30f, 1e30f}, kIspBlue), kIspOk);
    // Refused are a single point, two equal ones, a pair with no whole level between them, a pair
    // beyond the range, and a place that is not a number.
    for (const std::vector<float>& places :
         {std::vector<float>{5}, {5, 5}, {5.2f, 5.8f}, {300, 400}, {0, NAN}})
        EXPECT_EQ(set(places, kIspMaster), kIspBadArgument);
    EXPECT_EQ(set({0, 255}, kIspChannelCount), kIspBadArgument);
}

TEST_F(ToneStages, LayeredSensorsGetFillLightAheadOfTheCurve) {
    BuildContextToneTables(Context());
    const Buffer<uint16_t>& curve = Context().contextToneCurve;
    // The unit gain is 256, so 512 doubles the cube root and multiplies a sample by 8: 100 becomes
    // 800, and 9000 is held at kMaxSample before the curve.
    const int16_t index = 0, doubling = 512;
    for (const int16_t* fillLight : {static_cast<const int16_t*>(nullptr), &doubling}) {
        Pixel pixel = {0, 100, 9000};
        ApplyFillLightAndToneCurve({pixel.data(), 1, 1}, &index, fillLight, curve.data());
        EXPECT_EQ(pixel,
                  (fillLight ? Pixel{0, curve[800], curve[kMaxSample]} : Pixel{0, curve[100], curve[9000]}));
    }
}

} // namespace
} // namespace raw
