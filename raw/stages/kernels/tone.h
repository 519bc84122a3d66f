// Private to raw/. What the tone stages do to one pixel, on the processor and on the device alike. Maps and
// curves are indexed by a sample.
#pragma once

#include "raw/core/context/pixel_walk.h"

namespace raw {

using IndexWeights = std::array<int32_t, kSamplesPerPixel>; // with kFixedOne
using ChannelMaps = std::array<const uint16_t*, kSamplesPerPixel>;

constexpr int32_t kUnitGain = 256; // of the fill light and the recovery

struct ExposureTables {
    const uint16_t* map;
    const uint16_t* factors; // for levels of brightness; null unless the exposure darkens
    IndexWeights weights;    // of the channels in that brightness
};

struct LevelTables {
    const uint16_t* parametric; // moves the three channels of a pixel alike; null where it is straight
    ChannelMaps maps;
};

inline void MapChannels(const uint16_t* map, uint16_t* pixel) {
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = map[ClampSample(pixel[c])];
}

inline void MapKeepingHue(const uint16_t* map, uint16_t* pixel) {
    const int32_t low = ClampSample(std::min({pixel[0], pixel[1], pixel[2]}));
    const int32_t high = ClampSample(std::max({pixel[0], pixel[1], pixel[2]}));
    const int32_t base = map[low], rise = map[high] - base, span = std::max(high - low, 1);
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = static_cast<uint16_t>(base + rise * (ClampSample(pixel[c]) - low) / span);
}

// The brightness of `from` chooses among the factors.
inline void DarkenAndMap(const uint16_t* map, const uint16_t* factors, const IndexWeights& weights,
                         const uint16_t* from, uint16_t* pixel) {
    const int32_t factor = factors[ClampSample(WeightedSum(weights.data(), from[0], from[1], from[2]))];
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = map[ClampSample(pixel[c] * factor / kSampleCount)];
}

// The parametric curve may be null.
inline void MapThroughCurves(const uint16_t* parametric, const ChannelMaps& maps, uint16_t* pixel) {
    int32_t offset = 0;
    if (parametric) {
        const int32_t light =
            ClampSample((pixel[0] + pixel[1] + pixel[2] + std::max({pixel[0], pixel[1], pixel[2]})) / 4);
        offset = parametric[light] - light;
    }
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = maps[c][ClampSample(pixel[c] + offset)];
}

inline void ScalePixel(uint16_t* pixel, int32_t gain) {
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        pixel[channel] = ClampSample(pixel[channel] * gain / kUnitGain);
}

// The darkness is the pixel's value in the gain plane.
inline void RecoverPixel(uint16_t* pixel, int32_t darkness, const int16_t* highlights,
                         const int16_t* shadows) {
    ScalePixel(pixel, darkness >= 0 ? shadows[darkness] : highlights[std::min(-darkness, INT16_MAX)]);
}

} // namespace raw
