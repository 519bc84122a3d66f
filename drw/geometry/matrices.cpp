#include "drw/geometry/matrices.h"

#include <algorithm>
#include <cmath>
#include <utility>

DrawMatrix Product(const DrawMatrix& first, const DrawMatrix& second) {
    if (IsIdentity(first))
        return second;
    if (IsIdentity(second))
        return first;
    const DrawMatrix& s = first;
    const DrawMatrix& o = second;
    return {o.a * s.a + o.b * s.c, o.a * s.b + o.b * s.d, o.a * s.tx + o.b * s.ty + o.tx,
            o.c * s.a + o.d * s.c, o.c * s.b + o.d * s.d, o.c * s.tx + o.d * s.ty + o.ty};
}

// Gauss-Jordan elimination that takes the greater element of the first row as its pivot: the same steps, and
// so the same rounding, for every matrix that is nearly upright or nearly turned by a right angle.
bool InvertLinearPart(DrawMatrix& m) {
    double a = m.a, b = m.b, c = m.c, d = m.d;
    const bool exchanged = std::fabs(b) > std::fabs(a);
    if (exchanged) {
        std::swap(a, b);
        std::swap(c, d);
    }
    if (a == 0 || a != a)
        return false;
    b /= a;
    const double topLeft = 1 / a;
    const double pivot = d - c * b;
    if (pivot == 0 || pivot != pivot)
        return false;
    const double bottomLeft = -c * topLeft / pivot;
    const double bottomRight = 1 / pivot;
    const double inverse[2][2] = {{topLeft - b * bottomLeft, -b * bottomRight}, {bottomLeft, bottomRight}};
    // Exchanged columns of the matrix are exchanged rows of its inverse.
    m.a = inverse[exchanged][0];
    m.b = inverse[exchanged][1];
    m.c = inverse[!exchanged][0];
    m.d = inverse[!exchanged][1];
    return true;
}

bool IsIdentity(const DrawColorTransform& t) {
    return t.alphaMultiplier == 256 && t.alphaOffset == 0 && t.redMultiplier == 256 && t.redOffset == 0 &&
           t.greenMultiplier == 256 && t.greenOffset == 0 && t.blueMultiplier == 256 && t.blueOffset == 0;
}

uint32_t Apply(const DrawColorTransform& transform, uint32_t color) {
    const auto channel = [color](int shift, int32_t multiplier, int32_t offset) {
        const int32_t value = offset + ((multiplier * static_cast<int32_t>(color >> shift & 255)) >> 8);
        return static_cast<uint32_t>(std::clamp(value, 0, 255)) << shift;
    };
    return channel(0, transform.redMultiplier, transform.redOffset) |
           channel(8, transform.greenMultiplier, transform.greenOffset) |
           channel(16, transform.blueMultiplier, transform.blueOffset) |
           channel(24, transform.alphaMultiplier, transform.alphaOffset);
}
