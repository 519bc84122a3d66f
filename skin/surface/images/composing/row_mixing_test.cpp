/*
 * Checks the row functions against plain integer arithmetic, for each alpha with each pair of byte
 * values, and then at the ends of rows. Rows builds the value pairs and Share gives the expected
 * amounts.
 */
#include "skin/surface/images/composing/row_mixing.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

namespace {

// a * d / 255 towards zero, for differences of either sign.
int Share(int alpha, int difference) {
    // Integer division in C++ cuts towards zero, so Share(128, -193) is -96 and not -97.
    return alpha * difference / 255;
}

// All pairs of a target and a colour value for one alpha: 65,536 pixels with another colour in each byte.
struct Rows {
    std::vector<uint8_t> target, color, alpha;
    explicit Rows(int value) : target(3 << 16), color(3 << 16), alpha(1 << 16, static_cast<uint8_t>(value)) {
        for (int i = 0; i < 3 << 16; i++) {
            // The low byte of the pixel number is the target, the high byte the colour. Pixel 513
            // has target 1 and colours 2, 3 and 4, so mixed-up bytes within a pixel would show.
            target[i] = static_cast<uint8_t>(i / 3);
            color[i] = static_cast<uint8_t>((i / 3 >> 8) + i % 3);
        }
    }
};

TEST(RowMixing, IsExactForEveryValue) {
    for (int alpha = 0; alpha < 256; alpha++) {
        const Rows rows(alpha);
        std::vector<uint8_t> mixed = rows.target, evenly = rows.target, covered = rows.target;
        MixRow(mixed.data(), rows.color.data(), rows.alpha.data(), 1 << 16);
        MixRowEvenly(evenly.data(), rows.color.data(), static_cast<uint8_t>(alpha), 1 << 16);
        CoverRow(covered.data(), rows.color.data(), rows.alpha.data(), 1 << 16);
        for (int i = 0; i < 3 << 16; i++) {
            const int target = rows.target[i], color = rows.color[i];
            ASSERT_EQ(mixed[i], target + Share(alpha, color - target)) << alpha;
            ASSERT_EQ(evenly[i], mixed[i]);
            // The pairs include colours above their alpha, where the sum passes 255, so the
            // expected value has to wrap as well.
            ASSERT_EQ(covered[i], static_cast<uint8_t>(Share(255 - alpha, target) + color));
        }
    }
}

TEST(RowMixing, AlphaOfTwoLayersAndShares) {
    std::vector<uint8_t> all(256), joined(256), share(256);
    std::iota(all.begin(), all.end(), 0);
    for (int alpha = 0; alpha < 256; alpha++) {
        // JoinAlphaRow writes over its target, so the row is filled anew for each alpha.
        joined.assign(256, static_cast<uint8_t>(alpha));
        JoinAlphaRow(joined.data(), all.data(), 256);
        SetShareOfRow(share.data(), all.data(), static_cast<uint8_t>(alpha), 256);
        for (int i = 0; i < 256; i++) {
            ASSERT_EQ(joined[i], 255 - Share(255 - i, 255 - alpha));
            ASSERT_EQ(share[i], Share(alpha, i));
        }
    }
    EXPECT_EQ(Share(1, -255), -1);
}

// Rows are cut into pieces; their ends must not reach further.
TEST(RowMixing, StaysWithinTheRow) {
    for (int pixels : {1, 15, 63, 64, 65, 130}) {
        // The lengths lie around the piece of 64 pixels. The target has one byte more than the
        // row, and its 7 must survive.
        std::vector<uint8_t> target(3 * pixels + 1, 7), color(3 * pixels, 200), alpha(pixels, 255);
        alpha[0] = 128;
        MixRow(target.data(), color.data(), alpha.data(), pixels);
        EXPECT_EQ(target[0], 7 + Share(128, 193));
        // Alpha 255 gives the colour itself. With a single pixel the last byte belongs to the
        // pixel with alpha 128.
        EXPECT_EQ(target[3 * pixels - 1], pixels == 1 ? target[0] : 200);
        EXPECT_EQ(target[3 * pixels], 7);
    }
}

} // namespace
