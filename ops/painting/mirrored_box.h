// Private. The box blur of the wet brush and of frost.
#pragma once

#include "ops/frame/block_walk.h"

namespace ops {

enum class Mirror { kAboutEdgePixel, kBeyondEdgePixel };

// The truncated means over squares that start side / 2 before their pixels. The layer's edges are mirrored.
OwnedLayer MirroredBoxMeans(ZelLayer* layer, int32_t side, Mirror mirror, EmptyCells emptyCells,
                            const Progress& progress);

} // namespace ops
