// Which two pictures meet in which overlap.
#pragma once

#include "app/shell/frame/panorama.h"

// A picture and its neighbour, as the engine knows them: its rows count from the bottom, so the neighbour
// lies to the right or, on the screen, above.
struct PicturePair {
    int32_t column = 0, row = 0; // of the picture
    bool isSideBySide = true;
    // In the engine's list: the left or upper one on the screen, and the other.
    int32_t first = 0, second = 0;

    bool operator==(const PicturePair&) const = default;
};

// In the order of the engine's overlaps. A grid has those of each row, and then those between the rows'
// first pictures. `gridColumns` counts only for a grid.
std::vector<PicturePair> PairsOf(StitchMode mode, int32_t pictures, int32_t gridColumns);
