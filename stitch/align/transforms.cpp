#include "stitch/align/transforms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

constexpr int kMaximumSweeps = 30;

int ToPixel(double value) {
    return int(std::clamp(value, -1e9, 1e9));
}

// a += factor * u * v transposed
void AddProduct(Matrix3d& a, const Vector3d& u, const Vector3d& v, double factor = 1) {
    const Vector3d w = u * factor;
    a.m00 += w.x * v.x, a.m01 += w.x * v.y, a.m02 += w.x * v.z;
    a.m10 += w.y * v.x, a.m11 += w.y * v.y, a.m12 += w.y * v.z;
    a.m20 += w.z * v.x, a.m21 += w.z * v.y, a.m22 += w.z * v.z;
}

// The rotation that carries the b rays to the a rays best, from the sum of their products.
bool RotationFrom(const Matrix3d& products, Matrix3d& rotation) {
    SingularValues parts;
    if (!SvdDecompose(products, parts))
        return false;
    rotation = parts.u * parts.v.Transposed();
    const Vector3d x = rotation.Column(0), y = rotation.Column(1), z = rotation.Column(2);
    if (Dot(Cross(x, y), z) < 0) {
        // Rays that spread along a line only leave their mirror image open: turn over the weakest direction.
        const int weakest = int(std::min_element(parts.values, parts.values + 3) - parts.values);
        AddProduct(rotation, parts.u.Column(weakest), parts.v.Column(weakest), -2);
    }
    return true;
}

double SquaredError(const Matrix3d& rotation, const Vector3d& a, const Vector3d& b) {
    const Vector3d error = rotation * b - a;
    return Dot(error, error);
}

// The third smallest error tells more than the mean: it does not hear the bad pairs.
double ThirdSmallestError(const Matrix3d& rotation, const std::vector<Vector3d>& a,
                          const std::vector<Vector3d>& b, int without, int alsoWithout) {
    std::array<double, 3> least{HUGE_VAL, HUGE_VAL, HUGE_VAL};
    for (int i = 0; i < int(a.size()); ++i) {
        if (i == without || i == alsoWithout)
            continue;
        double error = SquaredError(rotation, a[i], b[i]);
        for (double& kept : least)
            if (error < kept)
                std::swap(error, kept);
    }
    return least[2];
}

// Solves the symmetric system; false when it is not positive definite.
bool SolveSymmetric(const double m[3][3], const double right[3], double x[3]) {
    double l[3][3] = {};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j <= i; ++j) {
            double sum = m[i][j];
            for (int k = 0; k < j; ++k)
                sum -= l[i][k] * l[j][k];
            if (i != j) {
                l[i][j] = sum / l[j][j];
            } else {
                if (!(sum > 0))
                    return false;
                l[i][i] = std::sqrt(sum);
            }
        }
    for (int i = 0; i < 3; ++i) {
        x[i] = right[i];
        for (int k = 0; k < i; ++k)
            x[i] -= l[i][k] * x[k];
        x[i] /= l[i][i];
    }
    for (int i = 2; i >= 0; --i) {
        for (int k = i + 1; k < 3; ++k)
            x[i] -= l[k][i] * x[k];
        x[i] /= l[i][i];
    }
    return true;
}

double Distance(const POINT& a, const POINT& b) {
    return std::hypot(double(a.x) - b.x, double(a.y) - b.y);
}

} // namespace

PlanePoint PictureCentre(const ImageEntry& entry, int level) {
    const double scale = 1 << level;
    return {(entry.width - 1) * 0.5 / scale, (entry.height - 1) * 0.5 / scale};
}

POINT ProjectThroughRotation(const Matrix3d& rotation, double focal, const POINT& pixel,
                             const PlanePoint& targetCentre, const PlanePoint& sourceCentre) {
    const Vector3d ray = rotation * Vector3d{pixel.x - sourceCentre.x, pixel.y - sourceCentre.y, -focal};
    return {ToPixel(-focal * ray.x / ray.z + targetCentre.x + 0.5),
            ToPixel(-focal * ray.y / ray.z + targetCentre.y + 0.5)};
}

