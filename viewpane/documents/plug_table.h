// Private: the formats with which all pictures are loaded and saved. Any thread may call.
#pragma once

#include "codec/codec.h"

namespace viewpane {

// The host's table, or null to do without it.
void SupplyPlugTable(PlugTable* table);

// The host's, else one that is loaded on first need and lives as long as the module. Null when that fails.
PlugTable* FindPlugTable();

} // namespace viewpane
