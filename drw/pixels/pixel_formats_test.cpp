/*
 * Checks the operations that OperationsOf returns, first by blending single pixels to worked-out
 * bytes, then by comparing long fills with the same fill made pixel by pixel. The first test pins
 * the rounding and the weight from which a colour replaces the pixel. The second guards the block
 * copy in write and the bytes around the run.
 */
#include "drw/pixels/pixel_rows.h"

#include <gmock/gmock.h>

#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

// Blending rounds down: gray 200 towards 0 at weight 254 is 200 + (-200 * 255 >> 8) = 0. In
// kDrawRgba32 alpha 128 moves towards 256 at weight 128 and becomes 192. There a pixel with alpha
// 0 takes the weighted colour even at weight 0, which clears its old colour bytes.
TEST(PixelFormats, WriteAndBlendToTheExactValue) {
    const struct {
        int32_t format;
        Bytes before;
        uint32_t color;
        int32_t weight;
        Bytes after;
    } cases[] = {
        {kDrawGray8, {7}, 0x00FE0102, 255, {2}},
        {kDrawGray8, {200}, 0, 254, {0}},
        {kDrawGray8, {0}, 255, 127, {127}},
        {kDrawGray8, {0}, 255, 240, {240}}, // only 255 replaces
        {kDrawRgb12, {0, 0}, 0xFFFFFF, 240, {0xFF, 0x0F}},
        {kDrawRgb12, {0xFF, 0x0F}, 0, 127, {0x77, 0x07}},
        {kDrawRgb12Plain, {0xFF, 0x0F}, 0, 127, {0x77, 0x07}},
        {kDrawRgb15, {0, 0}, 0x0000FF, 255, {0x00, 0x7C}},
        {kDrawRgb15, {0xFF, 0x7F}, 0x0000FF, 127, {0xEF, 0x7D}},
        {kDrawRgb16, {0, 0}, 0x00FF00, 255, {0xE0, 0x07}},
        {kDrawRgb16, {0, 0}, 0xFFFFFF, 127, {0xEF, 0x7B}},
        {kDrawRgb18, {0, 0, 0}, 0xFFFFFF, 255, {0xFF, 0xFF, 0x03}},
        {kDrawRgb18, {0, 0, 0}, 0xFFFFFF, 127, {0xDF, 0xF7, 0x01}},
        {kDrawRgb24, {9, 9, 9}, 0x030201, 240, {3, 2, 1}},
        {kDrawRgb24, {100, 100, 100}, 0x00C8C8, 127, {50, 150, 150}},
        {kDrawRgb32, {9, 9, 9, 9}, 0x030201, 255, {1, 2, 3, 0}},
        {kDrawRgb32, {0, 0, 0, 0}, 0xFFFFFF, 127, {127, 127, 127, 0}},
        {kDrawRgba32, {9, 9, 9, 9}, 0x030201, 240, {1, 2, 3, 255}},
        {kDrawRgba32, {0, 0, 0, 0}, 0x3264C8, 128, {100, 50, 25, 128}},
        {kDrawRgba32, {100, 50, 25, 128}, 0xFFFFFF, 128, {177, 152, 140, 192}},
        {kDrawRgba32, {1, 2, 3, 0}, 0xFFFFFF, 0, {0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        Bytes pixel = c.before;
        const PixelRowOperations* const operations = OperationsOf(c.format);
        // Has to stop the test, as blending a pixel of another size could write past the vector.
        ASSERT_EQ(operations->bytesPerPixel, int32_t(pixel.size()));
        operations->blend(pixel.data(), 1, c.color, c.weight);
        EXPECT_EQ(pixel, c.after) << "format " << c.format << ", weight " << c.weight;
    }
}

TEST(PixelFormats, FillRunsOfEveryLength) {
    for (int32_t format : {8, 12, 15, 16, 18, 24, 32, 268, 4128}) {
        const PixelRowOperations* const operations = OperationsOf(format);
        const int32_t bytes = operations->bytesPerPixel;
        // The counts take in 0, runs within the first 16 pixels, whole blocks, and tails that
        // overlap the block before.
        for (int32_t count = 0; count < 70; count++) {
            // One pixel of 77s on either side shows a write outside the run.
            Bytes written((count + 2) * bytes, 77), expected = written;
            operations->write(written.data() + bytes, count, 0x123456);
            for (int32_t i = 1; i <= count; i++)
                operations->write(expected.data() + i * bytes, 1, 0x123456);
            EXPECT_EQ(written, expected) << "format " << format << ", " << count << " pixels";
        }
    }
    EXPECT_FALSE(OperationsOf(23));
}

} // namespace
