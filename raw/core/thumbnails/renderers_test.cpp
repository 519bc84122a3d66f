/*
 * Checks the thumbnail renderers against the whole development of the same synthetic pictures.
 * Quick thumbnails may differ by a few levels because they skip the demosaic, while refresh
 * thumbnails must equal the converted view exactly. The embedded preview is tested first as bare
 * resampled values and then through a recipe.
 */
#include "raw/core/thumbnails/quick_thumbnails.h"
#include "raw/core/thumbnails/recipe_thumbnail.h"
#include "raw/test_development.h"

#include <numeric>

namespace raw {
namespace {

using RendererTest = DevelopmentTest;

// Two flat areas that meet at row 50, so samples taken near the top and the bottom stay clear of
// the border even after three halvings.
Levels TwoColors(int32_t, int32_t y) {
    return y < 50 ? Levels{20, 40, 120} : Levels{110, 60, 30};
}

TEST_F(RendererTest, ThumbnailsHaveTheColorsOfTheWholePicture) {
    struct Case {
        void (*render)(RawImageInfo&);
        Size sensor, made;
    };
    // The crop below takes off one row and one column. So 1400 by 120 leaves 1399 by 119, which
    // three halvings make 174 by 14, while 201 by 120 leaves 200 by 119, already within 160 to
    // 319. At 640 wide the height is 640 * 119 / 1399 = 54.
    const Case cases[] = {{RenderQuickThumbnail, {1400, 120}, {174, 14}},
                          {RenderQuickThumbnail, {201, 120}, {200, 119}},
                          {RenderThumbnail640, {1400, 120}, {640, 54}},
                          {RenderThumbnail640, {700, 120}, {174, 29}},
                          {RenderPreviewThumbnail, {700, 120}, {174, 29}}};
    for (const auto& [render, sensor, made] : cases) {
        dng::TestDng file = MosaicOf(sensor, TwoColors, {1, 0, 2, 1});
        // An odd origin shifts the phase of the mosaic in both directions, so red and blue would
        // change places if a renderer ignored it.
        file.tags[dng::Tag::kDefaultCropOrigin] = {dng::kLong, {1, 1}};
        file.tags[dng::Tag::kDefaultCropSize] = {dng::kLong, {sensor.width - 1.0, sensor.height - 1.0}};
        TestPhoto photo(file.Write());
        render(photo.info);
        const Shot thumbnail = photo.Thumbnail();
        ASSERT_EQ(thumbnail.size, made);
        // The context is still good for the whole picture.
        ASSERT_EQ(IspQueryImageData(&photo.info), kIspOk);
        ispSetParamDefault(&photo.info);
        const Shot whole = photo.Convert();
        // A fresh photo of the same file is the reference: the renderer must leave nothing behind
        // in the context that alters a later conversion.
        EXPECT_EQ(Difference(whole, TestPhoto(file.Write()).Convert()), 0);
        EXPECT_LE(Difference(thumbnail.Part({5, 9, 1, 3}), whole.Part({5, 9, 1, 3})), 8);
        EXPECT_LE(
            Difference(thumbnail.Part({5, 9, made.height - 2, made.height}), whole.Part({5, 9, 100, 102})),
            8);
    }
}

TEST_F(RendererTest, TheRefreshThumbnailHasItsSizeItsRegionAndItsHistograms) {
    TestPhoto photo(Shot({800, 400}, BusyScene));
    // Two halvings are as far as this picture goes, although 50 by 50 would allow more.
    EXPECT_EQ(photo.Refresh({50, 50}).size, (Size{200, 100}));
    const Shot half = photo.Refresh({390, 190});
    photo.Show({0, 800, 0, 400}, 1);
    EXPECT_EQ(Difference(half, photo.Convert()), 0);

    using Histogram = std::array<uint32_t, kIspHistogramSize>;
    const auto peakOfInput = [&](Size size) {
        Histogram luma, input;
        uint8_t* picture = nullptr;
        float low = 0, high = 0;
        EXPECT_EQ(ispGetRefreshThumbImage2(&photo.info, luma.data(), &picture, &size.width, &size.height,
                                           input.data(), 0, &low, &high),
                  kIspOk);
        // Each pixel is counted once in the luma histogram. The size is the one the call has
        // written back.
        EXPECT_EQ(std::accumulate(luma.begin(), luma.end(), 0u), PixelCount(size));
        EXPECT_EQ(std::pair(low, high), std::pair(-10.0f, 4.0f));
        return std::ranges::max_element(input) - input.begin();
    };
    const auto peak = peakOfInput({400, 200});
    ispSetParamExposure(&photo.info, -1, 0);
    // One stop less moves the peak of the input histogram down by 12 bins.
    EXPECT_EQ(peakOfInput({400, 200}), peak - 12);

    const Rect region = {100, 300, 50, 150};
    ispSetRectRegionThumb(&photo.info, region.left, region.right, region.top, region.bottom);
    EXPECT_GT(peakOfInput({100, 50}), 0);
    // The region is 200 by 100, so at half size it is the 100 by 50 asked for. The view still
    // shows the whole picture at shift 1, hence the halved region is cut out of it.
    EXPECT_EQ(Difference(photo.Refresh({100, 50}), photo.Convert().Part(region.Halved(1))), 0);
}

TEST_F(RendererTest, TheRefreshThumbnailIsDevelopedAsTheViewIs) {
    TestPhoto photo(Shot({800, 400}, [](int32_t x, int32_t) { return Levels{x / 16, x / 8, x / 4}; }));
    photo.Show({0, 800, 0, 400}, 1);
    const PictureStyleEntry warmer = {20, 190, 128, 15, 20, 0, 0, 0, 0, 0};
    EXPECT_EQ(ispSetParamPictureStyle(&photo.info, &warmer), kIspOk);
    // One exposure darkens and one brightens the ramp, and both must match the view without any
    // difference.
    for (const float exposure : {-1.0f, 2.0f}) {
        ispSetParamExposure(&photo.info, exposure, 0);
        EXPECT_EQ(Difference(photo.Refresh({400, 200}), photo.Convert()), 0) << exposure;
    }
}

TEST_F(RendererTest, TheEmbeddedPreviewIsDevelopedByARecipe) {
    dng::TestDng file = MosaicOf({80, 40}, TwoColors);
    file.previewSize = {2, 1};
    file.rgbPreview = {10, 20, 30, 200, 200, 200};
    TestPhoto photo(file.Write());
    uint16_t samples[6];
    ResampleEmbeddedRgb(*photo.info.context, {0, 2, 0, 1}, {samples, {2, 1}});
    // The file has red first and the output blue: 30, 20 and 10 times 4. At equal size the pixel
    // centres coincide, so nothing is blended in from the gray neighbour.
    EXPECT_EQ((Levels{samples[0], samples[1], samples[2]}), (Levels{120, 80, 40}));

    EXPECT_EQ(IspQueueDPPThumbnail(&photo.info, 20, 20), kIspBadArgument);
    DppMapInfo recipe{};
    recipe.pictureStyle = 1;
    recipe.levelHigh = 255;
    recipe.cropRight = 80;
    recipe.cropBottom = 40;
    RenderRecipeThumbnail(photo.info, recipe, {20, 20});
    const Shot plain = photo.Thumbnail();
    ASSERT_EQ(plain.size, (Size{40, 20}));
    recipe.exposure = 1;
    RenderRecipeThumbnail(photo.info, recipe, {20, 20});
    // The last column comes from the gray preview pixel of 200, and one stop of exposure must lift
    // its green by more than 20 levels.
    EXPECT_GT(photo.Thumbnail().At(39, 0)[1], plain.At(39, 0)[1] + 20);
}

} // namespace
} // namespace raw
