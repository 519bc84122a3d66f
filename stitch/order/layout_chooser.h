// Private: brings pictures into the order in which they overlap, and finds out how those lie that came
// without a layout: in a row, a column, a ring, or a grid.
#pragma once

#include "stitch/session/session.h"

#include <vector>

// The layout is known; a grid gets one of these numbers of columns. The present order stays unless keypoints
// are surer of another.
void OrderPictures(StitchSession& session, const std::vector<int>& widths);

// Puts the pictures in their places and sets layout, columns, rows and projection. On entry they are a row.
// When no arrangement fits, that is kStitchNoArrangement.
void ChooseAutoStyleLayout(StitchSession& session);
