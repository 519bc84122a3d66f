// Private: chooses where two pictures meet. Mostly that is where they differ least. But near things lie in
// two places, and a seam that runs from one dark thing into another one cuts both.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/blend/seam_search.h"
#include "stitch/session/layer.h"

#include <climits>

// The map holds how much the pictures differ, and then what this seam had to pass. A cell is a square of so
// many pixels, as for shifts along a seam. Beyond the given rows the seam goes on, however little is shared.
SeamLine ChooseSeam(const SeamPlace& place, int cell, const Layer& a, const Layer& b, SeamMap& map,
                    const SeamRows& rows = {0, INT_MAX});
