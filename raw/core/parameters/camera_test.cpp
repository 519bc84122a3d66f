// White balance, and what depends on the camera.
#include "raw/core/parameters/camera_white.h"
#include "raw/core/parameters/tone.h"
#include "raw/test_picture.h"

#include <gmock/gmock.h>

namespace raw {
namespace {

using testing::DoubleNear;
using testing::FloatNear;
using testing::Pointwise;
using Pair = std::pair<int32_t, int32_t>;

class Camera : public PictureTest {
protected:
    // A failing getter is reported as a test failure, and the pair then keeps its zeroes unless
    // the getter wrote to it.
    Pair Light(int32_t mode) {
        Pair light;
        EXPECT_EQ(ispGetParamTemperatureTint(&info, mode, &light.first, &light.second), kIspOk);
        return light;
    }
};

TEST_F(Camera, AsShotComesBackThroughTemperatureAndTint) {
    EXPECT_THAT(Record().wbMultipliers, Pointwise(FloatNear(0.005f), Context().cameraWbMultipliers));
    EXPECT_EQ(Light(kIspWbCustom), Light(kIspWbAsShot));

    Context().decoder.calibration = {2, BuiltInSpace(kIspAdobeRgb).fromXYZ,
                                     BuiltInSpace(kIspWideGamutRgb).fromXYZ};
    // The defaults are set again so that the record is worked out from the calibration just given.
    ispSetParamDefault(&info);
    for (const Pair& light : {Pair(2500, 0), Pair(4000, -30), Pair(9000, 40)}) {
        ispSetParamTemperatureTint(&info, kIspWbCustom, light.first, light.second);
        // The record's neutral must come out as white. Both it and wbMatrixB are stored in
        // reversed channel order, so they can be multiplied directly.
        EXPECT_THAT(Matrix3MulVec3(Record().wbMatrixB, Record().wbNeutral),
                    Pointwise(DoubleNear(1e-9), Vec3{1, 1, 1}));
        // A warm light is strong in red, so red needs the smaller multiplier; at 9000 the relation
        // turns round.
        EXPECT_EQ(Record().wbMultipliers[0] < Record().wbMultipliers[2], light.first < 5000);
        // The way back works from wbMultipliers alone. The pairs can be compared exactly because
        // the result is rounded to tens of kelvin and whole tints.
        WhiteBalanceToTempTint(Context(), Record());
        EXPECT_EQ(Light(kIspWbAsShot), light);
    }
}

TEST_F(Camera, TheHostsPictureIsLeftExactlyAsItIs) {
    Context().hostImageMode = true;
    Context().decoder.calibration = {};
    Context().cameraWbMultipliers = {1, 1, 1};
    ispSetParamDefault(&info);
    // This is the pair for which TempTintToWhiteBalance takes its shortcut, so the neutral and the
    // matrix below are exact and need no tolerance.
    EXPECT_EQ(Light(kIspWbAsShot), Pair(5000, 10));
    EXPECT_EQ(Record().wbNeutral, (Vec3{1, 1, 1}));
    EXPECT_EQ(Record().wbMatrixB, kIdentity);
}

TEST_F(Camera, PresetsAndCustomValues) {
    // Reading the flags also clears them, so this call drops those left by the set-up.
    Raised();
    ispSetParamTemperatureTint(&info, kIspWbCustom, 1500, 200);
    // 1500 and 200 lie outside the limits and are pulled to 2000 and 150.
    EXPECT_EQ(Light(kIspWbAsShot), Pair(2000, 150));
    EXPECT_GT(Record().wbMultipliers[0], 0);
    EXPECT_EQ(Raised(), kWhiteBalanceDirty);
    // The same light as the limited one above counts as no change, so no flag is raised.
    ispSetParamTemperatureTint(&info, kIspWbCustom, 2000, 150);
    EXPECT_EQ(Raised(), 0u);
    ispSetParamTemperatureTint(&info, kIspWbFluorescent, 0, 0);
    // Asked for kIspWbAsShot, the getter answers with the light in use, here the preset's. The
    // custom pair is kept beside it and survives the choice of a preset.
    EXPECT_EQ(Light(kIspWbAsShot), Pair(3800, 21));
    EXPECT_EQ(Light(kIspWbCustom), Pair(2000, 150));
    EXPECT_EQ(Light(kIspWbShade), Pair(7500, 10));
}

TEST_F(Camera, TheEstimateMakesUnclippedSamplesGrey) {
    // The four patterns place the colours differently in the 2 x 2 cell, yet the estimate must be
    // the same.
    for (const uint32_t pattern : {0x16161616u, 0x49494949u, 0x61616161u, 0x94949494u}) {
        GiveSamples(pattern, 1000, 2000, 500);
        // Clipped samples must take their whole cells out of the mean; counted in, they would
        // spoil the exact result below.
        Context().rawSamples[0] = Context().rawSamples[17] = 4095;
        Context().cameraWbMultipliers = {};
        ispSetParamDefault(&info);
        // The smallest mean is divided by each: 500 / 1000, 500 / 2000 and 500 / 500.
        EXPECT_EQ(Context().autoWbMultipliers, (Multipliers{0.5f, 0.25f, 1}));
        // With the camera's own multipliers at zero, the defaults fall back on the estimate.
        EXPECT_EQ(Context().cameraWbMultipliers, Context().autoWbMultipliers);
    }
    GiveSamples(0x16161616, 1000, 700, 1000);
    ispSetParamTemperatureTint(&info, kIspWbAutomatic, 0, 0);
    EXPECT_EQ(Record().tint, 0) << "a magenta picture is not taken for magenta light";

    Context().cameraWbMultipliers = {1, 1, 1};
    info.shotFlag = 1;
    ispSetParamTemperatureTint(&info, kIspWbAsShot, 0, 0);
    EXPECT_EQ(Light(kIspWbAsShot), Pair(5500, 0));
}

TEST_F(Camera, MakeAndIsoDecideTheOffsets) {
    // ISO 400 already counts as noisy: Panasonic gets 400 / 200 + 10 = 12 and 400 / 50 + 60 = 68.
    // The FUJIFILM rule writes just the sharpness, so its zeroes also show that nothing is left of
    // the Panasonic case before it.
    const struct {
        const char* make;
        uint16_t iso;
        std::array<int32_t, 5> offsets; // luminance, chroma, third, sharpness, saturation
    } cases[] = {
        {"Canon", 1600, {13, 92, 0, 0, 1}},
        {"Panasonic", 400, {12, 68, 0, 0, 2}},
        {"Panasonic", 200, {5, 25, 40, 25, 2}},
        {"FUJIFILM", 200, {}},
        {"Logitech", 100, {}},
        {"Sharp", 100, {15, 10, 0, 0, 0}},
        {"Maker", 100, {0, 0, 0, 25, 0}},
    };
    for (const auto& [make, iso, offsets] : cases) {
        Open(make, "", iso);
        const RawContext& c = Context();
        EXPECT_EQ((std::array{c.modeNoiseLuminance, c.modeNoiseChroma, c.modeNoiseThird, c.modeSharpness,
                              c.modeSaturation}),
                  offsets)
            << make;
    }
    Open("PENTAX Corporation", "", 100);
    info.pentaxSharpness = 6;
    info.pentaxSaturation = 7;
    ispSetParamDefault(&info);
    // Sharpness 6 has code 0, which replaces the 25 of the ISO rules; saturation 7 has code 6,
    // doubled to 12.
    EXPECT_EQ(Pair(Context().modeSharpness, Context().modeSaturation), Pair(0, 12));
}

TEST_F(Camera, ColorModesApplyTheLooksOfTheModel) {
    Open("Canon", "Canon EOS 5D", 100);
    ispSetParamColorMode(&info, 1);
    EXPECT_EQ(std::tuple(Record().contrast, Record().brightness, Record().hue, Record().sharpness,
                         Record().colorAdjustment[23]),
              std::tuple(1.1f, -0.05f, -3, 10, -30));
    EXPECT_NE(Record().profileMatrix, kIdentity);
    // Mode 0 must undo the look completely, the profile matrix included.
    ispSetParamColorMode(&info, 0);
    EXPECT_EQ(Record().contrast, 1);
    EXPECT_EQ(Record().profileMatrix, kIdentity);
    const int32_t weights[] = {100, 0, 0, 0, 0, 0};
    ispSetParamCameraProfile(&info, weights);
    // A weight of 100 gives 1 - 100 * 0.0005 = 0.95 in the first element, which the reversed
    // channel order moves to the last.
    EXPECT_DOUBLE_EQ(Record().profileMatrix[8], 0.95);

    Open("NIKON CORPORATION", "NIKON D300", 100);
    ispSetParamColorMode(&info, 4);
    EXPECT_NEAR(Context().modeGain, 0.8236, 0.0001);
    EXPECT_EQ(Record().colorModeMatrix[0], 0.95156);
    ispSetParamColorMode(&info, 6);
    EXPECT_EQ(Pair(Context().modeBrightness, Context().modeShadows), Pair(20, 3));
    // The matrix of mode 4 must not linger once another mode is chosen.
    EXPECT_EQ(Record().colorModeMatrix, kIdentity);
}

TEST_F(Camera, APictureStyleIsTakenWholeOrNotAtAll) {
    const float inputs[] = {0.25f, 0.75f}, outputs[] = {0.1f, 0.9f}, falling[] = {0.5f, 0.2f};
    const int16_t lookup[] = {1, 2, 3, 4, 5, 6};
    const PictureStyleModeParam style = {
        1, {1, 0, 0, 0, 1, 0, 0, 0, 1}, {}, 2, inputs, outputs, 1, 1, 1, 2, lookup};
    // Each copy is spoiled in one respect, so that a refusal can be put down to it: falling
    // inputs, for example, or divisions whose product does not fit 32 bits.
    std::vector<PictureStyleModeParam> bad(5, style);
    bad[0].calibrationMode = 2;
    bad[1].pointCount = 1;
    bad[2].inputs = falling;
    bad[3].saturationDivisions = 1;
    bad[4].hueDivisions = bad[4].valueDivisions = INT32_MAX;
    Raised();
    for (const PictureStyleModeParam& refused : bad)
        EXPECT_EQ(ispSetPictureStyleMode(&info, &refused), kIspBadArgument);
    // A refused style raises no flag and leaves no tone table behind.
    EXPECT_TRUE(Raised() == 0 && !Context().styleToneTable);

    ASSERT_EQ(ispSetPictureStyleMode(&info, &style), kIspOk);
    // Held by reference, so the last check sees the table that the second call builds.
    const Buffer<uint16_t>& table = Context().styleToneTable;
    // Below the first point the curve stays at 0.1, and 0.1 * 16383 gives 1638; above the last it
    // stays at 0.9, giving 14745.
    EXPECT_THAT((std::array{table[0], table[8192], table[16383]}), testing::ElementsAre(1638, 8192, 14745));
    EXPECT_EQ(Context().styleLut[5], 6);
    EXPECT_EQ(Record().wbMatrixA, kIdentity);
    EXPECT_EQ(Raised(), kWhiteBalanceDirty);

    Context().contextExposure = -1;
    ASSERT_EQ(ispSetPictureStyleMode(&info, &style), kIspOk);
    // Entry 6000 is an input of about 0.37, past the first point. Halved by the exposure of -1 it
    // is about 0.18, which falls on the flat start of the curve.
    EXPECT_EQ(table[6000], 1638);
}

} // namespace
} // namespace raw
