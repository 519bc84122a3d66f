// What a host does with a file besides converting it: thumbnails, saving, and values from a rectangle.
#include "platform/kernel/test_folder.h"
#include "raw/core/output/picture8.h"
#include "raw/jpeg/jpeg.h"
#include "raw/test_dng.h"
#include "raw/test_picture.h"

namespace raw::dng {
namespace {

using Color = std::array<int32_t, 3>; // red, green, blue

Color ColorAt(Picture8 picture, int32_t x, int32_t y) {
    const uint8_t* pixel = picture.Row(y) + x * kSamplesPerPixel;
    return {pixel[2], pixel[1], pixel[0]};
}

// As the sensor lies: red at the top left, blue at the top right, a warm grey below.
Color Scene(int32_t x, int32_t y, Size size) {
    if (y >= size.height / 2)
        return {420, 340, 260};
    return x < size.width / 2 ? Color{1500, 100, 100} : Color{100, 300, 1500};
}

// Holds the DNG's description and bytes beside the opened picture. A test calls OpenScene, or
// DecodeScene when it needs samples and parameters, before it converts or asks for a thumbnail.
// Fatal assertions in the void helpers end only the helper, not the test.
class OpenedFile : public PictureTest {
protected:
    void OpenScene(Size size, int32_t orientation = 1) {
        dng.size = size;
        // The sum of the two parities picks the colour of the 2 x 2 mosaic: (0, 0) gives 0 for
        // red, (1, 0) and (0, 1) give 1 for green, (1, 1) gives 2 for blue.
        dng.sample = [size](int32_t x, int32_t y, int32_t) { return Scene(x, y, size)[x % 2 + y % 2]; };
        dng.tags = {{Tag::kOrientation, TestDng::Long(orientation)},
                    {Tag::kAsShotNeutral, {kShort, {1, 1, 1}}},
                    {Tag::kMake, TextField(std::string(64, 'm'))},
                    {Tag::kDateTimeOriginal, TextField("2020:01:02 03:04:05")}};
        // The old picture goes first: it still refers to the bytes that the next line replaces,
        // and opening overwrites info without releasing what it held.
        ispDisposeRawImage(&info);
        file = dng.Write();
        ASSERT_EQ(IspQueryImageInfo(file.data(), file.size(), &info), kIspOk);
    }

    void DecodeScene(Size size) {
        OpenScene(size);
        ASSERT_EQ(IspQueryImageData(&info), kIspOk);
        ASSERT_EQ(ispSetParamDefault(&info), kIspOk);
    }

    Picture8 Converted() {
        EXPECT_EQ(ispConvertImage(&info), kIspOk);
        return {info.outputImage, Record().output};
    }

    Picture8 Thumbnail(decltype(&IspQueryThumbnail) query, Size wanted) {
        Picture8 picture = {nullptr, wanted};
        EXPECT_EQ(query(&info, &picture.bytes, &picture.size.width, &picture.size.height), kIspOk);
        EXPECT_EQ(picture.bytes, info.thumbnail);
        return picture;
    }

    // The scene turned clockwise has its red at the top right.
    void ExpectTurnedScene(Picture8 picture, Size size) {
        ASSERT_EQ(picture.size, size);
        // Both points lie a quarter in from the edges, clear of the colour borders: at 64 x 128
        // they are (48, 32) in the red and (48, 96) in the blue.
        const Color top = ColorAt(picture, size.width * 3 / 4, size.height / 4);
        const Color bottom = ColorAt(picture, size.width * 3 / 4, size.height * 3 / 4);
        EXPECT_GT(top[0], top[2] + 80);
        EXPECT_GT(bottom[2], bottom[0] + 80);
    }

