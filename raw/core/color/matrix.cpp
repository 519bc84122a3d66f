/*
 * Does the 3 by 3 matrix arithmetic and converts between XYZ and chromaticity. The adaptation
 * between whites is built from these pieces: both whites become cone responses, and the ratios of
 * these scale the colour. A matrix that cannot be inverted yields an empty result, while extreme
 * chromaticities are pulled into range without notice.
 */
#include "raw/core/color/matrix.h"

#include "raw/core/context/basics.h"

#include <algorithm>
#include <cmath>

namespace raw {
namespace {

constexpr double kSmallestDeterminant = 1e-10;
constexpr double kSmallestChroma = 0.01;
constexpr double kLargestChromaSum = 0.99;
constexpr double kSmallestConeRatio = 0.1;
constexpr Matrix3 kBradford = {0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};

} // namespace

Vec3 Matrix3MulVec3(const Matrix3& m, const Vec3& v) {
    Vec3 product;
    for (int row = 0; row < 3; ++row)
        product[row] = m[3 * row] * v[0] + m[3 * row + 1] * v[1] + m[3 * row + 2] * v[2];
    return product;
}

Matrix3 Matrix3Mul(const Matrix3& a, const Matrix3& b) {
    // The braces matter: the loops add to elements that must start at zero.
    Matrix3 product{};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            for (int k = 0; k < 3; ++k)
                product[3 * row + column] += a[3 * row + k] * b[3 * k + column];
    return product;
}

Matrix3 Matrix3Lerp(double weight, const Matrix3& a, const Matrix3& b) {
    Matrix3 blend;
    for (size_t k = 0; k < blend.size(); ++k)
        blend[k] = weight * a[k] + (1 - weight) * b[k];
    return blend;
}

Matrix3 Matrix3Diagonal(const Vec3& diagonal) {
    return {diagonal[0], 0, 0, 0, diagonal[1], 0, 0, 0, diagonal[2]};
}

Matrix3 Matrix3CopyReversed(const Matrix3& m) {
    Matrix3 reversed;
    std::reverse_copy(m.begin(), m.end(), reversed.begin());
    return reversed;
}

std::optional<Matrix3> Matrix3Invert(const Matrix3& m) {
    const auto [a, b, c, d, e, f, g, h, i] = m;
    // These are the cofactors, already transposed. That is why the determinant below pairs the
    // first row with elements 0, 3 and 6.
    Matrix3 adjugate = {e * i - f * h, c * h - b * i, b * f - c * e, f * g - d * i, a * i - c * g,
                        c * d - a * f, d * h - e * g, b * g - a * h, a * e - b * d};
    const double determinant = a * adjugate[0] + b * adjugate[3] + c * adjugate[6];
    // The test for finite values is needed as well: a NaN compares false with the limit and would
    // otherwise pass.
    if (!std::isfinite(determinant) || std::abs(determinant) < kSmallestDeterminant)
        return std::nullopt;
    for (double& element : adjugate)
        element /= determinant;
    return adjugate;
}

std::array<int32_t, 9> Matrix3ToFixed(const Matrix3& m) {
    std::array<int32_t, 9> fixed;
    for (size_t k = 0; k < fixed.size(); ++k)
        fixed[k] = static_cast<int32_t>(m[k] * kFixedOne + 0.5);
    // Index 4 * row is the diagonal. A first row of 1432, -407, 0 sums to 1025, so its diagonal
    // drops to 1431.
    for (int row = 0; row < 3; ++row)
        fixed[4 * row] += kFixedOne - (fixed[3 * row] + fixed[3 * row + 1] + fixed[3 * row + 2]);
    return fixed;
}

double Vec3MaxComponent(const Vec3& v) {
    return std::max({v[0], v[1], v[2]});
}

ChromaXY XYZToXY(const Vec3& xyz) {
    const double sum = xyz[0] + xyz[1] + xyz[2];
    // Black has no chromaticity, so a sum of zero or less gives D50 instead of a division by zero.
    return sum > 0 ? ChromaXY{xyz[0] / sum, xyz[1] / sum} : kD50White;
}

Vec3 XYToXYZ(ChromaXY white) {
    double x = std::max(white.x, kSmallestChroma);
    double y = std::max(white.y, kSmallestChroma);
    // Scaling both keeps their proportion and leaves z a share of 0.01. For example, (0.8, 0.4)
    // sums to 1.2 and becomes (0.66, 0.33).
    if (x + y > kLargestChromaSum) {
        const double scale = kLargestChromaSum / (x + y);
        x *= scale;
        y *= scale;
    }
    // Y is always 1, so the result carries the white's colour but no brightness.
    return {x / y, 1, (1 - x - y) / y};
}

Matrix3 MapWhiteMatrix(ChromaXY from, ChromaXY to) {
    const Vec3 source = Matrix3MulVec3(kBradford, XYToXYZ(from));
    Vec3 ratios = Matrix3MulVec3(kBradford, XYToXYZ(to));
    // The lower limit keeps every gain positive, even where an extreme white has a negative cone
    // response, so the scaling never flips or removes a channel.
    for (int k = 0; k < 3; ++k)
        ratios[k] = std::max(ratios[k] / source[k], kSmallestConeRatio);
    return Matrix3Mul(Matrix3Mul(*Matrix3Invert(kBradford), Matrix3Diagonal(ratios)), kBradford);
}

} // namespace raw
