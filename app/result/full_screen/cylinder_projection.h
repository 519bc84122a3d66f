// A panorama as the inside of a cylinder, seen in perspective from its axis. All angles and roots are worked
// out once for a view and a zoom; a frame only looks them up and mixes in eighths.
#pragma once

#include "platform/types.h"

#include <vector>

// Pixels of 24 bits, in rows padded to 4 bytes.
class CylinderProjection {
public:
    // `fullTurn`: how many columns one has. When the source has fewer, a zoom of 1 still fills the view.
    CylinderProjection(SIZE source, SIZE view, double zoom, int32_t fullTurn);

    // How many rows of the source the view can move up or down.
    int32_t VerticalLimit() const { return verticalLimit_; }
    // Where it looks instead of at a column beyond the source: from the other end, or as far as that goes.
    int32_t ColumnInside(int32_t x) const;

    // `source` begins with its bottom row, `output` with its top row. `at`: the column of the source that is
    // looked at, and how many rows below the middle.
    void Render(const uint8_t* source, POINT at, uint8_t* output) const;

private:
    // Of two neighbours the first, and how many eighths it counts.
    struct Sample {
        int32_t index;
        int32_t weight;
    };

    std::vector<Sample> ColumnsAt(int32_t x) const;

    SIZE source_, view_;
    int32_t verticalLimit_;
    int32_t reach_;                    // how many columns are in view to each side; 0 when the ends meet
    std::vector<double> angleOffsets_; // of each column of the view, in columns of the source
    std::vector<Sample> rows_;         // of each pixel of the view
};
