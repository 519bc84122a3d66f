/*
 * Checks the two export calls and the cache of a view with a profile built by Little CMS. The
 * fixture makes a 4 x 2 picture, green at 255 in the top row and at 55 below, and attaches that
 * profile. Tests then replace the target, or remove and restore the picture's profile with
 * zelSetExifInfo, and look at single green bytes.
 */
#include "imaging/color/color_management.h"

#include "imaging/test_files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <lcms2.h>

namespace {

using Bytes = std::vector<uint8_t>;

// A space with the colours of the screen but without its tone curve: 55 is about 128 on the screen.
Bytes LinearProfile() {
    const cmsCIExyY white{0.3127, 0.3290, 1};
    const cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
    cmsToneCurve* curve = cmsBuildGamma(nullptr, 1);
    cmsToneCurve* curves[] = {curve, curve, curve};
    cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    // The profile holds its own copies of the curve, so it can be freed before saving.
    cmsFreeToneCurve(curve);
    cmsUInt32Number size = 0;
    // Without a buffer this only reports the size needed.
    cmsSaveProfileToMem(profile, nullptr, &size);
    Bytes bytes(size);
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    return bytes;
}

class ColorBits : public testing::Test {
protected:
    ColorBits()
        : picture_(PictureOf(4, 2, [](int32_t, int32_t y) {
              return std::array<uint8_t, 3>{0, static_cast<uint8_t>(y ? 55 : 255), 0};
          })) {
        zelSetExifInfo(picture_, kItemColorProfile, linear_.data(), static_cast<int32_t>(linear_.size()));
    }

    const Bytes linear_ = LinearProfile();
    // Points into linear_, which must therefore be declared first.
    const ZelProfileRecord linearRecord_{2, linear_.data(), linear_.size()};
    const RECT area_{0, 0, 4, 2};
    HandleGuard<ZelPicture> picture_;
};

TEST_F(ColorBits, InTheColorsOfATarget) {
    Bytes output(24);
    ASSERT_EQ(zelGetBitsInTargetCS(picture_, nullptr, 0, &area_, output.data(), kColorBgr24, 12, nullptr), 0);
    EXPECT_EQ(output[1], 255);
    // Byte 13 is the green of the first pixel in the second row: 12 bytes of stride plus 1.
    EXPECT_NEAR(output[13], 128, 2);
    // Upwards in memory: the top row is where the caller points.
    ASSERT_EQ(zelGetBitsInTargetCS(picture_, nullptr, 0, &area_, &output[12], kColorBgr24, -12, nullptr), 0);
    EXPECT_EQ(output[13], 255);
    EXPECT_NEAR(output[1], 128, 2);

    // The target equals the picture's own profile.
    EXPECT_EQ(
        zelGetBitsInTargetCS(picture_, &linearRecord_, 0, &area_, output.data(), kColorBgr24, 12, nullptr),
        kImagingArgument);
    const ZelProfileRecord broken{2, "no profile", 10};
    // Ten bytes of text cannot be opened as a profile, so the target is null.
    EXPECT_EQ(zelGetBitsInTargetCS(picture_, &broken, 0, &area_, output.data(), kColorBgr24, 12, nullptr),
              kImagingArgument);
    ColorProgress progress{};
    progress.cancel = [](void*) { return int32_t{1}; };
    EXPECT_EQ(zelGetBitsInTargetCS(picture_, nullptr, 0, &area_, output.data(), kColorBgr24, 12, &progress),
              kImagingRefused);
}

TEST_F(ColorBits, AsPrintedOnTheScreen) {
    // Without a profile the picture counts as being in screen colours. The machine must have a
    // screen profile, or the preview is refused.
    zelSetExifInfo(picture_, kItemColorProfile, nullptr, 0);
    Bytes output(24);
    ASSERT_EQ(zelGetBitsInPrintPreview(picture_, &linearRecord_, 0, &area_, output.data(), kColorBgr24, 12,
                                       nullptr),
              0);
    EXPECT_NEAR(output[13], 55, 4); // there and back again
}

TEST_F(ColorBits, ViewsShowTheColorsThatAreMeant) {
    HandleGuard view(zelCreateView(nullptr, nullptr));
    ZelPicture* picture = picture_;
    zelSetViewProperty(view, kViewRect, &area_, sizeof(area_), 0);
    zelSetViewProperty(view, kViewPicture, &picture, sizeof(picture), 0);
    const auto shown = [&] { return LayerPixels(*Find<CLayer>(zelGetViewCache(view, 1)))[13]; };
    EXPECT_NEAR(shown(), 128, 2);
    // A second look must not convert the cached pixels again, which would lift 128 to about 188.
    EXPECT_NEAR(shown(), 128, 2);
    // Removing the profile has to drop the transform kept with the picture too.
    zelSetExifInfo(picture_, kItemColorProfile, nullptr, 0);
    EXPECT_EQ(shown(), 55);
    zelSetExifInfo(picture_, kItemColorProfile, linear_.data(), static_cast<int32_t>(linear_.size()));
    EXPECT_NEAR(shown(), 128, 2);
    // The profile stays attached here, and only the view stops using it.
    const int32_t off = 0;
    zelSetViewProperty(view, kViewColorManaged, &off, sizeof(off), 0);
    EXPECT_EQ(shown(), 55);
}

} // namespace
