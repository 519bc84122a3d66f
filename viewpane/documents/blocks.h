// Private: blocks of the engine made from records that callers fill in.
#pragma once

#include "imaging/imaging.h"

#include <memory>

namespace viewpane {

struct BlockDestroyer {
    void operator()(BlockRecord* block) const { zelDestroyBlock(block); }
};
using FreeBlock = std::unique_ptr<BlockRecord, BlockDestroyer>;

// With a copy of the record's pixels; null when it has none.
FreeBlock CopyIntoBlock(const BlockRecord& source);

} // namespace viewpane
