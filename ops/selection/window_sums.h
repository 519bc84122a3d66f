// Private. Sums over a square window at every pixel, at the same cost for every size.
#pragma once

#include "ops/frame/pixels.h"

#include <numeric>
#include <vector>

namespace ops {

// The square of a pixel: it begins so far left of it and above it.
struct Square {
    int32_t before, side;

    static constexpr Square OfRadius(int32_t radius) { return {radius, 2 * radius + 1}; }

    // The pixels whose squares cover the pixel.
    constexpr Square Mirrored() const { return {side - 1 - before, side}; }

    // What the squares of all those pixels cover.
    constexpr RECT Around(const RECT& rect) const {
        const int32_t after = side - 1 - before;
        return {rect.left - before, rect.top - before, rect.right + after, rect.bottom + after};
    }
};

// Calls visit(x, y, the sum of weight(value) over the window) for the pixels of the rectangle, row by row.
// The source has 8 bits and holds all the windows.
template <class Weight, class Visit>
void ForEachWindowSum(const Pixels& source, const RECT& rect, Square window, Weight weight, Visit visit) {
    const Pixels reach = source.Part(window.Around(rect));
    std::vector<int32_t> columns(reach.Width());
    const auto addRow = [&](int32_t y, int32_t sign) {
        const uint8_t* row = reach.Row(y);
        for (int32_t& column : columns)
            column += sign * weight(*row++);
    };
    for (int32_t i = 0; i < window.side - 1; ++i)
        addRow(reach.rect.top + i, 1);
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        addRow(y - window.before + window.side - 1, 1);
        const int32_t *leaving = columns.data(), *entering = leaving + window.side - 1;
        int32_t sum = std::accumulate(leaving, entering, 0);
        for (int32_t x = rect.left; x < rect.right; ++x) {
            sum += *entering++;
            visit(x, y, sum);
            sum -= *leaving++;
        }
        addRow(y - window.before, -1);
    }
}

} // namespace ops
