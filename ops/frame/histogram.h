// Private. How often each value occurs in a layer.
#pragma once

#include "ops/frame/block_walk.h"

#include <array>

namespace ops {

using Histogram = std::array<int64_t, 256>;

struct Histograms {
    std::array<Histogram, kChannels> channels{}; // blue, green, red; all the same for a grey layer
    Histogram pooled{};                          // every sample once
};

// For 8, 16, 24 and 48 bits. Samples of 16 bits count by their high byte; with samples of 8, pixels whose
// mask is 0 are left out.
Histograms LayerHistogram(ZelLayer* layer, const Progress& progress);

} // namespace ops
