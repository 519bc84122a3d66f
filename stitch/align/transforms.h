// Private: the models that relate a picture to its neighbour, and the linear algebra under them.
#pragma once

#include "stitch/session/geometry.h"
#include "stitch/session/session.h"

#include <vector>

struct PointPair {
    POINT a, b; // b is in the neighbour
};

// Where a pixel of one picture lands in another through a rotation of rays; whole pixels, each rounded by
// adding 0.5 and cutting. The focal length and the centres are in pixels of the level at work.
POINT ProjectThroughRotation(const Matrix3d& rotation, double focal, const POINT& pixel,
                             const PlanePoint& targetCentre, const PlanePoint& sourceCentre);

// The middle of a picture's pixels at a level.
PlanePoint PictureCentre(const ImageEntry& entry, int level);

// a = U * diag(values) * V transposed, the values in no particular order. False when it does not converge.
struct SingularValues {
    Matrix3d u, v;
    double values[3] = {};
};
bool SvdDecompose(const Matrix3d& a, SingularValues& result);

// The rotation that carries the b rays to the a rays (unit vectors, at least three), leaving out up to two
// pairs that disagree with the rest; false when nothing could be fitted.
bool FitRotationRobust(const std::vector<Vector3d>& a, const std::vector<Vector3d>& b, Matrix3d& rotation);

// A turn and a shift in the picture plane, and how far off it leaves the points (mean squared distance).
bool FitPlanarRigid(const std::vector<PointPair>& pairs, Matrix3d& transform, double* residual = nullptr);

// Whether every three of the points lie within about a pixel of one line.
bool PointsDegenerate(const std::vector<POINT>& points);
