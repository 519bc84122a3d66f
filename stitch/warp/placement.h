// Private: turns the transforms between neighbours into one placement for each picture.
#pragma once

#include "stitch/warp/canvas.h"

// Carries every picture's rays into the panorama, whose horizon runs straight along the canvas; under the
// planar model, its pixels onto the canvas of the first picture. For a ring this also searches the focal
// length that closes it, and tells what turn is still left over; kStitchFailed when its pictures do not go
// round.
LoopClosure PlacePictures(StitchSession& session, int level);
