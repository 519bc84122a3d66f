/*
 * Tests the sensor stages on small synthetic pictures whose results can be worked out by hand. The
 * binning, turning and four-colour conversion tests run on the context of PictureTest. The
 * gradient and chroma tests call their functions directly on plain vectors, since those need
 * nothing but an image.
 */
#include "raw/core/sensor/chroma_filter.h"
#include "raw/core/sensor/four_colors.h"
#include "raw/core/sensor/sensor_grid.h"
#include "raw/test_picture.h"

namespace raw {
namespace {

using SensorGrid = PictureTest;

TEST_F(SensorGrid, BinningKeepsTheColorsOfEveryPatternAndMargin) {
    for (uint32_t pattern : {0x16161616u, 0x49494949u, 0x61616161u, 0x94949494u}) {
        GiveSamples(pattern, 3000, 2000, 1000);
        Context().leftMargin = 1;
        // An odd margin starts the blocks in the middle of a colour cell, and 15 columns for 4
        // blocks of 3 force a skipped sample.
        Context().visibleWidth = 15;
        uint16_t out[4 * 5 * 3];
        ASSERT_TRUE(CfaAreaDownscale(Context(), {out, {4, 5}}, 3.2));
        for (size_t i = 0; i < std::size(out); ++i)
            ASSERT_EQ(out[i], 1000 * (i % 3 + 1));
        // A scale of 1.5 is cut to blocks of one sample, too small for a cell.
        EXPECT_FALSE(CfaAreaDownscale(Context(), {out, {4, 5}}, 1.5));
        // Four blocks of 4 need 16 columns, one more than are visible.
        EXPECT_FALSE(CfaAreaDownscale(Context(), {out, {4, 5}}, 4));
    }
}

TEST_F(SensorGrid, TurningKeepsTheMiddleAndClearsTheCorners) {
    Context().fullWidth = Context().fullHeight = 10;
    ASSERT_TRUE(Context().fullImage.Allocate(300));
    std::fill_n(Context().fullImage.data(), 300, 65535);
    FujiRotate45(Context());
    EXPECT_EQ(Context().fullImage[0], 0);
    // Pixel 55 is row 5, column 5, which maps to the middle of the source. The corner maps to
    // about -1.6, outside it.
    EXPECT_EQ(Context().fullImage[55 * 3], 65535);
}

constexpr uint32_t kFourColorPattern = 0xE4E4E4E4;

TEST_F(SensorGrid, TheDefaultsTurnFourColorsIntoThree) {
    for (const bool whiteBlock : {false, true}) {
        GiveSamples(0, 0, 0, 0);
        Context().sampleLayout = kFourColorMosaic;
        RawDecoderState& decoder = Context().decoder;
        decoder.filters = kFourColorPattern;
        decoder.black = 100;
        decoder.maximum = kMaxSample;
        // Both rounds must end at gains of 2, 1, 4 and 1. Without a white block they come from 4,
        // 2, 8 and a missing fourth; with one, the 9 would spoil the result if the camera's values
        // were used.
        decoder.cameraMul = {whiteBlock ? 9.0 : 4.0, 2, 8, 0};
        decoder.rgbCam = {{{1, 0, 0, 0}, {0, 0.5, 0, 0.5}, {-0.5, 0, 1.5, 0}}};
        const uint16_t white[] = {600, 1100, 350, 1100}, seen[] = {1600, 2100, 600, 2100};
        for (int32_t i = 0; i < 64; ++i)
            decoder.whiteBlock[i / 8][i % 8] =
                whiteBlock ? white[FilterColor(kFourColorPattern, i / 8, i % 8)] : 90;
        for (int32_t i = 0; i < 16 * 16; ++i)
            Context().rawSamples[i] = seen[FilterColor(kFourColorPattern, i / 16, i % 16)];
        ASSERT_EQ(ispSetParamDefault(&info), kIspOk);
        EXPECT_EQ(Context().sampleLayout, kThreeSamples);
        EXPECT_TRUE(Context().wbScaleDone && Context().demosaicDone);
        ASSERT_EQ(Context().rawSamples.size(), 16u * 16 * 3);
        // Less black and balanced, the samples are 3000, 2000, 2000 and 2000. The matrix makes red
        // 3000, green 1000 + 1000, and blue 3000 - 1500, plus the rounding of the negative weight.
        const uint16_t expected[] = {1502, 2000, 3000}; // a negative weight is rounded up
        for (size_t i = 0; i < Context().rawSamples.size(); ++i)
            ASSERT_EQ(Context().rawSamples[i], expected[i % 3]) << i;
    }
    Context().sampleLayout = kFourColorMosaic;
    Context().rawSamples.Release();
    EXPECT_EQ(ispSetParamDefault(&info), kIspBadArgument);
}

// The plain mean leaves a fringe of half the step.
TEST(FourColors, GradientsKeepAGrayEdgeNearlyGray) {
    for (const bool upright : {false, true}) {
        std::vector<uint16_t> samples(16 * 16 * kFourColors);
        const Pixels image = {samples.data(), 16, 16, kFourColors};
        const auto level = [&](int32_t x, int32_t y) { return (upright ? x : y) < 8 ? 1000 : 9000; };
        RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
            image.At(x, y)[FilterColor(kFourColorPattern, y, x)] = level(x, y);
        });
        FourColorInterpolate(image, kFourColorPattern);
        // The two outer rings are left out, since the gradient pass does not reach them.
        for (int32_t y = 2; y < 14; ++y)
            for (int32_t x = 2; x < 14; ++x)
                for (int32_t color = 0; color < kFourColors; ++color)
                    ASSERT_NEAR(image.At(x, y)[color], level(x, y), 2000) << x << ", " << y;
    }
}

TEST(ChromaFilter, CalmsASpeckAndLeavesAnEdge) {
    std::vector<uint16_t> image(12 * 12 * 3, 15000);
    // The step of 13000 is far above both limits, so in the fine pass the pull across it is zero.
    std::fill_n(image.begin(), 3 * 12 * 3, 2000);
    const size_t speck = (8 * 12 + 6) * 3;
    image[speck] += 40;
    PanasonicChromaFilter({image.data(), {12, 12}});
    // The fine pass takes the speck from 15040 to 15021 and its other channels from 15000 to
    // 15003, a gap of 18. The coarse pass must close it further.
    EXPECT_NEAR(image[speck], image[speck + 1], 12);
    EXPECT_NEAR(image[2 * 12 * 3], 2000, 30);
    EXPECT_NEAR(image[3 * 12 * 3], 15000, 30);
}

} // namespace
} // namespace raw
