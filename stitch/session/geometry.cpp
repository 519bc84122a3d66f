#include "stitch/session/geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

double Dot(const Vector3d& a, const Vector3d& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

Vector3d Cross(const Vector3d& a, const Vector3d& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

double Length(const Vector3d& v) {
    return std::sqrt(Dot(v, v));
}

Vector3d Normalize(const Vector3d& v) {
    const double length = Length(v);
    return length > 0 ? Vector3d{v.x / length, v.y / length, v.z / length} : v;
}

Matrix3d Matrix3d::Identity() {
    return {1, 0, 0, 0, 1, 0, 0, 0, 1};
}

Matrix3d Matrix3d::FromColumns(const Vector3d& a, const Vector3d& b, const Vector3d& c) {
    return {a.x, b.x, c.x, a.y, b.y, c.y, a.z, b.z, c.z};
}

Matrix3d Matrix3d::FromAxisAngle(const Vector3d& n, double angle) {
    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    return {c + t * n.x * n.x,       t * n.x * n.y - s * n.z, t * n.x * n.z + s * n.y,
            t * n.x * n.y + s * n.z, c + t * n.y * n.y,       t * n.y * n.z - s * n.x,
            t * n.x * n.z - s * n.y, t * n.y * n.z + s * n.x, c + t * n.z * n.z};
}

std::optional<AxisAngle> Matrix3d::ToAxisAngle() const {
    constexpr double kTolerance = 1e-8;
    const double cosine = (m00 + m11 + m22 - 1) / 2;
    if (!(std::abs(cosine) - 1 <= kTolerance)) // also refuses what is no number
        return std::nullopt;
    if (std::abs(cosine - 1) <= kTolerance || std::abs(cosine + 1) <= kTolerance)
        return AxisAngle{{1, 0, 0}, 0};
    const double angle = std::acos(cosine);
    const Vector3d axis = Vector3d{m21 - m12, m02 - m20, m10 - m01} * (1 / (2 * std::sin(angle)));
    return AxisAngle{Normalize(axis), angle > pi / 4 ? 0 : angle};
}

Vector3d Matrix3d::Column(int index) const {
    switch (index) {
    case 0:
        return {m00, m10, m20};
    case 1:
        return {m01, m11, m21};
    default:
        return {m02, m12, m22};
    }
}

Matrix3d Matrix3d::Transposed() const {
    return {m00, m10, m20, m01, m11, m21, m02, m12, m22};
}

void Matrix3d::ClampEntries(bool planar) {
    for (double* entry : {&m00, &m01, &m10, &m11})
        *entry = std::clamp(*entry, -1.0, 1.0);
    if (!planar)
        for (double* entry : {&m02, &m12, &m20, &m21, &m22})
            *entry = std::clamp(*entry, -1.0, 1.0);
}

void Matrix3d::Orthonormalize() {
    Vector3d c0 = Normalize(Column(0)), c1 = Normalize(Column(1)), c2 = Normalize(Column(2));
    for (int i = 0; i < 20; i++) {
        const Vector3d n0 = Normalize(Cross(c1, c2)) * 0.2 + c0 * 0.8;
        const Vector3d n1 = Normalize(Cross(c2, c0)) * 0.2 + c1 * 0.8;
        const Vector3d n2 = Normalize(Cross(c0, c1)) * 0.2 + c2 * 0.8;
        c0 = Normalize(n0);
        c1 = Normalize(n1);
        c2 = Normalize(n2);
    }
    c2 = Cross(c0, c1);
    c1 = Cross(c2, c0);
    *this = FromColumns(c0, c1, c2);
}

Matrix3d operator*(const Matrix3d& a, const Matrix3d& b) {
    return {a.m00 * b.m00 + a.m01 * b.m10 + a.m02 * b.m20, a.m00 * b.m01 + a.m01 * b.m11 + a.m02 * b.m21,
            a.m00 * b.m02 + a.m01 * b.m12 + a.m02 * b.m22, a.m10 * b.m00 + a.m11 * b.m10 + a.m12 * b.m20,
            a.m10 * b.m01 + a.m11 * b.m11 + a.m12 * b.m21, a.m10 * b.m02 + a.m11 * b.m12 + a.m12 * b.m22,
            a.m20 * b.m00 + a.m21 * b.m10 + a.m22 * b.m20, a.m20 * b.m01 + a.m21 * b.m11 + a.m22 * b.m21,
            a.m20 * b.m02 + a.m21 * b.m12 + a.m22 * b.m22};
}

Matrix3d operator+(const Matrix3d& a, const Matrix3d& b) {
    return {a.m00 + b.m00, a.m01 + b.m01, a.m02 + b.m02, a.m10 + b.m10, a.m11 + b.m11,
            a.m12 + b.m12, a.m20 + b.m20, a.m21 + b.m21, a.m22 + b.m22};
}

Vector3d operator*(const Matrix3d& m, const Vector3d& v) {
    return {m.m00 * v.x + m.m01 * v.y + m.m02 * v.z, m.m10 * v.x + m.m11 * v.y + m.m12 * v.z,
            m.m20 * v.x + m.m21 * v.y + m.m22 * v.z};
}

// From -z towards the given side, 0 up to a full turn; d is the distance from the axis of the turn.
static double Azimuth(double side, double z, double d) {
    if (d <= 0) // a pole has every azimuth
        return 0;
    const double angle = std::acos(std::clamp(-z / d, -1.0, 1.0));
    return side < 0 ? 2 * pi - angle : angle;
}

Vector3d ProjectionMapper::PlaneToWorld(const PlanePoint& canvas, double radius) const {
    if (kind_ == kProjectionSphere) {
        const double theta = canvas.x / radius, phi = canvas.y / radius;
        return Vector3d{std::sin(theta) * std::cos(phi), std::sin(phi), -std::cos(theta) * std::cos(phi)} *
               radius;
    }
    if (kind_ != kProjectionCylinder)
        return {canvas.x, canvas.y, -radius};
    if (column_)
        return {canvas.x, radius * std::sin(canvas.y / radius), -radius * std::cos(canvas.y / radius)};
    return {radius * std::sin(canvas.x / radius), canvas.y, -radius * std::cos(canvas.x / radius)};
}

PlanePoint ProjectionMapper::WorldToPlane(const Vector3d& v, double radius) const {
    if (kind_ == kProjectionSphere) {
        const double r = Length(v), d = std::hypot(v.x, v.z);
        return {Azimuth(v.x, v.z, d) * r, std::atan2(v.y, d) * r};
    }
    if (kind_ != kProjectionCylinder)
        return {v.x, v.y};
    if (column_)
        return {v.x, Azimuth(v.y, v.z, std::hypot(v.y, v.z)) * radius};
    return {Azimuth(v.x, v.z, std::hypot(v.x, v.z)) * radius, v.y};
}

Vector3d ProjectionMapper::ImageToWorld(const PlanePoint& image, double focal, const Matrix3d& placement) {
    return placement * Vector3d{image.x, image.y, -focal};
}

PlanePoint ProjectionMapper::WorldToImage(const Vector3d& world, double focal, const Matrix3d& placement) {
    const Vector3d u = placement.Transposed() * world;
    return {-focal * u.x / u.z, -focal * u.y / u.z};
}

PlanePoint ProjectionMapper::ImageToPlane(const PlanePoint& image, double focal, const Matrix3d& placement,
                                          double radius) const {
    if (kind_ != kProjectionCylinder && kind_ != kProjectionSphere)
        return image;
    constexpr double kNearAxis = 0.01;
    Vector3d v = ImageToWorld(image, focal, placement);
    double distance = 0;
    if (kind_ == kProjectionSphere) {
        distance = Length(v);
        if (distance < kNearAxis) {
            distance = kNearAxis;
            v = {0, kNearAxis, 0};
        }
    } else {
        double& side = column_ ? v.y : v.x;
        distance = std::hypot(side, v.z);
        if (distance < kNearAxis) {
            side = distance = kNearAxis;
            v.z = 0;
        }
    }
    return WorldToPlane(v * (radius / distance), radius);
}

PlanePoint ProjectionMapper::PlaneToImage(const PlanePoint& canvas, double radius, double focal,
                                          const Matrix3d& placement) const {
    return WorldToImage(PlaneToWorld(canvas, radius), focal, placement);
}
