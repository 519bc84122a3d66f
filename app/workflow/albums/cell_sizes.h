// How large the cells of a row's or a column's albums are, in pixels of the screen.
#pragma once

#include "platform/types.h"

#include <span>

struct CellLayout {
    SIZE cell;
    int32_t inset; // before the line of cells, so that it stands in the middle of its area
};

// Height by width of the cells: that of the picture which is longest in the album's direction.
float CellAspect(std::span<const float> aspects, bool isColumn);

CellLayout StripLayout(float aspect, bool isColumn);
CellLayout LargeLayout(float aspect, bool isColumn, SIZE area);
