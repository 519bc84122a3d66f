// Finds points that show the same spot in two neighbouring pictures, level by level.
#pragma once

#include "stitch/session.h"

// The first level predicts the points from the coarse search, the finer ones from the transforms fitted at
// the level before. They also take pictures that lie almost on top of their neighbour out of rows, columns
// and rings.
int MatchFirstLevel(StitchSession& session, int level, ProgressBand band);
int MatchFineLevel(StitchSession& session, int level, ProgressBand band);
