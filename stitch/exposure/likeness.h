// Private: whether two pictures show the same where their link lays one over the other. A few points can't
// tell: leaves and rocks offer some at any place.
#pragma once

#include "stitch/session/session.h"

// Fills in `fits` of the links of these pairs, from their transforms.
void JudgeLinks(StitchSession& session, std::vector<GridPair> pairs);
