// Rectangles by value. Right and bottom lie outside.
#pragma once

#include "platform/types.h"

#include <algorithm>
#include <array>

constexpr int32_t WidthOf(const RECT& rect) {
    return rect.right - rect.left;
}

constexpr int32_t HeightOf(const RECT& rect) {
    return rect.bottom - rect.top;
}

// Crossed edges count as empty too; Intersect depends on that.
constexpr bool IsEmpty(const RECT& rect) {
    return rect.left >= rect.right || rect.top >= rect.bottom;
}

// Compares edges, so two empty rectangles at different places are not equal.
constexpr bool AreEqual(const RECT& a, const RECT& b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

constexpr bool HaveSameSize(const RECT& a, const RECT& b) {
    return WidthOf(a) == WidthOf(b) && HeightOf(a) == HeightOf(b);
}

// {0, 0, 10, 10} contains (9, 9) but not (10, 10).
constexpr bool Contains(const RECT& rect, POINT point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

constexpr RECT RectAt(POINT corner, SIZE size) {
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

// All zero when they share no pixel.
constexpr RECT Intersect(const RECT& a, const RECT& b) {
    // Without a common part the edges cross: {0, 0, 10, 10} and {20, 0, 30, 10} give left 20 and
    // right 10.
    const RECT shared = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                         std::min(a.bottom, b.bottom)};
    return IsEmpty(shared) ? RECT{} : shared;
}

// An empty one adds nothing; all zero when both are empty.
constexpr RECT Unite(const RECT& a, const RECT& b) {
    // Empty ones must be sorted out first, or an all-zero rectangle would stretch the result to
    // the origin.
    if (IsEmpty(a))
        return IsEmpty(b) ? RECT{} : b;
    if (IsEmpty(b))
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

constexpr RECT Moved(const RECT& rect, int32_t dx, int32_t dy) {
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

// Larger by so much on each side.
constexpr RECT Inflated(const RECT& rect, int32_t dx, int32_t dy) {
    // Negative amounts shrink it; too much crosses the edges, which IsEmpty reports.
    return {rect.left - dx, rect.top - dy, rect.right + dx, rect.bottom + dy};
}

// The parts of a rectangle around another one.
constexpr std::array<RECT, 4> Around(const RECT& outer, const RECT& hole) {
    // Cutting the hole to the outer rectangle keeps the parts inside it.
    const RECT inner = Intersect(outer, hole);
    if (IsEmpty(inner))
        return {outer, RECT{}, RECT{}, RECT{}};
    // Top and bottom take the full width, left and right only the hole's height, so no parts
    // overlap. {0, 0, 100, 100} around {20, 30, 60, 70} gives a left part of {0, 30, 20, 70}.
    // Where the hole touches an edge, that part is empty.
    return {RECT{outer.left, outer.top, outer.right, inner.top},
            RECT{outer.left, inner.bottom, outer.right, outer.bottom},
            RECT{outer.left, inner.top, inner.left, inner.bottom},
            RECT{inner.right, inner.top, outer.right, inner.bottom}};
}
