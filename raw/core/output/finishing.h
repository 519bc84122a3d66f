// Private to raw/. What happens to a record's 8-bit result once it is written. Each may throw std::bad_alloc,
// and a failure keeps the old picture.
#pragma once

#include "raw/core/output/picture8.h"

namespace raw {

// A view, region or preview that was written in one run: red eyes, then RotateOutputStage.
int32_t FinishViewOutput(RawImageInfo& info, ParamRecord& record);

// A preview or a whole view gets the record's rotation, on the canvas if there is one. A partial region has
// had that in the lens stage.
int32_t RotateOutputStage(RawImageInfo& info, ParamRecord& record);

// A result of tiles: red eyes, then the record's output size and the context's turn and flip. One that is
// widened is cut back in between, and has no other size.
int32_t FinishTiledOutput(RawImageInfo& info, ParamRecord& record, Size size, bool widened);

// Cuts a region that was widened for red eyes back to what the host asked for.
int32_t CropOutputToRegion(RawImageInfo& info, ParamRecord& record);

} // namespace raw
