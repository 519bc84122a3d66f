// Private. Operations that map every sample through a table.
#pragma once

#include "ops/frame/block_walk.h"
#include "ops/frame/colors.h"

#include <array>

namespace ops {

using ByteTable = std::array<uint8_t, 256>;
using ChannelTables = std::array<ByteTable, kChannels>; // blue, green, red

// curve(0) to curve(255), truncated and limited to a byte.
template <class Curve>
ByteTable TableOf(Curve curve) {
    ByteTable table;
    for (int32_t value = 0; value < 256; ++value)
        table[value] = static_cast<uint8_t>(std::clamp<double>(curve(value), 0, 255));
    return table;
}

ByteTable IdentityTable();

// The shares of the channels in a grey, each rounded by itself.
struct GreyShares {
    static ByteTable SharesOf(int32_t weight) {
        return TableOf([&](int32_t value) { return (weight * value + 127) / 255; });
    }
    int32_t Sum(Rgb color) const { return red[color.red] + green[color.green] + blue[color.blue]; }

    const ByteTable red = SharesOf(76), green = SharesOf(150), blue = SharesOf(29);
};

// Every byte of every pixel.
void ApplyTable(const Pixels& pixels, const ByteTable& table);
// For 24 bits.
void ApplyTables(const Pixels& pixels, const ChannelTables& tables);

OwnedLayer MapThrough(ZelLayer* layer, const ByteTable& table, const Walk& walk,
                      EmptyCells emptyCells = EmptyCells::kStayEmpty);
OwnedLayer MapThrough(ZelLayer* layer, const ChannelTables& tables, const Walk& walk);

} // namespace ops
