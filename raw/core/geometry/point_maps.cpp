/*
 * Carries points through the lens corrections and back, with a pair of functions for each step.
 * The way forward applies distortion, perspective and rotation; the way back applies their
 * inverses in reverse order. Since each step truncates to whole pixels, a point sent there and
 * back can miss its start by a little. Distortion and rotation read the global switches, which
 * therefore have to be the same on both ways.
 */
#include "raw/core/geometry/point_maps.h"

#include "raw/core/context/pixel_walk.h"
#include "raw/core/context/switches.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/setting.h"

namespace raw {
namespace {

constexpr double kHalfTurn = 3.1415926; // hosts place their markers by these seven decimals
constexpr double kTiltPerUnit = 0.34906584704518767, kViewAngle = 1.2217304529548123; // 20 and 70 degrees
// Two places within this bound can be added or subtracted without leaving 32 bits.
constexpr int32_t kFarOut = 1 << 29;
// A side of at least 1 keeps the divisions by width and height defined.
constexpr Range kSide = {1, 1 << 20};

float FractionOf(int32_t percent) {
    return static_cast<float>(percent * 0.01);
}

Point Whole(double x, double y) {
    return {WholePixel(x), WholePixel(y)};
}

Point Within(Point point, Rect bounds) {
    return {std::clamp(point.x, bounds.left, bounds.right), std::clamp(point.y, bounds.top, bounds.bottom)};
}

RotationCanvas CanvasOf(const GeometryParam& geometry) {
    return GetRotationCanvasSize({geometry.width, geometry.height});
}

// How far a point may lie on its way back.
Rect BackwardBounds(const GeometryParam& geometry) {
    const RotationCanvas canvas = CanvasOf(geometry);
    // Where there is a canvas this reaches beyond the picture, so that a point on the empty border
    // stays recognisably outside and isn't pulled onto the picture's edge.
    return {-canvas.marginX, canvas.size.width, -canvas.marginY, canvas.size.height};
}

// A point as the distortion sees it: from the middle, in units of the radius that stays in place.
struct RadialPoint {
    RadialPoint(const GeometryParam& geometry, Point point)
        : middle{geometry.width * 0.5, geometry.height * 0.5}, offset{point.x - middle.x,
                                                                      point.y - middle.y} {
        const double corner = std::sqrt(middle.x * middle.x + middle.y * middle.y);
        // The model leaves radius 1 in place, so the unit decides what stays: the corners, or, for
        // a negative distortion scaled to fill, the middles of the nearer sides. For 4000 by 3000
        // the unit is 2500 or 1500.
        const double unit =
            geometry.distortion < 0 && switches.isScale ? std::min(middle.x, middle.y) : corner;
        // The corner's radius in these units, handed to the solver as its limit: 1 when the corner
        // is the unit, 2500 / 1500 = 1.67 in the other example.
        limit = corner / unit;
        radiusSquared = (offset.x * offset.x + offset.y * offset.y) / (unit * unit);
        radius = std::sqrt(radiusSquared);
    }

