// Private: rotations, and the way between a picture, space and the canvas.
//
// A camera looks along -z. A picture point is given from the picture's centre: x grows with the column, y
// with the stored row, so the ray of a point is (x, y, -f) with the focal length f in the same pixels.
// Azimuths start at -z and grow towards +x (towards +y on the cylinder of a column).
#pragma once

#include <optional>

struct Vector3d {
    double x = 0, y = 0, z = 0;

    Vector3d operator+(const Vector3d& b) const { return {x + b.x, y + b.y, z + b.z}; }
    Vector3d operator-(const Vector3d& b) const { return {x - b.x, y - b.y, z - b.z}; }
    Vector3d operator-() const { return {-x, -y, -z}; }
    Vector3d operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
};

double Dot(const Vector3d& a, const Vector3d& b);
Vector3d Cross(const Vector3d& a, const Vector3d& b);
double Length(const Vector3d& v);
// A vector without length stays as it is.
Vector3d Normalize(const Vector3d& v);

struct AxisAngle {
    Vector3d axis;
    double angle = 0;
};

struct Matrix3d {
    double m00 = 0, m01 = 0, m02 = 0;
    double m10 = 0, m11 = 0, m12 = 0;
    double m20 = 0, m21 = 0, m22 = 0;

    static Matrix3d Identity();
    static Matrix3d FromColumns(const Vector3d& a, const Vector3d& b, const Vector3d& c);
    // The right-handed rotation about a unit axis.
    static Matrix3d FromAxisAngle(const Vector3d& axis, double angle);
    // None when the matrix is no rotation. An angle above a quarter of pi comes back as 0: a larger
    // correction would be a wrong match, not a drift.
    std::optional<AxisAngle> ToAxisAngle() const;

    Vector3d Column(int index) const;
    Matrix3d Transposed() const;
    // Brings entries that rounding pushed out of -1..1 back; a planar transform keeps its translation.
    void ClampEntries(bool planar);
    // Turns the sum of several predictions of one rotation into a rotation.
    void Orthonormalize();
};

Matrix3d operator*(const Matrix3d& a, const Matrix3d& b);
Matrix3d operator+(const Matrix3d& a, const Matrix3d& b);
Vector3d operator*(const Matrix3d& m, const Vector3d& v);

struct PlanePoint {
    double x = 0, y = 0;
};

enum ProjectionKind { kProjectionCylinder = 1, kProjectionSphere = 2, kProjectionPlanar = 3 };

// Maps between picture coordinates, space and the canvas of one panorama. The radius and the focal length are
// in pixels of the level at work. A planar panorama has no curved canvas: points stay as they are.
class ProjectionMapper {
public:
    // In a column the cylinder lies on its side, about the x axis.
    ProjectionMapper(bool column, int kind) : column_(column), kind_(kind) {}

    Vector3d PlaneToWorld(const PlanePoint& canvas, double radius) const;
    PlanePoint WorldToPlane(const Vector3d& world, double radius) const;
    PlanePoint ImageToPlane(const PlanePoint& image, double focal, const Matrix3d& placement,
                            double radius) const;
    PlanePoint PlaneToImage(const PlanePoint& canvas, double radius, double focal,
                            const Matrix3d& placement) const;

    static Vector3d ImageToWorld(const PlanePoint& image, double focal, const Matrix3d& placement);
    static PlanePoint WorldToImage(const Vector3d& world, double focal, const Matrix3d& placement);

private:
    bool column_;
    int kind_;
};
