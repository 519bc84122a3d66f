/*
 * Checks ReducePicture and GreyPicture on small generated pictures, reading back the first layer
 * of the copy. Flat colours pin down single palette entries and thresholds, stripes and gradients
 * test palettes made from the picture, and an even grey shows whether dithering keeps the mean
 * brightness.
 */
#include "imaging/color/color_reduction.h"

#include "imaging/test_files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Each;
using testing::ElementsAre;

namespace {

HandleGuard<ZelPicture> FlatPicture(uint8_t blue, uint8_t green, uint8_t red) {
    // Neither side is a multiple of 8, so the last band has 3 rows and squares are cut off.
    return PictureOf(20, 11, [=](int, int) { return std::array{blue, green, red}; });
}

std::vector<uint8_t> Indices(ZelPicture* picture, int32_t dither, int32_t paletteMethod,
                             int32_t colors = 256) {
    return LayerPixels(*ReducePicture(*Find<CPicture>(picture), dither, paletteMethod, colors)->Layer(1));
}

TEST(ColorReduction, FixedPalettes) {
    EXPECT_THAT(Indices(FlatPicture(10, 10, 250), kDitherNone, kPalette16), Each(9));
    // White is expected at the last of the 6 * 6 * 6 = 216 entries.
    EXPECT_THAT(Indices(FlatPicture(255, 255, 255), kDitherNone, kPalette6x6x6), Each(215));
    EXPECT_THAT(Indices(FlatPicture(0, 255, 0), kDitherNone, kPalette6x7x6), Each(36));
    // The limit lies between 127 and 128, and index 1 is the dark one. Ordered and diffused
    // dithering fall back to the plain threshold for this palette.
    for (int32_t dither : {kDitherNone, kDitherOrdered, kDitherDiffused}) {
        EXPECT_THAT(Indices(FlatPicture(127, 127, 127), dither, kPaletteBlackAndWhite), Each(1));
        EXPECT_THAT(Indices(FlatPicture(128, 128, 128), dither, kPaletteBlackAndWhite), Each(0));
    }
}

TEST(ColorReduction, APaletteOfThePicture) {
    auto flat = FlatPicture(200, 200, 200);
    auto reduced = ReducePicture(*Find<CPicture>(flat), 0, 0, 256);
    ASSERT_TRUE(reduced->Palette());
    EXPECT_EQ(reduced->Palette()->count, 256);
    // Entries only come near the colours of the picture: 200 returns as 206. The checks below
    // allow a difference of 16.
    EXPECT_EQ(reduced->Palette()->colors[0].green, 206);
    EXPECT_EQ(reduced->LayerCount(), 1);

    // Every colour of a few finds itself again, the most used first.
    const std::array<std::array<uint8_t, 3>, 4> colors{
        {{0, 0, 255}, {255, 0, 0}, {0, 255, 0}, {255, 255, 255}}};
    auto picture = PictureOf(32, 9, [&](int x, int) {
        // Stripes 20, 6, 4 and 2 columns wide, so the colours are used in falling order.
        return colors[x < 20 ? 0 : x < 26 ? 1 : x < 30 ? 2 : 3];
    });
    for (int32_t count : {4, 16, 40, 256}) {
        auto few = ReducePicture(*Find<CPicture>(picture), 0, 0, count);
        const std::vector<uint8_t> indices = LayerPixels(*few->Layer(1));
        for (int32_t i = 0; i < 4; ++i) {
            // Columns 0, 20, 26 and 30 are the first of each stripe, read in the top row.
            const PaletteColor color = few->Palette()->colors[indices[std::array{0, 20, 26, 30}[i]]];
            EXPECT_NEAR(color.blue, colors[i][0], 16) << count;
            EXPECT_NEAR(color.green, colors[i][1], 16) << count;
            EXPECT_NEAR(color.red, colors[i][2], 16) << count;
        }
    }
    // More kinds of colours than entries.
    auto many = PictureOf(64, 64, [](int x, int y) {
        // At 5 bits a channel this still leaves 32 * 32 = 1024 different colours for 33 entries.
        return std::array{uint8_t(x * 4), uint8_t(y * 4), uint8_t((x ^ y) * 4)};
    });
    EXPECT_THAT(Indices(many, 0, 0, 33), Each(testing::Lt(33)));
}

TEST(ColorReduction, DitheringKeepsTheBrightness) {
    struct {
        int32_t dither, palette;
    } const cases[] = {{kDitherOrdered, kPalette6x6x6},
                       {kDitherDiffused, kPalette6x6x6},
                       {kDitherBitsOrdered, kPaletteBlackAndWhite},
                       {kDitherBitsDiffused, kPaletteBlackAndWhite},
                       {kDitherBitsDots, kPaletteBlackAndWhite}};
    // Not whole squares.
    auto grey = PictureOf(101, 61, [](int, int) { return std::array<uint8_t, 3>{180, 180, 180}; });
    for (const auto& [dither, paletteMethod] : cases) {
        auto reduced = ReducePicture(*Find<CPicture>(grey), dither, paletteMethod, 256);
        double sum = 0;
        // Indices are turned back into colours first, since a higher index need not be brighter.
        // Green is enough, as the source has equal channels.
        for (uint8_t index : LayerPixels(*reduced->Layer(1)))
            sum += reduced->Palette()->colors[index].green;
        EXPECT_NEAR(sum / (101 * 61), 180, 14) << dither;
    }
}

TEST(ColorReduction, GreyPictures) {
    auto picture = FlatPicture(8, 160, 64);
    EXPECT_THAT(LayerPixels(*GreyPicture(*Find<CPicture>(picture), 8)->Layer(1)), Each(1 + 10 + 80 + 4 + 16));
    // Both bytes of a 16-bit pixel hold the same level.
    EXPECT_THAT(LayerPixels(*GreyPicture(*Find<CPicture>(picture), 16)->Layer(1)), Each(111));
    EXPECT_FALSE(GreyPicture(*Find<CPicture>(picture), 24));
}

} // namespace
