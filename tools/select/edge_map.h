// Private: the edges of a picture, all its layers composed. Pixels are fetched in small tiles as they are
// needed, so the cost follows the places that are asked about. Near the picture's border there are no edges.
#pragma once

#include "tools/base/site.h"

#include <map>

namespace tools {

struct EdgeMeasure {
    int32_t dx = 0, dy = 0; // across the edge; their sizes add up to about 1000
    int32_t strength = 0;   // about 1000 from black to white
    bool isCrest = false;   // stronger than its neighbours across the edge
};

struct EdgeCurvature {
    double magnitude = 0; // of the gradient
    double curvature = 0; // of the line of equal level, in 1 / pixels
};

class EdgeMap {
public:
    explicit EdgeMap(const Site& site)
        : picture_(site.element), bounds_(site.PictureRect()), depth_(site.Depth()) {}

    const RECT& Bounds() const { return bounds_; }

    EdgeMeasure MeasureAt(POINT point);
    EdgeCurvature CurvatureAt(POINT point);

private:
    struct Gradient {
        int32_t x, y;
    };
    // Of a pixel and those around it, [row][column].
    using Gradients = std::array<std::array<Gradient, 3>, 3>;

    // Each of the channel where it is strongest, shifted right. Zeros near the border.
    Gradients GradientsAt(POINT point, int shift);

    const ZelObject picture_;
    const RECT bounds_;
    const int32_t depth_;
    std::map<std::pair<int32_t, int32_t>, std::vector<uint8_t>> tiles_; // by column and row
};

} // namespace tools
