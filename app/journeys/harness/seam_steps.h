// For tests: what journeys do and look at on the pages for corrections.
#pragma once

#include "app/journeys/harness/user.h"
#include "app/workflow/seams/marks.h"
#include "app/workflow/seams/seam_line.h"

// From the result page.
void OpenCorrections();
const std::vector<SeamLine>& SeamLines();
// Where a pixel of an image control's picture is on the screen.
POINT OnScreen(POINT pixel, const char* control = "imgc_imagcontrol");

// Clicks it, and waits for its two pictures.
void OpenOverlap(size_t overlap, PageSlot page = kPageAdjust);
MarkedPair ShownMarks();
// Where a mark of the first (0) or second picture can be taken hold of, on the screen.
POINT HandleOfMark(int side, int mark);

// On the screen: a place within the overlap, and well off its seam, at a share of the seam's length.
POINT BesideSeam(size_t overlap, double share = 0.5);
// Until the seam has so many points, and runs through all of them.
void WaitForSeamPoints(size_t overlap, size_t count);
