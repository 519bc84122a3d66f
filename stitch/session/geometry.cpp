/*
 * Does the rotation arithmetic and carries points between a picture, space and a curved canvas.
 * ImageToPlane turns a picture point into a ray, stretches it to the surface of the given radius
 * and hands it to WorldToPlane; PlaneToWorld goes the other way. Canvas coordinates are arc
 * lengths, angle times radius, so both ways need the same radius.
 */
#include "stitch/session/geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

Matrix3d Matrix3d::FromAxisAngle(const Vector3d& n, double angle) {
    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    return {c + t * n.x * n.x,       t * n.x * n.y - s * n.z, t * n.x * n.z + s * n.y,
            t * n.x * n.y + s * n.z, c + t * n.y * n.y,       t * n.y * n.z - s * n.x,
            t * n.x * n.z - s * n.y, t * n.y * n.z + s * n.x, c + t * n.z * n.z};
}

std::optional<AxisAngle> Matrix3d::ToAxisAngle() const {
    constexpr double kTolerance = 1e-8;
    // The diagonal of a rotation adds up to 1 + 2 cos(angle).
    const double cosine = (m00 + m11 + m22 - 1) / 2;
    if (!(std::abs(cosine) - 1 <= kTolerance)) // also refuses what is no number
        return std::nullopt;
    // At no turn and at half a turn the sine below vanishes and gives no axis, so both come back
    // as angle 0 about x.
    if (std::abs(cosine - 1) <= kTolerance || std::abs(cosine + 1) <= kTolerance)
        return AxisAngle{{1, 0, 0}, 0};
    const double angle = std::acos(cosine);
    // Mirrored elements of a rotation differ by 2 sin(angle) times the axis.
    const Vector3d axis = Vector3d{m21 - m12, m02 - m20, m10 - m01} * (1 / (2 * std::sin(angle)));
    return AxisAngle{Normalize(axis), angle > pi / 4 ? 0 : angle};
}

void Matrix3d::Orthonormalize() {
    Vector3d c0 = Normalize(Column(0)), c1 = Normalize(Column(1)), c2 = Normalize(Column(2));
    for (int i = 0; i < 20; i++) {
        // Each column moves a fifth of the way towards the normal of the other two. All three are
        // worked out from the old columns before one is replaced, so none is favoured.
        const Vector3d n0 = Normalize(Cross(c1, c2)) * 0.2 + c0 * 0.8;
        const Vector3d n1 = Normalize(Cross(c2, c0)) * 0.2 + c1 * 0.8;
        const Vector3d n2 = Normalize(Cross(c0, c1)) * 0.2 + c2 * 0.8;
        c0 = Normalize(n0);
        c1 = Normalize(n1);
        c2 = Normalize(n2);
    }
    // The rounds only come close to right angles; these two products settle them, with c0 kept as
    // it is.
    c2 = Cross(c0, c1);
    c1 = Cross(c2, c0);
    *this = FromColumns(c0, c1, c2);
}

std::optional<Vector3d> Solve(const Matrix3d& m, const Vector3d& result) {
    const Vector3d a = m.Column(0), b = m.Column(1), c = m.Column(2), bc = Cross(b, c);
    const double volume = Dot(a, bc);
    // Measured against the lengths of the columns, so their scale doesn't matter. A zero column or
    // a NaN fails the comparison and is refused too.
    if (!(std::abs(volume) > 1e-14 * Length(a) * Length(b) * Length(c)))
        return std::nullopt;
    return Vector3d{Dot(result, bc), Dot(a, Cross(result, c)), Dot(a, Cross(b, result))} * (1 / volume);
}

// From -z towards the given side, 0 up to a full turn.
static double Azimuth(double side, double z) {
    const double distance = std::hypot(side, z);
    if (distance <= 0) // a pole has every azimuth
        return 0;
    // Rounding can push the quotient just past 1, where acos gives NaN.
    const double angle = std::acos(std::clamp(-z / distance, -1.0, 1.0));
    // acos covers half a turn only: side -50 and z -50 give pi / 4, which becomes 1.75 pi.
    return side < 0 ? 2 * pi - angle : angle;
}

Vector3d ProjectionMapper::PlaneToWorld(const PlanePoint& canvas, double radius) const {
    const double x = canvas.x / radius, y = canvas.y / radius;
    if (kind_ == kProjectionSphere)
        return Vector3d{std::sin(x) * std::cos(y), std::sin(y), -std::cos(x) * std::cos(y)} * radius;
    return column_ ? Vector3d{canvas.x, radius * std::sin(y), -radius * std::cos(y)}
                   : Vector3d{radius * std::sin(x), canvas.y, -radius * std::cos(x)};
}

PlanePoint ProjectionMapper::WorldToPlane(const Vector3d& v, double radius) const {
    if (kind_ == kProjectionSphere) {
        const double r = Length(v);
        // Here the vector's own length is the radius, not the argument.
        return {Azimuth(v.x, v.z) * r, std::atan2(v.y, std::hypot(v.x, v.z)) * r};
    }
    return column_ ? PlanePoint{v.x, Azimuth(v.y, v.z) * radius}
                   : PlanePoint{Azimuth(v.x, v.z) * radius, v.y};
}

PlanePoint ProjectionMapper::ImageToPlane(const PlanePoint& image, double focal, const Matrix3d& placement,
                                          double radius) const {
    constexpr double kNearAxis = 0.01;
    Vector3d v = placement * Vector3d{image.x, image.y, -focal};
    // A reference into v: writing it below bends the ray itself.
    double& side = column_ ? v.y : v.x;
    double distance = kind_ == kProjectionSphere ? Length(v) : std::hypot(side, v.z);
    // A ray along the cylinder's axis has no direction across it, and dividing by its distance
    // would blow up. It is made to point to the side, a quarter of a turn from -z.
    if (distance < kNearAxis) {
        side = distance = kNearAxis;
        v.z = 0;
    }
    return WorldToPlane(v * (radius / distance), radius);
}
