// Private: products of coverages and levels, all 0 to 255. Computing them is faster than looking them up.
#pragma once

#include "platform/types.h"

#include <algorithm>

namespace tools {

constexpr int32_t kFullLevel = 255;

// Rounded.
constexpr int32_t ProductTable(int32_t a, int32_t i) {
    return (i * a + kFullLevel / 2) / kFullLevel;
}

// What `a` leaves of `i`.
constexpr int32_t ScreenTable(int32_t a, int32_t i) {
    return i - ProductTable(a, i);
}

constexpr int32_t InverseProductTable(int32_t a, int32_t i) {
    return ProductTable(a, kFullLevel - i);
}

constexpr int32_t UnionTable(int32_t a, int32_t i) {
    return a + ScreenTable(a, i);
}

// What a colour paints on a layer of 8 bits.
constexpr int32_t GreyOfColor(COLORREF color) {
    return (30 * (color & 255) + 59 * (color >> 8 & 255) + 11 * (color >> 16 & 255) + 50) / 100;
}

// The same in the weights of stamps and text.
constexpr int32_t LumaOfColor(COLORREF color) {
    return (77 * (color & 255) + 151 * (color >> 8 & 255) + 28 * (color >> 16 & 255)) >> 8;
}

// Beyond 0 to 100 it is the nearer end.
constexpr int32_t LevelOfPercent(int32_t percent) {
    return (std::clamp(percent, 0, 100) * kFullLevel + 50) / 100;
}

} // namespace tools
