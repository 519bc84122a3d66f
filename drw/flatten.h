// Private: cuts curves into straight lines by halving them again and again.
#pragma once

#include "drw/drw.h"

#include <algorithm>
#include <bit>
#include <cmath>

inline DrawPoint Middle(DrawPoint a, DrawPoint b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

// How far a control point pulls a curve away from its chord.
inline double Pull(DrawPoint from, DrawPoint control, DrawPoint to) {
    return std::abs(from.x - 2 * control.x + to.x) + std::abs(from.y - 2 * control.y + to.y);
}

// How often a curve with that pull must be halved for its lines to pass for it: every fourfold pull needs one
// more.
inline int32_t HalvingsOf(double pull) {
    const double size = 3 * pull;
    if (!(size >= 1))
        return 0;
    return (1 + std::bit_width(static_cast<uint32_t>(std::min(size, 2147483647.0)))) / 2;
}

// Calls line(end) for the lines in order.
template <class Line>
void Flatten(DrawPoint from, DrawPoint control, DrawPoint to, int32_t halvings, const Line& line) {
    if (halvings == 0)
        return line(to);
    const DrawPoint first = Middle(from, control), second = Middle(control, to);
    const DrawPoint middle = Middle(first, second);
    Flatten(from, first, middle, halvings - 1, line);
    Flatten(middle, second, to, halvings - 1, line);
}

template <class Line>
void Flatten(DrawPoint from, DrawPoint control1, DrawPoint control2, DrawPoint to, int32_t halvings,
             const Line& line) {
    if (halvings == 0)
        return line(to);
    const DrawPoint first = Middle(from, control1), top = Middle(control1, control2);
    const DrawPoint last = Middle(control2, to);
    const DrawPoint second = Middle(first, top), third = Middle(top, last);
    const DrawPoint middle = Middle(second, third);
    Flatten(from, first, second, middle, halvings - 1, line);
    Flatten(middle, third, last, to, halvings - 1, line);
}
