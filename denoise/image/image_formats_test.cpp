/*
 * Runs the format calls on small pictures and checks the buffer layout, the loss of colour on the
 * way to a format and back, conversion inside one buffer, and the codes for refusals. The tests
 * share no state. A plain DenoiseImage is created and released by hand, while TestPicture serves
 * where pixels are filled or compared.
 */
#include "denoise/image/image_formats.h"

#include "denoise/test_picture.h"

#include <gtest/gtest.h>

#include <vector>

using namespace denoise;

TEST(ImageFormats, LayOutTheirBuffer) {
    DenoiseImage image = {};
    // Five pixels of three bytes take 15 bytes, which the stride rounds up to 16.
    ASSERT_EQ(NRX_CreateImgData(nullptr, &image, 1, 5, 2), 0);
    EXPECT_EQ(image.stride, 16);
    NRX_ReleaseImgData(nullptr, &image);
    ASSERT_EQ(NRX_CreateImgData(nullptr, &image, 6, 5, 2), 0);
    EXPECT_EQ(image.stride, 32);
    NRX_ReleaseImgData(nullptr, &image);
    ASSERT_EQ(NRX_CreateImgData(nullptr, &image, 10, 6, 4), 0);
    const ImageView view = ViewOf(image);
    // Four rows of 16 bytes put the second plane at 64; it takes 32 bytes, so the third starts at
    // 96.
    EXPECT_EQ(view.plane[1] - view.plane[0], 64);
    EXPECT_EQ(view.plane[2] - view.plane[0], 96);
    NRX_ReleaseImgData(nullptr, &image);
    EXPECT_EQ(NRX_CreateImgData(nullptr, &image, 5, 6, 4), kDenoiseBadFormat);
}

TEST(ImageFormats, GreyAndColorsSurviveEveryFormat) {
    const uint8_t colors[][3] = {{0, 0, 0}, {255, 255, 255}, {128, 128, 128}, {200, 90, 40}, {10, 180, 230}};
    for (const int32_t format : {2, 4, 6, 8, 9, 10, 12, 13}) {
        for (const auto& color : colors) {
            SCOPED_TRACE(format);
            TestPicture source(kDenoiseBGR, 16, 4), there(format, 16, 4), back(kDenoiseBGR, 16, 4);
            for (int i = 0; i < 16 * 4 * 3; ++i)
                static_cast<uint8_t*>(source.image.pixels)[i] = color[i % 3];
            ASSERT_EQ(NRX_ImgFmtTrans(&source.image, &there.image), 0);
            // Among these colours only the greys have equal first channels. Their chroma must be
            // neutral, which At() gives as 128 for each of the formats.
            if (color[0] == color[1]) {
                EXPECT_NEAR(there.At(3, 2), color[0], 0.5);
                EXPECT_EQ(there.At(3, 2, 1), 128);
                EXPECT_EQ(there.At(3, 2, 2), 128);
            }
            ASSERT_EQ(NRX_ImgFmtTrans(&there.image, &back.image), 0);
            for (int i = 0; i < 16 * 4 * 3; ++i)
                ASSERT_NEAR(static_cast<uint8_t*>(back.image.pixels)[i], color[i % 3], 1);
        }
    }
}

TEST(ImageFormats, PairsExpandWithinOneBuffer) {
    const TestPicture packed = NoisyPicture(12, 32, 6, 5);
    TestPicture expected(kDenoiseBGR, 32, 6);
    ASSERT_EQ(NRX_ImgFmtTrans(&packed.image, &expected.image), 0);
    TestPicture shared(kDenoiseBGR, 32, 6);
    // Source and target now start at the same address, and the target's rows are longer. Writing
    // from the front would overwrite pairs that haven't been read yet.
    memcpy(shared.image.pixels, packed.image.pixels, packed.Bytes());
    DenoiseImage source = packed.image;
    source.pixels = shared.image.pixels;
    ASSERT_EQ(NRX_ImgFmtTrans(&source, &shared.image), 0);
    EXPECT_TRUE(shared == expected);
}

TEST(ImageFormats, RefuseWhatCantBeConverted) {
    TestPicture bgr(1, 15, 4), full(4, 16, 4), pairs(12, 16, 4), other(7, 16, 4);
    const TestPicture before = pairs;
    EXPECT_EQ(NRX_ImgFmtTrans(&full.image, &pairs.image), kDenoiseBadFormat);
    EXPECT_EQ(NRX_ImgFmtTrans(&other.image, &bgr.image), kDenoiseBadRecord);
    bgr.image.width = 16;
    // Only the width has changed since the last call, so the earlier code came from 15 against 16
    // columns, and the format is refused once the sizes agree.
    EXPECT_EQ(NRX_ImgFmtTrans(&other.image, &bgr.image), kDenoiseBadFormat);
    bgr.image.width = 15;
    EXPECT_EQ(NRX_ImgFmtTrans(&bgr.image, &pairs.image), kDenoiseOddSize);
    EXPECT_EQ(NRX_ImgFmtTrans(&pairs.image, &pairs.image), 0);
    EXPECT_TRUE(pairs == before);
}
