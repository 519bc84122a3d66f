// Conversions and divisions that are defined for every value, and the size of a padded row.
#pragma once

#include <cstdint>

// Truncates. Values out of range end at the range's ends; not-a-number gives 0.
constexpr int32_t ToInt(double value) {
    if (value >= INT32_MAX)
        return INT32_MAX;
    if (value <= INT32_MIN)
        return INT32_MIN;
    return value == value ? static_cast<int32_t>(value) : 0;
}

constexpr int32_t FloorToInt(double value) {
    const int32_t whole = ToInt(value);
    return whole > value && whole > INT32_MIN ? whole - 1 : whole;
}

constexpr int32_t CeilToInt(double value) {
    const int32_t whole = ToInt(value);
    return whole < value && whole < INT32_MAX ? whole + 1 : whole;
}

constexpr int32_t RoundHalfAway(double value) {
    return ToInt(value > 0 ? value + 0.5 : value - 0.5);
}

// These round the same way on both sides of 0. The divisor is above 0.
constexpr int64_t DivideDown(int64_t value, int64_t divisor) {
    return value / divisor - (value % divisor < 0);
}

constexpr int64_t DivideUp(int64_t value, int64_t divisor) {
    return value / divisor + (value % divisor > 0);
}

// Bytes from row to row of a bitmap, whose rows are padded to 4 bytes, in the type of the width.
template <class Integer>
constexpr Integer RowStride(Integer width, int64_t bitsPerPixel = 24) {
    return static_cast<Integer>((static_cast<int64_t>(width) * bitsPerPixel + 31) / 32 * 4);
}
