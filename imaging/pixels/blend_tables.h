// Private: products of bytes that stand for 0 to 1, indexed [a][x].
#pragma once

#include <array>
#include <cstdint>

template <class Entry>
using BlendTable = std::array<std::array<Entry, 256>, 256>;

template <class Entry, class Formula>
constexpr BlendTable<Entry> MakeBlendTable(Formula formula) {
    BlendTable<Entry> table{};
    for (unsigned a = 0; a < 256; ++a)
        for (unsigned x = 0; x < 256; ++x)
            table[a][x] = static_cast<Entry>(formula(a, x));
    return table;
}

extern const BlendTable<uint8_t> MulTable; // a * x
