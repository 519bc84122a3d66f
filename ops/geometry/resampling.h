// Private. The ways to make a rectangle of a scaled layer. The result has that rectangle.
#pragma once

#include "ops/frame/operation.h"
#include "ops/geometry/geometry.h"

namespace ops {

// The rectangle is in the coordinates that scale the source as if its corner lay at `corner`. Nothing is made
// left of or above 0. The mask is scaled too.
OwnedLayer NearestResize(ZelLayer* layer, POINT corner, const RECT& rect, const ResizeParams& scale,
                         const Progress& progress);

// With the engine's kernel of the mode. Here `corner` is that of the scaled source.
OwnedLayer EngineResize(ZelLayer* layer, POINT corner, const RECT& rect, const ResizeParams& scale,
                        const Progress& progress);

// Unscaled, of a rectangle in layer coordinates, which stays in its place in the picture. Without the mask.
OwnedLayer CropCopy(ZelLayer* layer, const RECT& rect, const Progress& progress);

} // namespace ops
