// Private: blocks of the engine made from records that callers fill in.
#pragma once

#include "imaging/layers.h"

namespace viewpane {

// With a copy of the record's pixels; null when it has none.
OwnedBlock CopyIntoBlock(const BlockRecord& source);

} // namespace viewpane
