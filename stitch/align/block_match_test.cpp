#include "stitch/align/block_match.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// A picture of pixels between two levels.
CImage Noise(int side, int darkest, int brightest) {
    CImage picture;
    picture.Create(side, side);
    std::minstd_rand random(5);
    for (int y = 0; y < side; ++y)
        for (int i = 0; i < 3 * side; ++i)
            picture.Row(y)[i] = uint8_t(random() % 2 ? darkest : brightest);
    return picture;
}

} // namespace

TEST(Blocks, AreNotFoundInPlacesThatDifferMuchOrShowNothing) {
    const struct {
        const char* name;
        int darkest, brightest; // of the block
        int noise;              // of the place that shows it
        bool strict, isFound;
    } cases[] = {{"alike", 20, 220, 10, true, true},
                 {"different", 20, 220, 60, true, false},
                 {"different, for scans", 20, 220, 60, false, true},
                 {"nothing there", 110, 130, -1, false, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const CImage from = Noise(12, c.darkest, c.brightest);
        const CImage in = Noise(32, 127, 129);
        for (int y = 0; y < 8 && c.noise >= 0; ++y)
            for (int i = 0; i < 24; ++i)
                in.Row(10 + y)[3 * 14 + i] = uint8_t(
                    std::clamp(from.Row(2 + y)[6 + i] + ((y + i / 3) % 2 ? 1 : -1) * c.noise / 2, 0, 255));
        POINT found{16, 16};
        EXPECT_EQ(MatchBlock(from, {6, 6}, in, {-14, -14, 15, 15}, c.strict, found), c.isFound);
        if (c.isFound) {
            EXPECT_EQ(found.x, 18);
            EXPECT_EQ(found.y, 14);
        }
    }
}
