/*
 * Checks the decision about colour conversion with profiles made on the spot by Little CMS. A
 * standard profile is compared with a wider one, a much narrower one and a file that doesn't
 * exist, and the system's own pair is asked once. The profiles are written into a test folder,
 * because the code under test takes paths.
 */
#include "skin/surface/display_colors.h"

#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>
#include <lcms2.h>

namespace {

// A monitor with these primaries, 0 to 1 each.
std::string WriteProfile(const std::string& path, const cmsCIExyYTRIPLE& primaries, double gamma) {
    const cmsCIExyY white = {0.3127, 0.3290, 1};
    // One curve serves all three channels, so it is freed once, after the profile is closed.
    cmsToneCurve* curve = cmsBuildGamma(nullptr, gamma);
    cmsToneCurve* curves[] = {curve, curve, curve};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    // All that tells them apart, as with most monitors.
    cmsMLU* description = cmsMLUalloc(nullptr, 1);
    // The file name as description keeps "standard.icc" and "wide.icc" from counting as the same
    // profile, so the round trip is really measured.
    cmsMLUsetASCII(description, "en", "US", std::filesystem::path(path).filename().c_str());
    cmsWriteTag(profile, cmsSigProfileDescriptionTag, description);
    cmsMLUfree(description);
    cmsSaveProfileToFile(profile, path.c_str());
    cmsCloseProfile(profile);
    cmsFreeToneCurve(curve);
    return path;
}

TEST(DisplayColors, AreConvertedWhenTheMonitorKeepsThem) {
    EXPECT_TRUE(ConvertsForMonitor()); // it has the standard profile
    const TestFolder folder;
    const cmsCIExyYTRIPLE usual = {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
    const cmsCIExyYTRIPLE wide = {{0.68, 0.32, 1}, {0.265, 0.69, 1}, {0.15, 0.06, 1}};
    // The triangle of these primaries is much smaller than the usual one. Strong colours are
    // squeezed into it and don't come back as they were, which drives the error over the limit.
    const cmsCIExyYTRIPLE pale = {{0.40, 0.33, 1}, {0.30, 0.40, 1}, {0.25, 0.20, 1}};
    const std::string standard = WriteProfile((folder.Path() / "standard.icc").native(), usual, 2.2);
    EXPECT_TRUE(ConvertsBetween(standard, WriteProfile((folder.Path() / "wide.icc").native(), wide, 2.2)));
    EXPECT_FALSE(ConvertsBetween(standard, WriteProfile((folder.Path() / "pale.icc").native(), pale, 2.2)));
    // Nothing was written under this name, so the profile can't be opened.
    EXPECT_FALSE(ConvertsBetween(standard, (folder.Path() / "none.icc").native()));
}

} // namespace
