// Private: what the emitters hand to the painters: how much of each pixel of a row a shape covers.
#pragma once

#include <cstdint>

// Deep inside a shape. Such runs are painted as a whole; a pixel with 16 sixteenths lies at an edge all the
// same and is painted by itself.
constexpr int32_t kInterior = 17;

struct CoverageRun {
    int32_t first;
    int32_t end;
    int32_t coverage; // sixteenths of a pixel, or kInterior
};
