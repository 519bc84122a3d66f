// Private: draws the pictures of a stitch onto one canvas.
#pragma once

#include "stitch/session/layer.h"
#include "stitch/warp/canvas.h"

// Also parks each picture as it was warped, for later changes to its seams.
Layer DrawPanorama(StitchSession& session, const CanvasLayout& layout);
