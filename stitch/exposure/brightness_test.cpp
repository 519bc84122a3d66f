/*
 * Checks through Sampler how a brightness offset and tone tables change a picture with known
 * levels. Ramp paints grey x in column x, plus a wide white band and a small white patch, and Read
 * samples one row and returns one level per column. The tests then look at single columns: greys,
 * the sky and the glint.
 */
#include "stitch/warp/sampling.h"

#include <gtest/gtest.h>

namespace {

// All greys in columns; below them a large white sky, and in the rest of the picture a glint.
struct Ramp {
    static constexpr int kSize = 256, kSky = 100, kGlint = 200;

    Ramp() {
        EXPECT_EQ(picture.Create(kSize, kSize), 0);
        EXPECT_EQ(picture.Lock(), 0);
        for (int y = 0; y < kSize; y++)
            for (int x = 0; x < kSize; x++) {
                const bool white =
                    (y > 2 && y < kSky) || (y > kGlint && y < kGlint + 6 && x > 100 && x < 110);
                std::fill_n(picture.Row(y) + 3 * x, 3, uint8_t(white ? 255 : x));
            }
    }

    std::vector<int> Read(int row, int offset, const uint8_t (*tables)[256] = nullptr) const {
        constexpr uint8_t kWhite[] = {255, 255, 255}, kDimWhite[] = {250, 250, 250};
        double x[kSize - 1], y[kSize - 1];
        for (int i = 0; i < kSize - 1; i++)
            x[i] = i, y[i] = row;
        uint8_t pixels[3 * (kSize - 1)], bits[kSize / 8] = {};
        Sampler(picture, tables, tables ? kDimWhite : kWhite, offset)
            .ReadRow(x, y, kSize - 1, pixels, bits, 0);
        std::vector<int> levels;
        // The picture is grey, so the first channel stands for all three.
        for (int i = 0; i < kSize - 1; i++)
            levels.push_back(pixels[3 * i]);
        return levels;
    }

    CImage picture;
};

} // namespace

TEST(Brightness, AnOffsetKeepsBlackAndWhiteAndAllDetail) {
    const Ramp ramp;
    for (const int offset : {-66, -20, 0, 20, 50}) {
        SCOPED_TRACE(offset);
        const std::vector<int> levels = ramp.Read(0, offset);
        // At 130 both fades are over, even for the extremes: -66 fades in up to 126, and 50 fades
        // out only from 155.
        EXPECT_EQ(levels[130], 130 + offset);
        EXPECT_NEAR(levels[4], 4, 4);
        EXPECT_GE(levels[254], 252);
        for (int i = 12; i < 255; i += 3) // of three neighbouring levels, one step at least is left
            EXPECT_GT(levels[i], levels[i - 3]) << i;
        // The sky must stay white even when the offset darkens, unlike the glint in the next test.
        EXPECT_EQ(ramp.Read(Ramp::kSky / 2, offset)[128], 255);
    }
}

TEST(Brightness, AGlintGetsDarkerWithWhatLiesAroundIt) {
    // Row 203 and column 105 lie in the middle of the patch, which takes the full offset.
    EXPECT_EQ(Ramp().Read(Ramp::kGlint + 3, -66)[105], 255 - 66);
}

TEST(Brightness, AWhiteSkyIsAsWhiteAsInTheOtherPicturesOfARow) {
    uint8_t darker[3][256];
    // These tables turn 255 into 204. The glint follows them, but the sky must come out near the
    // 250 of kDimWhite, which Read passes along with tables.
    for (uint8_t(&table)[256] : darker)
        for (int i = 0; i < 256; i++)
            table[i] = uint8_t(i * 4 / 5);
    EXPECT_NEAR(Ramp().Read(Ramp::kSky / 2, 0, darker)[128], 250, 1);
    EXPECT_EQ(Ramp().Read(Ramp::kGlint + 3, 0, darker)[105], 204);
}
