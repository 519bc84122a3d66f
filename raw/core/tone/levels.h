// Private to raw/. Contrast, curves and levels, on encoded samples. AllocateToneTables comes first, then the
// builders in this order.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

void BuildContrastTable(const RawContext& context, ParamRecord& record); // while kContrastDirty
// While kLevelsDirty: contrast, master curve, channel curve, master levels and channel levels in one.
void BuildLevelTables(ParamRecord& record);
// On every call. A lack of memory keeps the old table.
int32_t BuildHighlightsShadowsTable(ParamRecord& record);

bool BendsCurve(const HighlightsShadowsParam& values);
// The parametric curve moves the three channels of a pixel alike; then each goes through its own table.
void ApplyCurvesAndLevels(const ParamRecord& record, PixelBlock image);

} // namespace raw
