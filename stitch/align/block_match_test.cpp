/*
 * Checks the block search on small made-up pictures whose differences are known in advance. A
 * block is cut from one picture and drawn into a nearly flat other one with a chequered error,
 * then searched for from a predicted place. The cases cover the limits for difference and
 * variance, the choice between similar places, exactness on smooth shapes and areas cut off by the
 * picture's edge.
 */
#include "stitch/align/block_match.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace {

// A picture of pixels between two levels.
CImage Noise(int side, int darkest, int brightest) {
    CImage picture;
    picture.Create(side, side);
    // The seed is fixed, so every run sees the same pictures.
    std::minstd_rand random(5);
    for (int y = 0; y < side; ++y)
        for (int i = 0; i < 3 * side; ++i)
            picture.Row(y)[i] = uint8_t(random() % 2 ? darkest : brightest);
    return picture;
}

// Draws the middle of one picture into another, each pixel brighter or darker by half the noise.
void Show(const CImage& from, const CImage& in, int left, int top, int noise) {
    // Copies pixels 2 to 9 each way, just the block that a centre of 6, 6 stands for; it is found
    // again at left + 4, top + 4. Half of the pixels go up and half down, so the mean stays unless
    // values are clamped.
    for (int y = 0; y < 8; ++y)
        for (int i = 0; i < 24; ++i)
            in.Row(top + y)[3 * left + i] =
                uint8_t(std::clamp(from.Row(2 + y)[6 + i] + ((y + i / 3) % 2 ? 1 : -1) * noise / 2, 0, 255));
}

} // namespace

TEST(Blocks, AreNotFoundInPlacesThatDifferMuchOrShowNothing) {
    // A noise of 40 is 20 for each of 192 values, 3840 in all and within the strict limit of 4608;
    // 60 gives up to 5760. Levels 14 apart have a variance of about 49, below the 64 that a block
    // must exceed, while 24 apart gives about 144.
    const struct {
        const char* name;
        int darkest, brightest; // of the block
        int noise;              // of the place that shows it
        bool strict, isFound;
    } cases[] = {{"alike", 20, 220, 10, true, true},
                 {"a little different", 20, 220, 40, true, true},
                 {"different", 20, 220, 60, true, false},
                 {"different, for scans", 20, 220, 60, false, true},
                 {"soft", 116, 140, 0, true, true},
                 {"hardly anything to see", 117, 131, 0, true, false},
                 {"nothing there", 110, 130, -1, false, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const CImage from = Noise(12, c.darkest, c.brightest);
        const CImage in = Noise(32, 127, 129);
        if (c.noise >= 0)
            Show(from, in, 14, 10, c.noise);
        POINT found{16, 16};
        EXPECT_EQ(MatchBlock(from, {6, 6}, in, {-14, -14, 15, 15}, c.strict, found), c.isFound);
        if (c.isFound) {
            EXPECT_EQ(found.x, 18);
            EXPECT_EQ(found.y, 14);
        }
    }
}

TEST(Blocks, OfABareWallAreNotFoundInAPattern) {
    POINT found{16, 16};
    EXPECT_FALSE(
        MatchBlock(Noise(12, 127, 129), {6, 6}, Noise(32, 60, 180), {-14, -14, 15, 15}, false, found));
}

TEST(Blocks, OfPlacesThatAreAboutAsGoodTheNearestCounts) {
    // The far place differs by 20 * 192 = 3840, so anything below 4224 is as good. The near one
    // has 4032 with 42, but 5184 with 54.
    for (const int noiseOfNearest : {42, 54}) { // the other has 40
        const CImage from = Noise(12, 60, 180), in = Noise(40, 127, 129);
        Show(from, in, 16, 14, noiseOfNearest);
        Show(from, in, 4, 28, 40);
        POINT found{19, 19};
        EXPECT_TRUE(MatchBlock(from, {6, 6}, in, {-19, -19, 20, 20}, true, found));
        EXPECT_EQ(found.x, noiseOfNearest == 42 ? 20 : 8);
    }
}

TEST(Blocks, OfSoftSpotsAreFoundToThePixel) {
    const CImage from = Noise(40, 0, 0), in = Noise(40, 0, 0);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x) {
            // The bowl's middle lies between pixels 19 and 20, as does that of the block round 20,
            // which covers 16 to 23.
            const double fromMiddle = std::hypot(x - 19.5, y - 19.5);
            const double value = std::min(40 + 2 * fromMiddle * fromMiddle, 220.0);
            std::fill_n(from.Row(y) + 3 * x, 3, uint8_t(value));
            std::fill_n(in.Row(y) + 3 * x, 3, uint8_t(value + ((x + y) % 2 ? 12 : -12)));
        }
    for (const POINT& off : {POINT{2, 0}, {-2, 0}, {0, 2}, {0, -2}}) {
        POINT found{20 + off.x, 20 + off.y};
        EXPECT_TRUE(MatchBlock(from, {20, 20}, in, {-12, -12, 13, 13}, true, found));
        EXPECT_TRUE(found.x == 20 && found.y == 20);
    }
}

TEST(Blocks, AreNotLookedForOutsideThePicture) {
    // From 30 the area would span 25 to 36, but ends at 31: six pixels are too few for a block.
    for (POINT found : {POINT{30, 16}, {16, 30}})
        EXPECT_FALSE(
            MatchBlock(Noise(12, 60, 180), {6, 6}, Noise(32, 60, 180), {-5, -5, 6, 6}, false, found));
}
