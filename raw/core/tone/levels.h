// Private to raw/. Contrast, curves and levels, on encoded samples. AllocateToneTables comes first, then the
// builders in this order.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/tone.h"
#include "raw/stages/machine.h"

namespace raw {

void BuildContrastTable(const RawContext& context, ParamRecord& record); // while kContrastDirty
// While kLevelsDirty: contrast, master curve, channel curve, master levels and channel levels in one.
void BuildLevelTables(ParamRecord& record);
// On every call. A lack of memory keeps the old table.
void BuildHighlightsShadowsTable(ParamRecord& record);

// Those of the record, for the machine.
LevelTables LevelTablesOf(const ParamRecord& record, Machine machine = kProcessor);
void ApplyCurvesAndLevels(PixelBlock image, const LevelTables& tables);

} // namespace raw
