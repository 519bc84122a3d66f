// Private: finding a small red blemish in a layer of 24 bits, and taking its red out. All places are in
// picture coordinates.
#pragma once

#include "tools/brushes/patch.h"

#include <optional>

namespace tools {

// The spot near a point as it is when repaired; none without one, or when it is too large or not round.
std::optional<brushes::Patch> RepairedSpotAt(ZelLayer* layer, POINT point);

} // namespace tools
