// Private: directions at a right angle to a line, from tables instead of square roots.
#pragma once

#include "drw/drw.h"

// The vector of that length that points to the right of the direction of travel (y runs down). The direction
// must not be (0, 0).
DrawPoint Normal(DrawPoint direction, double length);
