/*
 * Checks zelCropResize against ramps whose results can be worked out by hand, against its own
 * output for a larger part, and with arguments that it has to refuse. Most tests go through a
 * helper that makes a block of exactly the part's size and returns its first row, which is empty
 * after a refusal, so a refusal shows as a wrong size. Modes are passed as plain numbers, 1 for
 * linear and 2 for means of areas.
 */
#include "imaging/pixels/resampling_kernels.h"

#include "imaging/test_objects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

// One row of the layer at another scale.
std::vector<uint8_t> Scaled(ZelLayer* layer, RECT part, ZoomFactor scale, int32_t mode) {
    auto block = CBlock::MakeFor({0, 0, WidthOf(part), HeightOf(part)}, Find<CLayer>(layer)->bitsPerPixel);
    std::vector<uint8_t> row;
    if (zelCropResize(block.get(), &part, layer, &scale, &scale, mode))
        row.assign(block->data, block->data + WidthOf(part) * BytesPerPixel(block->bitsPerPixel));
    return row;
}

HandleGuard<ZelLayer> Ramp(int32_t width, int32_t height) {
    auto layer = NewLayer(width, height, 8);
    std::vector<uint8_t> pixels;
    // All rows are alike, with ten times the column as the value. From column 26 on the byte
    // wraps: 260 becomes 4.
    for (int32_t i = 0; i < width * height; ++i)
        pixels.push_back(static_cast<uint8_t>(i % width * 10));
    zelSetLayerBits(pixels.data(), layer, 0, 0, width, height, width, 0);
    return layer;
}

TEST(Resampling, CornersStayCorners) {
    auto layer = Ramp(9, 1);
    // First and last columns map onto each other, so 16 steps cover 8 source steps: half a column,
    // or 5, at a time. With five columns below, 4 steps cover the same 8, which makes 20 each.
    EXPECT_THAT(Scaled(layer, {0, 0, 17, 1}, {17, 9}, 1),
                ElementsAre(0, 5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 65, 70, 75, 80));
    EXPECT_THAT(Scaled(layer, {0, 0, 5, 1}, {5, 9}, 1), ElementsAre(0, 20, 40, 60, 80));
    // Means of four columns, the last one repeated.
    EXPECT_THAT(Scaled(layer, {0, 0, 3, 1}, {1, 3}, 2), ElementsAre(15, 55, 80));
    EXPECT_THAT(Scaled(layer, {4, 0, 5, 1}, {5, 9}, 1), ElementsAre(80));
    // A single target column leaves no distance between corners to divide by; it takes the first
    // source column.
    EXPECT_THAT(Scaled(layer, {0, 0, 1, 1}, {1, 9}, 1), ElementsAre(0));
}

TEST(Resampling, PartsAgreeWithTheWhole) {
    // Large enough for several blocks and strips; sizes that leave fractions.
    auto layer = NewLayer(700, 300);
    std::vector<uint8_t> pixels(700 * 300 * 3);
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<uint8_t>(i * 7919 >> 3);
    zelSetLayerBits(pixels.data(), layer, 0, 0, 700, 300, 2100, 0);
    for (int32_t mode : {1, 2})
        for (ZoomFactor scale : {ZoomFactor{3, 7}, {1, 5}, {9, 4}}) {
            int32_t width = 700 * scale.numerator / scale.denominator,
                    y = 120 * scale.numerator / scale.denominator;
            auto whole = Scaled(layer, {0, y, width, y + 1}, scale, mode);
            auto part = Scaled(layer, {width - 50, y, width, y + 1}, scale, mode);
            // This has to stop the test on a refusal, since an empty row has no 150 bytes before
            // its end to compare. 50 pixels of 3 bytes make the 150.
            ASSERT_EQ(part.size(), 150u);
            EXPECT_TRUE(std::equal(part.begin(), part.end(), whole.end() - 150)) << mode << scale.numerator;
        }
}

TEST(Resampling, ALongRowStaysInsideItsSource) {
    auto layer = Ramp(2000, 1);
    EXPECT_EQ(Scaled(layer, {1998000, 0, 1998001, 1}, {1000, 1}, 1).size(), 1u);
    // The scaled row has 2,000,000 columns, and the part lies near its end. A zoom of 1000 is
    // beyond the 513 up to which areas are used, so this request is drawn linearly too.
    EXPECT_EQ(Scaled(layer, {1998000, 0, 1998001, 1}, {1000, 1}, 2).size(), 1u);
}

TEST(Resampling, RefusesWhatHasNoPixels) {
    auto layer = Ramp(9, 9);
    auto block = CBlock::MakeFor({0, 0, 4, 4}, 8);
    const ZoomFactor same{1, 1}, zero{0, 1}, broken{1, 0}, negative{-1, 1};
    // The first is one column wider than the block and the second has no width. The last two would
    // fit, but start left of the layer or at column 9, just past its end.
    const RECT good{0, 0, 4, 4}, large{0, 0, 5, 4}, empty{3, 3, 3, 4}, outside{-1, 0, 3, 4},
        beyond{9, 0, 12, 4};
    EXPECT_EQ(zelCropResize(block.get(), &good, layer, &same, &same, 1), 1);
    EXPECT_EQ(zelCropResize(block.get(), &good, layer, &same, &same, 3), 0);
    for (const RECT* rect : {&large, &empty, &outside, &beyond})
        EXPECT_EQ(zelCropResize(block.get(), rect, layer, &same, &same, 2), 0);
    for (const ZoomFactor* scale : {&zero, &broken, &negative})
        EXPECT_EQ(zelCropResize(block.get(), &good, layer, scale, &same, 2), 0);
}

} // namespace
