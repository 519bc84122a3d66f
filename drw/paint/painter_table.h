// Private: the brushes of a shape, ready to paint.
#pragma once

#include "drw/pixels/canvas.h"

#include <memory>
#include <span>
#include <vector>

// Turns one brush into pixels. A painter is made for one type of canvas and keeps to it.
class DrawPainter {
public:
    virtual ~DrawPainter() = default;

    virtual void Paint(const DrawCanvasDesc& canvas, int32_t row,
                       std::span<const CoverageRun> runs) const = 0;

    // The brush at one pixel, in the channel order of the canvas. On a Value canvas the lowest byte is the
    // mask value.
    virtual uint32_t ColorAt(int32_t column, int32_t row, bool dither) const = 0;
};

class PainterTable {
public:
    // Replaces all painters. `transform` maps the caller's coordinates to pixels of the bitmap. Entries that
    // can't be painted with stay empty. Throws std::bad_alloc, and is then empty.
    void Set(const DrawBrush* const* brushes, int32_t count, const DrawMatrix& transform,
             const DrawCanvasDesc& canvas);

    int32_t Count() const { return static_cast<int32_t>(painters_.size()); }
    // Null for an empty entry and beyond the ends.
    const DrawPainter* At(int32_t index) const {
        return index >= 0 && index < Count() ? painters_[index].get() : nullptr;
    }

private:
    std::vector<std::unique_ptr<DrawPainter>> painters_;
};
