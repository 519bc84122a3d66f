// Private: layers by the rows and columns of a seam.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/session/layer.h"

class SeamView {
public:
    SeamView(const SeamPlace& place, const Layer& layer)
        : mask_(layer.mask), held_(place.Turn(layer.Place())), sideBySide_(place.sideBySide),
          pixels_(layer.image.Pixels()), nextRow_(sideBySide_ ? layer.image.Stride() : kChannels),
          nextColumn_(sideBySide_ ? kChannels : layer.image.Stride()) {}

    uint8_t* Pixel(int row, int column) const {
        return pixels_ + (row - held_.top) * nextRow_ + (column - held_.left) * nextColumn_;
    }
    const RECT& Held() const { return held_; }           // by columns and rows
    ptrdiff_t NextColumn() const { return nextColumn_; } // in bytes
    bool Covers(int row, int column) const {
        row -= held_.top;
        column -= held_.left;
        return sideBySide_ ? mask_.Get(column, row) : mask_.Get(row, column);
    }

private:
    const CoverageMask& mask_;
    const RECT held_;
    const bool sideBySide_;
    uint8_t* const pixels_;
    const ptrdiff_t nextRow_, nextColumn_;
};

// The two pictures that meet at a seam.
struct SeamPair {
    const SeamView a, b;
    const RECT held; // what both layers hold of the overlap

    SeamPair(const SeamPlace& place, const Layer& a, const Layer& b)
        : a(place, a), b(place, b),
          held(Intersect(place.Turn(place.overlap), Intersect(this->a.Held(), this->b.Held()))) {}

    bool Meet(int row, int column) const {
        return column >= held.left && column < held.right && a.Covers(row, column) && b.Covers(row, column);
    }
};
