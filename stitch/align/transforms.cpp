/*
 * Carries pixels of a neighbour into a picture, by a turn of the camera or by a flat shift and
 * turn, and finds such transforms from matched points. For a camera, pixels become rays along
 * negative z, and the summed products of paired rays give a quaternion as the main direction of a
 * symmetric matrix. The robust fit repeats this with one or two pairs left out and keeps the
 * candidate whose third smallest error is least.
 */
#include "stitch/align/transforms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <cstring>
#include <utility>

namespace {

// a += factor * u * v transposed
void AddProduct(Matrix3d& a, const Vector3d& u, const Vector3d& v, double factor = 1) {
    const Vector3d w = u * factor;
    a.m00 += w.x * v.x, a.m01 += w.x * v.y, a.m02 += w.x * v.z;
    a.m10 += w.y * v.x, a.m11 += w.y * v.y, a.m12 += w.y * v.z;
    a.m20 += w.z * v.x, a.m21 += w.z * v.y, a.m22 += w.z * v.z;
}

// The rotation that carries the b rays to the a rays best, from the sum of their products p. As a quaternion
// it is the main direction of this matrix, to which the rays' number is added so that it has no negative one.
Matrix3d RotationFrom(const Matrix3d& p, double count) {
    const auto [w, x, y, z] =
        MainDirection({{{count + p.m00 + p.m11 + p.m22, p.m21 - p.m12, p.m02 - p.m20, p.m10 - p.m01},
                        {p.m21 - p.m12, count + p.m00 - p.m11 - p.m22, p.m01 + p.m10, p.m02 + p.m20},
                        {p.m02 - p.m20, p.m01 + p.m10, count - p.m00 + p.m11 - p.m22, p.m12 + p.m21},
                        {p.m10 - p.m01, p.m02 + p.m20, p.m12 + p.m21, count - p.m00 - p.m11 + p.m22}}});
    const Vector3d axis{x, y, z};
    // A quaternion and its negative mean the same turn, so the sign of the main direction does not
    // matter.
    return Matrix3d::FromAxisAngle(Normalize(axis), 2 * std::atan2(Length(axis), w));
}

// The third smallest error tells more than the mean: it does not hear the bad pairs.
double ThirdSmallestError(const Matrix3d& rotation, const std::vector<Vector3d>& a,
                          const std::vector<Vector3d>& b, int without, int alsoWithout) {
    // With fewer than three rays the result stays infinite, and such a candidate replaces no
    // other.
    std::array<double, 3> least{HUGE_VAL, HUGE_VAL, HUGE_VAL};
    for (int i = 0; i < int(a.size()); ++i) {
        if (i == without || i == alsoWithout)
            continue;
        const Vector3d off = rotation * b[i] - a[i];
        double error = Dot(off, off);
        for (double& kept : least)
            if (error < kept)
                std::swap(error, kept);
    }
    return least[2];
}

} // namespace

PlanePoint PictureCentre(const ImageEntry& entry, int level) {
    const double scale = 1 << level;
    return {(entry.width - 1) * 0.5 / scale, (entry.height - 1) * 0.5 / scale};
}

// Converting a double beyond the range of int is undefined, so it is clamped first. The fraction
// is cut off, and callers that want rounding add a half.
POINT ToPixel(double x, double y) {
    return {int(std::clamp(x, -1e9, 1e9)), int(std::clamp(y, -1e9, 1e9))};
}

POINT ProjectThroughRotation(const Matrix3d& rotation, double focal, const POINT& pixel,
                             const PlanePoint& targetCentre, const PlanePoint& sourceCentre) {
    const Vector3d ray = rotation * Vector3d{pixel.x - sourceCentre.x, pixel.y - sourceCentre.y, -focal};
    return ToPixel(-focal * ray.x / ray.z + targetCentre.x + 0.5,
                   -focal * ray.y / ray.z + targetCentre.y + 0.5);
}

bool AreNear(const POINT& a, const POINT& b) {
    constexpr double kTolerance = 4;
    // Doubles keep the squares from overflowing, as clamped points can lie a thousand million
    // pixels away.
    const double dx = double(a.x) - b.x, dy = double(a.y) - b.y;
    return dx * dx + dy * dy < kTolerance * kTolerance;
}

// Tests both directions because a projection stretches towards the edges: an error that is small
// in one picture can be too large in the other.
bool AgreeThroughRotation(const LinkPoint& point, const Matrix3d& rotation, double focal,
                          const PlanePoint& centre, const PlanePoint& neighbourCentre) {
    const POINT here{point.x, point.y}, there{point.neighbourX, point.neighbourY};
    return AreNear(ProjectThroughRotation(rotation, focal, there, centre, neighbourCentre), here) &&
           AreNear(ProjectThroughRotation(rotation.Transposed(), focal, here, neighbourCentre, centre),
                   there);
}

