// Private: the local noise of one level of a tile, at the resolution of the coarsest luminance level.
#pragma once

#include "denoise/noise/noise_config.h"

namespace denoise {

// Around the tile's inner region lie 4 samples on the left and top, and what is left on the right and bottom.
constexpr int kMapMargin = 4;

struct NoiseMap {
    PoolArray<uint8_t> data;
    int width, height, stride;
    int innerWidth, innerHeight;
    int shift;          // of the level filter's thresholds
    int shiftX, shiftY; // from a position of the level to the map

    // For a tile size at the coarsest luminance level; the samples are 0.
    NoiseMap(DenoisePool* pool, Size tile);

    uint8_t* Row(int y) const { return data.get() + intptr_t(y) * stride; }

    // Looks up the noise for the luminance of every place.
    void Fill(const Plane& coarsestLuminance, const NoiseTable& table);

    // Marks with 255 where the detail of the second coarsest luminance level has an edge.
    void MarkEdges(DenoisePool* pool, const Plane& detail);

    // More noise is allowed for at the edges of the mask, a map too; the change is smooth.
    void RaiseAtEdges(DenoisePool* pool, const NoiseMap& mask);
};

} // namespace denoise
