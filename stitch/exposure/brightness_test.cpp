// A picture's offset, as it arrives on the canvas.
#include "stitch/warp/sampling.h"

#include <gtest/gtest.h>

TEST(Brightness, AnOffsetKeepsWhiteWhiteAndAllDetail) {
    CImage ramp; // all greys, in columns
    ASSERT_EQ(ramp.Create(256, 2), 0);
    ASSERT_EQ(ramp.Lock(), 0);
    for (int i = 0; i < 2 * 256; i++)
        std::fill_n(ramp.Row(i / 256) + i % 256 * 3, 3, uint8_t(i % 256));
    double x[255], y[255] = {};
    for (int i = 0; i < 255; i++)
        x[i] = i;
    for (const int offset : {-66, -20, 0, 20, 50}) {
        SCOPED_TRACE(offset);
        uint8_t pixels[3 * 255], bits[32] = {};
        Sampler(ramp, nullptr, offset).ReadRow(x, y, 255, pixels, bits, 0);
        EXPECT_EQ(pixels[3 * 120], 120 + offset);
        EXPECT_GE(pixels[3 * 254], 252);
        for (int i = 12; i < 255; i += 3) // of three neighbouring levels, one step at least is left
            EXPECT_GT(pixels[3 * i], pixels[3 * (i - 3)]) << i;
    }
}