POINT PlaceInPicture(const StitchSession& session, const GridPair& pair, int level, POINT inNeighbour) {
    const Matrix3d& m = pair.Link().transform;
    // Divides only the shift, since a turn is the same at every size. The level must not be finer
    // than the finest.
    const double scale = 1 << (level - session.finestLevel); // a planar transform is in its pixels
    const auto [x, y] = inNeighbour;
    if (session.IsPlanar())
        return {static_cast<int>(std::floor(m.m00 * x + m.m01 * y + m.m02 / scale + 0.5)),
                static_cast<int>(std::floor(m.m10 * x + m.m11 * y + m.m12 / scale + 0.5))};
    return ProjectThroughRotation(m, session.camera.focalLength / (1 << level), inNeighbour,
                                  PictureCentre(*pair.picture, level), PictureCentre(*pair.neighbour, level));
}

// The matrix must have no negative eigenvalues, as their squares would compete. Each round squares
// them and divides by the square of their sum: 3 and 1 become 9/16 and 1/16, then 0.81 and 0.01.
// Where the two largest are equal, the limit of rounds ends it.
std::array<double, 4> MainDirection(const SymmetricMatrix& matrix) {
    typedef double Row __attribute__((vector_size(32)));
    Row m[4];
    std::memcpy(m, matrix.data(), sizeof m);
    const auto trace = [&] { return m[0][0] + m[1][1] + m[2][2] + m[3][3]; };
    // Squared again and again, it stretches along nothing else. Then its trace is that of its square.
    double rest = 1;
    for (int round = 0; round < 60 && rest > 1e-15; ++round) {
        const double scale = 1 / (trace() * trace());
        Row square[4];
        for (int i = 0; i < 4; ++i) {
            const Row row = scale * m[i];
            square[i] = row[0] * m[0] + row[1] * m[1] + row[2] * m[2] + row[3] * m[3];
        }
        std::memcpy(m, square, sizeof m);
        rest = 1 - trace();
    }
    // By now each row is nearly the direction times one of its own entries. The largest diagonal
    // marks the largest factor, and so a row that does not vanish. Its length is not 1.
    int longest = 0;
    for (int i = 1; i < 4; ++i)
        if (m[i][i] > m[longest][longest])
            longest = i;
    return {m[longest][0], m[longest][1], m[longest][2], m[longest][3]};
}

Matrix3d FitRotationRobust(const std::vector<Vector3d>& a, const std::vector<Vector3d>& b) {
    const int count = int(a.size());
    Matrix3d products;
    for (int i = 0; i < count; ++i)
        AddProduct(products, a[i], b[i]);
    Matrix3d rotation = RotationFrom(products, count);
    double least = ThirdSmallestError(rotation, a, b, -1, -1);
    const auto tryWithout = [&](const Matrix3d& rest, int i, int j) {
        // The full count is still enough to keep the matrix free of negative eigenvalues when
        // fewer rays are in the sum.
        const Matrix3d candidate = RotationFrom(rest, count);
        const double error = ThirdSmallestError(candidate, a, b, i, j);
        if (error < least) {
            least = error;
            rotation = candidate;
        }
    };
    const auto without = [&](Matrix3d rest, int i) {
        AddProduct(rest, a[i], b[i], -1);
        return rest;
    };
    // One pair is left out from five on and two from six on, so at least four remain to judge a
    // candidate by.
    for (int i = 0; i < count && count > 4; ++i) {
        const Matrix3d rest = without(products, i);
        tryWithout(rest, i, -1);
        for (int j = i + 1; j < count && count > 5; ++j)
            tryWithout(without(rest, j), i, j);
    }
    return rotation;
}

Matrix3d FitRotation(std::span<const LinkPoint> points, const PlanePoint& centreA, const PlanePoint& centreB,
                     double focal) {
    std::vector<Vector3d> a, b;
    for (const LinkPoint& p : points) {
        a.push_back(Normalize({p.x - centreA.x, p.y - centreA.y, -focal}));
        b.push_back(Normalize({p.neighbourX - centreB.x, p.neighbourY - centreB.y, -focal}));
    }
    return FitRotationRobust(a, b);
}

Matrix3d FitPlanarRigid(std::span<const LinkPoint> points) {
    using Complex = std::complex<double>; // turned by a product, shifted by a sum
    Complex here, there, turn;
    for (const LinkPoint& p : points) {
        here += Complex(p.x, p.y) / double(points.size());
        there += Complex(p.neighbourX, p.neighbourY) / double(points.size());
    }
    // The angle of this sum is the best turn by least squares. Its length is dropped, so the
    // pictures are not scaled. Without points the result is the identity.
    for (const LinkPoint& p : points)
        turn += (Complex(p.x, p.y) - here) * std::conj(Complex(p.neighbourX, p.neighbourY) - there);
    turn = std::polar(1.0, std::arg(turn));
    const Complex shift = here - turn * there;
    return {turn.real(), -turn.imag(), shift.real(), turn.imag(), turn.real(), shift.imag(), 0, 0, 1};
}

bool AreInLine(const LinkPoint& a, const LinkPoint& b, const LinkPoint& c) {
    const auto distance = [](const LinkPoint& p, const LinkPoint& q) {
        return std::hypot(double(p.x) - q.x, double(p.y) - q.y);
    };
    const double ab = distance(a, b), bc = distance(b, c), ca = distance(c, a);
    // The two shorter sides together exceed the longest by less than a pixel. Points that coincide
    // count as a line, too.
    return ab + bc + ca - 2 * std::max({ab, bc, ca}) < 1;
}
