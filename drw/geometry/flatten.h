// Private: cuts curves into straight lines by halving them again and again.
#pragma once

#include "drw/pixels/canvas.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

// A quadratic or cubic curve: its start, its control points and its end.
template <size_t size>
using Curve = std::array<DrawPoint, size>;

inline DrawPoint Middle(DrawPoint a, DrawPoint b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

// How far the control points pull a curve away from its chord.
template <size_t size>
double Pull(const Curve<size>& curve) {
    double pull = 0;
    for (size_t i = 2; i < size; i++) {
        const DrawPoint &a = curve[i - 2], &b = curve[i - 1], &c = curve[i];
        pull = std::max(pull, std::abs(a.x - 2 * b.x + c.x) + std::abs(a.y - 2 * b.y + c.y));
    }
    return pull;
}

// How often a curve with that pull must be halved for its lines to pass for it: every fourfold pull needs one
// more.
inline int32_t HalvingsOf(double pull) {
    const double size = 3 * pull;
    if (!(size >= 1))
        return 0;
    return (1 + std::bit_width(static_cast<uint32_t>(std::min(size, 2147483647.0)))) / 2;
}

// The first half; the curve becomes the second.
template <size_t size>
Curve<size> CutFirstHalf(Curve<size>& curve) {
    Curve<size> first;
    for (size_t left = size; left > 0; left--) {
        first[size - left] = curve[0];
        for (size_t i = 1; i < left; i++)
            curve[i - 1] = Middle(curve[i - 1], curve[i]);
    }
    return first;
}

// Calls line(end) for the lines of a curve in order.
template <size_t size, class Line>
void Flatten(Curve<size> curve, int32_t halvings, const Line& line) {
    if (halvings == 0)
        return line(curve.back());
    Flatten(CutFirstHalf(curve), halvings - 1, line);
    Flatten(curve, halvings - 1, line);
}

// The same, but what lies wholly on one side of the view is not halved any further.
template <size_t size, class Line>
void Flatten(const ClipBox& view, Curve<size> curve, int32_t halvings, const Line& line) {
    int left = 0, right = 0, above = 0, below = 0;
    for (const DrawPoint& p : curve) {
        left += p.x < view.xmin;
        right += p.x > view.xmax;
        above += p.y < view.ymin;
        below += p.y > view.ymax;
    }
    if (left + right + above + below == 0)
        return Flatten(curve, halvings, line);
    if (halvings == 0 || std::max({left, right, above, below}) == size)
        return line(curve.back());
    Flatten(view, CutFirstHalf(curve), halvings - 1, line);
    Flatten(view, curve, halvings - 1, line);
}