    Place middle, offset;
    double limit, radiusSquared, radius;
};

Point AfterDistortion(const GeometryParam& geometry, Point point) {
    const RadialPoint at(geometry, point);
    // The middle has no direction, and the division by the radius below would fail; it stays where
    // it is.
    if (!IsSet(at.radius))
        return Whole(at.middle.x, at.middle.y);
    const double radius = RadialModel(geometry.distortion).CorrectedRadius(at.radius, at.limit);
    return Whole(radius * at.offset.x / at.radius + at.middle.x,
                 radius * at.offset.y / at.radius + at.middle.y);
}

Point BeforeDistortion(const GeometryParam& geometry, Point point) {
    const RadialPoint at(geometry, point);
    const RadialModel model(geometry.distortion);
    // The model runs from corrected to source radius, so this way needs no solving. It is the
    // polynomial divided by the radius, which makes it a factor for the offset and spares the
    // middle a special case.
    const double factor = model.linear + model.square * at.radius + model.cubic * at.radiusSquared;
    return Whole(at.offset.x * factor + at.middle.x, at.offset.y * factor + at.middle.y);
}

Place Normalized(const GeometryParam& geometry, Point point) {
    // From -1 at the left or top edge to 1 at the other: in a width of 4000, column 1000 becomes
    // -0.5.
    return {2.0 * point.x / geometry.width - 1, 2.0 * point.y / geometry.height - 1};
}

Point InPixels(const GeometryParam& geometry, Place place) {
    return Whole(geometry.width * (place.x + 1) * 0.5, geometry.height * (place.y + 1) * 0.5);
}

Point AfterPerspective(const GeometryParam& geometry, Point point) {
    const Place tilt = TiltOf(geometry), place = Normalized(geometry, point);
    const PerspectiveFill fill = PerspectiveFillFor(tilt);
    // The fill belongs to the source's side of the tilt, so on this way it is undone first.
    // BeforePerspective applies it last, for the same reason.
    const Place unfilled = {(place.x - fill.offset.x) / fill.scale, (place.y - fill.offset.y) / fill.scale};
    return Within(InPixels(geometry, Tilted(unfilled, tilt)), {0, geometry.width, 0, geometry.height});
}

Point BeforePerspective(const GeometryParam& geometry, Point point) {
    // The opposite tilt is the exact inverse: a tilt of 0.1 takes 0.5 to 0.5 / 0.95 = 0.5263, and
    // -0.1 takes that to 0.5263 / 1.0526 = 0.5.
    const Place tilt = TiltOf(geometry), place = Tilted(Normalized(geometry, point), {-tilt.x, -tilt.y});
    const PerspectiveFill fill = PerspectiveFillFor(tilt);
    const Place filled = {place.x * fill.scale + fill.offset.x, place.y * fill.scale + fill.offset.y};
    return Within(InPixels(geometry, filled), BackwardBounds(geometry));
}

double FitScale(const GeometryParam& geometry) {
    return switches.isScale ? RotationFitScale(geometry.width, geometry.height, RadiansOf(geometry.rotation))
                            : 1;
}

Point AfterRotation(const GeometryParam& geometry, Point point) {
    const RotationCanvas canvas = CanvasOf(geometry);
    // The sums are formed in double, so that a point near the limits of 32 bits is cut off by
    // WholePixel and doesn't overflow.
    if (!IsSet(geometry.rotation))
        return {WholePixel(double(point.x) + canvas.marginX), WholePixel(double(point.y) + canvas.marginY)};
    // The shift makes the centre a whole pixel, 2000 for a width of 4001. BeforeRotation has to
    // use the same centre to undo this turn.
    const double x = geometry.width >> 1, y = geometry.height >> 1, scale = FitScale(geometry);
    const Place turned = TurnedBack({point.x - x, point.y - y}, -RadiansOf(geometry.rotation));
    // The added half makes the truncation in WholePixel round positive places to the nearest
    // pixel.
    return Whole(turned.x / scale + x + canvas.marginX + 0.5, turned.y / scale + y + canvas.marginY + 0.5);
}

Point BeforeRotation(const GeometryParam& geometry, Point point) {
    const RotationCanvas canvas = CanvasOf(geometry);
    const Place place = {double(point.x) - canvas.marginX, double(point.y) - canvas.marginY};
    // Without a canvas and a turn the point passes unchanged and isn't held within bounds.
    if (!IsSet(geometry.rotation))
        return switches.rotationExt ? Within(Whole(place.x, place.y), BackwardBounds(geometry)) : point;
    const double x = geometry.width >> 1, y = geometry.height >> 1, scale = FitScale(geometry);
    const Place turned = TurnedBack({place.x - x, place.y - y}, RadiansOf(geometry.rotation));
    return Within(Whole(turned.x * scale + x + 0.5, turned.y * scale + y + 0.5), BackwardBounds(geometry));
}

} // namespace

bool IsUsable(const GeometryParam* geometry) {
    return geometry && kSide.Holds(geometry->width) && kSide.Holds(geometry->height) &&
           kSignedPercent.Holds(geometry->distortion) &&
           kSignedPercent.Holds(geometry->perspectiveHorizontal) &&
           kSignedPercent.Holds(geometry->perspectiveVertical) && std::isfinite(geometry->rotation);
}

GeometryParam GeometryOf(const RawContext& context, const RecordValues& record) {
    // Rounds because a fraction such as 0.29 is stored slightly too small as a float, and
    // truncation would make it 28.
    const auto percent = [](float fraction) { return static_cast<int32_t>(std::lround(fraction * 100.0)); };
    // A context whose size is still 0 gets a side of 1, the least that IsUsable accepts.
    return {std::max(context.orientedWidth, 1), std::max(context.orientedHeight, 1),
            percent(record.distortionRate),     percent(record.persHori),
            percent(record.persVert),           record.rotation};
}

Point PointAfterLens(const GeometryParam& geometry, Point point) {
    if (geometry.distortion != 0)
        point = AfterDistortion(geometry, point);
    return HasPerspective(geometry) ? AfterPerspective(geometry, point) : point;
}

Point PointBeforeLens(const GeometryParam& geometry, Point point) {
    if (HasPerspective(geometry))
        point = BeforePerspective(geometry, point);
    return geometry.distortion != 0 ? BeforeDistortion(geometry, point) : point;
}

Point PointAfter(const GeometryParam& geometry, Point point) {
    return AfterRotation(geometry, PointAfterLens(geometry, point));
}

Point PointBefore(const GeometryParam& geometry, Point point) {
    return PointBeforeLens(geometry, BeforeRotation(geometry, point));
}

int32_t WholePixel(double place) {
    return Truncated(place, -kFarOut, kFarOut);
}

double RadiansOf(double degrees) {
    return degrees * kHalfTurn / 180;
}

Place TurnedBack(Place place, double radians) {
    const double cosine = std::cos(radians), sine = std::sin(radians);
    // With y growing downwards, 1, 0 turned by 90 degrees becomes 0, -1, which is up.
    // AfterRotation passes the negated angle, so a positive rotation turns the picture clockwise.
    return {cosine * place.x + sine * place.y, cosine * place.y - sine * place.x};
}

RadialModel::RadialModel(int32_t distortion) {
    const double rate = FractionOf(distortion);
    cubic = rate > 0 ? rate * 0.25 * 0.5 : rate * 0.2f * 0.1f;
    square = rate > 0 ? rate * 0.25 * 0.5 : rate * 0.2f * 0.9f;
    // The three add up to 1, which keeps radius 1 in place. An amount of 100 gives 0.125, 0.125
    // and 0.75; -100 gives -0.02, -0.18 and 1.2.
    linear = 1 - cubic - square;
}

double RadialModel::CorrectedRadius(double source, double limit) const {
    // The source's radius goes in negated, as the constant term of a cubic that has to come to 0.
    return SolveCubicBisection(cubic, square, linear, -source, limit);
}

bool HasPerspective(const GeometryParam& geometry) {
    return geometry.perspectiveHorizontal != 0 || geometry.perspectiveVertical != 0;
}

Place TiltOf(const GeometryParam& geometry) {
    const auto tilt = [](int32_t percent) {
        // An amount of 100 gives 0.364 / 2.747 = 0.132. Even at a corner of the frame with both
        // amounts at 100, the divisor in Tilted is thus still about 0.735, well away from 0.
        return std::tan(FractionOf(percent) * kTiltPerUnit) / std::tan(kViewAngle);
    };
    return {tilt(geometry.perspectiveHorizontal), tilt(geometry.perspectiveVertical)};
}

Place Tilted(Place place, Place tilt) {
    const double factor = 1 / (1 - tilt.x * place.x - tilt.y * place.y);
    return {place.x * factor, place.y * factor};
}

} // namespace raw
