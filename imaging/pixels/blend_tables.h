// Private: products and quotients of bytes that stand for 0 to 1, indexed [a][x].
#pragma once

#include <array>
#include <cstdint>

template <class Entry>
using BlendTable = std::array<std::array<Entry, 256>, 256>;

extern const BlendTable<uint8_t> MulTable;    // a * x
extern const BlendTable<uint8_t> InvMulTable; // (1 - a) * x
extern const BlendTable<uint8_t> UnionTable;  // the coverage of two coverages over each other
extern const BlendTable<uint16_t> RatioTable; // 256 * a / x, 0 for x = 0
