// Between the engine's view of an arrangement, which begins with the bottom row, and the user's.
#pragma once

#include "app/shell/frame/panorama.h"
#include "stitch/stitch.h"

#include <algorithm>

constexpr int32_t EngineLayoutOf(StitchMode mode) {
    return mode == StitchMode::kVertical ? kLayoutColumn
           : mode == StitchMode::k360    ? kLayoutRing
           : mode == StitchMode::kTile   ? kLayoutTiles
                                         : kLayoutRow;
}

constexpr StitchMode StitchModeOf(int32_t layout) {
    return layout == kLayoutColumn  ? StitchMode::kVertical
           : layout == kLayoutRing  ? StitchMode::k360
           : layout == kLayoutTiles ? StitchMode::kTile
                                    : StitchMode::kHorizontal;
}

// The index of the picture whose tags the panorama gets.
constexpr int32_t MiddleOfGrid(int32_t columns, int32_t rows) {
    return std::max((rows - 1) / 2 * columns + (columns - 1) / 2, 0);
}

// Of a grid whose shape nobody knows, as the engine takes it: the fewest that need at most four rows.
constexpr int32_t UsualColumns(int32_t count) {
    constexpr int32_t kMostRows = 4;
    int32_t columns = 2;
    while (columns < count && (count % columns != 0 || count / columns > kMostRows))
        ++columns;
    return columns;
}

// The last row becomes the first.
template <class Item>
void TurnRowsOver(std::vector<Item>& items, size_t columns) {
    std::ranges::reverse(items);
    for (size_t row = 0; columns > 0 && row + columns <= items.size(); row += columns)
        std::reverse(items.begin() + row, items.begin() + row + columns);
}
