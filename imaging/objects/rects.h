// Rectangles by value, and divisions that round the same way on both sides of 0.
#pragma once

#include "outside/zelsys/zelsys.h"

#include <array>

inline int32_t WidthOf(const RECT& rect) {
    return rect.right - rect.left;
}

inline int32_t HeightOf(const RECT& rect) {
    return rect.bottom - rect.top;
}

inline bool IsEmpty(const RECT& rect) {
    return rect.left >= rect.right || rect.top >= rect.bottom;
}

inline bool AreEqual(const RECT& a, const RECT& b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

inline bool HaveSameSize(const RECT& a, const RECT& b) {
    return WidthOf(a) == WidthOf(b) && HeightOf(a) == HeightOf(b);
}

// All zero when they share no pixel.
inline RECT Intersect(const RECT& a, const RECT& b) {
    RECT shared{};
    zelRectIntersect(&shared, &a, &b);
    return shared;
}

// An empty one adds nothing.
inline RECT Unite(const RECT& a, const RECT& b) {
    RECT both{};
    zelRectUnion(&both, &a, &b);
    return both;
}

inline RECT Moved(const RECT& rect, int32_t dx, int32_t dy) {
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

// The parts of a rectangle around another one.
inline std::array<RECT, 4> Around(const RECT& outer, const RECT& hole) {
    const RECT inner = Intersect(outer, hole);
    if (IsEmpty(inner))
        return {outer, RECT{}, RECT{}, RECT{}};
    return {RECT{outer.left, outer.top, outer.right, inner.top},
            RECT{outer.left, inner.bottom, outer.right, outer.bottom},
            RECT{outer.left, inner.top, inner.left, inner.bottom},
            RECT{inner.right, inner.top, outer.right, inner.bottom}};
}

// The divisor is above 0.
inline int64_t DivideDown(int64_t value, int64_t divisor) {
    return value / divisor - (value % divisor < 0);
}

inline int64_t DivideUp(int64_t value, int64_t divisor) {
    return value / divisor + (value % divisor > 0);
}
