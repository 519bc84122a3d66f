/*
 * Checks the resamplers on flat pictures, where weights that do not sum to one would show, and on
 * a one-pixel column, where row order and padding can be read byte by byte.
 */
#include "raw/core/scaling/resample.h"

#include "raw/core/context/buffer.h"

#include <gtest/gtest.h>

namespace raw {
namespace {

TEST(OutputScaling, AFlatPictureStaysFlatToItsEdges) {
    const Size from{40, 30};
    const std::vector<uint8_t> bytes(40 * 30 * 3, 200);
    const std::vector<uint16_t> words(40 * 30 * 3, 65535);
    // Each width is a multiple of four, so the 24-bit rows have no padding and the buffer sizes
    // are exact.
    for (Size to : {Size{4, 1}, Size{20, 15}, Size{28, 17}, Size{100, 70}}) {
        std::vector<uint8_t> small(to.width * to.height * 3);
        ScaleBgr24Mitchell(bytes.data(), small.data(), from, to);
        EXPECT_EQ(small, std::vector<uint8_t>(small.size(), 200));
        std::vector<uint16_t> deep(small.size());
        ScaleRgb48Mitchell(words.data(), deep.data(), from, 240, to, to.width * 6);
        EXPECT_EQ(deep, std::vector<uint16_t>(deep.size(), 65535));
    }
}

TEST(OutputScaling, RowsKeepTheirOrderAndPadding) {
    const uint8_t column[] = {0, 0, 0, 9, 100, 100, 100, 9};
    uint8_t out[16] = {};
    ResampleBgr24(column, out, {1, 2}, {1, 4}, ResampleMode::kBilinear);
    // The output rows lie at -0.25, 0.25, 0.75 and 1.25 of the source, clamped at its ends. The
    // source's padding of 9 must not reach out[3].
    EXPECT_EQ((std::vector<int>{out[0], out[4], out[8], out[12], out[3]}), (std::vector{0, 25, 75, 100, 0}));
    ResampleBgr24(column, out, {1, 2}, {1, 2}, ResampleMode::kBSpline);
    // Even at equal size the B-spline blurs: the next row weighs 1/6.
    EXPECT_EQ(out[0], 16);
    ScaleBgr24Mitchell(column, out, {1, 2}, {1, 2});
    EXPECT_EQ(out[0], 5);
    CropCopyBgr24(column, out, {1, 2}, {-3, 5, 1, 7});
    // This crop lies beyond the single column, so the 100 from the crop before stays.
    CropCopyBgr24(column, out, {1, 2}, {4, 5, 0, 2});
    EXPECT_EQ(out[0], 100);
    EXPECT_EQ(Guarded([&] { ScaleBgr24Mitchell(column, out, {1, 2}, {0, 2}); }), kIspBadArgument);
}

} // namespace
} // namespace raw
