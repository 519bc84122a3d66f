/*
 * Checks the lens stage by developing regions and comparing them with the same part of the whole
 * picture, and checks single corrections and maps against values worked out by hand. Develop plays
 * the caller's part: it runs the three mapping functions in order, fills planeSizes and builds
 * just the source rectangle they ask for. A margin that is too small therefore shows up as a
 * differing pixel. Further tests cover the turn at both depths and the widening for the filters.
 */
#include "raw/stages/lens.h"

#include "raw/stages/lens_faults.h"
#include "raw/stages/rotation.h"
#include "raw/stages/test_image.h"

#include <gtest/gtest.h>

#include <numbers>

namespace raw {
namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;

// Depends only on the place in the picture, so a window of it can be made on its own. The single
// blown pixel gives the blooming correction something to work on; the other samples stay below
// 4000.
TestColor Texture(int32_t x, int32_t y) {
    return x == 70 && y == 30 ? Gray(kMaxSample) : TestColor{(x * 977 + y * 131) % 4000, x * 30, y * 40};
}

class LensStage : public testing::Test {
protected:
    LensStage() {
        context.orientedWidth = 120;
        context.orientedHeight = 90;
    }
    // The switches are global, and some tests turn isScale off.
    ~LensStage() override { switches = {}; }

    // The region goes straight into rectangle 2, so the margins for sharpening and noise reduction
    // play no part.
    TestImage Develop(Rect region) {
        record.regionPartial = true;
        record.planeRects[2] = region;
        MapRegionBeforeRotation(context, record);
        MapRegionBeforePerspective(context, record);
        MapRegionBeforeDistortion(context, record, *record.edits);
        for (int32_t plane = 0; plane < kPlaneCount; ++plane)
            record.planeSizes[plane] = {record.planeRects[plane].Width(), record.planeRects[plane].Height()};
        const Rect source = record.planeRects[5];
        TestImage image(source.Width(), source.Height(),
                        [&](int32_t x, int32_t y) { return Texture(x + source.left, y + source.top); });
        // Room for the whole picture, because the result is written over the source and may be
        // larger. Afterwards its rows are packed at the region's width.
        image.samples.resize(120 * 90 * kSamplesPerPixel);
        ApplyLensGeometry(context, record, image.View());
        image.width = region.Width();
        return image;
    }

