/*
 * Checks masks of upright, turned and moved rectangles, mostly through the bytes that Read gives
 * back. RectMask makes a mask and rasterises it through the public call, which has to succeed.
 * Expected values end in 127 for half a pixel because coverage is cut, not rounded.
 */
#include "imaging/pixels/run_mask.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

namespace {

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

struct RectMask {
    RectMask(const RECT& rect, const TransformMatrix& matrix) : mask(MakeObject<CRunMask>(rect)) {
        EXPECT_EQ(zelRasterRectMask(mask->Handle(), matrix.m), 0);
    }
    Bytes Row(int32_t y, int32_t left, int32_t right) const {
        Bytes row(right - left);
        // One row is read, so the step between rows does not matter.
        mask->Read({left, y, right, y + 1}, row.data(), 0);
        return row;
    }
    int RunsIn(int32_t y) const {
        const MaskLine* line = nullptr;
        zelQueryMaskLineInfo(mask->Handle(), y, &line);
        return line ? static_cast<int>(line->end - line->begin) : -1;
    }
    Owned<CRunMask> mask;
};

TEST(RunMask, OfUprightRectangles) {
    const RectMask whole({0, 0, 100, 50}, {{1, 0, 0, 0, 1, 0, 0, 0, 1}});
    EXPECT_TRUE(AreEqual(whole.mask->Bounds(), {0, 0, 100, 50}));
    // Both runs are empty here, as the sides lie on whole pixels, yet they are counted.
    EXPECT_EQ(whole.RunsIn(49), 2);
    EXPECT_EQ(whole.RunsIn(50), -1);
    EXPECT_EQ(whole.Row(0, -1, 101), [] {
        Bytes row(102, 255);
        row.front() = row.back() = 0;
        return row;
    }());

    const RectMask across({0, 0, 3, 2}, {{1, 0, 0, 0, 1, 0, 0.5, 0, 1}});
    EXPECT_TRUE(AreEqual(across.mask->Bounds(), {0, 0, 4, 2}));
    EXPECT_THAT(across.Row(1, 0, 4), ElementsAre(127, 255, 255, 127));

    const RectMask down({0, 0, 3, 2}, {{1, 0, 0, 0, 1, 0, 0, 0.5, 1}});
    EXPECT_THAT(down.Row(0, 0, 3), ElementsAre(127, 127, 127));
    EXPECT_THAT(down.Row(1, 0, 3), ElementsAre(255, 255, 255));
    EXPECT_THAT(down.Row(2, 0, 3), ElementsAre(127, 127, 127));

    // The shape reaches from y = 0.25 to 0.75, so it begins and ends in the same row.
    const RectMask thin({0, 0, 2, 1}, {{1, 0, 0, 0, 0.5, 0, 0, 0.25, 1}});
    EXPECT_THAT(thin.Row(0, 0, 2), ElementsAre(127, 127));
}

TEST(RunMask, CoversTheAreaOfTurnedRectangles) {
    for (int degrees = 1; degrees < 360; degrees += 13)
        for (int mirror : {1, -1}) {
            const double angle = degrees * M_PI / 180, c = std::cos(angle), s = std::sin(angle);
            // A mirror of -1 reverses the order of the corners, which the conversion has to undo.
            const RectMask turned({0, 0, 40, 30}, {{c * mirror, s * mirror, 0, -s, c, 0, 50.3, 60.8, 1}});
            const RECT bounds = turned.mask->Bounds();
            double area = 0;
            for (int32_t y = bounds.top; y < bounds.bottom; ++y)
                for (uint8_t byte : turned.Row(y, bounds.left, bounds.right))
                    area += byte / 255.0;
            // The area is 40 * 30; the tolerance leaves room for the fractions that are cut off in
            // the pixels.
            EXPECT_NEAR(area, 1200, 13) << degrees;
        }
}

TEST(RunMask, KeepsItsRunsWhenOnlyThePlaceChanges) {
    const RectMask mask({0, 0, 2, 1}, {{1, 0, 0, 0, 1, 0, 0, 0, 1}});
    // The first differs in translation alone, so the runs stay where they were until Move shifts
    // them. The second gives corners that are not numbers.
    const double moved[] = {1, 0, 0, 0, 1, 0, 5, 0, 1}, endless[] = {1, 0, 0, 0, NAN, 0, 0, 0, 1};
    EXPECT_EQ(zelRasterRectMask(mask.mask->Handle(), moved), 0);
    EXPECT_THAT(mask.Row(0, 0, 3), ElementsAre(255, 255, 0));
    mask.mask->Move(1, 3);
    EXPECT_THAT(mask.Row(3, 0, 3), ElementsAre(0, 255, 255));
    EXPECT_EQ(zelRasterRectMask(mask.mask->Handle(), endless), kImagingRefused);
}

} // namespace
