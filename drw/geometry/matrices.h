// Private: points, 2 x 3 matrices and colour transforms.
#pragma once

#include "drw/drw.h"
#include "platform/numbers.h"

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
