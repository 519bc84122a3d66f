/*
 * Checks that the scales for text and windows multiply: 120 / 96 is 1.25, and times 2 gives 2.5.
 */
#include "platform/windows/desktop_scale.h"

#include <cstdlib>
#include <gtest/gtest.h>

// Some desktops give their programs both.
TEST(DesktopScale, IsThatOfTextAndWindows) {
    setenv("QT_FONT_DPI", "120", 1);
    EXPECT_EQ(GetDesktopScale(), 1.25);
    setenv("QT_SCALE_FACTOR", "2", 1);
    EXPECT_EQ(GetDesktopScale(), 2.5);
    unsetenv("QT_SCALE_FACTOR");
    unsetenv("QT_FONT_DPI");
}
