// Private: the cheapest way between two points of a picture, where following an edge is cheap.
#pragma once

#include "tools/select/edge_map.h"

#include <optional>

namespace tools {

using Path = std::vector<POINT>;

constexpr int64_t SquaredDistance(POINT a, POINT b) {
    const int64_t dx = a.x - b.x, dy = a.y - b.y;
    return dx * dx + dy * dy;
}

// From the start to the end, both included, and never more than 10 pixels beside the straight line. Empty
// when they are the same point or the end is outside the picture.
Path FindEdgePath(EdgeMap& edges, POINT start, POINT end);

// The index of the path's sharpest corner, if it has one away from its start and before its end.
std::optional<size_t> ChooseAutoAnchor(EdgeMap& edges, const Path& path);

} // namespace tools
