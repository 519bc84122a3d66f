// Private: whether two pictures show the same where their link lays one over the other. A few points can't
// tell: leaves and rocks offer some at any place.
#pragma once

#include "stitch/session/session.h"

// Fills in `fits` of every link, from its transform.
void JudgeLinks(StitchSession& session);
