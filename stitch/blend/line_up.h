// Private: moves two pictures towards each other along their seam, so that lines go on through it.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/session/layer.h"

// Shifts are measured in squares of so many pixels: a small part of a picture, whose longer side is given.
int ShiftCell(int longerSide);

// Both pictures where they overlap. By then their light must be the same.
GreyPair ReadCells(const SeamCourse& seam, int cell, const Layer& a, const Layer& b);
// How far the pictures lie beside each other along their seam.
std::vector<SeamShift> CompareLines(const SeamCourse& seam, int cell, const GreyPair& cells);

// At the seam both pictures then show the same in the same place; farther and farther away from it each comes
// to rest. Where one ends, the other stands in for it. Each may be seen up to so many pixels beyond the seam,
// and where the other one shows nothing.
void LineUp(const SeamCourse& seam, int cell, const std::vector<SeamShift>& shifts, int seen,
            const RECT& part, Layer& a, Layer& b);
// From no pixel farther away than this, or to none, by what some rows show.
int FarthestMove(const std::vector<SeamShift>& shifts, int cell, const SeamRows& rows);
