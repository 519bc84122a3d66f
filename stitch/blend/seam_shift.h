// Private: how far two pictures lie beside each other along their seam. What is near to the camera shifts
// from one picture to the next, and so does what a lens bends.
//
// Everything is measured in cells, squares of so many pixels that photographs of any size have equally many.
// Rows run along the seam, columns across it.
#pragma once

#include "stitch/blend/pyramid_blend.h"
#include "stitch/blend/seam_course.h"

#include <vector>

constexpr int kFarthestShift = 32; // to any side
constexpr int kRestsAt = 128;      // farther away from the seam nothing moves

// The pictures are compared in windows, one for so many rows.
constexpr int kRowsPerWindow = 8;

// The shift in each window along a seam, given a column for every row; none at all for a small overlap. Where
// the pictures show other things, windows follow those beside them.
std::vector<SeamShift> FollowShifts(const GreyPair& pictures, const std::vector<int>& seam);
