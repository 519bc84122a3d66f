// Private: the models that relate a picture to its neighbour, and the linear algebra under them.
#pragma once

#include "stitch/session/geometry.h"
#include "stitch/session/session.h"

#include <array>
#include <span>
#include <vector>

POINT ToPixel(double x, double y);

// Where a pixel of one picture lands in another through a rotation of rays; whole pixels, each rounded by
// adding 0.5 and cutting. The focal length and the centres are in pixels of the level at work.
POINT ProjectThroughRotation(const Matrix3d& rotation, double focal, const POINT& pixel,
                             const PlanePoint& targetCentre, const PlanePoint& sourceCentre);

// Whether two points lie as near as true matches miss each other: within four pixels.
bool AreNear(const POINT& a, const POINT& b);

// Whether a rotation carries each of a link's two points near the other: towards the edge of a wide view,
// where few pixels are a small angle, one way alone would let false ones pass.
bool AgreeThroughRotation(const LinkPoint& point, const Matrix3d& rotation, double focal,
                          const PlanePoint& centre, const PlanePoint& neighbourCentre);

// The middle of a picture's pixels at a level.
PlanePoint PictureCentre(const ImageEntry& entry, int level);

// Where a pixel of the neighbour lies in the picture, both at a level, by their transform.
POINT PlaceInPicture(const StitchSession& session, const GridPair& pair, int level, POINT inNeighbour);

// The direction in which a matrix without negative eigenvalues stretches most, of any length.
using SymmetricMatrix = std::array<std::array<double, 4>, 4>;
std::array<double, 4> MainDirection(const SymmetricMatrix& matrix);

// The rotation that carries the b rays to the a rays (unit vectors, at least three), leaving out up to two
// pairs that disagree with the rest.
Matrix3d FitRotationRobust(const std::vector<Vector3d>& a, const std::vector<Vector3d>& b);

// The same for the rays of points. The focal length and the centres are in pixels of the points' level.
Matrix3d FitRotation(std::span<const LinkPoint> points, const PlanePoint& centreA, const PlanePoint& centreB,
                     double focal);

// A turn and a shift in the picture plane.
Matrix3d FitPlanarRigid(std::span<const LinkPoint> points);

// Whether three points lie within about a pixel of one line, in this picture.
bool AreInLine(const LinkPoint& a, const LinkPoint& b, const LinkPoint& c);
