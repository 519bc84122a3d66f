// Whole developments: that all ways to a pixel agree, whatever came before.
#include "raw/test_development.h"

#include <random>

namespace raw {
namespace {

constexpr Size kSize = {600, 530}; // more than one tile, and than one block, each way

// The file is built once, at the first call, and shared by reference. Tests that need other tags
// build a file of their own.
const std::vector<uint8_t>& BusyFile() {
    static const std::vector<uint8_t> file = MosaicOf(kSize, BusyScene).Write();
    return file;
}

// Each takes 0 for the default, and 1 or 2.
struct Change {
    const char* name;
    // A plain function pointer, so the entries cannot capture anything. They work on the picture
    // they get, or on a switch outside it.
    int32_t (*apply)(RawImageInfo*, int32_t);
};
// The flip has to stay last, because the test of rectangles leaves out the final entry by
// position. Where an entry passes n == 2 as its last argument, as brightness and contrast do, 2
// asks for the automatic value and the number before it is ignored. "own sharpness" ignores the
// picture and sets a switch that all pictures share, so a test that sets it must set it back or
// give it to both sides of a comparison.
const Change kChanges[] = {
    {"exposure",
     [](RawImageInfo* p, int32_t n) { return ispSetParamExposure(p, n == 2 ? -1.0f : 0.6f * n, 0); }},
    {"white", [](RawImageInfo* p, int32_t n) { return ispSetParamTemperatureTint(p, n, 0, 0); }},
    {"brightness", [](RawImageInfo* p, int32_t n) { return ispSetParamBrightness(p, 30 * n, n == 2); }},
    {"shadows", [](RawImageInfo* p, int32_t n) { return ispSetParamShadows(p, 5 + 30 * n, 0); }},
    {"contrast", [](RawImageInfo* p, int32_t n) { return ispSetParamContrast(p, 40 * n, n == 2); }},
    {"fill light", [](RawImageInfo* p, int32_t n) { return ispSetParamFillLight(p, 0.5f * n); }},
    {"recovery", [](RawImageInfo* p, int32_t n) { return ispSetParamHighLightAndShadow(p, 40 * n, 30 * n); }},
    {"saturation", [](RawImageInfo* p, int32_t n) { return ispSetParamSaturation(p, 30 * n); }},
    {"recipe's hue", [](RawImageInfo* p, int32_t n) { return ispSetParamDPPHueSaturation(p, 10 * n, 0); }},
    {"levels", [](RawImageInfo* p, int32_t n) { return ispSetParamLevel(p, 20 * n, 255, 1, kIspRed); }},
    {"tone curve",
     [](RawImageInfo* p, int32_t n) { return ispSetParamMonoMixRGB(p, 30 * n, 0, 0, -20 * n, n / 2); }},
    {"sharpness", [](RawImageInfo* p, int32_t n) { return ispSetParamSharpness(p, 40 * n); }},
    {"mask strength", [](RawImageInfo* p, int32_t n) { return ispSetParamUsmStrength(p, 20 * n); }},
    {"mask threshold", [](RawImageInfo* p, int32_t n) { return ispSetParamUsmThreshold(p, 30 * n); }},
    {"mask radius", [](RawImageInfo* p, int32_t n) { return ispSetParamUsmRadius(p, 2.5f * n); }},
    {"own sharpness", [](RawImageInfo*, int32_t n) { return ispSetParamIsDefaultDenoiseSharp(n == 0); }},
    {"noise", [](RawImageInfo* p, int32_t n) { return ispSetParamNoise(p, 40 * n, 45 * n); }},
    {"aberration", [](RawImageInfo* p, int32_t n) { return ispSetParamChromRed(p, 40 * n); }},
    {"vignetting", [](RawImageInfo* p, int32_t n) { return ispSetParamVignettingAmount(p, 30 * n); }},
    {"distortion", [](RawImageInfo* p, int32_t n) { return ispSetParamDistortionRate(p, 30 * n); }},
    {"perspective", [](RawImageInfo* p, int32_t n) { return ispSetParamPersVert(p, 30 * n); }},
    {"rotation", [](RawImageInfo* p, int32_t n) { return ispSetParamRotation(p, 7.0f * n); }},
    {"output space", [](RawImageInfo* p, int32_t n) { return ispSetParamOutputColorSpace(p, n); }},
    {"flip", [](RawImageInfo* p, int32_t n) { return ispFlipImage(p, n == 2 ? -1 : n); }},
};

// Develops the same mosaic under each orientation tag, turns the result back by hand and compares
// it with the one for orientation 1. The coloured corners show that red and blue are not swapped,
// and the stripes show that no colour creeps into gray.
TEST_F(DevelopmentTest, MosaicsOfEveryPatternAndOrientationComeUprightAndKeepGrayGray) {
    // Grey stripes, with a red corner at the sensor's top left and a blue one at its top right.
    const auto scene = [](int32_t x, int32_t y) -> Levels {
        if (y < 16 && (x < 16 || x > 50))
            return x < 16 ? Levels{20, 20, 150} : Levels{150, 20, 20};
        // Stripes three pixels wide, of levels 30 and 70. Edges this close together turn coloured
        // if a sample is taken for the wrong filter colour.
        const int32_t level = 30 + x / 3 % 2 * 40;
        return {level, level, level};
    };
    // The four ways to lay out a two by two cell, where 0 is red, 1 green and 2 blue.
    const std::vector<double> patterns[] = {{0, 1, 1, 2}, {1, 0, 2, 1}, {1, 2, 0, 1}, {2, 1, 1, 0}};
    // Indexed by the orientation tag, so entry 0 is unused. It holds the quarter turns that undo
    // what development did. Mirrored orientations count like the plain ones with the same turn: 2
    // as 1, 4 as 3, 5 as 8 and 7 as 6.
    constexpr int32_t kQuartersOf[] = {0, 0, 0, 2, 2, 3, 1, 1, 3};
    // With an odd width or height the far edge starts with another filter colour than with an even
    // one, which matters once the mosaic is turned.
    for (const Size sensor : {Size{66, 48}, Size{67, 48}, Size{66, 49}})
        for (const auto& pattern : patterns)
            for (int32_t orientation = 1; orientation <= 8; ++orientation) {
                SCOPED_TRACE(testing::Message()
                             << sensor.width << " " << pattern[0] << pattern[1] << " " << orientation);
                dng::TestDng file = MosaicOf(sensor, scene, pattern);
                // The odd origin shifts the pattern inside the crop. Pixel (5, 5) of the result is
                // sensor pixel (8, 6), within the red corner, and (56, 5) is (59, 6), within the
                // blue one.
                file.tags[dng::Tag::kDefaultCropOrigin] = {dng::kLong, {3, 1}};
                file.tags[dng::Tag::kDefaultCropSize] = {dng::kLong, {62, 42}};
                const Shot unturned = TestPhoto(file.Write()).Convert();
                file.tags[dng::Tag::kOrientation] = dng::TestDng::Long(orientation);
                Shot shot = TestPhoto(file.Write()).Convert();
                // Each round is a quarter turn counterclockwise. A result 42 wide and 62 high
                // becomes 62 by 42, and its top right pixel (41, 0) moves to (0, 0).
                for (int32_t turns = kQuartersOf[orientation]; turns > 0; --turns)
                    shot = Shot({shot.size.height, shot.size.width},
                                [&](int32_t x, int32_t y) { return shot.At(shot.size.width - 1 - y, x); });
                // Rows from 22 on start at sensor row 23, well below the coloured corners that end
                // at row 16, so only gray stripes are compared here.
                ASSERT_LE(Difference(shot.Part({0, 62, 22, 42}), unturned.Part({0, 62, 22, 42})), 1);
                ASSERT_GT(shot.At(5, 5)[2], shot.At(5, 5)[0] + 80);
                ASSERT_GT(shot.At(56, 5)[0], shot.At(56, 5)[2] + 80);
                for (int32_t x = 0; x < 62; ++x)
                    ASSERT_LE(std::ranges::max(shot.At(x, 30)) - std::ranges::min(shot.At(x, 30)), 2) << x;
            }
}

TEST_F(DevelopmentTest, RectanglesAndTilesEqualTheWholeUnderEveryChange) {
    // Without this switch ispSetParamFillLight returns before it stores an amount, and the check
    // that each change is visible would fail for fill light.
    ispSetParamIsFilllight(1);
    const Shot plain = TestPhoto(BusyFile()).Convert();
    for (const Change& change : std::span(kChanges).first(std::size(kChanges) - 1)) {
        SCOPED_TRACE(change.name);
        TestPhoto photo(BusyFile());
        ASSERT_EQ(change.apply(&photo.info, 2), kIspOk);
        // The first crosses the block edge at column 256, the second lies in the top left corner,
        // and the third is a single column that ends at the bottom right corner.
        const Rect rects[] = {{243, 301, 249, 252}, {0, 31, 0, 17}, {599, 600, 500, 530}};
        std::vector<Shot> parts;
        // The rectangles come before the whole, so they cannot simply be copied from a finished
        // picture.
        for (const Rect rect : rects)
            parts.push_back(photo.Rectangle(rect));
        const Shot whole = photo.Convert();
        // Guards the comparisons below: a change without effect would pass them while testing
        // nothing.
        EXPECT_GT(Difference(whole, plain), 0);
        for (size_t i = 0; i < parts.size(); ++i)
            EXPECT_EQ(Difference(parts[i], whole.Part(rects[i])), 0) << i;
        EXPECT_EQ(Difference(photo.Convert16(), whole), 0);
        // Some changes set switches outside the picture, which would otherwise carry over to the
        // next round.
        change.apply(&photo.info, 0);
    }
}

TEST_F(DevelopmentTest, AStyleWithoutMatricesKeepsThoseOfTheFile) {
    TestPhoto photo(BusyFile());
    const Shot plain = photo.Convert();
    // All fields are zero, so the style brings neither matrices nor curve points.
    const PictureStyleModeParam style{};
    ASSERT_EQ(ispSetPictureStyleMode(&photo.info, &style), kIspOk);
    EXPECT_EQ(Difference(photo.Convert(), plain), 0);
}

TEST_F(DevelopmentTest, TheDefaultsEndAStyle) {
    TestPhoto photo(BusyFile());
    const Shot plain = photo.Convert();
    const float inputs[] = {0, 0.5f, 1}, outputs[] = {0, 0.8f, 1};
    PictureStyleModeParam style{};
    style.pointCount = 3;
    style.inputs = inputs;
    style.outputs = outputs;
    ASSERT_EQ(ispSetPictureStyleMode(&photo.info, &style), kIspOk);
    // Shows that the curve took effect, as otherwise the defaults would have nothing to undo.
    EXPECT_GT(Difference(photo.Convert(), plain), 0);
    ispSetParamDefault(&photo.info);
    EXPECT_EQ(Difference(photo.Convert(), plain), 0);
}

TEST_F(DevelopmentTest, WhatAColorModeSetsForThePictureReachesRecordsThatAreDeveloped) {
    dng::TestDng file = MosaicOf({60, 40}, BusyScene);
    file.tags[dng::Tag::kMake] = dng::TextField("NIKON");
    TestPhoto early(file.Write()), late(file.Write());
    // Only this photo is developed before the record and the colour mode are chosen. Equal results
    // mean that nothing from the earlier development outlives the choice.
    late.Convert();
    for (TestPhoto* photo : {&early, &late}) {
        ispSetParamCurrentIndex(&photo->info, 1);
        ispSetParamColorMode(&photo->info, 4);
    }
    EXPECT_EQ(Difference(late.Convert(), early.Convert()), 0);
}

TEST_F(DevelopmentTest, ARegionAtFullSizeComesAloneHoweverLargeAndFlippedItIs) {
    constexpr Size kLarge = {1400, 1300};
    const Rect regions[] = {{10, 1380, 20, 1270}, {100, 160, 90, 130}};
    TestPhoto photo(Shot(kLarge, BusyScene));
    const Shot whole = photo.Convert();
    for (const Rect region : regions) {
        photo.Show(region, 0);
        EXPECT_EQ(Difference(photo.Convert(), whole.Part(region)), 0);
        ispFlipImage(&photo.info, kIspFlipMirror);
        // The flip mirrors the region in place and does not select the region on the other side.
        // For the first region, column 0 comes from column 1379 of the whole.
        const Shot mirrored(SizeOf(region), [&](int32_t x, int32_t y) {
            return whole.At(region.right - 1 - x, region.top + y);
        });
        EXPECT_EQ(Difference(photo.Convert(), mirrored), 0);
        // The same photo shows the next region, which is first compared unflipped.
        ispFlipImage(&photo.info, kIspFlipNone);
    }
}

TEST_F(DevelopmentTest, AViewHasTheSizeThatIsTold) {
    TestPhoto photo(BusyFile());
    Size view = {300, 200}, told;
    ispSetParamViewWindows(&photo.info, &view.width, &view.height);
    // Half of 600 by 401 is 300 by 200.5, and the odd row is dropped.
    ispSetParamShowCrop(&photo.info, 0, 600, 0, 401, &told.width, &told.height);
    EXPECT_EQ(told, (Size{300, 200}));
    EXPECT_EQ(photo.Convert().size, told);
    // The size is written back through the same pointers. This time it is that of the whole
    // picture at half size, 300 by 265, so the crop set above no longer counts.
    ispSetParamViewWindows(&photo.info, &view.width, &view.height);
    EXPECT_EQ(view, (Size{300, 265}));
    EXPECT_EQ(photo.Convert().size, view);
}

TEST_F(DevelopmentTest, APixelIsFoundInCropsTurnsAndFlipsAndAfterAnExport) {
    TestPhoto photo(BusyFile());
    const Shot plain = photo.Convert();
    // Asks for a fixed place of the uncropped, unturned picture and orders the answer as Levels
    // does, blue first.
    const auto pixel = [&] {
        uint8_t red = 0, green = 0, blue = 0;
        EXPECT_EQ(ispGetImageInfoByCoordinate(&photo.info, 120, 90, &red, &green, &blue), kIspOk);
        return Levels{blue, green, red};
    };
    photo.Convert16();
    EXPECT_EQ(pixel(), plain.At(120, 90));
    // With the buffers gone, the pixel has to be found after nothing but a 16-bit export.
    ispFreeImageBufferByParam(&photo.info, 0);
    photo.Convert16();
    EXPECT_EQ(pixel(), plain.At(120, 90));
    // The output is as large as the crop, 200 by 150, so pixels are not scaled and can be compared
    // exactly. The place (120, 90) lies inside it.
    ispSetParamImageCropResize(&photo.info, 100, 300, 50, 200, 200, 150);
    for (const int32_t flip : {0, -1, 1})
        for (const int32_t turn : {0, 90, 180, 270}) {
            ispFlipImage(&photo.info, flip);
            ispRotateImage(&photo.info, turn);
            photo.Convert();
            EXPECT_EQ(pixel(), plain.At(120, 90)) << flip << ", " << turn;
        }
}

TEST_F(DevelopmentTest, FringesAreTakenOffTheWholeCanvasToo) {
    ispSetParamRotationExt(1);
    TestPhoto photo(BusyFile());
    // Taken with the same canvas switch, so that only the correction of red can make the
    // difference below.
    const Shot plain = photo.Convert();
    ispSetParamChromRed(&photo.info, 80);
    EXPECT_GT(Difference(photo.Convert(), plain), 0);
}

TEST_F(DevelopmentTest, AReducedRegionEqualsThatPartOfTheReducedView) {
    TestPhoto photo(BusyFile());
    // Sharpening looks at neighbours, so a region developed without enough pixels around it would
    // differ at its rim.
    ispSetParamSharpness(&photo.info, 80);
    photo.Show({101, 421, 202, 443}, 2);
    const Shot region = photo.Convert();
    photo.Show(kSize.Whole(), 2);
    // Each bound is divided by four and rounded down: 101 gives 25, 421 gives 105, 202 gives 50
    // and 443 gives 110.
    EXPECT_EQ(Difference(region, photo.Convert().Part({25, 105, 50, 110})), 0);
}

TEST_F(DevelopmentTest, NoiseIsReducedInAPartAsInTheWholeAtEveryScale) {
    constexpr Size kLarge = {1403, 1101}; // its quarter has tiles of the denoiser outside a part's rim
    // The fixed seed makes the noise the same in every run.
    std::minstd_rand random(18);
    TestPhoto photo(Shot(kLarge, [&](int32_t x, int32_t y) {
        // The scene is drawn four times as large, so that it keeps its detail when the view is
        // reduced to a quarter.
        Levels levels = BusyScene(x / 4, y / 4);
        for (int32_t& level : levels)
            level -= static_cast<int32_t>(random() % 30);
        return levels;
    }));
    ispSetParamNoise(&photo.info, 100, 100);
    for (int32_t shift = 0; shift <= 2; ++shift) {
        // Only the half size view is sharpened, so noise reduction is checked both with and
        // without a sharpening stage behind it.
        ispSetParamSharpness(&photo.info, shift == 1 ? 60 : 0);
        photo.Show(kLarge.Whole(), shift);
        const Shot whole = photo.Convert();
        for (const Rect part :
             {Rect{520, 768, 512, 700}, Rect{0, 260, 900, 1100}, Rect{1100, 1400, 0, 256}}) {
            photo.Show(part, shift);
            EXPECT_EQ(Difference(photo.Convert(), whole.Part(part.Halved(shift))), 0)
                << shift << ", " << part.left;
        }
    }
}

// A whole view is turned last, in 8 bits, and a region before it is sharpened. Nothing else parts them.
TEST_F(DevelopmentTest, AReducedRegionIsTurnedAsTheReducedViewIs) {
    ispSetParamIsDefaultDenoiseSharp(0);
    TestPhoto photo(BusyFile());
    const Rect part = {100, 420, 200, 528};
    for (const float degrees : {3.0f, -40.0f})
        for (const int32_t shift : {1, 2}) {
            ispSetParamRotation(&photo.info, degrees);
            photo.Show(part, shift);
            const Shot region = photo.Convert();
            photo.Show(kSize.Whole(), shift);
            EXPECT_LE(Difference(region, photo.Convert().Part(part.Halved(shift))), 1)
                << degrees << ", " << shift;
        }
}

// Walks one photo through 90 random changes and developments, and compares it at every third step
// with a new photo that gets the same final values at once. A stage that misses a change, or a
// value that depends on the order of calls, shows up as a difference.
TEST_F(DevelopmentTest, AnyOrderOfChangesGivesWhatAFreshPictureGives) {
    ispSetParamIsFilllight(1);
    const std::pair<Rect, int32_t> views[] = {
        {kSize.Whole(), 0}, {kSize.Whole(), 1}, {{200, 420, 100, 290}, 0}, {{64, 600, 0, 400}, 1}};
    // The sequence of this generator is fixed by the C++ standard, so a failing step number can be
    // reproduced.
    std::mt19937 random(18);
    TestPhoto photo(BusyFile());
    // The last value given to each change. Zero stands for the default, so entries that were never
    // drawn are right as well.
    std::vector<int32_t> values(std::size(kChanges));
    size_t view = 0;
    for (int32_t step = 1; step <= 90; ++step) {
        const size_t which = random() % values.size();
        ASSERT_EQ(kChanges[which].apply(&photo.info, values[which] = random() % 3), kIspOk);
        // Three draws in eight put an export, a preview or another view between the change and the
        // development, to leave behind state of other kinds. The others go straight on.
        switch (random() % 8) {
        case 0:
            photo.Convert16();
            break;
        case 1:
            photo.Refresh({250, 200});
            break;
        case 2:
            view = random() % std::size(views);
            photo.Show(views[view].first, views[view].second);
            break;
        }
        // Runs at every step, also when nothing is compared, so that kept results build up. It is
        // taken before the fresh photo is touched.
        const Shot shown = photo.Convert();
        if (step % 3 != 0)
            continue;
        TestPhoto fresh(BusyFile());
        // Applied in the reverse of the table's order, so an outcome that hangs on the order of
        // calls cannot pass. Switches shared by all pictures only get the value they already have.
        for (size_t i = values.size(); i-- > 0;)
            kChanges[i].apply(&fresh.info, values[i]);
        fresh.Show(views[view].first, views[view].second);
        ASSERT_EQ(Difference(photo.Refresh({250, 200}), fresh.Refresh({250, 200})), 0) << step;
        ASSERT_EQ(Difference(shown, fresh.Convert()), 0) << step << ": " << kChanges[which].name;
    }
}

TEST_F(DevelopmentTest, OnlyTheStagesBehindAChangeRunAgain) {
    TestPhoto photo(BusyFile());
    photo.Show({100, 300, 100, 300}, 0);
    // How many of the four planes, from the source on, keep a mark.
    const auto planesKept = [&](int32_t status) {
        EXPECT_EQ(status, kIspOk);
        const HostPlanes& of = photo.Record().viewPlanes;
        const std::array planes = {of.source, of.image, of.detailed, of.finished};
        constexpr uint16_t kMark = 12345;
        for (const PixelBlock& plane : planes)
            *plane.samples = kMark;
        photo.Convert();
        return std::ranges::count_if(planes, [](PixelBlock plane) { return *plane.samples == kMark; });
    };
    // The planes must exist before the lambda writes through their pointers.
    photo.Convert();
    EXPECT_EQ(planesKept(kIspOk), 4);
    // Rectangles and previews must not work in the planes of the view, or the next development
    // would have to start over.
    photo.Rectangle({0, 50, 0, 50});
    photo.Refresh({200, 200});
    EXPECT_EQ(planesKept(kIspOk), 4);
    // Saturation and the warning limits touch only the finished plane, sharpness also the detailed
    // one, and exposure all but the source.
    EXPECT_EQ(planesKept(ispSetParamSaturation(&photo.info, 20)), 3);
    EXPECT_EQ(planesKept(ispSetParamExposureWarningValue(10, 200)), 3);
    EXPECT_EQ(planesKept(ispSetParamSharpness(&photo.info, 50)), 2);
    EXPECT_EQ(planesKept(ispSetParamExposure(&photo.info, 1, 0)), 1);
}

TEST_F(DevelopmentTest, ARectangleDemosaicsOnlyItsBlocks) {
    TestPhoto photo(BusyFile());
    photo.Rectangle({100, 300, 100, 200});
    const Buffer<uint8_t>& states = photo.info.context->blockStates;
    // Columns 100 to 299 cross the block edge at 256, while rows 100 to 199 stay within the first
    // row of blocks, which makes two. The state is masked because a byte may hold other bits.
    EXPECT_EQ(std::count_if(states.data(), states.data() + states.size(),
                            [](uint8_t state) { return state & kBlockDone; }),
              2);
}

TEST_F(DevelopmentTest, AnAbortAtAnyTimeLeavesAPictureThatCanBeDeveloped) {
    const auto prepare = [](TestPhoto& photo, bool tiled) {
        // At 600 by 530 the output equals the picture, while at 300 by 530 its width is halved and
        // its height kept.
        ispSetParamImageCropResize(&photo.info, 0, 600, 0, 530, tiled ? 300 : 600, 530);
    };
    for (const bool tiled : {false, true}) {
        TestPhoto undisturbed(BusyFile());
        prepare(undisturbed, tiled);
        const Shot expected = undisturbed.Convert();
        // Every call gets one question further than the last, on the same picture.
        TestPhoto photo(BusyFile());
        prepare(photo, tiled);
        int32_t left = 0, aborts = 0, status = kIspAborted;
        // Aborts when the counter drops below zero, so a value of n lets n questions pass and
        // stops at the next one.
        ispSetAbortFunctionForParam(
            &photo.info, [](void* user) -> int32_t { return --*static_cast<int32_t*>(user) < 0; }, &left);
        // Starts with 0, which aborts at the very first question, then allows 1, 2 and so on until
        // a call gets through. The same photo is used throughout, so each call goes on from what
        // an aborted one left.
        for (; status == kIspAborted; left = ++aborts)
            status = ispConvertImage(&photo.info);
        ASSERT_EQ(status, kIspOk);
        // Makes sure that the work was interrupted at many places and not just at its start.
        EXPECT_GT(aborts, 20);
        EXPECT_EQ(Difference({photo.info.outputImage, expected.size}, expected), 0);

        // Now a finished picture is disturbed: the exposure changes, and an export and a
        // development are cut short early. After the exposure is set back, the result must be the
        // first one again.
        for (int32_t questions = 0; questions < 6; ++questions) {
            ispSetParamExposure(&photo.info, 1, 0);
            left = questions;
            EXPECT_EQ(ispGetTiffImage(&photo.info), kIspAborted);
            left = questions;
            // The status is not checked, since the development may end either way here.
            ispConvertImage(&photo.info);
            ispSetParamExposure(&photo.info, 0, 0);
            // Too many questions to run out of, so this development is not aborted.
            left = INT32_MAX;
            EXPECT_EQ(Difference(photo.Convert(), expected), 0);
        }
    }
}

TEST_F(DevelopmentTest, TheLockIsMadeOnceAndAlwaysGivenBack) {
    std::string calls;
    {
        TestPhoto photo(BusyFile());
        static constexpr auto note = [](void* user, char call) {
            // The comma appends the letter and then yields 0, the status the callbacks return.
            return *static_cast<std::string*>(user) += call, 0;
        };
        ispSetMutex(
            &photo.info, [](void** handle, void* user) { return note(*handle = user, 'C'); },
            [](void*, void* user) { return note(user, 'D'); },
            [](void*, void* user) { return note(user, '('); },
            [](void*, void* user) { return note(user, ')'); }, &calls);
        // Aborts at the first question. The lock has to be released on this way out as well, which
        // gives the first pair of brackets; the completed call gives the second.
        ispSetAbortFunction(
            &photo.info, [](void*) { return 1; }, nullptr);
        EXPECT_EQ(ispProcessingDemosaicking(&photo.info), kIspAborted);
        ispSetAbortFunction(&photo.info, nullptr, nullptr);
        EXPECT_EQ(ispProcessingDemosaicking(&photo.info), kIspOk);
    }
    EXPECT_EQ(calls, "C()()D");
}

TEST_F(DevelopmentTest, WhatAHostThrowsWhereItsResultIsIgnoredIsIgnoredToo) {
    // The generic parameter list lets one lambda stand in for callbacks of different signatures.
    constexpr auto fails = [](auto...) -> int32_t { throw std::runtime_error("host"); };
    TestPhoto photo(BusyFile());
    // Creating and taking the lock succeed; releasing and destroying it throw. The last of these
    // happens when the photo ends, after the checks.
    ispSetMutex(
        &photo.info, [](void** handle, void* user) { return *handle = user, 0; }, fails,
        [](void*, void*) { return 0; }, fails, &photo);
    EXPECT_EQ(ispConvertImage(&photo.info), kIspOk);
    ispSetProcessFunction(&photo.info, fails, 0, 100, nullptr);
    int32_t levels[2];
    EXPECT_EQ(ispGetParamAutoDenoise(&photo.info, levels), kIspOk);
}

TEST_F(DevelopmentTest, AutomaticValuesAreMeasuredAndPutInForce) {
    TestPhoto photo(MosaicOf({200, 100}, [](int32_t, int32_t) { return Levels{12, 12, 12}; }).Write());
    // Starts at 1 so that the 0 expected below must have been written by the call.
    float found = 0, inForce = 1;
    // Asking for the automatic value measures it but does not put it in force, as the next query
    // shows.
    EXPECT_EQ(ispGetParamExposure(&photo.info, &found, 1), kIspOk);
    EXPECT_NEAR(found, 2, 0.2);
    ispGetParamExposure(&photo.info, &inForce, 0);
    EXPECT_EQ(inForce, 0);
    const int32_t dark = photo.Convert().At(50, 50)[1];
    // The 0 is ignored because the automatic value is asked for. The measured exposure is now in
    // force, and the dark gray comes out brighter.
    EXPECT_EQ(ispSetParamExposure(&photo.info, 0, 1), kIspOk);
    ispGetParamExposure(&photo.info, &inForce, 0);
    EXPECT_EQ(inForce, found);
    EXPECT_GT(photo.Convert().At(50, 50)[1], dark + 50);
}

TEST_F(DevelopmentTest, APictureIsDevelopedAgainAfterItsBuffersAreFreedAndAsAClone) {
    dng::TestDng file = MosaicOf({301, 200}, BusyScene);
    file.tags[dng::Tag::kOrientation] = dng::TestDng::Long(6);
    TestPhoto photo(file.Write()), clone;
    // Leaves the picture partly done, so the clone is taken from a state between untouched and
    // finished.
    photo.Rectangle({0, 20, 0, 20});
    ASSERT_EQ(ispCloneRawImageInfo(&clone.info, &photo.info), kIspOk);
    const Shot plain = photo.Convert();
    EXPECT_EQ(Difference(clone.Convert(), plain), 0);
    ispSetParamNoise(&photo.info, 100, 100);
    const Shot smooth = photo.Convert();
    EXPECT_GT(Difference(smooth, plain), 0);
    // Frees the buffers but not the parameters: the next development must show the reduced noise
    // again.
    ispFreeImageBufferByParam(&photo.info, 0);
    EXPECT_EQ(Difference(photo.Convert(), smooth), 0);
}

TEST_F(DevelopmentTest, WhatCannotBeDevelopedIsRefused) {
    TestPhoto undecoded, photo(BusyFile());
    EXPECT_EQ(ispConvertImage(nullptr), kIspBadArgument);
    EXPECT_EQ(ispGetTiffImage(&undecoded.info), kIspBadArgument);
    ASSERT_EQ(IspQueryImageInfo(BusyFile().data(), BusyFile().size(), &undecoded.info), kIspOk);
    // Reading the information is not enough; a picture has to be decoded before it can be
    // developed.
    EXPECT_EQ(ispConvertImage(&undecoded.info), kIspBadArgument);
    // One crop lies beyond the right edge, one has a width that overflows 32 bits when right minus
    // left is taken, and one asks for an output without columns.
    const std::pair<Rect, Size> crops[] = {
        {{700, 800, 0, 10}, {10, 10}}, {{INT32_MAX, INT32_MIN, 0, 10}, {10, 10}}, {{0, 10, 0, 10}, {0, 10}}};
    for (const auto& [crop, size] : crops) {
        ispSetParamImageCropResize(&photo.info, crop.left, crop.right, crop.top, crop.bottom, size.width,
                                   size.height);
        EXPECT_EQ(ispConvertImage(&photo.info), kIspBadArgument);
        EXPECT_EQ(ispGetTiffImage(&photo.info), kIspBadArgument);
    }
    uint8_t pixel[4];
    // Left equals right, so the rectangle is empty.
    EXPECT_EQ(ispConvertRectImage(&photo.info, pixel, 4, 5, 5, 0, 1), kIspBadArgument);
    // A hundred pixels would need 300 bytes. The row is cut to the stride of 4, which is all that
    // the array holds.
    EXPECT_EQ(ispConvertRectImage(&photo.info, pixel, 4, 0, 100, 0, 1), kIspOk); // its row is cut
}

} // namespace
} // namespace raw
