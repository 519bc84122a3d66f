// Private to raw/. Colour matrices, chromaticities and the adaptation from one white to another.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace raw {

using Vec3 = std::array<double, 3>;
using Matrix3 = std::array<double, 9>; // row by row; it multiplies a column from the left

struct ChromaXY {
    double x, y;
};

constexpr Matrix3 kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1};
constexpr ChromaXY kD50White = {0.3457, 0.3585};

Vec3 Matrix3MulVec3(const Matrix3& m, const Vec3& v);
Matrix3 Matrix3Mul(const Matrix3& a, const Matrix3& b);
// weight * a + (1 - weight) * b
Matrix3 Matrix3Lerp(double weight, const Matrix3& a, const Matrix3& b);
Matrix3 Matrix3Diagonal(const Vec3& diagonal);
// Turns a matrix for red, green, blue into one for blue, green, red.
Matrix3 Matrix3CopyReversed(const Matrix3& m);
std::optional<Matrix3> Matrix3Invert(const Matrix3& m);
// With kFixedOne. The diagonal takes the rounding error, so that each row sums to one and grey stays grey.
std::array<int32_t, 9> Matrix3ToFixed(const Matrix3& m);

double Vec3MaxComponent(const Vec3& v);

ChromaXY XYZToXY(const Vec3& xyz);
Vec3 XYToXYZ(ChromaXY white);
// Bradford's adaptation, in XYZ.
Matrix3 MapWhiteMatrix(ChromaXY from, ChromaXY to);

} // namespace raw
