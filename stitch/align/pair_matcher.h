// Private: finds points that show the same spot in two neighbouring pictures, level by level.
#pragma once

#include "stitch/session/session.h"

// The first level predicts the points from the coarse search, the finer ones from the transforms fitted at
// the level before. They also take pictures that lie almost on top of their neighbour out of rows, columns
// and rings.
void MatchFirstLevel(StitchSession& session, int level, ProgressBand band);
void MatchFineLevel(StitchSession& session, int level, ProgressBand band);

// After the finest level: pairs with few points that don't look alike where they lie move to where they
// clearly do, if that is near.
void LookAroundDoubtful(StitchSession& session, ProgressBand band);
