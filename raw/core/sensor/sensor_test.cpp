#include "raw/core/sensor/chroma_filter.h"
#include "raw/core/sensor/sensor_grid.h"
#include "raw/test_picture.h"

namespace raw {
namespace {

using SensorGrid = PictureTest;

TEST_F(SensorGrid, BinningKeepsTheColorsOfEveryPatternAndMargin) {
    for (uint32_t pattern : {0x16161616u, 0x49494949u, 0x61616161u, 0x94949494u}) {
        GiveSamples(pattern, 3000, 2000, 1000);
        Context().leftMargin = 1;
        Context().visibleWidth = 15;
        uint16_t out[4 * 5 * 3];
        ASSERT_EQ(CfaAreaDownscale(Context(), {out, {4, 5}}, 3.2), kIspOk);
        for (size_t i = 0; i < std::size(out); ++i)
            ASSERT_EQ(out[i], 1000 * (i % 3 + 1));
        EXPECT_EQ(CfaAreaDownscale(Context(), {out, {4, 5}}, 1.5), kIspBadArgument);
        EXPECT_EQ(CfaAreaDownscale(Context(), {out, {4, 5}}, 4), kIspBadArgument);
    }
}

TEST_F(SensorGrid, TurningKeepsTheMiddleAndClearsTheCorners) {
    Context().fullWidth = Context().fullHeight = 10;
    ASSERT_TRUE(Context().fullImage.Allocate(300));
    std::fill_n(Context().fullImage.data(), 300, 65535);
    ASSERT_EQ(FujiRotate45(Context()), kIspOk);
    EXPECT_EQ(Context().fullImage[0], 0);
    EXPECT_EQ(Context().fullImage[55 * 3], 65535);
}

TEST(ChromaFilter, CalmsASpeckAndLeavesAnEdge) {
    std::vector<uint16_t> image(12 * 12 * 3, 15000);
    std::fill_n(image.begin(), 3 * 12 * 3, 2000);
    const size_t speck = (8 * 12 + 6) * 3;
    image[speck] += 40;
    ASSERT_EQ(PanasonicChromaFilter({image.data(), {12, 12}}), kIspOk);
    EXPECT_NEAR(image[speck], image[speck + 1], 12);
    EXPECT_NEAR(image[2 * 12 * 3], 2000, 30);
    EXPECT_NEAR(image[3 * 12 * 3], 15000, 30);
}

} // namespace
} // namespace raw
