/*
 * Checks opening profiles, reading them, and moving colours through them, with lcms2 building a
 * second profile in memory beside the one from the colour folder. The path runs from a profile
 * handle through a transform of two profiles to translated bytes, and closing or deleting a second
 * time must fail. The last test swaps the built profile in as the main monitor's, reads pixels
 * back from a canvas and then restores the shared monitor colours.
 */
#include "platform/formats/color_profiles.h"

#include "platform/drawing/monitor_colors.h"
#include "platform/drawing/test_canvas.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>

#include <lcms2.h>

#include <cstdlib>
#include <cstring>
#include <vector>

namespace {

// TearDown removes the variable rather than putting back an earlier value, so code that runs
// afterwards finds it unset.
class ColorProfiles : public testing::Test {
protected:
    void SetUp() override { setenv("XDG_CACHE_HOME", cache_.Path().c_str(), 1); }
    void TearDown() override { unsetenv("XDG_CACHE_HOME"); }

    // The profile in the colour folder whose name begins as the program looks for it.
    static HPROFILE OpenStandard() {
        char folder[MAX_PATH];
        DWORD size = sizeof folder;
        EXPECT_TRUE(GetColorDirectoryA(nullptr, folder, &size));
        WIN32_FIND_DATAA found;
        const HANDLE search = FindFirstFileA((std::string(folder) + "/*.*").c_str(), &found);
        do {
            // 24 characters cover the wanted text without its closing null, so any extension may
            // follow.
            if (strncasecmp(found.cFileName, "sRGB color space profile", 24) == 0)
                break;
        } while (FindNextFileA(search, &found));
        FindClose(search);
        std::string path = std::string(folder) + "/" + found.cFileName;
        const PROFILE source = {PROFILE_FILENAME, path.data(), static_cast<DWORD>(path.size() + 1)};
        return OpenColorProfileA(&source, PROFILE_READ, FILE_SHARE_READ, OPEN_EXISTING);
    }

private:
    TestFolder cache_;
};

// A screen with another gamma and other primaries.
std::string WideMonitorProfile() {
    const cmsCIExyY white = {0.3127, 0.3290, 1};
    // Red and blue are those of sRGB; only green differs, with 0.21, 0.71 in place of 0.30, 0.60.
    const cmsCIExyYTRIPLE primaries = {{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}};
    cmsToneCurve* curve = cmsBuildGamma(nullptr, 1.8);
    cmsToneCurve* curves[] = {curve, curve, curve};
    const cmsHPROFILE made = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(made, nullptr, &size);
    std::string bytes(size, '\0');
    cmsSaveProfileToMem(made, bytes.data(), &size);
    cmsCloseProfile(made);
    cmsFreeToneCurve(curve);
    return bytes;
}

} // namespace

TEST_F(ColorProfiles, TheStandardProfileTellsItsNameAsText) {
    const HPROFILE profile = OpenStandard();
    BOOL valid = FALSE;
    EXPECT_TRUE(IsColorProfileValid(profile, &valid) && valid);
    PROFILEHEADER header;
    ASSERT_TRUE(GetColorProfileHeader(profile, &header));
    EXPECT_EQ(header.phSignature, 0x61637370u);      // 'acsp'
    EXPECT_EQ(header.phDataColorSpace, 0x52474220u); // 'RGB '
    char text[256];
    DWORD size = sizeof text;
    BOOL shared;
    // The 'desc' element opens with its type, four reserved bytes and the length of the text, so
    // the text begins at 4 + 4 + 4 = 12.
    ASSERT_TRUE(GetColorProfileElement(profile, 0x64657363, 0, &size, text, &shared));
    EXPECT_STREQ(text + 12, "sRGB IEC61966-2.1");
    EXPECT_FALSE(GetColorProfileElement(profile, 0x6E6F6E65, 0, &size, text, &shared));
    EXPECT_TRUE(CloseColorProfile(profile));
    EXPECT_FALSE(CloseColorProfile(profile));

    char garbage[200] = "no profile";
    const PROFILE source = {PROFILE_MEMBUFFER, garbage, sizeof garbage};
    const HPROFILE bad = OpenColorProfileA(&source, PROFILE_READ, 0, OPEN_EXISTING);
    EXPECT_FALSE(IsColorProfileValid(bad, &valid));
    const DWORD intent = INTENT_PERCEPTUAL;
    EXPECT_EQ(CreateMultiProfileTransform(&bad, 1, &intent, 1, NORMAL_MODE, 0), nullptr);
    CloseColorProfile(bad);
}

