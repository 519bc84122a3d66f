// Private to raw/. The strokes of one brush adjustment as one mask for what is being developed.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// The mask is in pixels of the view, and covers the box of all strokes as far as it lies in the view's
// rectangle. Strokes add or erase in their order, each as far as a pixel's colour is like its sample's.
void BuildLocalMask(RawImageInfo& info, const RecordValues& record, const LocalAdjust& adjustment,
                    const ViewPlacement& view, StrokeMask& mask);

} // namespace raw
