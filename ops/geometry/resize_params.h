// How a layer is scaled, which tools put into records of their own. Part of ops/geometry/geometry.h.
#pragma once

#include <cstdint>

enum ResizeMode : int32_t { kResizeNearest = 0, kResizeLinear = 1, kResizeByArea = 2 };

struct ResizeParams {
    int32_t xNum, xDen, yNum, yDen; // new size over old size
    int32_t mode;                   // ResizeMode
};
