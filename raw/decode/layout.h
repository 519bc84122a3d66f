// Private to raw/. How a DNG stores its raw picture. All of it is checked when it is read.
#pragma once

#include "raw/core/context/basics.h"
#include "raw/decode/directories.h"

namespace raw::dng {

// A strip or a tile.
struct Segment {
    Rect area; // cut to the stored picture
    FileBytes bytes;
};

struct Layout {
    explicit Layout(const Directory& raw);

    int32_t SegmentCount() const { return across_ * down_; }
    Segment SegmentAt(int32_t index) const;
    // Of a whole row of a segment, with what hangs over the picture's edge.
    size_t RowSamples() const { return static_cast<size_t>(segmentSize.width) * planes; }
    size_t PackedRowBytes() const { return (RowSamples() * bits + 7) / 8; }

    uint32_t compression = 0;
    int32_t planes = 0; // samples a pixel: 1 in a mosaic, else red, green, blue
    int32_t bits = 0;
    uint32_t filterPattern = 0; // from the active area's corner
    Size stored, segmentSize;
    Rect active;  // in the stored picture
    Rect visible; // in the active area

private:
    void ReadKind(const Directory& raw);
    void ReadAreas(const Directory& raw);
    void ReadSegments(const Directory& raw);

    FileBytes file_;
    Field offsets_, byteCounts_;
    int32_t across_ = 0, down_ = 0;
};

} // namespace raw::dng
