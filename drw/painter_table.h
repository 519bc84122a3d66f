// Private: the brushes of a shape, ready to paint.
#pragma once

#include "drw/canvas.h"

#include <memory>
#include <vector>

class DrawPainter {
public:
    virtual ~DrawPainter() = default;
};

class PainterTable {
public:
    int32_t Count() const { return static_cast<int32_t>(painters_.size()); }
    // Null for an empty entry and beyond the ends.
    DrawPainter* At(int32_t index) const {
        return index >= 0 && index < Count() ? painters_[index].get() : nullptr;
    }

    std::vector<std::unique_ptr<DrawPainter>> painters_;
};
