// Drawing the stack of a picture into one layer.
#pragma once

#include "imaging/picture.h"

// From a position upwards into an area of the destination, in zoomed picture coordinates. The list has an
// entry for each layer: 0 hides it, 1 shows it, others leave it to the layer.
void Compose(CPicture& picture, CLayer& destination, const RECT& area, ZoomFactor zoom,
             const std::vector<int32_t>* visibility, int32_t firstPosition, int32_t options);

// Covers a rectangle of the layer, null for all of it, with copies of a small block.
void TileBlockOverLayer(CLayer& layer, const RECT* rect, const BlockRecord& tile);
