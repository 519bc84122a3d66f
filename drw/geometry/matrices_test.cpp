/*
 * Checks matrix products, inverses and colour transforms against results worked out by hand;
 * general inverses are multiplied back and compared with the identity.
 */
#include "drw/geometry/matrices.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

std::vector<double> Entries(const DrawMatrix& m) {
    return {m.a, m.b, m.tx, m.c, m.d, m.ty};
}

TEST(Matrices, MultiplyInTheOrderTheyApply) {
    const DrawMatrix turn = {0, -1, 0, 1, 0, 0};
    const DrawMatrix move = {1, 0, 5, 0, 1, 7};
    // The turn maps (x, y) to (-y, x): a move after it keeps the offset (5, 7), a move before it
    // ends up as (-7, 5).
    EXPECT_EQ(Entries(Product(turn, move)), (std::vector<double>{0, -1, 5, 1, 0, 7}));
    EXPECT_EQ(Entries(Product(move, turn)), (std::vector<double>{0, -1, -7, 1, 0, 5}));
    EXPECT_EQ(Entries(Product(move, {})), Entries(move));
    EXPECT_EQ(Entries(Product({}, move)), Entries(move));
}

TEST(Matrices, InvertTheirLinearPart) {
    DrawMatrix scale = {2, 0, 5, 0, 4, 7};
    ASSERT_TRUE(InvertLinearPart(scale));
    EXPECT_EQ(Entries(scale), (std::vector<double>{0.5, 0, 5, 0, 0.25, 7}));

    // The first two have |b| > |a| and so go through the exchange of columns; the third does not.
    for (const DrawMatrix& m :
         {DrawMatrix{0, 3, 0, -2, 0, 0}, DrawMatrix{1, 2, 0, 3, 4, 0}, DrawMatrix{4, -1, 0, 3, 2, 0}}) {
        DrawMatrix inverse = m;
        ASSERT_TRUE(InvertLinearPart(inverse));
        const DrawMatrix product = Product(m, inverse);
        EXPECT_NEAR(std::fabs(product.a - 1) + std::fabs(product.b) + std::fabs(product.c) +
                        std::fabs(product.d - 1),
                    0, 1e-12);
    }
    // The first fails at the second pivot, 2 - 4 * 0.5 = 0, the others at the first, which is 0 or
    // NaN.
    for (DrawMatrix m : {DrawMatrix{1, 2, 0, 2, 4, 0}, DrawMatrix{0, 0, 0, 0, 0, 0},
                         DrawMatrix{0, 0, 0, 1, 1, 0}, DrawMatrix{NAN, 0, 0, 0, 1, 0}})
        EXPECT_FALSE(InvertLinearPart(m));
}

TEST(ColorTransforms, ScaleMoveAndClampEachChannel) {
    // Red becomes 200 * 128 / 256 + 10 = 110; green reaches 400 and blue -50, so both are clamped.
    const DrawColorTransform transform = {256, 0, 128, 10, 256, 300, -256, 0};
    EXPECT_EQ(Apply(transform, 200 | 100 << 8 | 50 << 16 | 255u << 24),
              110 | 255 << 8 | 0 << 16 | 255u << 24);
}

} // namespace
