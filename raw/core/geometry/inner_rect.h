// Private to raw/. The largest rectangle of a corrected picture that holds no empty border.
#pragma once

#include "raw/core/geometry/point_maps.h"

namespace raw {

// As if no correction were scaled to fill the frame. With switches.rotationExt it lies on the canvas.
Rect InnerRect(const GeometryParam& geometry);

// A rectangle of the picture after a turn by 0, 90, -90 or 180 degrees, on the canvas if there is one.
Rect QuarterTurned(Size picture, Rect rect, int32_t degrees);

} // namespace raw
