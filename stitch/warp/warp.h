// Private: draws one picture onto the canvas.
#pragma once

#include "stitch/session/layer.h"
#include "stitch/warp/canvas.h"

// A tile that shows the picture as the cylinder or the sphere does. The source is the picture's level of the
// layout.
Layer WarpPicture(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
                  const CImage& source, ProgressBand band);

// Draws a flat picture straight into the canvas and lets it fade in over its left and upper neighbours.
void WarpPlanar(StitchSession& session, const CanvasLayout& layout, GridCell cell, Layer& canvas,
                ProgressBand band);
