// Private: finds out how pictures lie that came without an order: in a row, a column, a ring, or a grid.
#pragma once

#include "stitch/session/session.h"

// Puts the pictures in their places and sets layout, columns, rows and projection. On entry they are a row.
// 0, -1 when cancelled, -2, -3, or -5 when no arrangement fits.
int ChooseAutoStyleLayout(StitchSession& session, int maximumColumns, int maximumRows);
