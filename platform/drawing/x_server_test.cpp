/*
 * Checks x11::ScaleIn on settings built by hand, so no X11 server is needed.
 */
#include "platform/drawing/x_server.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

// A desktop's settings in the byte order of the wire: a color, a text and numbers.
static std::string SettingsWith(const std::string& numbers, char count) {
    // The count includes the color and the text, which the search must step over to reach the
    // numbers.
    return "\0\0\0\0\7\0\0\0"s + char(count + 2) + "\0\0\0"s + //
           "\2\0\3\0Red\0\0\0\0\0rrggbbaa"s +                  //
           "\1\0\15\0Net/ThemeName\0\0\0\0\0\0\0\5\0\0\0Plain\0\0\0"s + numbers;
}

TEST(XServer, TellsTheScaleThatIsInNoResolution) {
    const std::string scale = "\0\0\27\0Gdk/WindowScalingFactor\0\0\0\0\0\2\0\0\0"s;
    const std::string plain = "\0\0\17\0Gdk/UnscaledDPI\0\0\0\0\0\0\200\1\0"s;
    EXPECT_EQ(x11::ScaleIn(SettingsWith(scale, 1)), 2);
    EXPECT_EQ(x11::ScaleIn(SettingsWith(scale + plain, 2)), 1);
    // The entry needs 36 bytes, so 30 end before its value.
    EXPECT_EQ(x11::ScaleIn(SettingsWith(scale.substr(0, 30), 1)), 1) << "cut off";
    EXPECT_EQ(x11::ScaleIn(""), 1);
}