TEST_F(ColorProfiles, ColoursGoThereAndBack) {
    std::string bytes = WideMonitorProfile();
    const PROFILE source = {PROFILE_MEMBUFFER, bytes.data(), static_cast<DWORD>(bytes.size())};
    HPROFILE profiles[] = {OpenStandard(), OpenColorProfileA(&source, PROFILE_READ, 0, OPEN_EXISTING)};
    const DWORD intents[] = {INTENT_PERCEPTUAL, INTENT_PERCEPTUAL};
    const HTRANSFORM forward =
        CreateMultiProfileTransform(profiles, 2, intents, 2, NORMAL_MODE, INDEX_DONT_CARE);
    // The same profiles in the other order give the way back. Both are closed before the first
    // translation, so a transform has to work without the handles it was made from.
    std::swap(profiles[0], profiles[1]);
    const HTRANSFORM back =
        CreateMultiProfileTransform(profiles, 2, intents, 2, NORMAL_MODE, INDEX_DONT_CARE);
    for (HPROFILE profile : profiles)
        CloseColorProfile(profile);

    // Two rows of two pixels, padded.
    const unsigned char colours[16] = {255, 255, 255, 200, 100, 50, 9, 9, 0, 0, 0, 30, 180, 60, 9, 9};
    unsigned char there[16] = {};
    ASSERT_TRUE(
        TranslateBitmapBits(forward, colours, BM_RGBTRIPLETS, 2, 2, 0, there, BM_RGBTRIPLETS, 0, nullptr, 0));
    // White stays white, while the second pixel's green must move by more than 8 to prove a
    // conversion. A row is 2 * 3 = 6 bytes padded to 8, so byte 6 is padding, and the 9 in the
    // source must not reach the target.
    EXPECT_EQ(there[0], 255);
    EXPECT_GT(std::abs(there[4] - 100), 8);
    EXPECT_EQ(there[6], 0);
    ASSERT_TRUE(
        TranslateBitmapBits(back, there, BM_RGBTRIPLETS, 2, 2, 0, there, BM_RGBTRIPLETS, 0, nullptr, 0));
    for (int i : {0, 1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13})
        EXPECT_NEAR(there[i], colours[i], 2) << i;
    EXPECT_FALSE(TranslateBitmapBits(
        forward, colours, BM_RGBTRIPLETS, 2, 2, 0, there, BM_RGBTRIPLETS, 0,
        [](DWORD, DWORD, LPARAM) -> BOOL { return FALSE; }, 0));
    EXPECT_TRUE(DeleteColorTransform(forward));
    EXPECT_TRUE(DeleteColorTransform(back));
    EXPECT_FALSE(DeleteColorTransform(back));
}

TEST_F(ColorProfiles, TheMonitorsProfileIsNamedAndConvertsWhatIsMarked) {
    const std::string profile = WideMonitorProfile();
    // The checks below are all EXPECT, which carry on after a failure, so the line that puts
    // `before` back is still reached.
    const MonitorColors before = std::exchange(MainMonitorColors(), MonitorColors(profile));
    const TestCanvas canvas(2, 1, 32);
    char path[MAX_PATH] = {};
    DWORD size = sizeof path;
    EXPECT_TRUE(GetICMProfileA(canvas.context, &size, path));
    std::ifstream file(path, std::ios::binary);
    EXPECT_EQ(std::string(std::istreambuf_iterator(file), {}), profile);

    constexpr COLORREF kOrange = RGB(200, 100, 50);
    // Only the last pixel is orange: 0xC8, 0x64, 0x32 are 200, 100, 50. With the negative height
    // rows count from the top, so column 1, row 1 is index 1 * 2 + 1 = 3; any other pixel would
    // come out black.
    const uint32_t pixels[] = {0, 0, 0, 0xC86432};
    const HBRUSH brush = CreateSolidBrush(kOrange);
    const RECT second = {1, 0, 2, 1};
    BITMAPV4HEADER header = {};
    header.bV4Size = sizeof header;
    header.bV4Width = 2, header.bV4Height = -2, header.bV4Planes = 1, header.bV4BitCount = 32;
    // The bitmap's pixel changes only when the mode is on and the header says sRGB, the brush's
    // whenever the mode is on. The round that changes both must stay last, because the checks
    // after the loop read its pixels.
    for (const auto& [mode, space] : {std::pair{ICM_OFF, LCS_sRGB}, {ICM_ON, 0}, {ICM_ON, LCS_sRGB}}) {
        SetICMMode(canvas.context, mode);
        header.bV4CSType = space;
        StretchDIBits(canvas.context, 0, 0, 1, 1, 1, 1, 1, 1, pixels, reinterpret_cast<BITMAPINFO*>(&header),
                      DIB_RGB_COLORS, SRCCOPY);
        FillRect(canvas.context, &second, brush);
        EXPECT_EQ(GetPixel(canvas.context, 0, 0) != kOrange, mode == ICM_ON && space == LCS_sRGB);
        EXPECT_EQ(GetPixel(canvas.context, 1, 0) != kOrange, mode == ICM_ON);
    }
    EXPECT_EQ(GetPixel(canvas.context, 0, 0), GetPixel(canvas.context, 1, 0));
    // Red 200 is about 0.578 in linear light and green 100 about 0.127. In the monitor's primaries
    // red becomes about 0.449, and 255 * 0.449^(1/1.8) is about 163.
    EXPECT_NEAR(GetRValue(GetPixel(canvas.context, 0, 0)), 163, 3);
    EXPECT_FALSE(MonitorColors("no profile").Converts());
    DeleteObject(brush);
    MainMonitorColors() = before;
}
