// Private: brings the pictures of a stitch to one light.
#pragma once

#include "stitch/session/session.h"

// Fills the exposure tables of every picture from what it and its neighbours both show. Quiet runs neither
// report progress nor hear a cancel. An empty overlap is kStitchFailed.
void EqualizeExposure(StitchSession& session, bool quiet);
