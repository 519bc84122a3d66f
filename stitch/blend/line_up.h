// Private: moves two pictures towards each other along their seam, so that lines go on through it.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/session/layer.h"

// Shifts are measured in squares of so many pixels: a small part of a picture, whose longer side is given.
int ShiftCell(int longerSide);

// At the seam both pictures then show the same in the same place; farther and farther away from it each comes
// to rest. Where one ends, the other stands in for it: by then their light must be the same. Each may be seen
// up to so many pixels beyond the seam, and where the other one shows nothing. 0 or kStitchNoMemory.
int LineUp(const SeamCourse& seam, int cell, int seen, Layer& a, Layer& b);
