// Private: finds points that show the same spot in two neighbouring pictures, level by level.
#pragma once

#include "stitch/session/session.h"

// The first level predicts the points from the coarse search, the finer ones from the transforms fitted at
// the level before. They also take pictures that lie almost on top of their neighbour out of rows, columns
// and rings.
void MatchFirstLevel(StitchSession& session, int level, ProgressBand band);
void MatchFineLevel(StitchSession& session, int level, ProgressBand band);

// In a tile grid, matches the pairs that found hardly any points again, from where the sure links around them
// put them. The links' transforms must be those of this level. Tells whether there were any.
bool MatchAroundLoops(StitchSession& session, int level, int percent);
