/*
 * Checks the zoom of the slider and of the full screen against worked cases.
 */
#include "app/result/full_screen/full_screen_view.h"
#include "app/result/view/zoom_bar.h"

#include <gtest/gtest.h>

namespace {

TEST(Zoom, TheSliderGoesFromTheFitOverTheActualSizeToTwiceThat) {
    // Ratios are in thousandths. A picture of 4000 x 1000 fits the window at 250, so level 500
    // lies half way to 1000, at 625. One that fits at 2000 goes from there to 4000. Level -1
    // stands for the actual size.
    const struct {
        SIZE picture;
        int level;
        int32_t ratio;
    } cases[] = {{{4000, 1000}, 0, 250},     {{4000, 1000}, 500, 625}, {{4000, 1000}, 1000, 1000},
                 {{4000, 1000}, 2000, 2000}, {{500, 100}, 0, 2000},    {{500, 100}, 2000, 4000},
                 {{500, 59000}, 0, 10},      {{4000, 1000}, -1, 1000}, {{500, 100}, -1, 1000}};
    for (const auto& [picture, level, ratio] : cases)
        EXPECT_EQ(ZoomRatioOf(level, FitOf(picture, {1000, 600})), ratio) << picture.cx << " at " << level;
}

TEST(Zoom, TheFullScreenGoesInSixteenSteps) {
    // Zooms are in ten-thousandths. From a fit of 0.25, step 1 is 2500 + 7500 / 8 = 3437.5, cut to
    // 3437.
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
