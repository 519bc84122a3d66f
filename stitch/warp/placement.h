// Private: turns the transforms between neighbours into one placement for each picture.
#pragma once

#include "stitch/warp/canvas.h"

// Carries every picture's rays into the panorama, whose horizon runs straight along the canvas; under the
// planar model, its pixels onto the canvas of the first picture. Not for rings.
void PlacePictures(StitchSession& session);

// The same for a ring: also searches the focal length that closes it, and tells what turn is still left over.
// 0, an error of the fit, or kStitchFailed when the pictures do not go round.
int PlaceRing(StitchSession& session, int level, LoopClosure& loop);
