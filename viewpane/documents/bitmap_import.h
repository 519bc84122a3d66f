// Private: a packed bitmap (header, colour table, rows) becomes a layer.
#pragma once

#include "viewpane/picture_edits.h"

namespace viewpane {

// At 0, 0. Null for a depth that no layer has, and when the block is shorter than its header says.
LooseLayer LayerFromPackedBitmap(HANDLE globalBlock);

} // namespace viewpane
