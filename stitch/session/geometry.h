// Private: rotations, and the way between a picture, space and the canvas.
//
// A camera looks along -z. A picture point is given from the picture's centre: x grows with the column, y
// with the stored row, so the ray of a point is (x, y, -f) with the focal length f in the same pixels.
// Azimuths start at -z and grow towards +x (towards +y on the cylinder of a column).
#pragma once

#include <cmath>
#include <optional>

struct Vector3d {
    double x = 0, y = 0, z = 0;

    Vector3d operator+(const Vector3d& b) const { return {x + b.x, y + b.y, z + b.z}; }
    Vector3d operator-(const Vector3d& b) const { return {x - b.x, y - b.y, z - b.z}; }
    Vector3d operator-() const { return {-x, -y, -z}; }
    Vector3d operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
};

inline double Dot(const Vector3d& a, const Vector3d& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

inline Vector3d Cross(const Vector3d& a, const Vector3d& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline double Length(const Vector3d& v) {
    return std::sqrt(Dot(v, v));
}

// A vector without length stays as it is.
inline Vector3d Normalize(const Vector3d& v) {
    const double length = Length(v);
    return length > 0 ? Vector3d{v.x / length, v.y / length, v.z / length} : v;
}

struct AxisAngle {
    Vector3d axis;
    double angle = 0;
};

struct Matrix3d {
    double m00 = 0, m01 = 0, m02 = 0;
    double m10 = 0, m11 = 0, m12 = 0;
    double m20 = 0, m21 = 0, m22 = 0;

    static Matrix3d Identity() { return {1, 0, 0, 0, 1, 0, 0, 0, 1}; }
    static Matrix3d FromColumns(const Vector3d& a, const Vector3d& b, const Vector3d& c) {
        return {a.x, b.x, c.x, a.y, b.y, c.y, a.z, b.z, c.z};
    }
    // The right-handed rotation about a unit axis.
    static Matrix3d FromAxisAngle(const Vector3d& axis, double angle);
    // None when the matrix is no rotation. An angle above a quarter of pi comes back as 0: a larger
    // correction would be a wrong match, not a drift.
    std::optional<AxisAngle> ToAxisAngle() const;

    Vector3d Column(int index) const {
        return index == 0   ? Vector3d{m00, m10, m20}
               : index == 1 ? Vector3d{m01, m11, m21}
                            : Vector3d{m02, m12, m22};
    }
    Matrix3d Transposed() const { return {m00, m10, m20, m01, m11, m21, m02, m12, m22}; }
    // Turns the sum of several predictions of one rotation into a rotation.
    void Orthonormalize();

    Vector3d operator*(const Vector3d& v) const {
        return {m00 * v.x + m01 * v.y + m02 * v.z, m10 * v.x + m11 * v.y + m12 * v.z,
                m20 * v.x + m21 * v.y + m22 * v.z};
    }
    Matrix3d operator*(const Matrix3d& b) const {
        return FromColumns(*this * b.Column(0), *this * b.Column(1), *this * b.Column(2));
    }
    Matrix3d operator+(const Matrix3d& b) const {
        return FromColumns(Column(0) + b.Column(0), Column(1) + b.Column(1), Column(2) + b.Column(2));
    }
};

// The vector that the matrix carries to `result`; none when it carries others there too.
std::optional<Vector3d> Solve(const Matrix3d& m, const Vector3d& result);

struct PlanePoint {
    double x = 0, y = 0;
};

enum ProjectionKind { kProjectionCylinder = 1, kProjectionSphere = 2, kProjectionPlanar = 3 };

// Maps between picture coordinates, space and the canvas of one panorama. The radius and the focal length are
// in pixels of the level at work. A planar panorama has no curved canvas, and needs none of this.
class ProjectionMapper {
public:
    // In a column the cylinder lies on its side, about the x axis.
    ProjectionMapper(bool column, int kind) : column_(column), kind_(kind) {}

    Vector3d PlaneToWorld(const PlanePoint& canvas, double radius) const;
    PlanePoint WorldToPlane(const Vector3d& world, double radius) const;
    PlanePoint ImageToPlane(const PlanePoint& image, double focal, const Matrix3d& placement,
                            double radius) const;

private:
    bool column_;
    int kind_;
};
