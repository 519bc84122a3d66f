// Private: which source pixels a stretched picture is made of, pixel by pixel, so that a part
// that is drawn alone looks the same as in the whole.
#pragma once

#include "platform/drawing/pixel_rows.h"

#include <cstdint>
#include <vector>

// Where the pixels of a target's row or column come from.
struct ScaledAxis {
    // The target runs from `first` to `last` in device coordinates, the source has a length below 0 when it
    // is read the other way.
    ScaledAxis(double first, double last, int64_t source, int64_t sourceLength);

    int64_t Place(int pixel) const {
        return mirrored ? int64_t{target} + length - 1 - pixel : int64_t{pixel} - target;
    }
    // The pixel under the centre.
    int64_t Source(int pixel) const { return from + (2 * Place(pixel) + 1) * fromLength / (2 * length); }
    bool OneToOne() const { return length == fromLength && !mirrored; }

    int target, length;
    int64_t from, fromLength;
    bool mirrored;
};

// Rows of a smoothly stretched picture: the mean of the area that a pixel stands for, or between the nearest
// pixels when it grows. The source rectangle has to exist.
class SmoothRows {
public:
    SmoothRows(const PixelRows& source, const ScaledAxis& across, const ScaledAxis& down, int firstPixel,
               int count);
    void Read(int row, uint32_t* pixels);

private:
    struct Taps {
        int first = 0;
        std::vector<uint16_t> weights; // 1 << kWeightBits together
    };
    struct FilteredRow {
        int row = -1;
        std::vector<uint16_t> channels; // blue, green, red, with 8 bits behind the point
    };
    static Taps TapsOf(const ScaledAxis& axis, int pixel);
    const FilteredRow& Filtered(int row);

    const PixelRows& source_;
    const ScaledAxis& down_;
    std::vector<Taps> across_;
    int left_, width_; // of the source pixels that are needed
    std::vector<uint32_t> line_, sums_;
    FilteredRow filtered_[2]; // by the lowest bit of their number
};
