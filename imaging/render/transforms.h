// Private: new layers made of a layer by a matrix: turned, scaled, sheared. Pixels are mixed from their four
// neighbours.
#pragma once

#include "imaging/document/layer.h"

// The part of the result that lies in `crop`, null for all of it. Where the source does not reach, every byte
// is `fill`; below 0 nothing is written there. Null when the result is empty or too large.
Owned<CLayer> TransformLayer(CLayer& source, const RECT* crop, const TransformMatrix& matrix, int32_t fill);

// A part of a layer at a zoom, with all that hides it in one mask. The part is in zoomed coordinates.
Owned<CLayer> ScaledCopy(CLayer& source, const RECT& part, ZoomFactor zoom);

// Draws a layer of a single block straight into another, without its masks and its opacity.
void ScaleIntoLayer(CLayer& target, CLayer& bitmap, const RECT& rect, ZoomFactor zoom);
