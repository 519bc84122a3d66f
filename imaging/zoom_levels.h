// Reduced copies of a layer, for drawing it small.
#pragma once

#include "imaging/layer.h"

// Destroys the copies that the layer has.
void DropZoomLevels(CLayer& layer);

// Pixels changed: the copies have to take them over.
void MarkZoomLevelsPending(CLayer& layer, const RECT& pictureRect);