    TestDng dng;
    std::vector<uint8_t> file;
};

TEST_F(OpenedFile, ThumbnailsAreUprightAndLeaveThePictureAlone) {
    OpenScene({1280, 128}, 6);
    // Orientation 6 is a clockwise quarter turn. Halving 1280 x 128 three times gives 160 x 16,
    // upright 16 x 160; halving once gives 64 x 640.
    ExpectTurnedScene(Thumbnail(IspQueryThumbnail, {}), {16, 160});
    ExpectTurnedScene(Thumbnail(IspQueryThumbnailFromRaw, {}), {64, 640});
    EXPECT_FALSE(Context().rawSamples);

    ASSERT_EQ(IspQueryImageData(&info), kIspOk);
    ASSERT_EQ(ispSetParamDefault(&info), kIspOk);
    // A hue set here would shift red and blue if the next thumbnails used the current record
    // instead of the camera's values.
    ispSetParamHue(&info, 120);
    ExpectTurnedScene(Thumbnail(IspQueryEmbedThumbnail, {}), {16, 160});
    ExpectTurnedScene(Thumbnail(IspQueryAccurateThumbnail, {8, 500}), {8, 80});
    EXPECT_EQ(Record().hue, 120);
    EXPECT_TRUE(Context().rawSamples);

    Picture8 none;
    EXPECT_EQ(IspQueryAccurateThumbnail(&info, &none.bytes, &none.size.width, &none.size.height),
              kIspBadArgument);
    ispSetAbortFunction(
        &info, [](void*) { return 1; }, nullptr);
    EXPECT_EQ(IspQueryThumbnail(&info, &none.bytes, &none.size.width, &none.size.height), kIspAborted);
    EXPECT_EQ(info.thumbnailHeight, 80);
}

TEST_F(OpenedFile, AJpegPreviewIsTakenUnlessItIsCut) {
    // The preview is larger than the 80 x 40 picture, so the size of a thumbnail tells which of
    // the two it came from.
    dng.previewSize = {128, 64};
    std::vector<uint16_t> samples;
    for (int32_t i = 0; i < 128 * 64; ++i)
        for (const int32_t value : Scene(i % 128, i / 128, dng.previewSize))
            samples.push_back(value / 6);
    dng.jpegPreview = EncodeLossy(samples, dng.previewSize);
    OpenScene({80, 40}, 6);
    ExpectTurnedScene(Thumbnail(IspQueryEmbedThumbnail, {}), {64, 128});
    // Upright the preview is 64 x 128. Two halvings give 16 x 32, which still covers 10 x 30; a
    // third would give 8 x 16.
    ExpectTurnedScene(Thumbnail(IspQueryEmbedThumbnail, {10, 30}), {16, 32});
    ExpectTurnedScene(Thumbnail(IspQueryAccurateThumbnail, {200, 200}), {100, 200});

    // Without its last 40 bytes the preview is refused, and the thumbnail is developed from the
    // picture instead.
    dng.jpegPreview.resize(dng.jpegPreview.size() - 40);
    OpenScene({80, 40}, 6);
    ExpectTurnedScene(Thumbnail(IspQueryEmbedThumbnail, {}), {40, 80});
}

TEST_F(OpenedFile, SavingWritesThePictureOrLeavesTheOldFile) {
    DecodeScene({400, 100});
    const TestFolder folder;
    const std::string path = folder.File("a.jpg");
    ASSERT_EQ(ispSaveRawImageAsJpg(&info, path.c_str()), kIspOk);
    const std::string saved = folder.Read("a.jpg");
    EXPECT_TRUE(Contains(saved, "2020:01:02 03:04:05") && Contains(saved, std::string(63, 'm') + '\0'));
    const auto decode = [&](size_t from) {
        OwnedPicture8 picture;
        EXPECT_EQ(DecodeJpegToBgr(reinterpret_cast<const uint8_t*>(&saved[from]), saved.size() - from,
                                  &picture.buffer, &picture.size.width, &picture.size.height),
                  kJpegOk);
        return picture;
    };
    // The first JPEG start followed directly by an APP0 marker belongs to the embedded thumbnail,
    // so this decodes 160 x 40 and not the 400 x 100 picture.
    EXPECT_EQ(decode(saved.find("\xFF\xD8\xFF\xE0")).size, (Size{160, 40}));
    OwnedPicture8 picture = decode(0);
    ASSERT_EQ(picture.size, dng.size);
    EXPECT_NEAR(ColorAt(picture.View(), 50, 20)[0], ColorAt(Converted(), 50, 20)[0], 3);

    ispSetParamImageCropResize(&info, 0, 400, 0, 100, 70000, 1); // too wide for the format
    EXPECT_EQ(ispSaveRawImageAsJpg(&info, path.c_str()), kIspBadArgument);
    EXPECT_EQ(folder.Read("a.jpg"), saved);
    // Takes back the oversized width, so that the next save fails because of the folder in its way
    // and not because of the size.
    ispSetParamDefault(&info);
    std::filesystem::create_directory(folder.File("folder"));
    EXPECT_EQ(ispSaveRawImageAsJpg(&info, std::string(folder.File("folder")).c_str()), kIspBadArgument);
    // The picture and the folder: no failed save left a partial file behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 2);
}

TEST_F(OpenedFile, APickedRectangleBecomesMiddleGray) {
    for (const int32_t degrees : {0, 180}) {
        DecodeScene({120, 80});
        ispSetParamRotation(&info, degrees);
        // The grey lower half starts at row 40 of 80. A half turn brings it to the top, so the
        // rectangle moves from rows 50..69 to 10..29.
        const int32_t top = degrees == 0 ? 50 : 10;
        ASSERT_EQ(ispRegionWhiteBalance(&info, 20, 100, top, top + 20), kIspOk);
        ASSERT_EQ(ispRegionExposure(&info, 20, 100, top, top + 20), kIspOk);
        EXPECT_EQ(Record().wbMode, kIspWbCustom);
        for (const int32_t level : ColorAt(Converted(), 60, top + 10))
            EXPECT_NEAR(level, 118, 2);
        EXPECT_EQ(ispRegionExposure(&info, 120, 130, 0, 10), kIspBadArgument);
        EXPECT_EQ(ispRegionWhiteBalance(&info, 9, 9, 0, 10), kIspBadArgument);
    }
}

TEST_F(OpenedFile, EachVariantIsWhatItsValuesWouldDevelop) {
    DecodeScene({120, 80});
    Size view = {60, 40};
    ispSetParamViewWindows(&info, &view.width, &view.height);
    uint32_t zoom = 0;
    ASSERT_EQ(ispGetZoomValue(&info, &zoom), kIspOk);
    EXPECT_EQ(zoom, 2u);
    constexpr int32_t kBlue = 5;
    ColorAdjustment values{};
    values[kBlue] = -80;
    // Hues fill entries 0 to 7, saturations 8 to 15 and lightnesses 16 to 23, so blue's lightness
    // is entry 21.
    values[2 * kColorClassCount + kBlue] = -20;
    ispSetParamColorAdjustment(&info, values.data());

    EasyAdjustResult result;
    // The rectangle is cut to columns 81..119 and rows 0..19. At a zoom of 2 that is 20 x 10 in
    // the view, from column 40, with 60 bytes a row.
    ASSERT_EQ(ispRegionEasyAdjust(&info, 81, 999, -9, 20, &result), kIspOk);
    EXPECT_EQ(Record().colorAdjustment, values);
    ASSERT_EQ(result.hueClass, kBlue);
    ASSERT_EQ((std::array{result.count, result.width, result.height, result.stride}),
              (std::array{8, 20, 10, 60}));
    // Blue's hue of -80 less 30 is limited to -100; its saturation goes from 0 to -30 and its
    // lightness stays.
    EXPECT_EQ((Color{result.hues[0], result.saturations[0], result.lightnesses[0]}), (Color{-100, -30, -20}));
    EXPECT_EQ((Color{result.hues[7], result.saturations[7], result.lightnesses[7]}), (Color{-50, 30, -20}));
    for (int32_t variant = 0; variant < result.count; ++variant) {
        values[kBlue] = result.hues[variant];
        values[kColorClassCount + kBlue] = result.saturations[variant];
        ispSetParamColorAdjustment(&info, values.data());
        // The variants start at column 40 of the view, so their pixel (5, 5) is (45, 5) there.
        EXPECT_EQ(ColorAt({result.images[variant], {20, 10}}, 5, 5), ColorAt(Converted(), 45, 5));
    }
    EXPECT_EQ(ispRegionEasyAdjustFree(&result), kIspOk);
    EXPECT_EQ(ispRegionEasyAdjustFree(&result), kIspOk);

    ASSERT_EQ(ispRegionEasyAdjust(&info, 0, 40, 0, 30, &result), kIspOk);
    EXPECT_EQ(result.hueClass, 0);
    ispRegionEasyAdjustFree(&result);
    EXPECT_EQ(ispRegionEasyAdjust(&info, 120, 130, 0, 30, &result), kIspBadArgument);
}

} // namespace
} // namespace raw::dng
