/*
 * A table of fits and steps pins down ZoomOfStep(), including that fractions are cut off: 0.25 +
 * 0.75 / 8 = 0.34375 gives 3437.
 */
#include "app/result/full_screen/full_screen_view.h"

#include <gtest/gtest.h>

namespace {

TEST(Zoom, TheFullScreenGoesInSixteenSteps) {
    const struct {
        double fit;
        int step;
        int32_t zoom;
    } cases[] = {{0.25, 0, 2500},   {0.25, 1, 3437}, {0.25, 8, 10000}, {0.25, 9, 11250},
                 {0.25, 16, 20000}, {1.5, 0, 15000}, {1.5, 16, 30000}, {1.5, -1, 10000}};
    for (const auto& [fit, step, zoom] : cases)
        EXPECT_EQ(ZoomOfStep(step, fit), zoom) << fit << " at " << step;
}

} // namespace
