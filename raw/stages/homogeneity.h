// Private to raw/. Adaptive homogeneity-directed interpolation (Hirakawa and Parks) of one block.
//
// The block is interpolated twice, along its rows and along its columns. Each pixel takes the version in
// which more of its surroundings look alike, since the wrong direction leaves zippers and false colour.
#pragma once

#include "raw/stages/mosaic.h"

namespace raw {

// The block is at most kDemosaicBlockSide wide and high. The library must be started.
void InterpolateByHomogeneity(const Mosaic& mosaic, Rect block);

} // namespace raw
