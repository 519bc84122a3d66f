// Private to raw/. The planes that the full pipeline works in, and the first of them: the pixels of the
// record's view or region, with the rim that its stages read.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// Does nothing while they are up to date; else all three groups become dirty.
void PrepareViewSource(RawImageInfo& info, ParamRecord& record);

// The whole picture at the record's viewShift, whatever its region, for the processor. The image must be
// ready.
void SetupViewPlanes(RawImageInfo& info, ParamRecord& record);

// Rectangle 0 of planeRects: the region within the frame, on whole pixels of the view.
void ClampRegionToImage(const RawImageInfo& info, RecordValues& record);

} // namespace raw