// Turns pairs of columns until all three stand at right angles.
bool SvdDecompose(const Matrix3d& a, SingularValues& result) {
    Vector3d u[3] = {a.Column(0), a.Column(1), a.Column(2)};
    Vector3d v[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const double weight = Dot(u[0], u[0]) + Dot(u[1], u[1]) + Dot(u[2], u[2]);
    bool turned = true;
    for (int sweep = 0; turned; ++sweep) {
        if (sweep == kMaximumSweeps)
            return false;
        turned = false;
        for (int p = 0; p < 2; ++p)
            for (int q = p + 1; q < 3; ++q) {
                const double pp = Dot(u[p], u[p]), qq = Dot(u[q], u[q]), pq = Dot(u[p], u[q]);
                if (!(std::fabs(pq) > 1e-15 * std::sqrt(pp * qq)) || std::min(pp, qq) <= 1e-30 * weight)
                    continue;
                turned = true;
                const double zeta = (qq - pp) / (2 * pq);
                const double t = std::copysign(1.0, zeta) / (std::fabs(zeta) + std::sqrt(1 + zeta * zeta));
                const double c = 1 / std::sqrt(1 + t * t), s = c * t;
                for (Vector3d* columns : {u, v}) {
                    const Vector3d old = columns[p];
                    columns[p] = old * c - columns[q] * s;
                    columns[q] = old * s + columns[q] * c;
                }
            }
    }
    for (int i = 0; i < 3; ++i) {
        result.values[i] = Length(u[i]);
        if (!std::isfinite(result.values[i]))
            return false;
    }
    // A direction without weight is open: it completes the others.
    const double least = 1e-14 * std::sqrt(weight);
    for (int i = 0; i < 3; ++i)
        u[i] = result.values[i] > least ? u[i] * (1 / result.values[i]) : Vector3d{};
    for (int i = 0; i < 3; ++i) {
        if (result.values[i] > least)
            continue;
        const Vector3d &next = u[(i + 1) % 3], &last = u[(i + 2) % 3];
        const Vector3d& known = Length(next) > 0 ? next : last;
        u[i] = Cross(next, last);
        if (Length(u[i]) == 0) // at most one is known: any direction across it will do
            u[i] = Cross(known, std::fabs(known.x) < 0.6 ? Vector3d{1, 0, 0} : Vector3d{0, 1, 0});
        if (Length(u[i]) == 0)
            u[i] = {1, 0, 0};
        u[i] = Normalize(u[i]);
    }
    result.u = Matrix3d::FromColumns(u[0], u[1], u[2]);
    result.v = Matrix3d::FromColumns(v[0], v[1], v[2]);
    return true;
}

bool FitRotationRobust(const std::vector<Vector3d>& a, const std::vector<Vector3d>& b, Matrix3d& rotation) {
    const int count = int(a.size());
    Matrix3d products;
    for (int i = 0; i < count; ++i)
        AddProduct(products, a[i], b[i]);
    if (!RotationFrom(products, rotation))
        return false;
    double least = ThirdSmallestError(rotation, a, b, -1, -1);
    const auto tryWithout = [&](const Matrix3d& rest, int i, int j) {
        Matrix3d candidate;
        if (!RotationFrom(rest, candidate))
            return;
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
    for (int i = 0; i < count && count > 4; ++i)
        tryWithout(without(products, i), i, -1);
    for (int i = 0; i < count && count > 5; ++i) {
        const Matrix3d rest = without(products, i);
        for (int j = i + 1; j < count; ++j)
            tryWithout(without(rest, j), i, j);
    }
    return true;
}

bool FitPlanarRigid(const std::vector<PointPair>& pairs, Matrix3d& transform, double* residual) {
    double angle = 0, shiftX = 0, shiftY = 0;
    const auto place = [&](const POINT& b) {
        const double c = std::cos(angle), s = std::sin(angle);
        return PlanePoint{c * b.x - s * b.y + shiftX, s * b.x + c * b.y + shiftY};
    };
    bool solved = false;
    for (int round = 0; round < 51; ++round) {
        double m[3][3] = {}, right[3] = {}, step[3];
        for (const PointPair& pair : pairs) {
            const PlanePoint at = place(pair.b);
            const double dx = pair.a.x - at.x, dy = pair.a.y - at.y;
            m[0][0] += at.y * at.y + at.x * at.x;
            m[1][0] -= at.y;
            m[2][0] += at.x;
            m[1][1] += 1;
            m[2][2] += 1;
            right[0] += at.x * dy - at.y * dx;
            right[1] += dx;
            right[2] += dy;
        }
        solved = SolveSymmetric(m, right, step);
        if (!solved)
            break;
        angle += step[0];
        shiftX += step[1];
        shiftY += step[2];
    }
    transform = Matrix3d::Identity();
    transform.m00 = transform.m11 = std::cos(angle);
    transform.m10 = std::sin(angle);
    transform.m01 = -transform.m10;
    transform.m02 = shiftX;
    transform.m12 = shiftY;
    if (residual) {
        double sum = 0;
        for (const PointPair& pair : pairs) {
            const PlanePoint at = place(pair.b);
            sum += (at.x - pair.a.x) * (at.x - pair.a.x) + (at.y - pair.a.y) * (at.y - pair.a.y);
        }
        *residual = pairs.empty() ? 0 : sum / double(pairs.size());
    }
    return solved;
}

bool PointsDegenerate(const std::vector<POINT>& points) {
    for (size_t i = 0; i < points.size(); ++i)
        for (size_t j = i + 1; j < points.size(); ++j)
            for (size_t k = j + 1; k < points.size(); ++k) {
                const double a = Distance(points[i], points[j]), b = Distance(points[j], points[k]),
                             c = Distance(points[i], points[k]);
                if (std::fabs(a + b + c - 2 * std::max({a, b, c})) >= 1)
                    return false;
            }
    return true;
}
