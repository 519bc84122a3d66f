/*
 * Checks the way from picture size over the fit to the ratio, in a view of 1000 by 600, for large,
 * small and very long pictures.
 */
#include "app/view/zoom_bar.h"

#include <gtest/gtest.h>

namespace {

TEST(Zoom, TheSliderGoesFromTheFitOverTheActualSizeToTwiceThat) {
    // The height decides for 500 by 59000: 600000 / 59000 is cut to 10.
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

} // namespace
