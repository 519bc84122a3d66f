// Private to raw/. Finishes fullImage, block by block and each block once: a mosaic is balanced and
// demosaiced, a host's pixels go through its hook. After an abort the next call does the rest.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// The whole image, under the host's lock. It is the record's abort callback that is asked.
int32_t RunDemosaicStep(RawImageInfo& info, ParamRecord& record);
// At least the blocks under a rectangle of the picture. The image must be ready.
int32_t FinishImageUnder(RawImageInfo& info, ParamRecord& record, Rect rect);

// The gain plane of the fill light, once and only while that is switched on. The image is finished first.
int32_t ApplyFillLight(RawImageInfo& info, ParamRecord& record);

// ---- Their steps

Size BlockGrid(Size image, int32_t side);
// The blocks that are wanted.
int32_t DemosaicBlocks(RawImageInfo& info, ParamRecord& record, int32_t method);
// White balance and all blocks.
int32_t DemosaicWhole(RawImageInfo& info, ParamRecord& record, int32_t method);

} // namespace raw
