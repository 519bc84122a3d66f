// Private to raw/. The denoise handle of a record.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// With the default noise configuration; null without memory.
std::shared_ptr<DenoiseHandle> NewDenoiseHandle();

// Gives a handle the configuration of an estimate method: the context's table if the method is not 0 and
// there is one, else the default.
int32_t LoadNoiseConfig(const RawContext& context, DenoiseHandle* handle, int32_t estimateMethod);

} // namespace raw
