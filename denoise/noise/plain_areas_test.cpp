/*
 * Builds a picture with a nearly even sky over rough ground, twice from the same seed, and checks
 * that plain areas are found only where neighbours on the ground are independent.
 */
#include "denoise/noise/plain_areas.h"

#include "denoise/test_picture.h"

#include <gtest/gtest.h>

using namespace denoise;

// A photograph of rocks is rough all over too, but its neighbours differ less.
TEST(PlainAreas, AnEvenSkyCountsAsPlainOnlyAboveStrongNoise) {
    constexpr int kWidth = 384, kHeight = 256, kSkyRows = 100;
    for (const int grain : {1, 2}) {
        TestPicture picture(kDenoiseYCbCr444, kWidth, kHeight);
        std::mt19937 random(5);
        auto* samples = static_cast<uint8_t*>(picture.image.pixels);
        int before = 0;
        for (int i = 0; i < kWidth * kHeight; ++i) {
            const int level = random() % 100;
            // level / 40 is 0, 1 or 2. Averages share a draw with the pixel before, so these
            // differ by at most 50, not 99.
            samples[3 * i] = static_cast<uint8_t>(i < kWidth * kSkyRows ? 200 + level / 40
                                                  : grain == 1          ? 80 + level
                                                                        : 80 + (level + before) / 2);
            before = level;
        }
        EXPECT_EQ(PlainAreas(ViewOf(picture.image)).IsEmpty(), grain == 2);
    }
}
