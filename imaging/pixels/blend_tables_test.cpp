/*
 * Checks the table entries for factors of 0 and 255, where results must be exact, and two entries
 * in between.
 */
#include "imaging/pixels/test_blend_tables.h"

#include <gtest/gtest.h>

TEST(BlendTables, HaveTheirLimits) {
    for (int x = 0; x < 256; ++x) {
        EXPECT_EQ(MulTable[255][x], x);
        EXPECT_EQ(MulTable[0][x], 0);
        EXPECT_EQ(InvMulTable[0][x], x);
        EXPECT_EQ(UnionTable[255][x], 255);
        EXPECT_EQ(RatioTable[x][0], 0);
    }
    EXPECT_EQ(RatioTable[128][255], 128);
    EXPECT_EQ(MulTable[128][200], 100);
}
