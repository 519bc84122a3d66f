// Private to raw/. The smooth curve through the points of a tone curve.
#pragma once

#include <vector>

namespace raw {

// A natural cubic spline.
class NaturalSpline {
public:
    struct Point {
        double x, y;
    };

    // At least two finite points, each clearly to the right of the one before.
    static bool Accepts(const std::vector<Point>& points);
    explicit NaturalSpline(std::vector<Point> acceptedPoints);

    // Outside the points, the value of the nearest.
    double At(double x) const;

private:
    std::vector<Point> points_;
    std::vector<double> bends_; // second derivatives
};

} // namespace raw
