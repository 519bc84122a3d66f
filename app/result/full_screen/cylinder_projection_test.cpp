/*
 * Each source pixel carries its own column in blue and its row in green, so a rendered pixel tells
 * where it was taken from. Rendered() sends the column through ColumnInside() before it renders.
 * The tests then check the result against plain trigonometry, at the seam of a full turn and at
 * the ends of a part of one.
 */
#include "app/result/full_screen/cylinder_projection.h"

#include "platform/numbers.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

// Blue counts the columns, green the rows from the bottom. Its rows need no padding, so the sanitizers see
// every read beyond them.
constexpr SIZE kSource = {240, 60};
// As high as the source, so at a zoom of 1 the focal length equals the radius.
constexpr SIZE kView = {80, 60};

std::vector<uint8_t> Rendered(double zoom, POINT at, int32_t fullTurn = kSource.cx) {
    std::vector<uint8_t> source, output(RowStride(kView.cx) * kView.cy);
    for (uint8_t y = 0; y < kSource.cy; y++) {
        for (uint8_t x = 0; x < kSource.cx; x++)
            source.insert(source.end(), {x, y, 200});
    }
    const CylinderProjection projection(kSource, kView, zoom, fullTurn);
    projection.Render(source.data(), {projection.ColumnInside(at.x), at.y}, output.data());
    return output;
}

const uint8_t* PixelOf(const std::vector<uint8_t>& view, int x, int y) {
    return &view[RowStride(kView.cx) * y + 3 * x];
}

TEST(CylinderProjection, ShowsTheCylinderInPerspective) {
    const std::vector<uint8_t> view = Rendered(1, {120, 0});
    const double radius = kSource.cx / (2 * std::numbers::pi);
    // A tolerance of 0.6 leaves half a level for rounding the byte and a sixteenth for rounding
    // the weight.
    for (const int x : {0, 25, 40, 79}) {
        const double angle = std::atan((x - 40) / radius);
        EXPECT_NEAR(PixelOf(view, x, 30)[0], 120 + radius * angle, 0.6) << x;
        EXPECT_NEAR(PixelOf(view, x, 0)[1], 30 + 29 * std::cos(angle), 0.6) << x;
        EXPECT_NEAR(PixelOf(view, x, 59)[1], 30 - 30 * std::cos(angle), 0.6) << x;
    }
}

TEST(CylinderProjection, TurnsOverTheEndsAndToItsLimitsWithoutAGap) {
    EXPECT_EQ(CylinderProjection(kSource, kView, 1, kSource.cx).VerticalLimit(), 0);
    ASSERT_EQ(CylinderProjection(kSource, kView, 2, kSource.cx).VerticalLimit(), 15);
    // Looks at the first and at the last column, so the ends of the source meet inside the view
    // both times.
    for (const POINT at : {POINT{0, -15}, {kSource.cx - 1, 15}}) {
        const std::vector<uint8_t> view = Rendered(2, at);
        EXPECT_GT(PixelOf(view, 30, 30)[0], 230);
        EXPECT_LT(PixelOf(view, 50, 30)[0], 10);
        EXPECT_NEAR(PixelOf(view, 40, 30)[1], 30 - at.y, 1);
        // Red is 200 throughout the source; another value would be a pixel taken from elsewhere.
        for (size_t red = 2; red < view.size(); red += 3)
            ASSERT_EQ(view[red], 200);
    }
}

TEST(CylinderProjection, StopsAtTheEndsOfAPartOfTheCircle) {
    // One column more than the source has is enough to keep its ends apart.
    for (const int32_t fullTurn : {kSource.cx + 1, 800, 5000, 10'000'000}) {
        const std::vector<uint8_t> left = Rendered(1, {-9999, 0}, fullTurn);
        const std::vector<uint8_t> right = Rendered(1, {9999, 0}, fullTurn);
        // A drop in blue would mean that the view has run over an end.
        for (int x = 1; x < kView.cx; x++) {
            ASSERT_GE(PixelOf(left, x, 30)[0], PixelOf(left, x - 1, 30)[0]) << fullTurn;
            ASSERT_GE(PixelOf(right, x, 30)[0], PixelOf(right, x - 1, 30)[0]) << fullTurn;
        }
        EXPECT_LT(PixelOf(left, 0, 30)[0], 4) << fullTurn;
        EXPECT_GT(PixelOf(right, kView.cx - 1, 30)[0], kSource.cx - 5) << fullTurn;
    }
}

} // namespace
