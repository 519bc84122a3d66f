// Private. The mask of a picture whose border has been torn off.
#pragma once

#include "ops/frame/block_walk.h"

namespace ops {

// 255 inside, 0 within about `width` of the layer's sides. It seeds the random numbers with the time.
OwnedLayer TornEdgeMask(ZelLayer* layer, int32_t width, const Progress& progress);

} // namespace ops
