// Private: drawing the stack of a picture into one layer.
#pragma once

#include "imaging/document/picture.h"
#include "imaging/render/layer_blending.h"

// The list has a LayerVisibility for each position; without one the layers decide.
bool IsShown(const CLayer& layer, int32_t position, const std::vector<int32_t>* visibility);

// From a position upwards into an area of the destination, in zoomed picture coordinates. Any option but 0
// scales smoothly.
void Compose(CPicture& picture, CLayer& destination, const RECT& area, ZoomFactor zoom,
             const std::vector<int32_t>* visibility, int32_t firstPosition, int32_t options);

// What effects make is for one zoom and one area: to be called when that is composed.
void DropEffects(const CPicture& picture);

// A white layer with the properties of another, over an area, for drawing into it. With a mask, what nothing
// is drawn on stays transparent.
Owned<CLayer> EmptyMerge(const CLayer& like, const RECT& area, int32_t bitsPerPixel, bool withMask);

// A layer together with what floats on it. Null when it cannot be made; raises kImagingArgument when nothing
// floats.
Owned<CLayer> MergeFloating(CLayer& layer);
