// Private: points, 2 x 3 matrices and colour transforms.
#pragma once

#include "drw/drw.h"

inline DrawPoint Map(const DrawMatrix& m, DrawPoint p) {
    return {m.a * p.x + m.b * p.y + m.tx, m.c * p.x + m.d * p.y + m.ty};
}

inline bool IsIdentity(const DrawMatrix& m) {
    return m.a == 1 && m.d == 1 && m.b == 0 && m.tx == 0 && m.c == 0 && m.ty == 0;
}

// The matrix that applies `first`, then `second`.
DrawMatrix Product(const DrawMatrix& first, const DrawMatrix& second);

// Inverts a, b, c and d in place and leaves tx and ty. False when there is no inverse; the matrix is then
// spoilt.
bool InvertLinearPart(DrawMatrix& m);

bool IsIdentity(const DrawColorTransform& transform);
uint32_t Apply(const DrawColorTransform& transform, uint32_t color);

// Values out of range end at the range's ends; not-a-number gives 0.
inline int32_t ToInt(double value) {
    if (value >= 2147483647.0)
        return 2147483647;
    if (value <= -2147483648.0)
        return -2147483647 - 1;
    return value == value ? static_cast<int32_t>(value) : 0;
}

inline int32_t FloorToInt(double value) {
    const int32_t whole = ToInt(value);
    return whole > value && whole > -2147483647 - 1 ? whole - 1 : whole;
}
