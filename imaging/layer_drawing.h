// Drawing one layer into another at a zoom.
#pragma once

#include "imaging/layer.h"

// Into a rectangle of the target in its picture coordinates, null for all of it. False when the layer's
// effect could not be had.
bool DrawLayer(CLayer& layer, CLayer& target, const RECT* rect, ZoomFactor zoom, int32_t quality);

// A layer whose mask has an outline.
bool DrawVectorMasked(CLayer& layer, CLayer& target, const RECT* rect, ZoomFactor zoom);

// Forgets what the layer's effect made, and its floating layer's.
void DropEffect(CLayer& layer);
