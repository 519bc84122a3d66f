// Private: finds an 8 x 8 block of one picture again in another.
#pragma once

#include "stitch/session/picture.h"

constexpr int kBlockSide = 8;
// A match above this is one to rely on; below 0 there is none.
constexpr double kReliableMatch = 8;

// Looks for the block around `centre` of one picture in `area` of the other, and among the good places takes
// the one nearest to `found`, which comes in as the prediction. Gives 0 and leaves the prediction when the
// area is too small for a search. Brightness differences don't matter; a strict search refuses places that
// differ much.
double MatchBlock(const CImage& from, const POINT& centre, const CImage& in, const RECT& area, bool strict,
                  POINT& found);
