// Private to raw/. A Bayer mosaic, and its samples without the stuck ones.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/pixels.h"

namespace raw {

// Folds a place back about the first and the last one, which keeps its colour. The count is at least 2.
constexpr int32_t MirrorPlace(int32_t place, int32_t count) {
    while (place < 0 || place >= count)
        place = place < 0 ? -place : 2 * (count - 1) - place;
    return place;
}

struct Mosaic {
    Pixels pixels;
    uint32_t pattern = 0;

    int32_t ColorAt(int32_t x, int32_t y) const { return FilterColor(pattern, y, x); }
    // Also beyond the edges.
    int32_t SampleAt(int32_t x, int32_t y) const {
        return pixels.At(MirrorPlace(x, pixels.width), MirrorPlace(y, pixels.height))[ColorAt(x, y)];
    }
};

constexpr int32_t kStuckDistance = 2048;

// The sample, or the nearest of its neighbours of that colour when it lies far beyond them all.
inline int32_t SampleUnlessStuck(const Mosaic& mosaic, int32_t x, int32_t y) {
    constexpr int32_t kNeighbors[][2] = {{-2, 0}, {2, 0}, {0, -2},  {0, 2},  {-2, -2}, {2, -2},
                                         {-2, 2}, {2, 2}, {-1, -1}, {1, -1}, {-1, 1},  {1, 1}};
    const int32_t count = mosaic.ColorAt(x, y) == kGreenChannel ? 12 : 8; // only green has the last four
    const int32_t sample = mosaic.SampleAt(x, y);
    int32_t low = UINT16_MAX, high = 0;
    for (int32_t i = 0; i < count; ++i) {
        // Next to an edge the mirror would make the sample its own neighbour.
        const int32_t column = x + kNeighbors[i][0], row = y + kNeighbors[i][1];
        if (column < 0 || row < 0 || column >= mosaic.pixels.width || row >= mosaic.pixels.height)
            continue;
        const int32_t neighbor = mosaic.SampleAt(column, row);
        low = std::min(low, neighbor);
        high = std::max(high, neighbor);
        if (sample <= high + kStuckDistance && sample >= low - kStuckDistance)
            return sample;
    }
    return low <= high ? std::clamp(sample, low, high) : sample;
}

} // namespace raw
