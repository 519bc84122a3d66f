/*
 * Hands pictures over from memory, whole or in parts and with 8 or 16 bits a sample, then compares
 * what is developed from them. Most tests reach one scene by two routes and want no difference, so
 * a stale analysis, reduced image or converted block shows up. Several develop once before they
 * replace pixels, and that order matters, since only then is there old work to discard. The last
 * test skips development and calls the scaling of the full image directly.
 */
#include "raw/core/pipeline/downscale.h"
#include "raw/test_development.h"

namespace raw {
namespace {

using HostImageTest = DevelopmentTest;

// More than 256 pixels each way gives four blocks, three of them cut by the picture's edge. The
// odd width makes rows need padding: 301 * 3 = 903 bytes become 904.
constexpr Size kSize = {301, 270};

int32_t SetPart(TestPhoto& photo, const Shot& from, Rect rect) {
    return ispSetBGR24SubImage(&photo.info, from.Part(rect).bytes.data(), from.size.width, from.size.height,
                               rect.left, rect.top, rect.Width(), rect.Height(),
                               static_cast<int32_t>(PaddedRowBytes(rect.Width())), 0);
}

TEST_F(HostImageTest, AllWaysInGiveOnePicture) {
    const Shot scene(kSize, BusyScene);
    const Shot expected = TestPhoto(scene).Convert();

    std::vector<uint16_t> words; // top row first
    // The factor 257 spreads 8 bits over 16 without a remainder: 255 * 257 = 65535.
    for (int32_t i = 0; i < kSize.width * kSize.height; ++i)
        for (const int32_t level : scene.At(i % kSize.width, i / kSize.width))
            words.push_back(static_cast<uint16_t>(level * 257));
    const int32_t stride = kSize.width * 6;
    TestPhoto wide, parts, updated(Shot(kSize, [](int32_t, int32_t) { return Levels{9, 9, 9}; }));
    ASSERT_EQ(ispSetTiff48Image(&wide.info, words.data(), kSize.width, kSize.height, stride, 1), kIspOk);
    ispSetParamDefault(&wide.info);
    EXPECT_EQ(Difference(wide.Convert(), expected), 0);

    // The second part has another depth, and shares converted blocks with the first.
    ASSERT_EQ(SetPart(parts, scene, {0, 301, 100, 270}), kIspOk);
    ispSetParamDefault(&parts.info);
    // Rows 100 to 255 are converted by this call, in the same blocks that rows 0 to 99 are put
    // into next.
    parts.Convert();
    ASSERT_EQ(ispSetTiff48SubImage(&parts.info, words.data(), kSize.width, kSize.height, 0, 0, 0, kSize.width,
                                   100, stride, 1),
              kIspOk);
    EXPECT_EQ(Difference(parts.Convert(), expected), 0);

    // Leaves a full and a reduced result of the old gray 9, which the update has to make void.
    updated.Convert();
    updated.Refresh(kSize);
    ASSERT_EQ(ispUpdateBGR24Image(&updated.info, scene.bytes.data(), kSize.width, kSize.height, 904, 0),
              kIspOk);
    EXPECT_EQ(Difference(updated.Convert(), expected), 0);
    EXPECT_EQ(Difference(updated.Refresh(kSize), wide.Refresh(kSize)), 0);
    // A part laid over a whole picture leaves the rest of its block alone.
    ASSERT_EQ(SetPart(updated, scene, {10, 20, 10, 20}), kIspOk);
    EXPECT_EQ(Difference(updated.Convert(), expected), 0);
}

TEST_F(HostImageTest, NewPixelsAreAnalysedAnew) {
    ispSetParamIsFilllight(1);
    const Shot scene(kSize, BusyScene);
    TestPhoto fresh(scene), updated(Shot(kSize, [](int32_t x, int32_t) { return Levels{x / 2, 9, 9}; }));
    for (TestPhoto* photo : {&fresh, &updated}) {
        ispSetParamFillLight(&photo->info, 1);
        ispSetParamDelight(&photo->info, 100, 75, 32, 1);
        // Developing here has the ramp of the second photo analysed before its pixels are
        // replaced. Without this call nothing old could survive the update.
        photo->Convert();
    }
    ispUpdateBGR24Image(&updated.info, scene.bytes.data(), kSize.width, kSize.height, 904, 0);
    EXPECT_EQ(Difference(updated.Convert(), fresh.Convert()), 0);
}

TEST_F(HostImageTest, GrayStaysGrayAtAnySize) {
    for (const Size size : {Size{1, 1}, Size{700, 1}, Size{2, 900}}) {
        TestPhoto photo(Shot(size, [](int32_t, int32_t) { return Levels{128, 128, 128}; }));
        const Levels whole = photo.Convert().At(0, 0);
        EXPECT_EQ(whole, (Levels{whole[1], whole[1], whole[1]}));
        // 128 / 255 to the power 1.8 is about 0.289, which sRGB encodes as about 146 of 255.
        EXPECT_NEAR(whole[1], 145, 2); // from gamma 1.8 to sRGB
        EXPECT_EQ(photo.Convert16().At(0, 0), whole);
        EXPECT_EQ(photo.Refresh({50, 50}).At(0, 0), whole);
        // One column at an eighth of the size must still leave a pixel to read.
        photo.Show({size.width - 1, size.width, 0, size.height}, 3);
        EXPECT_EQ(photo.Convert().At(0, 0), whole);
    }
}

TEST_F(HostImageTest, TheHookGetsEachNeededBlockOnce) {
    const Shot scene(kSize, BusyScene);
    TestPhoto photo;
    ASSERT_EQ(SetPart(photo, scene, kSize.Whole()), kIspOk);
    ispSetParamDefault(&photo.info);
    int32_t blocks = 0;
    const auto invert = [](const void* source, int32_t width, int32_t height, int32_t sourceStride,
                           void* destination, int32_t stride, void* user) {
        *static_cast<int32_t*>(user) += sourceStride == 768 && stride == 1536;
        for (int32_t y = 0; y < height; ++y)
            for (int32_t i = 0; i < 3 * width; ++i)
                static_cast<uint16_t*>(destination)[y * stride / 2 + i] =
                    static_cast<uint16_t>(~static_cast<const uint8_t*>(source)[y * sourceStride + i] & 255) *
                    257;
        return 0;
    };
    ispSetConvertWorkSpaceFunction8(&photo.info, invert, &blocks);
    photo.Refresh({100, 100});
    EXPECT_EQ(blocks, 0);
    // Columns and rows 10 to 49 lie within the first block. Developing the whole picture
    // afterwards may add only the other three.
    photo.Rectangle({10, 50, 10, 50});
    EXPECT_EQ(blocks, 1);
    const Shot inverted(kSize, [&](int32_t x, int32_t y) {
        const Levels own = scene.At(x, y);
        return Levels{255 - own[0], 255 - own[1], 255 - own[2]};
    });
    EXPECT_EQ(Difference(photo.Convert(), TestPhoto(inverted).Convert()), 0);
    EXPECT_EQ(blocks, 4);
}

TEST_F(HostImageTest, SizesAndPlacesAreChecked) {
    const Shot scene({8, 8}, BusyScene);
    const uint8_t* pixels = scene.bytes.data();
    TestPhoto none, photo(scene);
    EXPECT_EQ(ispSetBGR24Image(&none.info, pixels, 65536, 1, 0), kIspBadArgument);
    EXPECT_EQ(ispSetBGR24Image(&none.info, nullptr, 8, 8, 0), kIspBadArgument);
    EXPECT_EQ(none.info.context, nullptr);
    EXPECT_EQ(ispSetBGR24Image(&photo.info, pixels, 4, 8, 0), kIspBadArgument);
    EXPECT_EQ(ispUpdateBGR24Image(&photo.info, pixels, 4, 8, 12, 0), kIspOk);
    // A row of 8 pixels needs 24 bytes, so a stride of 23 is refused.
    EXPECT_EQ(ispUpdateBGR24Image(&photo.info, pixels, 8, 8, 23, 0), kIspBadArgument);
    EXPECT_EQ(ispSetBGR24SubImage(&photo.info, pixels, 8, 8, 5, 0, 4, 4, 12, 0), kIspBadArgument);
    EXPECT_EQ(ispSetBGR24SubImage(&photo.info, pixels, 8, 8, 0, -1, 4, 4, 12, 0), kIspBadArgument);
}

TEST(Downscale, StretchedPixelsAreBlendedAtFullSizeAndCountDoubleBelow) {
    RawContext context;
    context.fullWidth = context.fullHeight = context.fullAspectX = 2;
    context.fullAspectY = 1;
    ASSERT_TRUE(context.fullImage.Allocate(12));
    for (int32_t i = 0; i < 12; ++i)
        context.fullImage[i] = static_cast<uint16_t>(i / 3 * 100);
    uint16_t out[9];
    // The four pixels are 0, 100 in the top row and 200, 300 below. Stretched to double width the
    // top row reads 0, 50, 100, 100, and the copy starts at its second column.
    CopyFromFullImage(context, 1, 0, 0, {out, {3, 1}});
    EXPECT_EQ((Levels{out[0], out[3], out[6]}), (Levels{50, 100, 100}));
    // At half size the stretch and the reduction cancel out across, so only rows are averaged: (0
    // + 200) / 2 = 100 and (100 + 300) / 2 = 200.
    CopyFromFullImage(context, 0, 0, 1, {out, {2, 1}});
    EXPECT_EQ((Levels{out[0], out[3]}), (Levels{100, 200}));
}

} // namespace
} // namespace raw
