// Elliptic arcs between two points, cut into quadratic curves of at most 45 degrees.
#include "drw/geometry/matrices.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kTangent = 0.41421356; // of 22.5 degrees
constexpr double kHalfRoot = 0.70710678;

// The unit circle from (1, 0) round: control and end point of each eighth.
constexpr DrawPoint kCircle[17] = {{1, 0},  {1, kTangent},   {kHalfRoot, kHalfRoot},   {kTangent, 1},
                                   {0, 1},  {-kTangent, 1},  {-kHalfRoot, kHalfRoot},  {-1, kTangent},
                                   {-1, 0}, {-1, -kTangent}, {-kHalfRoot, -kHalfRoot}, {-kTangent, -1},
                                   {0, -1}, {kTangent, -1},  {kHalfRoot, -kHalfRoot},  {1, -kTangent},
                                   {1, 0}};

// 1 to 8; the positive x axis belongs to the last.
int32_t EighthOf(DrawPoint p) {
    const bool steep = std::abs(p.y) > std::abs(p.x);
    if (p.y > 0)
        return p.x > 0 ? 1 + steep : 4 - steep;
    return p.x > 0 ? 8 - steep : 5 + steep;
}

DrawPoint Rotated(DrawPoint p, double cosine, double sine) {
    return {p.x * cosine - p.y * sine, p.x * sine + p.y * cosine};
}

double Radians(double degrees) {
    return degrees * 3.14159265358979323846 / 180;
}

} // namespace

DrawPoint drwGetEllipseCenter(double x0, double y0, double rx, double ry, double degrees, int32_t largeArc,
                              int32_t sweep, double x1, double y1) {
    if ((rx <= 0 && ry <= 0) || (x0 == x1 && y0 == y1))
        return {0, 0};
    if (rx <= 0 || ry <= 0)
        return {(x0 + x1) / 2, (y0 + y1) / 2};

    // Turned upright and stretched, the ellipse is a circle with the greater radius.
    const double radius = std::max(rx, ry);
    const double cosine = rx != ry ? std::cos(Radians(degrees)) : 1;
    const double sine = rx != ry ? std::sin(Radians(degrees)) : 0;
    const double stretchX = radius / rx, stretchY = radius / ry;
    DrawPoint from = Rotated({x0, y0}, cosine, -sine), to = Rotated({x1, y1}, cosine, -sine);
    from = {from.x * stretchX, from.y * stretchY};
    to = {to.x * stretchX, to.y * stretchY};

    const double dx = (from.x - to.x) / 2, dy = (from.y - to.y) / 2;
    const double squared = dx * dx + dy * dy;
    const double side = (largeArc != 0) != (sweep != 0) ? 1 : -1;
    double away;
    if (std::abs(dx) >= 1 || std::abs(dy) >= 1) {
        away = side * std::sqrt(std::max(radius * radius / squared - 1, 0.0));
    } else { // keeps its precision for tiny chords
        away = side * std::sqrt(std::max(radius * radius - squared, 0.0)) / std::sqrt(squared);
    }
    const DrawPoint center = {(from.x + to.x) / 2 + away * dy, (from.y + to.y) / 2 - away * dx};
    return Rotated({center.x / stretchX, center.y / stretchY}, cosine, sine);
}

int32_t drwArcToBezier(DrawPoint* points, double x0, double y0, double rx, double ry, double degrees,
                       int32_t largeArc, int32_t sweep, double x1, double y1) {
    if (!points)
        return -1;
    points[0] = {x0, y0};
    const DrawPoint center = drwGetEllipseCenter(x0, y0, rx, ry, degrees, largeArc, sweep, x1, y1);

    // From the centre, on the circle of radius 1 that the ellipse is made of.
    const double cosine = std::cos(Radians(degrees)), sine = std::sin(Radians(degrees));
    const auto onCircle = [&](double x, double y) {
        const DrawPoint upright = Rotated({x - center.x, y - center.y}, cosine, -sine);
        return DrawPoint{upright.x / rx, upright.y / ry};
    };
    const DrawPoint start = onCircle(x0, y0), end = onCircle(x1, y1);

    // The frame in which the arc starts at (1, 0) and runs towards growing angles.
    const double turn = sweep ? 1 : -1;
    const double size = start.x * start.x + start.y * start.y; // above 1 for radii that are too small
    const DrawPoint last = {(start.x * end.x + start.y * end.y) / size,
                            turn * (start.x * end.y - start.y * end.x) / size};
    const auto fromFrame = [&](DrawPoint p) {
        const DrawPoint circle = {start.x * p.x - turn * start.y * p.y, start.y * p.x + turn * start.x * p.y};
        const DrawPoint moved = Rotated({circle.x * rx, circle.y * ry}, cosine, sine);
        return DrawPoint{moved.x + center.x, moved.y + center.y};
    };

    const int32_t whole = 2 * (EighthOf(last) - 1);
    std::copy(kCircle + 1, kCircle + whole + 1, points + 1);
    int32_t count = whole + 1;
    const DrawPoint before = kCircle[whole];
    const double dx = (last.x - before.x) / 2, dy = (last.y - before.y) / 2;
    // What rounding leaves of an arc has no direction that a pen could follow.
    if (std::abs(dx) > 1e-9 || std::abs(dy) > 1e-9) {
        constexpr double kTiny = 1.0 / 2048;
        DrawPoint control = before;
        if (std::abs(dx) >= kTiny || std::abs(dy) >= kTiny) { // where the tangents of both ends meet
            const double height = 1 - dx * dx - dy * dy;
            control = {(before.x + last.x) / 2 / height, (before.y + last.y) / 2 / height};
        }
        points[count++] = control;
        points[count++] = last;
    }
    for (int32_t i = 1; i < count - 1; i++)
        points[i] = fromFrame(points[i]);
    points[count - 1] = {x1, y1};
    return count;
}
