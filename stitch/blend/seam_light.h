// Private: evens out the light of two pictures along their seam. One may be brighter or warmer there than the
// other: a lens darkens towards its corners, clouds move on, a camera chooses another white.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/session/layer.h"

std::vector<SharedColumns> FindShared(const SeamCourse& seam, const Layer& a, const Layer& b);

// A lies to the left, or has the smaller rows. Things that moved between the pictures don't count as light.
// Only the blocks in some rows are looked at, which begin and end with one; the others stay as they were.
std::vector<LightRatio> CompareLight(const SeamCourse& seam, const std::vector<SharedColumns>& shared,
                                     const Layer& a, const Layer& b, const SeamRows& rows,
                                     std::vector<LightBlock>& blocks);

// Light is compared in blocks of so many rows along the seam, which reach as far to both sides of it.
int LightBlockSize(int overlapWidth);

// Lets the light of each picture go over into the other's: at the seam both have the same, and so many pixels
// off it, or where the other one ends, each has its own. Layers may hold a part of that.
void ShareLight(const SeamCourse& seam, int width, const std::vector<SharedColumns>& shared,
                const std::vector<LightRatio>& light, Layer& a, Layer& b);
