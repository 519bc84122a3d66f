/*
 * Checks finished pictures through the public functions: tiles against whole rectangles, the order
 * of crop, turn and flip, the rotation canvas, warning marks, colour spaces and pixel readback.
 * The tests mostly convert one photo along two paths, or before and after a setting, and compare
 * the results. Settings pile up on a photo within a test, so the order of the calls matters and
 * later expectations include earlier changes.
 */
#include "raw/test_development.h"

namespace raw {
namespace {

using OutputTest = DevelopmentTest;

constexpr Size kSize = {203, 120};

int32_t WarningAt(const TestPhoto& photo, Size size, int32_t x, int32_t y) {
    // The map's rows run from the bottom up, so y = 0 is found in the last one. Column 5 is read
    // from byte 1, shifted down by 2.
    return photo.info.exposureWarningMap[(size.height - 1 - y) * ((size.width + 3) / 4) + x / 4] >>
               (x % 4 * 2) &
           3;
}

TEST_F(OutputTest, ALargePictureComesInTilesWithProgress) {
    TestPhoto photo(Shot({1300, 1300}, BusyScene));
    std::vector<int32_t> progress;
    const auto note = [](int32_t value, void* user) {
        // The comma makes the callback return 0 after storing the value.
        return static_cast<std::vector<int32_t>*>(user)->push_back(value), 0;
    };
    ispSetProcessFunctionForParam(&photo.info, note, 10, 100, &progress);
    ispSetParamSharpness(&photo.info, 60);
    photo.Convert();
    // The range given is 10 to 100, yet its start is not reported: the first value is already one
    // step on.
    EXPECT_EQ(progress, (std::vector{20, 30, 40, 50, 60, 70, 80, 90, 100}));
    ispSetParamExposure(&photo.info, 0.5f, 0);
    const Shot tiled = photo.Convert();
    // Rendering the same area as one rectangle must give identical pixels, so no seam may show
    // between tiles.
    EXPECT_EQ(Difference(tiled, photo.Rectangle({0, 1300, 0, 1300})), 0);
    uint8_t red, green, blue;
    EXPECT_EQ(ispGetImageInfoByCoordinate(&photo.info, 70, 900, &red, &green, &blue), kIspOk);
    EXPECT_EQ((Levels{blue, green, red}), tiled.At(70, 900));
}

TEST_F(OutputTest, TheCropIsScaledThenTurnedThenFlipped) {
    TestPhoto photo(Shot(kSize, BusyScene));
    const Shot crop = photo.Convert().Part({30, 131, 20, 70});
    // The output size equals the crop's own, 101 by 50, so nothing is scaled and the comparison
    // can be exact.
    ispSetParamImageCropResize(&photo.info, 30, 131, 20, 70, 101, 50);
    EXPECT_EQ(Difference(photo.Convert(), crop), 0);
    Shot turned = crop;
    for (const int32_t degrees : {90, 180, 270}) {
        // One more quarter turn clockwise on each pass: the old top left pixel lands at the top
        // right.
        turned = Shot({turned.size.height, turned.size.width},
                      [&](int32_t x, int32_t y) { return turned.At(y, turned.size.height - 1 - x); });
        ispRotateImage(&photo.info, degrees);
        EXPECT_EQ(Difference(photo.Convert(), turned), 0) << degrees;
    }
    ispFlipImage(&photo.info, kIspFlipMirror);
    const auto mirrored = [](const Shot& shot) {
        return Shot(shot.size, [&](int32_t x, int32_t y) { return shot.At(shot.size.width - 1 - x, y); });
    };
    // The turn of 270 degrees is still set, so this fixes the order: mirrored after turning, not
    // before.
    EXPECT_EQ(Difference(photo.Convert(), mirrored(turned)), 0);
    // The 16-bit result takes the flip but not the turn.
    EXPECT_EQ(Difference(photo.Convert16(), mirrored(crop)), 0);

    ispRotateImage(&photo.info, 0);
    ispSetParamImageCropResize(&photo.info, 30, 131, 20, 70, kSize.width, kSize.height);
    EXPECT_EQ(photo.Convert().size, kSize);
    // Now the crop is enlarged to 203 by 120, where the two depths may differ by a few levels.
    EXPECT_LE(Difference(photo.Convert(), photo.Convert16()), 3);
    EXPECT_EQ(ispRotateImage(&photo.info, 45), kIspBadArgument);
}

TEST_F(OutputTest, AViewIsTurnedOntoTheCanvasAsItsRegionsAre) {
    ispSetParamRotationExt(1);
    ispSetParamIsScale(0);
    ispSetParamBackGroundColor(255, 0, 10);
    TestPhoto photo(Shot(kSize, [](int32_t x, int32_t y) { return Levels{60 + x / 2, 60 + y, 90}; }));
    const Size canvas = {photo.info.context->canvasWidth, photo.info.context->canvasHeight};
    ispSetParamRotation(&photo.info, 30);
    EXPECT_EQ(photo.Convert16().size, canvas);
    ispFlipImage(&photo.info, kIspFlipMirror);
    EXPECT_EQ(photo.Convert().size, canvas);
    ispFlipImage(&photo.info, kIspFlipNone);
    photo.Show(canvas.Whole(), 0);
    const Shot view = photo.Convert();
    ASSERT_EQ(view.size, canvas);
    // The colour is set as red, green, blue and read as blue, green, red. After a turn of 30
    // degrees the canvas corner lies outside the picture.
    EXPECT_EQ(view.At(0, 0), (Levels{10, 0, 255}));
    // Well inside the turned picture, so that neither the background nor its edge enters the
    // comparison.
    const Rect middle = {100, 150, 100, 150};
    EXPECT_LE(Difference(photo.Rectangle(middle), view.Part(middle)), 2);
    EXPECT_EQ(photo.Rectangle({0, 4, 0, 4}).At(0, 0), view.At(0, 0));
    EXPECT_LE(Difference(photo.Refresh(kSize).Part(middle), view.Part(middle)), 1);
    EXPECT_LE(Difference(photo.Convert16().Part(middle), view.Part(middle)), 2);
    ispSetParamMonoMixRGB(&photo.info, 0, 0, 0, 0, kIspMonoSepia);
    // The sepia mix must not tint the background.
    EXPECT_EQ(photo.Convert16().At(0, 0), view.At(0, 0));
    // Belongs to no photo, yet the next conversion has to show it.
    ispSetParamBackGroundColor(1, 2, 3);
    EXPECT_EQ(photo.Convert().At(0, 0), (Levels{3, 2, 1}));
}

TEST_F(OutputTest, WarningsLieOverTheResult) {
    TestPhoto photo(Shot(kSize, [](int32_t x, int32_t y) {
        // Black in the top left corner, white beyond column 160 and grey elsewhere: one place for
        // each possible mark.
        const int32_t level = x < 40 && y < 40 ? 0 : x > 160 ? 255 : 128;
        return Levels{level, level, level};
    }));
    ispSetParamExposureWarning(&photo.info, 1, 1);
    const auto marks = [&] {
        // The conversion must come first, as it makes the map that is read below. Its size also
        // gives the map's row length.
        const Size size = photo.Convert().size;
        return Levels{WarningAt(photo, size, 1, 1), WarningAt(photo, size, size.width / 2, size.height / 2),
                      WarningAt(photo, size, size.width - 1, 1)};
    };
    EXPECT_EQ(marks(), (Levels{1, 0, 2}));
    ispSetParamImageCropResize(&photo.info, 0, kSize.width, 0, kSize.height, 500, 400);
    // Enlarged to 500 by 400, the map has to follow the new shape.
    EXPECT_EQ(marks(), (Levels{1, 0, 2}));
    ispFlipImage(&photo.info, kIspFlipMirror);
    photo.Show(kSize.Whole(), 1);
    // Mirrored, and at half size, the marks at the left and right change places.
    EXPECT_EQ(marks(), (Levels{2, 0, 1}));
    ispSetParamExposureWarningValue(200, 254);
    // With the lower limit at 200, the grey of 128 counts as a lost shadow; white is still above
    // 254.
    EXPECT_EQ(marks(), (Levels{2, 1, 1}));
}

TEST_F(OutputTest, OtherSpacesGoThroughTheTablesOrTheHooks) {
    TestPhoto photo(Shot(kSize, BusyScene));
    const Shot working = photo.Convert();
    ispSetParamOutputColorSpace(&photo.info, kIspAdobeRgb);
    EXPECT_GT(Difference(photo.Convert(), working), 10);
    // This call gives the working space whatever output space is set.
    EXPECT_EQ(Difference(photo.Rectangle(kSize.Whole(), ispConvertRectImageW), working), 0);
    ispSetParamOutputColorSpace(&photo.info, kIspHostColorSpace);
    // No hook is set yet, so the host's space leaves the picture as it is.
    EXPECT_EQ(Difference(photo.Convert(), working), 0);

    // The argument serves just to choose the sample type. Both hooks read 16-bit samples; the
    // 8-bit one keeps the upper byte, so 0x1234 becomes 0xED, which is 255 - 0x12.
    const auto invert = []<typename Sample>(Sample) -> IspConvertHook {
        return [](const void* source, int32_t width, int32_t, int32_t, void* destination, int32_t, void*) {
            for (int32_t i = 0; i < 3 * width; ++i)
                static_cast<Sample*>(destination)[i] =
                    ~static_cast<const uint16_t*>(source)[i] >> (16 - 8 * sizeof(Sample));
            return 0;
        };
    };
    ispSetConvertColorSpaceFunction8(&photo.info, invert(uint8_t()), nullptr);
    ispSetConvertColorSpaceFunctionTiff16(&photo.info, invert(uint16_t()), nullptr);
    const Shot inverted = photo.Convert();
    EXPECT_EQ(inverted.At(9, 9)[1], 255 - working.At(9, 9)[1]);
    EXPECT_EQ(Difference(photo.Convert16(), inverted), 0);
}

TEST_F(OutputTest, PixelsAreReadBackAtEveryStage) {
    TestPhoto photo(Shot(kSize, BusyScene));
    ispSetParamSharpness(&photo.info, 50);
    photo.Show({50, 150, 30, 100}, 0);
    const Shot view = photo.Convert();
    uint16_t red, green[6], blue;
    // Green is kept for every stage, while red and blue are overwritten and end up holding the
    // finished stage, as the comparison below needs.
    for (int32_t stage = kIspStageSensor; stage <= kIspStageFinished; ++stage)
        EXPECT_EQ(ispGetImageInfo(&photo.info, &red, &green[stage], &blue, 60, 40, stage), kIspOk);
    EXPECT_EQ(green[kIspStageSensor], green[kIspStageViewSource]);
    // The region starts at 50, 30, so picture pixel 60, 40 is pixel 10, 10 of the view.
    EXPECT_EQ((Levels{blue >> 6, green[kIspStageFinished] >> 6, red >> 6}), view.At(10, 10));
    // Column 49 lies just left of the region, where there is no finished pixel to read.
    EXPECT_EQ(ispGetImageInfo(&photo.info, &red, green, &blue, 49, 40, kIspStageFinished), kIspBadArgument);
    uint8_t shown[3];
    EXPECT_EQ(ispGetImageInfoByCoordinate(&photo.info, 60, 40, shown + 2, shown + 1, shown), kIspOk);
    EXPECT_EQ((Levels{shown[0], shown[1], shown[2]}), view.At(10, 10));
    EXPECT_EQ(ispGetImageInfoByCoordinate(&photo.info, 10, 40, shown, shown, shown), kIspBadArgument);
}

TEST_F(OutputTest, APixelUnderAPaintedWarningIsReadFromTheThumbnail) {
    constexpr Size kLarge = {701, 403};
    TestPhoto photo(Shot(kLarge, BusyScene));
    ispSetParamImageCropResize(&photo.info, 0, kLarge.width, 0, kLarge.height, 350, 200); // in tiles
    const auto paintAndRead = [&](Levels paint) {
        const Shot painted(photo.Record().output, [&](int32_t, int32_t) { return paint; });
        // Overwrites the stored result itself, so a read that returns the paint came from there,
        // and one that returns something else did not.
        std::ranges::copy(painted.bytes, photo.Record().outputImage.data());
        uint8_t red = 0, green = 0, blue = 0;
        EXPECT_EQ(ispGetImageInfoByCoordinate(&photo.info, 700, 101, &red, &green, &blue), kIspOk);
        return Levels{blue, green, red};
    };
    constexpr Levels kRed = {0, 0, 255}, kBlue = {255, 0, 0}, kGreen = {0, 255, 0};
    ispSetParamExposureWarning(&photo.info, 0, 1);
    photo.Convert();
    EXPECT_EQ(paintAndRead(kRed), kRed); // there is no thumbnail yet
    const Levels under = photo.Refresh({350, 200}).At(349, 50);
    // Red and blue are taken for painted warnings, and the pixel comes from the thumbnail instead.
    // Green is not, and is returned as it stands.
    EXPECT_EQ(paintAndRead(kRed), under);
    EXPECT_EQ(paintAndRead(kBlue), under);
    EXPECT_EQ(paintAndRead(kGreen), kGreen);
    ispSetParamExposureWarning(&photo.info, 0, 0);
    // With warnings off, red is an ordinary colour again.
    EXPECT_EQ(paintAndRead(kRed), kRed);
    ispSetParamExposureWarning(&photo.info, 1, 0);
    photo.Rectangle({0, 9, 0, 9}); // which takes the thumbnail's place
    EXPECT_EQ(paintAndRead(kRed), kRed);
}

TEST_F(OutputTest, TheThirdNoiseLevelOnlySwitchesTheDenoiserOn) {
    TestPhoto photo(Shot(kSize, BusyScene));
    const auto with = [&](int32_t levels, int32_t third) {
        ispSetParamLGNoise(&photo.info, levels, levels, third);
        return photo.Convert();
    };
    const Shot plain = with(0, 0);
    // A third level alone changes the picture, but beside other levels its amount makes no
    // difference.
    EXPECT_GT(Difference(with(0, 50), plain), 0);
    EXPECT_EQ(Difference(photo.Rectangle(kSize.Whole(), ispConvertRectImageDefaultParam), plain), 0);
    EXPECT_EQ(Difference(with(30, 100), with(30, 0)), 0);
}

TEST_F(OutputTest, TheDefaultRectangleLeavesOutTheInputRangeAndKeepsIt) {
    TestPhoto photo(Shot(kSize, BusyScene));
    const Shot plain = photo.Convert();
    ispSetParamLinearAdjust(&photo.info, 0, 230);
    EXPECT_EQ(Difference(photo.Rectangle(kSize.Whole(), ispConvertRectImageDefaultParam), plain), 0);
    // The default rectangle leaves no thumbnail behind.
    EXPECT_EQ(photo.info.thumbnail, nullptr);
    // The range was ignored above but not reset: the next full conversion applies it.
    EXPECT_GT(Difference(photo.Convert(), plain), 20);
}

} // namespace
} // namespace raw
