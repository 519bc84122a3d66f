/*
 * Replaces samples in place by their table entries, either every byte through one table or blue,
 * green and red through their own. The MapThrough calls hand this work to MapPixels, which applies
 * it to a layer's blocks.
 */
#include "ops/frame/tables.h"

namespace ops {

ByteTable IdentityTable() {
    return TableOf([](int32_t value) { return value; });
}

void ApplyTable(const Pixels& pixels, const ByteTable& table) {
    const size_t size = pixels.RowSize();
    // Goes row by row because the stride may be longer than the row.
    for (int32_t y = pixels.rect.top; y < pixels.rect.bottom; ++y) {
        uint8_t* row = pixels.Row(y);
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            row[i] = table[row[i]];
    }
}

void ApplyTables(const Pixels& pixels, const ChannelTables& tables) {
    // Three samples are touched whatever the pixel size, so pixels need at least three bytes.
    pixels.ForEachPixel([&tables](uint8_t* pixel) {
        pixel[kBlue] = tables[kBlue][pixel[kBlue]];
        pixel[kGreen] = tables[kGreen][pixel[kGreen]];
        pixel[kRed] = tables[kRed][pixel[kRed]];
    });
}

OwnedLayer MapThrough(ZelLayer* layer, const ByteTable& table, const Walk& walk, EmptyCells emptyCells) {
    return MapPixels(
        layer, walk, [&](const Pixels& block) { ApplyTable(block, table); }, emptyCells);
}

OwnedLayer MapThrough(ZelLayer* layer, const ChannelTables& tables, const Walk& walk) {
    return MapPixels(layer, walk, [&](const Pixels& block) { ApplyTables(block, tables); });
}

} // namespace ops
