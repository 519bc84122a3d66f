// Private: rows of pixels at another size. Every byte of a pixel is a channel of its own, so any format will
// do.
//
// Both kernels put the corner pixels of source and target over each other. They ask for source rows one by
// one, from the top down, so that a source need never be in memory whole.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

#include "platform/types.h"

// The size of source and target along one axis.
struct ResizedAxis {
    int32_t source, target;

    int32_t Steps() const { return target > 1 ? target - 1 : 1; }
    int32_t SourceSteps() const { return source > 1 ? source - 1 : 1; }
    double Ratio() const { return static_cast<double>(SourceSteps()) / Steps(); }
};

// Row y of the source; its first pixel stands in column `firstColumn`. The row of the last call may go when
// the next one is asked for, except for the row just before.
struct ResizedSource {
    std::function<const uint8_t*(int32_t y)> row;
    int32_t firstColumn;
};

// Columns or rows of the source that a part of the target needs, within its bounds.
struct SourceSpan {
    int32_t first, end;
};
SourceSpan SourceSpanOf(const ResizedAxis& axis, int32_t first, int32_t end);

struct ResizedTarget {
    uint8_t* firstRow;
    ptrdiff_t step;
    RECT part; // of the resized picture
    int32_t pixelSize;
};

// Between the two nearest samples of each axis.
void ResampleLinear(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                    const ResizedTarget& target);

// The mean of all samples under a pixel along an axis that shrinks to less than half, else between the two
// nearest.
void ResampleByArea(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                    const ResizedTarget& target);

// The sample up and left of each pixel, at the places that ResampleLinear looks at.
void ResampleNearest(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                     const ResizedTarget& target);
