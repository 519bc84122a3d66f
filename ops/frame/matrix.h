// Private. Matrices of 3 x 3 numbers, row by row.
#pragma once

#include <array>

namespace ops {

using Matrix3 = std::array<double, 9>;
using Vector3 = std::array<double, 3>;

// A singular matrix comes back as it is.
inline Matrix3 Inverse(const Matrix3& m) {
    // These are the cofactors, already transposed, so dividing them by the determinant gives the
    // inverse.
    Matrix3 adjugate{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                     m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                     m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]};
    // The first column of `m` times the first row of the adjugate. A diagonal of 2, 4, 5 has the
    // adjugate 20, 10, 8 and determinant 40, which gives 0.5, 0.25, 0.2.
    const double determinant = m[0] * adjugate[0] + m[3] * adjugate[1] + m[6] * adjugate[2];
    if (determinant == 0)
        return m;
    for (double& entry : adjugate)
        entry /= determinant;
    return adjugate;
}

inline Vector3 Times(const Matrix3& m, const Vector3& v) {
    return {m[0] * v[0] + m[1] * v[1] + m[2] * v[2], m[3] * v[0] + m[4] * v[1] + m[5] * v[2],
            m[6] * v[0] + m[7] * v[1] + m[8] * v[2]};
}

// Applied to a vector, the product acts as `b` first and then `a`.
inline Matrix3 Times(const Matrix3& a, const Matrix3& b) {
    Matrix3 product;
    // `row` is the index of a row's first entry: 0, 3 or 6.
    for (int row = 0; row < 9; row += 3)
        for (int column = 0; column < 3; ++column)
            product[row + column] =
                a[row] * b[column] + a[row + 1] * b[3 + column] + a[row + 2] * b[6 + column];
    return product;
}

} // namespace ops
