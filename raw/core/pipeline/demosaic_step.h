// Private to raw/. Finishes fullImage, block by block and each block once: a mosaic is balanced and
// demosaiced, a host's pixels go through its hook. After an abort the next call does the rest.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// The whole image, under the host's lock.
int32_t RunDemosaicStep(RawImageInfo& info, AbortCallback abort);
// At least the blocks under a rectangle of the picture. The image must be ready.
int32_t FinishImageUnder(RawImageInfo& info, AbortCallback abort, Rect rect);

// The gain plane of the fill light, once and only while that is switched on. The image is finished first.
int32_t ApplyFillLight(RawImageInfo& info, AbortCallback abort);

// ---- Their steps

Size BlockGrid(Size image, int32_t side);
// The blocks that are wanted.
int32_t DemosaicBlocks(RawImageInfo& info, AbortCallback abort, int32_t method);
// White balance and all blocks.
int32_t DemosaicWhole(RawImageInfo& info, AbortCallback abort, int32_t method);

} // namespace raw