    RawContext context;
    ParamRecord& record = context.records[0];
};

TEST_F(LensStage, ARegionEqualsThatPartOfTheWhole) {
    // The changes pile up on one record, so the last round has all seven at once. The plus signs
    // turn the lambdas into plain function pointers, which gives the list one type.
    const auto changes = {+[](ParamRecord& r) { r.deblooming = 1; },
                          +[](ParamRecord& r) { r.chromRed = r.chromBlue = 1; },
                          +[](ParamRecord& r) { r.vignettingAmount = 0.7f; },
                          +[](ParamRecord& r) { r.persVert = 1, r.persHori = -0.5f; },
                          +[](ParamRecord& r) { r.distortionRate = 1; },
                          +[](ParamRecord& r) { r.distortionRate = -1; },
                          +[](ParamRecord& r) { r.rotation = 7; }};
    TestImage before(120, 90, Texture);
    EXPECT_EQ(Develop({0, 120, 0, 90}).samples, before.samples);
    for (const auto change : changes) {
        change(record);
        const TestImage whole = Develop({0, 120, 0, 90});
        EXPECT_NE(whole.samples, before.samples);
        // One region starts 5 pixels to the right of the blown pixel, the other lies in the
        // corner, where the margins are cut off.
        for (Rect region : {Rect{75, 101, 21, 40}, Rect{0, 9, 0, 7}}) {
            const TestImage part = Develop(region);
            for (int32_t y = region.top; y < region.bottom; ++y)
                for (int32_t x = region.left; x < region.right; ++x)
                    ASSERT_EQ(part.At(x - region.left, y - region.top), whole.At(x, y));
        }
        before = whole;
    }
}

TEST_F(LensStage, KnownValuesOfTheCorrections) {
    TestImage flat(40, 30, [](int32_t, int32_t) { return Gray(1024); });
    CorrectVignetting({flat.View()}, {40, 30}, 0.5, 0.5);
    // The corner's squared distance is 400 + 225 = 625, the full way, so the gain is 4^0.5 = 2.
    // The pixel at 22, 16 has a distance of 5, below the start at 216.
    EXPECT_EQ(flat.At(0, 0), Gray(2048));
    EXPECT_EQ(flat.At(22, 16), Gray(1024));

    TestImage ramp(80, 60, [](int32_t x, int32_t) { return Gray(x * 100); });
    CorrectAberration({ramp.View()}, {80, 60}, 1, 1);
    // Column 65 is 25 from the middle, half the radius of 50, so red comes from column 62 and blue
    // from 68.
    EXPECT_EQ(ramp.At(65, 30), (TestColor{6200, 6500, 6800}));

    const DistortionMap distortion({800, 600}, 0.5f, 0);
    EXPECT_NEAR(distortion(0, 0).x, 0, 1e-4);
    EXPECT_NEAR(distortion(650, 300).x, 400 + 250 * (0.875 + 0.0625 / 2 + 0.0625 / 4), 1e-4);
    switches.isScale = false;
    EXPECT_NEAR(PerspectiveMap({800, 600}, 1, 0)(400, 600).y, 300 + 300 / 1.1325, 0.02);
    EXPECT_EQ(RotationFitScale(4000, 3000, 0), 1);
    // The long side must now fit into the short one, which gives a little less than 3000 / 4000.
    EXPECT_NEAR(RotationFitScale(4000, 3000, kQuarterTurn), 0.7495, 1e-9);
    EXPECT_NEAR(SolveCubicBisection(1, 0, 0, -0.027, 1), 0.3, 1e-5);
    const double xs[] = {0, 4, 4, 0}, ys[] = {0, 0, 3, 3};
    // A rectangle that touches the sides counts as inside; 4.1 lies past the side at 4.
    EXPECT_TRUE(RectInsideQuad(xs, ys, 0, 4, 1, 2));
    EXPECT_FALSE(RectInsideQuad(xs, ys, 0, 4.1, 1, 2));
}

TEST_F(LensStage, BothDepthsTurnClockwiseOntoTheBackground) {
    switches.isScale = false;
    TestImage source(3, 3, Texture), canvas(5, 5, Texture);
    RotateRegion({source.View()}, {canvas.View()}, {3, 3}, 1, 1, kQuarterTurn);
    // The top left pixel lands at the top right of the picture, one pixel in because of the
    // margin. The canvas starts out textured, so the background has to be written.
    EXPECT_EQ(canvas.At(3, 1), source.At(0, 0));
    EXPECT_EQ(canvas.At(0, 2), Gray(8192));

    std::array<uint8_t, 3 * 12> small{};
    std::array<uint8_t, 5 * 16> turned{};
    // The 8-bit rows run from the bottom up and are padded to 4 bytes: 9 become 12, and 15 become
    // 16. Row 2 in memory is thus the top one, and row 3 of the turned image is the second from
    // the top.
    small[2 * 12] = 200; // top left
    ASSERT_EQ(
        Guarded([&] {
            RotateImage16({small.data(), 3, 3, 3, 12}, {turned.data(), 5, 5, 3, 16}, 1, 1, kQuarterTurn);
        }),
        kIspOk);
    EXPECT_EQ(turned[3 * 16 + 3 * 3], 200);
    EXPECT_EQ(turned[0], 128);
}

TEST_F(LensStage, FiltersWidenTheRegion) {
    context.orientedWidth = context.orientedHeight = 300;
    record.planeRects[0] = {150, 200, 5, 60};
    record.sharpness = record.noiseChroma = 10;
    ExpandRegionForFilters(context, record);
    // Sharpening adds 12 on each side, cut off at the top.
    EXPECT_EQ(record.planeRects[1], (Rect{138, 212, 0, 72}));
    // The left edge 138 goes back to the tile before its own, at 64. The bottom 72 rounds up to
    // 128 and gets a reach of 64; the right edge is cut at 300.
    EXPECT_EQ(record.planeRects[2], (Rect{64, 300, 0, 192}));
}

} // namespace
} // namespace raw
