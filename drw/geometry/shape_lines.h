// Private: what paths and strokes hand to the rasteriser: straight lines, in units (see cell_row.h) from the
// top left corner of the bitmap.
#pragma once

#include "drw/drw.h"

#include <algorithm>
#include <vector>

// Infinite, missing and absurd coordinates lie far beyond any canvas, and near enough to leave a slope its
// precision.
inline DrawPoint WithinReason(DrawPoint p) {
    constexpr double kFar = 1e12;
    const auto within = [=](double value) { return value > -kFar ? std::min(value, kFar) : -kFar; };
    return {within(p.x), within(p.y)};
}

// Running down, a line adds its weight to the fill count of everything on its right; running up, it takes it
// away.
struct ShapeLine {
    DrawPoint from;
    DrawPoint to;
    int32_t weight;
};

using ShapeLines = std::vector<ShapeLine>;
