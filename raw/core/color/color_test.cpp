/*
 * Pins the shared tables, the colour space matrices and the temperature conversion to known
 * numbers, and checks that starts and finishes balance. The first test drives the start count
 * itself and has to leave it at zero.
 */
#include "raw/core/color/temperature.h"
#include "raw/core/context/tone_tables.h"
#include "raw/test_picture.h"

#include <gmock/gmock.h>

namespace raw {
namespace {

using testing::ElementsAre;

TEST(Sdk, CountsItsStartsAndComesBackTheSame) {
    // A finish without a start still succeeds, and the count stays at 0.
    EXPECT_EQ(ispFinishSDK(), kIspOk);
    EXPECT_EQ(SdkRefCount(), 0);
    ASSERT_EQ(ispStartSDK(), kIspOk);
    ASSERT_EQ(ispStartSDK(), kIspOk);
    ispFinishSDK();
    // This has to be a copy, since the next finish destroys the tables it is later compared with.
    const Table14 first = Sdk().gamma22Encode14;
    ispFinishSDK();
    EXPECT_EQ(SdkRefCount(), 0);

    EnsureSdkStarted();
    // The second call finds the count at 1 and adds nothing, so one finish is enough below.
    EnsureSdkStarted();
    EXPECT_EQ(SdkRefCount(), 1);
    EXPECT_TRUE(Sdk().gamma22Encode14 == first);
    ispFinishSDK();
}

using Tables = PictureTest;

TEST_F(Tables, HoldTheEncodingsAndTheDefaultCurve) {
    const SdkTables& t = Sdk();
    // Index 10 is the last on the straight part: 10 / 255 = 0.0392 lies just under 0.03928, and
    // 0.0392 / 12.92 * 16383 rounds to 50.
    EXPECT_THAT((std::array{t.srgbDecode8[1], t.srgbDecode8[10], t.srgbDecode8[128], t.srgbDecode8[255]}),
                ElementsAre(5, 50, 3536, 16383));
    // Entries 49 and 50 lie on either side of the change from line to power at 0.00304, as 49 /
    // 16383 = 0.00299 and 50 / 16383 = 0.00305.
    EXPECT_THAT((std::array{t.srgbEncode14[1], t.srgbEncode14[49], t.srgbEncode14[50], t.srgbEncode14[8192],
                            t.srgbEncode14[16383]}),
                ElementsAre(13, 633, 646, 12048, 16383));
    // The encoder leaves black with slope 32, so one step in gives about 32 steps out.
    EXPECT_NEAR(t.gamma22Encode14[1], 32, 1);
    // 300 / 16383 = 0.0183 is below the encoded knee of 0.01931, so the straight part of the
    // decoder applies.
    EXPECT_NEAR(t.gamma18Decode14[300], 300 * 0.000821 / 0.01931, 0.6);
    EXPECT_NEAR(t.gamma18Decode14[t.gamma18Encode14[5000]], 5000, 1);
    // The linear piece starts at 16 / 116, and 0.1379 * 16383 rounds to 2260.
    EXPECT_EQ(t.labCubeRootTable[0], 2260u);

    EXPECT_NEAR(t.defaultToneCurve[16], 0.00078 * 16384, 2);
    // Index 8192 is 512 steps of 16, which falls exactly on the curve's point (512, 0.80486).
    EXPECT_NEAR(t.defaultToneCurve[8192], 0.80486 * 16384, 1);
    EXPECT_EQ(t.defaultToneCurve.back(), kMaxSample);
    EXPECT_TRUE(std::ranges::is_sorted(t.defaultToneCurve));
}

TEST_F(Tables, OfTheContextFollowItsExposure) {
    RawContext& c = Context();
    const Buffer<uint16_t>& ramp = c.clipRampTable;
    BuildContextToneTables(c);
    EXPECT_THAT((std::array{ramp[82], ramp[83], ramp[1000], ramp[8192], ramp[16382], ramp[16383]}),
                ElementsAre(0, 1, 923, 8151, 16382, 16383));
    EXPECT_EQ(c.contextExposureCurve[9000], 0);
    EXPECT_EQ(c.contextToneCurve[9000], Sdk().defaultToneCurve[9000]);

    c.contextExposure = 1;
    BuildContextToneTables(c);
    EXPECT_THAT((std::array{ramp[83], ramp[8192]}), ElementsAre(2, 16383));

    c.contextExposure = -1;
    BuildContextToneTables(c);
    const Buffer<uint16_t>& curve = c.contextExposureCurve;
    // One stop down halves the lower samples, yet the top entry stays at white.
    EXPECT_THAT((std::array{curve[2000], curve[4096], curve[16383]}), ElementsAre(1000, 2048, 16383));
    // Exposure comes before the tone curve: 2000 is first halved to 1000 and then looked up.
    EXPECT_EQ(c.contextToneCurve[2000], Sdk().defaultToneCurve[1000]);
}

TEST(ColorSpaces, HaveTheirKnownMatrices) {
    const Matrix3 known = {0.4361, 0.3851, 0.1431, 0.2225, 0.7169, 0.0606, 0.0139, 0.0971, 0.7141};
    EXPECT_THAT(BuiltInSpace(kIspSrgb).toXYZ, testing::Pointwise(testing::DoubleNear(0.0005), known));
    // Adobe RGB to sRGB: red is 1.398 red - 0.398 green. The last row is red's.
    const auto matrix = SetupOutputConversion(kIspAdobeRgb, kIspSrgb).matrix;
    // 1.398 * 1024 = 1431.6. The tolerance of 1 leaves room for the correction that the diagonal
    // takes.
    EXPECT_NEAR(matrix[8], 1432, 1);
    // This has to be exact, or a neutral pixel would take on a tint.
    EXPECT_EQ(matrix[6] + matrix[7] + matrix[8], kFixedOne);
}

TEST(Temperature, KnowsTheStandardLightsAndGoesBothWays) {
    EXPECT_NEAR(XYToTemperature({0.3127, 0.3290}).kelvin, 6504, 3);
    EXPECT_NEAR(XYToTemperature({0.44757, 0.40745}).kelvin, 2856, 3);
    EXPECT_NEAR(XYToTemperature({0.44757, 0.40745}).tint, 0, 0.2);
    for (double kelvin = 2000; kelvin <= 12000; kelvin += 130)
        for (const double tint : {-100, 0, 15}) {
            // Goes out and back, so an error in either direction shows unless the other cancels
            // it.
            const TemperatureTint back = XYToTemperature(TemperatureToXY({kelvin, tint}));
            EXPECT_NEAR(back.kelvin, kelvin, 5);
            EXPECT_NEAR(back.tint, tint, 0.1);
        }
}

} // namespace
} // namespace raw
