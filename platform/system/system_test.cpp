/*
 * Checks MulDiv's rounding and limits, the memory figures, and that debug text reaches a listener
 * only while it is set.
 */
#include "platform/system/system.h"

#include <gtest/gtest.h>

#include <climits>
#include <string>

TEST(System, MulDivRoundsAwayFromZero) {
    const struct {
        // The product INT_MAX x 100 needs the 64 bits although the result fits; INT_MIN has a size
        // that no int holds.
        int a, b, c, result;
    } cases[] = {{7, 1, 2, 4},
                 {-7, 1, 2, -4},
                 {7, 1, -2, -4},
                 {5, 1, 3, 2},
                 {INT_MAX, 100, 100, INT_MAX},
                 {1, 1, 0, -1},
                 {INT_MAX, 2, 1, -1},
                 {INT_MIN, 1, 1, INT_MIN}};
    for (const auto& c : cases)
        EXPECT_EQ(MulDiv(c.a, c.b, c.c), c.result) << c.a << " " << c.b << " " << c.c;
}

TEST(System, KnowsItsMemoryAndTellsTheListener) {
    MEMORYSTATUS status;
    GlobalMemoryStatus(&status);
    EXPECT_GT(status.dwTotalPhys, size_t{1} << 28);
    // Static, because a lambda that captures can't become a plain function pointer; cleared for
    // repeated runs.
    static std::string heard;
    heard.clear();
    SetDebugListener([](const char* text) { heard += text; });
    OutputDebugStringA("line\n");
    SetDebugListener(nullptr);
    OutputDebugStringA("more");
    EXPECT_EQ(heard, "line\n");
}
