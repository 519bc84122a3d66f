// Private: brings the pictures of a stitch to one brightness.
#pragma once

#include "stitch/session/session.h"

// Fills the exposure tables of every picture from the overlaps of the links, at a level of the pyramids.
// Quiet runs neither report progress nor hear a cancel. 0, -1, -2, -3, or -4 for an empty overlap.
int EqualizeExposure(StitchSession& session, int level, bool quiet);
