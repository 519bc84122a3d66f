/*
 * Lists the overlaps of a stitch as pairs of places in the engine's picture list. Each layout is
 * treated as a grid: a vertical strip has one column, and what is neither that nor a tile has one
 * row.
 */
#include "app/workflow/seams/picture_pair.h"

std::vector<PicturePair> PairsOf(StitchMode mode, int32_t pictures, int32_t gridColumns) {
    const int32_t columns = mode == StitchMode::kTile       ? gridColumns
                            : mode == StitchMode::kVertical ? 1
                                                            : pictures;
    if (columns < 1)
        return {};
    const int32_t rows = pictures / columns;
    const int32_t pairsInRow = mode == StitchMode::k360 ? columns : columns - 1;
    std::vector<PicturePair> pairs;
    for (int32_t row = 0; row < rows; row++) {
        // The remainder matters only for k360, where the last picture meets the first: of six,
        // column 5 pairs 5 with 0.
        for (int32_t column = 0; column < pairsInRow; column++)
            pairs.push_back(
                {column, row, true, row * columns + column, row * columns + (column + 1) % columns});
    }
    for (int32_t row = 0; row + 1 < rows; row++)
        pairs.push_back({0, row, false, (row + 1) * columns, row * columns});
    return pairs;
}
