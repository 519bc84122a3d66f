// Private: masks of the pixels that look like one of them. All coordinates are those of the picture.
#pragma once

#include "tools/base/layers.h"

namespace tools {

// In levels of 8 bits, ends included. That of the layer's coverage is the least of the three.
struct Tolerances {
    int32_t red, green, blue;
};

struct ColorSearch {
    ZelLayer* layer; // of 8, 16, 24 or 48 bits
    RECT area;       // where to look; it is transparent where the layer is not
    POINT seed;      // a transparent one finds what is transparent, of any colour
    Tolerances tolerances;
};

// Both are no larger than what they hold, and null when the seed is outside the area.

// What can be reached from the seed by steps left, right, up and down. Pixels far from that are not read.
LooseLayer FloodFillMask(const ColorSearch& search);

// Anywhere in the area. Greys go by the tolerance of blue.
LooseLayer ColorMatchMask(const ColorSearch& search);

} // namespace tools
