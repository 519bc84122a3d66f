// Private: finds an 8 x 8 block of one picture again in another.
#pragma once

#include "stitch/session/picture.h"

constexpr int kBlockSide = 8;

// Looks for the block around `centre` of one picture in an area of the other, which is given as seen from
// `found`, and among the good places takes the one nearest to that. Brightness differences don't matter; a
// strict search refuses places that differ much.
bool MatchBlock(const CImage& from, const POINT& centre, const CImage& in, const RECT& around, bool strict,
                POINT& found);
