// Private: one number a picture, added to all its channels when it is warped, so that neighbours agree in
// brightness.
#pragma once

#include "stitch/session/session.h"

// Takes effect in rings and planar pictures. A picture that can't be read counts as equal to its neighbours.
void LevelBrightness(StitchSession& session);
