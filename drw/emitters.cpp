/*
 * Both emitters empty the row's cells and use nothing else.
 */
#include "drw/emitters.h"

void EmitFill(const DrawState&, const ShapeRow& row) {
    row.cells.Clear();
}
void EmitOutline(const DrawState&, const ShapeRow& row, const DrawPen&) {
    row.cells.Clear();
}
