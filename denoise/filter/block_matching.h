// Private: replaces a block by the weighted mean of similar blocks nearby.
#pragma once

#include "denoise/image/planes.h"

namespace denoise {

struct MatchSettings {
    int blockSize; // 4 or 8
    int radius;    // of the window that is searched whole
    int steps;     // walked outward from the best block on the window's border
    int keep;      // the share of its own value that a sample keeps, in 1/256
    int scale;     // 256 times as much noise counts as similar when it is halved
};

// The unfiltered samples of a level, and what blocks are compared by: their high bytes, signed ones moved up
// into 0..255. Both have the same stride.
template <class Sample>
struct MatchSource {
    const Sample* samples;
    const uint8_t* search;
    int stride;
};

// Filters the block at `offset` of the source into `out`. noise is the local amplitude, 1..255.
template <class Sample>
void AverageMatches(const MatchSource<Sample>& source, intptr_t offset, const MatchSettings& settings,
                    int noise, Sample* out, int outStride);

} // namespace denoise
