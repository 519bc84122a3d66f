// Private: turns the crossings of one row of units into paint.
#pragma once

#include "drw/paint/draw_state.h"
#include "drw/scan/cell_row.h"

// Fills a row by the fill rule of the shape. Rows without a touched unit are painted from their counts alone,
// so a row needs no call only when nothing is touched and all four counts are 0. Leaves the cells clear.
void EmitFill(const DrawState& state, const ShapeRow& row);

// Paints the outlines of one pen: everything with a count other than 0. Leaves the cells clear.
void EmitOutline(const DrawState& state, const ShapeRow& row, const DrawPen& pen);
