// Private to raw/. Where a point of the source lies in the corrected picture, and back. The corrections come
// in the order of the lens stage: distortion, perspective, rotation. Every step ends on a whole pixel.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/geometry.h"

namespace raw {

struct Point {
    int32_t x = 0, y = 0;

    bool operator==(const Point&) const = default;
};

// Has a size, amounts within their range and a finite angle. Everything here relies on that.
bool IsUsable(const GeometryParam* geometry);
GeometryParam GeometryOf(const RawContext& context, const RecordValues& record);

// With switches.rotationExt the corrected picture lies on the canvas.
Point PointAfter(const GeometryParam& geometry, Point point);
Point PointBefore(const GeometryParam& geometry, Point point);

// The same without the rotation and the canvas.
Point PointAfterLens(const GeometryParam& geometry, Point point);
Point PointBeforeLens(const GeometryParam& geometry, Point point);

// ---- The model

// Towards zero; what lies absurdly far out stays far out.
int32_t WholePixel(double place);
double RadiansOf(double degrees);
// Anticlockwise on the screen, about 0, 0.
Place TurnedBack(Place place, double radians);

// A corrected radius t comes from the source's radius cubic t^3 + square t^2 + linear t.
struct RadialModel {
    explicit RadialModel(int32_t distortion);
    double CorrectedRadius(double source, double limit) const;

    double cubic, square, linear;
};

bool HasPerspective(const GeometryParam& geometry);
Place TiltOf(const GeometryParam& geometry);
// From source to corrected picture; both run from -1 to 1.
Place Tilted(Place place, Place tilt);

} // namespace raw
