// Private: evens out the light of two pictures along their seam. One may be brighter or warmer there than the
// other: a lens darkens towards its corners, clouds move on, a camera chooses another white.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/session/layer.h"

// A lies to the left, or has the smaller rows. Things that moved between the pictures don't count as light.
// Only blocks that lie whole in some rows are looked at; the others stay as they were.
std::vector<LightRatio> CompareLight(const SeamCourse& seam, const Layer& a, const Layer& b,
                                     const SeamRows& rows, std::vector<LightBlock>& blocks);

// Light is compared in blocks of so many rows along the seam, which reach as far to both sides of it.
int LightBlockSize(int overlapWidth);
// The whole blocks around some rows whose light hangs on what these show.
SeamRows SpreadByLight(const SeamRows& rows, int overlapWidth);

// Lets the light of each picture go over into the other's: at the seam both have the same, and so many pixels
// off it, or where the other one ends, each has its own.
void ShareLight(const SeamCourse& seam, int width, const std::vector<LightRatio>& light, Layer& a, Layer& b);
