/*
 * Checks stroke and graduated masks against plain geometry, the effect tables against worked
 * values, and the lists of edits through the calls that fill and empty them. The mask and table
 * tests need no picture. Those named Lists run on the fixture's `info` and look into its record to
 * see what was stored.
 */
#include "raw/core/local/effects.h"
#include "raw/core/local/masks.h"
#include "raw/stages/test_image.h"
#include "raw/test_picture.h"

#include <cmath>

namespace raw {
namespace {

// The stroke refers to the two vectors, which live until the mask is built. The picture is 3000 by
// 2000, which is where a mask's box gets cut.
StrokeMask MaskOf(std::vector<int32_t> xs, std::vector<int32_t> ys, int32_t radius, int32_t feather,
                  int32_t density = 100) {
    StoredStroke stroke = {{0, 0, 0, nullptr, nullptr, 0, radius, feather, density, 0, 0}, xs, ys};
    return BuildStrokeMask({3000, 2000}, stroke);
}

TEST(StrokeMasks, CoverWhatLiesWithinTheRadiusOfTheLine) {
    // The first pair has no length, so both points are the same and the stroke is a dab. The
    // others run in different directions, steep and flat.
    for (auto [dx, dy] : {std::pair{0, 0}, {80, 0}, {80, 33}, {-70, 50}, {20, -90}, {-45, -60}, {0, 50}}) {
        const StrokeMask mask = MaskOf({200, 200 + dx}, {200, 200 + dy}, 12, 0);
        for (int32_t y = mask.bounds.top; y < mask.bounds.bottom; ++y)
            for (int32_t x = mask.bounds.left; x < mask.bounds.right; ++x) {
                // The place of the nearest point on the line, from 0 at its start to 1 at its end.
                // The divisor of at least 1 is for the dab.
                const double along = std::clamp(
                    ((x - 200.0) * dx + (y - 200) * dy) / std::max(dx * dx + dy * dy, 1), 0.0, 1.0);
                const double distance = std::hypot(x - 200 - along * dx, y - 200 - along * dy);
                // Pixels within 2.5 of the edge are left out, so the test does not fix how the
                // edge itself is drawn.
                if (std::abs(distance - 12) > 2.5) {
                    ASSERT_EQ(mask.At(x, y), distance < 12 ? 255 : 0) << dx << ": " << x << ", " << y;
                }
            }
    }
}

TEST(StrokeMasks, FadeOutAndKeepTheirDensity) {
    const StrokeMask dab = MaskOf({5}, {100}, 10, 100);
    // The dab reaches 18 pixels, and the right and bottom edges are exclusive: 5 + 18 + 1 = 24 and
    // 100 + 18 + 1 = 119. On the left, 5 - 18 is cut to 0.
    EXPECT_EQ(dab.bounds, (Rect{0, 24, 82, 119}));
    EXPECT_EQ(dab.At(5, 100), 255);
    EXPECT_NEAR(dab.At(17, 100), 120, 15);
    // The line runs back close to itself, yet the mask stays at its density: 60 percent of 255 is
    // 153.
    EXPECT_EQ(std::ranges::max(MaskOf({100, 200, 100}, {100, 100, 110}, 20, 50, 60).data), 153);
    EXPECT_EQ(MaskOf({1500}, {1000}, 500, 100).data.front(), 0);
    EXPECT_TRUE(MaskOf({}, {}, 10, 0).data.empty());
}

TEST(GraduatedMasks, RiseFromTheMirrorPointToTheSecondPoint) {
    for (auto [dx, dy] : {std::pair{20, 0}, {-20, 0}, {0, 20}, {0, -20}, {20, 10}, {-10, 20}}) {
        for (int32_t y = 0; y < 90; ++y) {
            uint8_t shares[100];
            BuildGraduatedMaskRow({50, 50, 50 + dx, 50 + dy}, 0, y, 0, shares);
            for (int32_t x = 0; x < 100; ++x) {
                // 0 at the first point, 1 at the second and -1 at the mirror point, so the
                // expected shares there are 127.5, 255 and 0.
                const double along = ((x - 50.0) * dx + (y - 50) * dy) / (dx * dx + dy * dy);
                ASSERT_NEAR(shares[x], std::clamp(127.5 * (1 + along), 0.0, 255.0), 7);
            }
        }
    }
}

TEST(LocalEffect, TablesHaveTheirKnownValues) {
    // A zeroed parameter leaves all settings neutral, so only those set below bring tables.
    LocalEffects effects(GraduatedAdjustParam{});
    effects.exposure = 1;
    effects.toneContrast = 100;
    const EffectTables tables = BuildEffectTables(effects);
    EXPECT_EQ(tables.exposure[4000], 8000);
    EXPECT_EQ(tables.exposure[kMaxSample], kMaxSample);
    // 4096 is the middle of the lower half, where the triangle is 4096 high. A contrast of 100
    // moves it by half of that, down here and up at 12288.
    EXPECT_EQ(tables.tone[4096], 2048);
    EXPECT_EQ(tables.tone[12288], 14336);
    // The tables are built anew, because below a gain of 1 they hold factors instead of samples. A
    // gray of 3000 is halved.
    effects.exposure = -1;
    TestImage image(1, 1, [](int32_t, int32_t) { return Gray(3000); });
    ApplyLocalExposure(image.View(), effects, BuildEffectTables(effects));
    EXPECT_EQ(image.At(0, 0), Gray(1500));
}

using Lists = PictureTest;

TEST_F(Lists, AnUpdateDrawsOnlyTheStrokesThatChanged) {
    const int32_t xs[] = {100, 900}, ys[] = {200, 700};
    // The second stroke is a single point at 900, 700, as its lists start one entry later.
    const LocalStroke strokes[] = {{0, 0, 0, xs, ys, 1, 10, 0, 100, 0, 0},
                                   {0, 0, 0, xs + 1, ys + 1, 1, 5, 0, 100, 0, 1}};
    LocalAdjustParam brush{};
    brush.strokes = strokes;
    brush.strokeCount = 1;
    ASSERT_EQ(ispSetParamLocalAdjustParam(&info, &brush), kIspOk);
    std::array<int32_t, 4> changed;
    ASSERT_EQ(ispSetParamUpdateLocalAdjustParam(&info, &brush, changed.data(), 0), kIspOk);
    // Nothing has changed, so the box is inside out, with its left at 4000 and its right at 0.
    EXPECT_EQ(changed, (std::array{4000, 0, 3000, 0}));
    brush.strokeCount = 2;
    ASSERT_EQ(ispSetParamUpdateLocalAdjustParam(&info, &brush, changed.data(), 0), kIspOk);
    // Left, right, top and bottom of the new dab alone: 900 - 5 = 895 and 900 + 5 + 1 = 906, and
    // the same around 700.
    EXPECT_EQ(changed, (std::array{895, 906, 695, 706}));
    // The first stroke is still in its place after the update.
    EXPECT_EQ(Record().edits->localAdjusts[0].tables.masks[0].At(100, 200), 255);
    // There is one brush, at index 0, so index 1 is refused.
    EXPECT_EQ(ispSetParamUpdateLocalAdjustParam(&info, &brush, changed.data(), 1), kIspBadArgument);
}

TEST_F(Lists, HaveTheirLimits) {
    // Adds until the list refuses, then removes once more than it added; that last removal has to
    // fail. The count stops at 300, so a result of 300 says only that the list takes at least so
    // many.
    const auto fill = [&](auto add, auto entry, auto remove) {
        int32_t count = 0;
        while (count < 300 && add(&info, &entry) == kIspOk)
            ++count;
        for (int32_t i = 0; i <= count; ++i)
            EXPECT_EQ(remove(&info), i < count ? kIspOk : kIspBadArgument);
        return count;
    };
    EXPECT_EQ(fill(ispSetParamHealingPoint, HealingPoint{9, 9, 3, 35}, ispSetParamRemoveHealingPoint), 200);
    // A point this far out is refused at the first try, which leaves the list empty.
    EXPECT_EQ(fill(ispSetParamHealingPoint, HealingPoint{INT32_MAX, 9, 3, 35}, ispSetParamRemoveHealingPoint),
              0);
    EXPECT_EQ(fill(ispSetParamRedEyePoint, RedEyePoint{9, 9, 3, kIspChoose}, ispSetParamRemoveRedEyePoint),
              300);
    EXPECT_EQ(fill(ispSetParamLocalAdjustParam, LocalAdjustParam{}, ispSetParamRemoveLocalAdjustParam), 20);
    EXPECT_EQ(
        fill(ispSetParamGraduatedAdjustParam, GraduatedAdjustParam{}, ispSetParamRemoveGraduatedAdjustParam),
        20);
    // Removal takes an index here, so it is wrapped to drop the first entry each time.
    EXPECT_EQ(fill(ispSetParamPictureStyle, PictureStyleEntry{},
                   [](RawImageInfo* info) { return ispSetParamRemovePictureStyle(info, 0); }),
              200);

    const SpotPoint spots[50] = {};
    EXPECT_EQ(ispSetParamSpotPoint(&info, spots, 49), kIspOk);
    for (int32_t count : {50, -1})
        EXPECT_EQ(ispSetParamSpotPoint(&info, spots, count), kIspBadArgument);
    EXPECT_EQ(ispSetParamSpotPoint(&info, nullptr, 1), kIspBadArgument);
    // The refused calls have left the 49 spots of the first call in place.
    EXPECT_EQ(Record().edits->spotPoints.size(), 49u);
}

} // namespace
} // namespace raw
