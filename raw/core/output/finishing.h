// Private to raw/. What happens to a record's 8-bit result once it is written. A failure
// keeps the old picture.
#pragma once

#include "raw/core/output/picture8.h"

namespace raw {

// A view, region or preview that was written in one run: red eyes, then RotateOutputStage.
void FinishViewOutput(RawImageInfo& info, ParamRecord& record);

// A preview or a whole view gets the record's rotation, on the canvas if there is one. A partial region has
// had that in the lens stage.
void RotateOutputStage(RawImageInfo& info, ParamRecord& record);

// A result of tiles: red eyes, then the record's output size and the context's turn and flip. One that is
// widened is cut back in between, and has no other size.
void FinishTiledOutput(RawImageInfo& info, ParamRecord& record, Size size, bool widened);

// Cuts a region that was widened for red eyes back to what the host asked for.
void CropOutputToRegion(RawImageInfo& info, ParamRecord& record);

} // namespace raw
