// How far round a panorama goes.
#pragma once

#include "outside/zelbase/zelbase.h"

// How many of the picture's columns make a full turn: as many as it has only when its ends continue each
// other. `known` is what the stitch says, or 0. A picture that nobody knows more of gets so many that it
// looks flat.
int32_t FullTurnOf(ZelObject picture, int32_t known);
