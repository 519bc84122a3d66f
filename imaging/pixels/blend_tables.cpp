#include "imaging/pixels/blend_tables.h"

namespace {

template <class Entry, class Formula>
constexpr BlendTable<Entry> Fill(Formula formula) {
    BlendTable<Entry> table{};
    for (unsigned a = 0; a < 256; ++a)
        for (unsigned x = 0; x < 256; ++x)
            table[a][x] = static_cast<Entry>(formula(a, x));
    return table;
}

constexpr unsigned Multiply(unsigned a, unsigned x) {
    return (a * x + 127) / 255;
}

} // namespace

constexpr BlendTable<uint8_t> MulTable = Fill<uint8_t>(Multiply);
constexpr BlendTable<uint8_t> InvMulTable =
    Fill<uint8_t>([](unsigned a, unsigned x) { return Multiply(255 - a, x); });
constexpr BlendTable<uint8_t> UnionTable =
    Fill<uint8_t>([](unsigned a, unsigned x) { return a + x - Multiply(a, x); });
constexpr BlendTable<uint16_t> RatioTable =
    Fill<uint16_t>([](unsigned a, unsigned x) { return x ? 256 * a / x : 0; });
