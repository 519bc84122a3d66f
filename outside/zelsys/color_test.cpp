/*
 * Tests the colour table through its function pointers, as a caller would use it. Profiles are
 * made with Little CMS, saved to memory and opened again from records, so that the tests need no
 * files. They cover opening and comparing profiles, translating pixels within one buffer, and
 * stopping from the callback.
 */
#include "outside/zelsys/zelsys.h"

#include <gtest/gtest.h>

#include <lcms2.h>
#include <vector>

namespace {

const ZelColorSystem* table = zelGetDefaultColorSystem();

// Closes the profile it is given. The first save only asks for the size, the second fills the
// buffer.
std::vector<char> Saved(cmsHPROFILE profile) {
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::vector<char> bytes(size);
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    return bytes;
}

// A space with the colours of the screen but another tone curve.
std::vector<char> RgbProfile(double gamma) {
    cmsCIExyY white = {0.3127, 0.3290, 1.0};
    cmsCIExyYTRIPLE primaries = {{0.64, 0.33, 1.0}, {0.30, 0.60, 1.0}, {0.15, 0.06, 1.0}};
    cmsToneCurve* curve = cmsBuildGamma(nullptr, gamma);
    cmsToneCurve* curves[] = {curve, curve, curve};
    cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsFreeToneCurve(curve);
    return Saved(profile);
}

ZelProfile Open(const std::vector<char>& bytes) {
    ZelProfileRecord record = {2, bytes.data(), bytes.size()};
    return table->openProfile(&record);
}

} // namespace

TEST(Color, ProfilesAreOpenedAndTold) {
    std::vector<char> standard = Saved(cmsCreate_sRGBProfile());
    ZelProfile screen = table->defaultProfile(table);
    ZelProfile embedded = Open(standard);
    // The bytes now differ from those of the embedded profile, so the comparison below has to be
    // decided by translated colours.
    standard.insert(standard.end(), 6, 0); // records of a picture carry six bytes more
    ZelProfile longer = Open(standard);
    ZelProfile linear = Open(RgbProfile(1.0));
    ASSERT_TRUE(embedded && longer && linear);
    EXPECT_TRUE(table->isSameProfile(embedded, screen));
    EXPECT_TRUE(table->isSameProfile(longer, embedded));
    // Moving linear 51 to the screen gives about 124, far beyond the allowed difference of 1.
    EXPECT_FALSE(table->isSameProfile(linear, screen));
    EXPECT_TRUE(table->isRgbProfile(linear));
    EXPECT_FALSE(table->isCmykProfile(linear));
    EXPECT_EQ(Open(std::vector<char>(500, 'x')), nullptr);
    EXPECT_EQ(Open({}), nullptr);
    // The default profile is closed along with the others, and the last check shows that it is
    // still usable.
    for (ZelProfile profile : {embedded, longer, linear, screen})
        table->closeProfile(table, profile);
    EXPECT_TRUE(table->isRgbProfile(table->defaultProfile(table)));
}

TEST(Color, PixelsAreTranslatedInPlaceAndWithStrides) {
    ZelProfile linear = Open(RgbProfile(1.0));
    ZelColorTransform transform = table->createTransform(linear, table->defaultProfile(table), 0, 3);
    // The transform must go on working after its source profile is closed.
    table->closeProfile(table, linear);
    ASSERT_TRUE(transform);

    // Linear 55 is about 128 on the screen. Two rows of two pixels, each padded to 8 bytes.
    std::vector<unsigned char> pixels = {55, 0, 255, 255, 55, 55, 9, 9, 0, 0, 0, 55, 0, 0, 9, 9};
    EXPECT_TRUE(table->translateBits(transform, kColorBgr24, pixels.data(), 2, 2, 8, kColorBgr24,
                                     pixels.data(), 8, nullptr, nullptr));
    const int expected[] = {128, 0, 255, 255, 128, 128, 9, 9, 0, 0, 0, 128, 0, 0, 9, 9};
    for (size_t i = 0; i < pixels.size(); i++)
        EXPECT_NEAR(pixels[i], expected[i], 1) << i;

    // To 16 bits over the same bytes, upside down.
    std::vector<unsigned char> wide = {55, 0, 0, 0, 0, 55, 0, 0, 0, 0, 0, 0};
    EXPECT_TRUE(table->translateBits(transform, kColorBgr24, wide.data(), 1, 2, 0, kColorBgr48,
                                     wide.data() + 6, -6, nullptr, nullptr));
    // On a little-endian machine byte 7 is the high half of blue in the first row, and byte 5 that
    // of red in the second.
    EXPECT_NEAR(wide[7], 128, 1);
    EXPECT_NEAR(wide[5], 128, 1);

    // The formats are known, but CMYK pixels do not fit the RGB source profile, so no transform
    // can be made.
    EXPECT_FALSE(table->translateBits(transform, kColorCmyk32, wide.data(), 1, 1, 0, kColorBgr24, wide.data(),
                                      0, nullptr, nullptr));
    table->releaseTransform(transform);
}

TEST(Color, CallersCanStopATranslation) {
    ZelProfile screen = table->defaultProfile(table);
    // Three profiles, so that the middle one is also passed through.
    const ZelProfile chain[] = {screen, screen, screen};
    const uint32_t intents[] = {0, 0, 0};
    ZelColorTransform transform = table->createMultiTransform(chain, 3, intents, 3, 2);
    std::vector<unsigned char> pixels(3 * 2000 * 1000, 100);
    int calls = 0;
    auto stop = [](uint32_t done, uint32_t all, void* user) {
        EXPECT_LE(done, all);
        // Goes on after the first call and stops at the second. With 1000 pixels in a row those
        // calls come at 0 and 1040 of 2000 rows, so a third would mean that the answer was
        // ignored.
        return ++*static_cast<int*>(user) < 2 ? 1 : 0;
    };
    EXPECT_FALSE(table->translateBits(transform, kColorBgr24, pixels.data(), 1000, 2000, 0, kColorBgr24,
                                      pixels.data(), 0, stop, &calls));
    EXPECT_EQ(calls, 2);
    table->releaseTransform(transform);
}
