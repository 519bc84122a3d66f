// Private: whether two pictures show the same where their link lays one over the other. A few points can't
// tell: leaves and rocks offer some at any place.
#pragma once

#include "stitch/session/session.h"

// How alike two pictures of a level are in the blocks that both hold, taken as one: -1 .. 1.
double Likeness(const StitchSession& session, const GridPair& pair, const CImage& here, const CImage& there,
                int level);
// The same in the median block of those that show something. No single edge decides, such as the horizon that
// strangers share.
double MedianLikeness(const StitchSession& session, const GridPair& pair, const CImage& here,
                      const CImage& there, int level);

// Fills in `fits` of the links of these pairs, from their transforms.
void JudgeLinks(StitchSession& session, std::vector<GridPair> pairs);
