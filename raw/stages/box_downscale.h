// Private to raw/. Reduces a gain plane together with its image.
#pragma once

#include "raw/stages/pixels.h"

namespace raw {

// Each value is the mean of a block of 2^level over the aspect (1 or 2) along each axis; the first block
// starts at top, left. Blocks that reach beyond the plane repeat its edge.
inline void BoxDownscale16(const int16_t* plane, Size size, int32_t aspectX, int32_t aspectY, int32_t top,
                           int32_t left, int16_t* destination, Size reduced, int32_t level) {
    const PixelView<const int16_t> source{plane, size.width, size.height, 1};
    const int32_t shiftX = std::max(level - (aspectX == 2), 0), shiftY = std::max(level - (aspectY == 2), 0);
    RunKernel(reduced, [&](int32_t x, int32_t y) {
        const int32_t column = left + ((x << level) >> (aspectX == 2)),
                      row = top + ((y << level) >> (aspectY == 2));
        int64_t sum = 0;
        for (int32_t j = 0; j < 1 << shiftY; ++j)
            for (int32_t i = 0; i < 1 << shiftX; ++i)
                sum += *source.Nearest(column + i, row + j);
        destination[size_t(y) * reduced.width + x] = static_cast<int16_t>(sum >> (shiftX + shiftY));
    });
}

} // namespace raw
