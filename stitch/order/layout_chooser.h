// Private: finds out how pictures lie that came without an order: in a row, a column, a ring, or a grid.
#pragma once

#include "stitch/session/session.h"

// Puts the pictures in their places and sets layout, columns, rows and projection. On entry they are a row.
// When no arrangement fits, that is kStitchNoArrangement.
void ChooseAutoStyleLayout(StitchSession& session);
