/*
 * Checks FindCrop on small hand-made coverage masks, and the bit runs it is built on. Ragged turns
 * a list of bare rectangles into a mask, and each case compares the crop found there with four
 * expected edges. The second test writes runs with SetRun and reads them back with ForEachRun,
 * which FindCrop uses to turn mask rows into runs.
 */
#include "stitch/compose/crop.h"

#include "stitch/session/layer.h"

#include <gtest/gtest.h>

namespace {

// A canvas of 100 x 60; the corner rectangles are bare.
CoverageMask Ragged(const std::vector<RECT>& bare) {
    CoverageMask mask(100, 60);
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 100; ++x) {
            const bool covered = std::none_of(bare.begin(), bare.end(), [&](const RECT& r) {
                return x >= r.left && x < r.right && y >= r.top && y < r.bottom;
            });
            if (covered)
                mask.Set(x, y);
        }
    return mask;
}

TEST(Crop, IsTheLargestWithoutABarePixel) {
    // A ring gives up area for its full width: with {0, 0, 10, 20} and {60, 45, 70, 60} bare, 100
    // x 25 wins over the larger 90 x 45. In the last case no row is covered all across, so a
    // narrower frame is taken.
    const struct {
        int mode;
        std::vector<RECT> bare;
        RECT crop;
    } cases[] = {
        {kLayoutRow, {}, {0, 0, 100, 60}},
        {kLayoutRow, {{0, 0, 7, 60}, {0, 0, 50, 4}, {40, 55, 100, 60}}, {7, 4, 100, 55}},
        {kLayoutColumn, {{0, 0, 6, 30}, {90, 40, 100, 60}}, {6, 0, 90, 60}},
        {kLayoutColumn, {{0, 0, 30, 25}, {85, 40, 100, 60}}, {30, 0, 85, 60}}, // far out of line
        {kLayoutTiles, {{0, 0, 40, 25}, {60, 40, 100, 60}}, {40, 0, 100, 40}}, // far in from each side
        {kLayoutTiles, {{70, 30, 71, 31}}, {0, 0, 70, 60}},                    // a hole
        {kLayoutRing, {{0, 0, 30, 5}, {60, 58, 70, 60}}, {0, 5, 100, 58}},
        {kLayoutRing, {{0, 0, 10, 20}, {60, 45, 70, 60}}, {0, 20, 100, 45}},
        {kLayoutRing, {{90, 0, 100, 60}}, {0, 0, 90, 60}}, // a gap all the way up
    };
    for (const auto& [mode, bare, expected] : cases) {
        const RECT crop = FindCrop(Ragged(bare), mode);
        EXPECT_TRUE(std::equal(&crop.left, &crop.left + 4, &expected.left))
            << mode << ": " << crop.left << " " << crop.top << " " << crop.right << " " << crop.bottom;
    }
    // What is left of a high canvas may begin in any of its rows.
    CoverageMask high(3, 400);
    // The first look in LargestFrame steps by 400 / 64 = 6 rows and tries 132 and 138 but not 137,
    // so only its second pass, row by row, can find this top.
    for (int y = 137; y < 300; ++y)
        SetRun(high.Row(y), 0, 3);
    EXPECT_EQ(FindCrop(high, kLayoutRow).top, 137);
    for (const RECT& none : {FindCrop({}, kLayoutRow), FindCrop(Ragged({}), kLayoutRow - 1),
                             FindCrop(Ragged({}), kLayoutTiles + 1)})
        EXPECT_TRUE(IsEmpty(none));
}

TEST(Mask, RunsMeetAtBytes) {
    std::vector<uint8_t> bits(8);
    // Reading starts at 5, inside this run, so it comes back as 5 to 21. The next one begins and
    // ends on byte borders, and the last is a single bit.
    SetRun(bits.data(), 3, 21);
    SetRun(bits.data(), 24, 40);
    SetRun(bits.data(), 45, 46);
    std::vector<std::pair<int, int>> runs;
    ForEachRun(bits.data(), 5, 60, [&](int from, int to) { runs.emplace_back(from, to); });
    EXPECT_EQ(runs, (std::vector<std::pair<int, int>>{{5, 21}, {24, 40}, {45, 46}}));
}

} // namespace
