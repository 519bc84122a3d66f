// Private: where a seam runs, and what is known along it in blocks.
#pragma once

#include "platform/rects.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

// Where a seam runs on the canvas: through the rows of the overlap, or through its columns for pictures above
// each other. Everything that goes by rows and columns here is turned with it.
struct SeamCourse {
    RECT overlap;
    bool sideBySide;
    std::vector<int> columns; // one for each row

    POINT At(int row, int column) const {
        return sideBySide ? POINT{overlap.left + column, overlap.top + row}
                          : POINT{overlap.left + row, overlap.top + column};
    }
};

// How far lines lie beside each other, in cells: what the first picture shows at a place less half of this,
// the second one shows at the place plus the other half.
struct SeamShift {
    float column = 0, row = 0;
};

// The second picture's light to the first one's, for each channel, as logarithms.
using LightRatio = std::array<float, 3>;

// What is measured along a seam, block by block and window by window.
struct SeamMeasures {
    std::vector<LightRatio> light;
    std::vector<SeamShift> shifts;
};

// Where a row lies between the middles of two blocks.
struct BetweenBlocks {
    size_t first, next;
    float share; // of the second

    BetweenBlocks(int row, int blockSize, size_t blocks) {
        const float at = std::clamp((static_cast<float>(row) + 0.5f) / static_cast<float>(blockSize) - 0.5f,
                                    0.0f, static_cast<float>(blocks - 1));
        first = static_cast<size_t>(at);
        next = std::min(first + 1, blocks - 1);
        share = at - static_cast<float>(first);
    }
};
