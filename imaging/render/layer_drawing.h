// Private: drawing one layer into another at a zoom: with its reduced copies where it is drawn small,
// smoothly where that is asked for, with its effect and with its floating layer on top.
#pragma once

#include "imaging/document/layer.h"

// Into a rectangle of the target in its picture coordinates, null for all of it. Any quality but 0 scales
// smoothly. False when nothing could be drawn at all.
bool DrawLayer(CLayer& layer, CLayer& target, const RECT* rect, ZoomFactor zoom, int32_t quality);

// A layer whose mask has an outline. False when the outline is missing.
bool DrawVectorMasked(CLayer& layer, CLayer& target, const RECT* rect, ZoomFactor zoom);

// Forgets what the layer's effect made, and its floating layer's.
void DropEffect(CLayer& layer);
