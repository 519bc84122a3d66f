/*
 * Fits a natural cubic spline by solving for the second derivative at each point, then evaluates
 * it by blending the two neighbours of x. The constructor does not check its points, so they must
 * meet the conditions of Accepts: it and At both divide by the distance between neighbours.
 */
#include "raw/core/color/spline.h"

#include "raw/core/context/basics.h"

#include <algorithm>
#include <cmath>

namespace raw {

bool NaturalSpline::Accepts(const std::vector<Point>& points) {
    for (size_t i = 0; i < points.size(); ++i) {
        if (!std::isfinite(points[i].x) || !std::isfinite(points[i].y))
            return false;
        // The difference is signed, so points out of order are refused along with duplicates.
        if (i > 0 && points[i].x - points[i - 1].x < kNegligible)
            return false;
    }
    return points.size() >= 2;
}

// The bends solve a tridiagonal system: one sweep down, one back.
NaturalSpline::NaturalSpline(std::vector<Point> acceptedPoints)
    : points_(std::move(acceptedPoints)), bends_(points_.size()) {
    std::vector<double> upper(points_.size());
    // The two end points are left out and keep a bend of 0, which makes the spline natural. With
    // just two points the result is a straight line.
    for (size_t i = 1; i + 1 < points_.size(); ++i) {
        const double before = points_[i].x - points_[i - 1].x;
        const double after = points_[i + 1].x - points_[i].x;
        const double turn =
            (points_[i + 1].y - points_[i].y) / after - (points_[i].y - points_[i - 1].y) / before;
        const double pivot = 2 * (before + after) - before * upper[i - 1];
        upper[i] = after / pivot;
        bends_[i] = (6 * turn - before * bends_[i - 1]) / pivot;
    }
    // Runs from right to left, because each bend needs the finished one after it.
    for (size_t i = points_.size() - 2; i > 0; --i)
        bends_[i] -= upper[i] * bends_[i + 1];
}

double NaturalSpline::At(double x) const {
    x = std::clamp(x, points_.front().x, points_.back().x);
    // The search leaves out the first and last points, so i stays between 1 and the last index and
    // i - 1 exists even when x is the first point.
    const auto right = std::partition_point(points_.begin() + 1, points_.end() - 1,
                                            [x](const Point& point) { return point.x < x; });
    const size_t i = right - points_.begin();
    const double width = points_[i].x - points_[i - 1].x;
    const double t = (x - points_[i - 1].x) / width;
    const double s = 1 - t;
    return s * points_[i - 1].y + t * points_[i].y +
           ((s * s * s - s) * bends_[i - 1] + (t * t * t - t) * bends_[i]) * width * width / 6;
}

} // namespace raw
