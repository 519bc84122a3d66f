// Private: brings the pictures of a stitch to one light.
#pragma once

#include "stitch/session/session.h"

// Fills the exposure tables of every picture from what it and its neighbours both show. Quiet runs neither
// report progress nor hear a cancel. 0, -1, -3, or -4 for an empty overlap.
int EqualizeExposure(StitchSession& session, bool quiet);
