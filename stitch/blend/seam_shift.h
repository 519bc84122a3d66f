// Private: how far two pictures lie beside each other along their seam. What is near to the camera shifts
// from one picture to the next, and so does what a lens bends.
//
// Everything is measured in cells, squares of so many pixels that photographs of any size have equally many.
// Rows run along the seam, columns across it.
#pragma once

#include "stitch/blend/pyramid_blend.h"

#include <vector>

// Both pictures where they overlap, in grey, and 1 for the cells that both cover.
struct GreyPair {
    Plane<uint8_t> a, b, shared;
};

// What the first picture shows at a place less half of this, the second one shows at the place plus the other
// half.
struct SeamShift {
    float column = 0, row = 0;
};

// The pictures are compared in windows, one for so many rows.
constexpr int kRowsPerWindow = 8;

// The shift in each window along a seam, given a column for every row; none at all for a small overlap. Where
// the pictures don't show clearly the same, or do so in several places, windows follow those beside them.
std::vector<SeamShift> FollowShifts(const GreyPair& pictures, const std::vector<int>& seam);
