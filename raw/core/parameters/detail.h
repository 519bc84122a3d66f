// Private to raw/. The denoise handle of a record.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// With the default noise configuration; null without memory.
std::shared_ptr<DenoiseHandle> NewDenoiseHandle();

// Gives the record's handle the context's noise table if that is wanted and there is one, else the default
// configuration.
void LoadNoiseConfig(const RawContext& context, ParamRecord& record, bool wantsTable);

// Makes the handle if there is none, with the configuration that the last one had.
void EnsureDenoiseHandle(const RawContext& context, ParamRecord& record);

} // namespace raw
