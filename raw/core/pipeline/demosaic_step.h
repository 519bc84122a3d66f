// Private to raw/. Finishes fullImage, block by block and each block once: a mosaic is balanced and
// demosaiced, a host's pixels go through its hook. After an abort the next call does the rest.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// The whole image, under the host's lock.
void RunDemosaicStep(RawImageInfo& info, AbortCallback abort);
// At least the blocks under a rectangle of the picture. The image must be ready.
void FinishImageUnder(RawImageInfo& info, AbortCallback abort, Rect rect);

// The gain plane of the fill light, once and only while that is switched on. The image is finished first.
void ApplyFillLight(RawImageInfo& info, AbortCallback abort);

// ---- Their steps

Size BlockGrid(Size image, int32_t side);
// The blocks that are wanted.
void DemosaicBlocks(RawImageInfo& info, AbortCallback abort, int32_t method);
// White balance and all blocks.
void DemosaicWhole(RawImageInfo& info, AbortCallback abort, int32_t method);

} // namespace raw
