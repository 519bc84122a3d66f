// Private. Distortions in which every pixel is a copy of one pixel of the source.
#pragma once

#include "ops/frame/operation.h"

#include <array>

namespace ops {

constexpr uint32_t kDistortFormats = kGrey8 | kColor24;

// `places` has a source position for each pixel of the block, row by row. A pixel whose place lies outside
// the layer stays as it is.
void CopyFromPlaces(const Pixels& block, const LayerReader& source, std::span<const POINT> places);

template <class PlaceOf>
void Remap(const Pixels& block, const LayerReader& source, PlaceOf placeOf) {
    std::vector<POINT> places;
    places.reserve(size_t(block.Width()) * block.Height());
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
        for (int32_t x = block.rect.left; x < block.rect.right; ++x)
            places.push_back(placeOf(x, y));
    CopyFromPlaces(block, source, places);
}

template <class PlaceOf>
OwnedLayer RemapLayer(ZelLayer* layer, const Walk& walk, Masking masking, PlaceOf placeOf) {
    return DrawBlocks(
        layer, walk, [&](const Pixels& block, const LayerReader& source) { Remap(block, source, placeOf); },
        masking);
}

inline POINT Limited(int64_t x, int64_t y, const RECT& bounds) {
    return {static_cast<LONG>(std::clamp<int64_t>(x, 0, bounds.right - 1)),
            static_cast<LONG>(std::clamp<int64_t>(y, 0, bounds.bottom - 1))};
}

// For each step of the squared distance from the centre, up to the ellipse that touches the layer's sides:
// the cosine and the sine of a turn, times a scale, in units of kRadialOne. The first is not used.
constexpr int32_t kRadialStepBits = 9, kRadialSteps = 1 << kRadialStepBits, kRadialOne = 16384;
using RadialTable = std::array<POINT, kRadialSteps>;

// Which way rows are counted for the turn and its rounding.
enum class Upwards { kNo, kYes };
OwnedLayer RemapRadially(ZelLayer* layer, const RadialTable& table, Upwards upwards,
                         const Progress& progress);

} // namespace ops
