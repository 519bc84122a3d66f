// Finds the focal length from the matched points.
#include "platform/parallel.h"
#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The position is taken from the picture's centre, and the length includes the focal length as
// depth.
struct Ray {
    double x, y, length;
};

// The law of cosines. Both ends lie at the same depth, so their distance needs only x and y. At
// focal length 100 the points 0 and 100 on the x axis have lengths 100 and 141.4, which gives a
// cosine of 0.707 and 45 degrees. Rounding can push the cosine of equal rays past 1, where acos
// gives no number; hence the clamp.
double Angle(const Ray& a, const Ray& b) {
    const double dx = a.x - b.x, dy = a.y - b.y;
    const double cosine =
        (a.length * a.length + b.length * b.length - (dx * dx + dy * dy)) / (2 * a.length * b.length);
    return std::acos(std::clamp(cosine, -1.0, 1.0));
}

// With the right focal length any two points are as far apart in one picture as in the other.
double PairCost(const GridPair& pair, int level, double focal) {
    const PlanePoint centreA = PictureCentre(*pair.picture, level);
    const PlanePoint centreB = PictureCentre(*pair.neighbour, level);
    const auto ray = [&](double x, double y) { return Ray{x, y, std::sqrt(x * x + y * y + focal * focal)}; };
    std::vector<Ray> a, b;
    for (const LinkPoint& p : pair.Link().points) {
        a.push_back(ray(p.x - centreA.x, p.y - centreA.y));
        b.push_back(ray(p.neighbourX - centreB.x, p.neighbourY - centreB.y));
    }
    double cost = 0;
    // Each two points are compared once. Angles shrink as the focal length grows, so their bare
    // differences would favour the longest; the lengths bring them back to about pixels.
    for (size_t i = 0; i < a.size(); ++i)
        for (size_t j = i + 1; j < a.size(); ++j)
            cost += std::fabs(Angle(a[i], a[j]) - Angle(b[i], b[j])) *
                    (a[i].length + a[j].length + b[i].length + b[j].length);
    return cost;
}

// Golden section; all lengths are in pixels of the level.
double SearchFocalLength(const std::vector<GridPair>& pairs, int level, double largestSide) {
    std::vector<double> costs(pairs.size());
    const auto layoutCost = [&](double focal) {
        // Each task writes only its own cost, and the sum is taken afterwards in order, so it
        // doesn't vary with the threads.
        ParallelFor(int(pairs.size()), [&](int i) { costs[i] = PairCost(pairs[i], level, focal); });
        double sum = 0;
        for (double cost : costs)
            sum += cost;
        return sum;
    };
    const double lowest = 0.5 * largestSide;
    double a = lowest, b = 5 * largestSide;
    // For a side of 1000 the range is 500 to 5000, and the first two places are 2219 and 3281.
    const double step = (b - a) * (std::sqrt(5.0) * 0.5 - 0.5);
    double x1 = b - step, x2 = a + step;
    double cost1 = layoutCost(x1), cost2 = layoutCost(x2);
    while (x2 - x1 > 0.1) {
        // The part beyond the dearer place is cut off, and the other place is used again, so a
        // round costs one evaluation. If 3281 is dearer it becomes `b`, 2219 becomes `x2`, and the
        // new `x1` is 500 + 3281 - 2219 = 1562. Equal costs, such as 0 without any pairs, cut the
        // lower part and lead to the upper end.
        if (cost2 > cost1) {
            b = x2;
            x2 = x1;
            cost2 = cost1;
            x1 = a + b - x2;
            cost1 = layoutCost(x1);
        } else {
            a = x1;
            x1 = x2;
            cost1 = cost2;
            x2 = a + b - x1;
            cost2 = layoutCost(x2);
        }
    }
    const double middle = (x1 + x2) / 2;
    // At the lower end nothing was found: the pictures hardly turn.
    return middle - lowest < 0.5 ? 5 * largestSide : middle;
}

// The shifts between the pictures of a ring add up to the whole circle.
double RingFocalLength(const std::vector<GridPair>& pairs) {
    // Adds up each pair's mean shift, which gives the circumference: eight shifts of 785.4 make
    // 6283, a radius of 1000. A pair without points adds nothing.
    double around = 0;
    for (const GridPair& pair : pairs) {
        const std::vector<LinkPoint>& points = pair.Link().points;
        for (const LinkPoint& p : points)
            around += double(p.x - p.neighbourX) / double(points.size());
    }
    return around / (2 * std::numbers::pi);
}

} // namespace

void EstimateFocalLength(StitchSession& session, int level) {
    if (session.camera.model != kModelRotationEstimated)
        return;
    const double largestSide = std::max(session.largestWidth, session.largestHeight);
    // The points are in pixels of the level, the result in those of the full picture. At level 2 a
    // side of 4000 is searched as 1000, and 1200 found there becomes 4800.
    const double scale = 1 << level;
    const std::vector<GridPair> pairs = session.grid.Pairs();
    const double focal = session.grid.mode == kLayoutRing
                             ? RingFocalLength(pairs)
                             : SearchFocalLength(pairs, level, largestSide / scale);
    // The ring's result has no bounds of its own, so it needs the clamp most.
    session.camera.focalLength = std::clamp(focal * scale, 0.5 * largestSide, 5 * largestSide);
}
