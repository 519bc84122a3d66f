// Private: drawing the stack of a picture into one layer.
#pragma once

#include "imaging/document/picture.h"
#include "imaging/render/layer_blending.h"

// From a position upwards into an area of the destination, in zoomed picture coordinates. The list has an
// entry for each layer: 0 hides it, 1 shows it, others leave it to the layer. Any option but 0 scales
// smoothly.
void Compose(CPicture& picture, CLayer& destination, const RECT& area, ZoomFactor zoom,
             const std::vector<int32_t>* visibility, int32_t firstPosition, int32_t options);

// A white layer with the properties of another, over an area, for drawing into it. With a mask, what nothing
// is drawn on stays transparent.
Owned<CLayer> EmptyMerge(const CLayer& like, const RECT& area, int32_t bitsPerPixel, bool withMask);
