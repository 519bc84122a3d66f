/*
 * Keeps a stack of masks and points the canvas at up to two of them: writingMask for the highest
 * open level and paintingMask for the highest ended one. Begin pushes an open level, End marks it
 * as ended but keeps it, and DestroyTop pops it. The canvas holds bare pointers to masks that
 * levels_ owns, so a change of the stack has to renew the pointers it affects.
 */
#include "drw/pixels/canvas_stack.h"

#include <new>

namespace {

// The greatest height and row length of a canvas that can have masks.
constexpr int32_t kMaxMaskSide = 32767;

std::unique_ptr<DrawMask> MakeMask(const DrawCanvasDesc& canvas) {
    if (canvas.height > kMaxMaskSide || canvas.stride > kMaxMaskSide)
        return nullptr;
    std::unique_ptr<DrawMask> mask(new (std::nothrow) DrawMask);
    if (!mask)
        return nullptr;
    mask->width = canvas.width;
    mask->height = canvas.height;
    // The trailing () zeroes the coverage, so a new mask lets nothing through.
    mask->coverage.reset(new (std::nothrow) uint8_t[size_t(canvas.width) * canvas.height]());
    return mask->coverage ? std::move(mask) : nullptr;
}

} // namespace

int32_t CanvasStack::Highest(bool ended) const {
    auto level = static_cast<int32_t>(levels_.size()) - 1;
    while (level >= 0 && levels_[level].ended != ended)
        level--;
    return level;
}

void CanvasStack::SelectPaintingMask() {
    const int32_t level = Highest(true);
    canvas_.paintingMask = level >= 0 ? levels_[level].mask.get() : nullptr;
}

bool CanvasStack::Begin(int32_t type) {
    SelectPaintingMask();
    enabled_ = true;
    const auto canvasType = static_cast<CanvasType>(type);
    if (canvasType != CanvasType::Coverage && canvasType != CanvasType::Value) {
        // Painting begun inside an open mask keeps that mask's type.
        if (Highest(false) < 0)
            canvas_.type = CanvasType::Paint;
        return enabled_;
    }
    // Ended levels count too until they are destroyed.
    if (levels_.size() == kMaxLevels) {
        refused_++;
        enabled_ = false;
        return enabled_;
    }
    levels_.reserve(kMaxLevels);
    levels_.push_back({MakeMask(canvas_), canvasType});
    canvas_.type = canvasType;
    canvas_.writingMask = levels_.back().mask.get();
    enabled_ = canvas_.writingMask != nullptr;
    // The level stays on the stack without a mask, so that the matching End finds it.
    if (!enabled_)
        throw std::bad_alloc();
    return enabled_;
}

int32_t CanvasStack::End(int32_t type) {
    if (static_cast<CanvasType>(type) == CanvasType::Paint)
        return 1;
    int32_t level = Highest(false);
    // Refused levels are the innermost, so they are taken back before a real one ends.
    if (refused_ > 0) {
        refused_--;
    } else if (level >= 0) {
        levels_[level].ended = true;
        SelectPaintingMask();
        level = Highest(false);
    } else {
        return level;
    }
    canvas_.writingMask = level >= 0 ? levels_[level].mask.get() : nullptr;
    canvas_.type = level >= 0 ? levels_[level].type : CanvasType::Paint;
    enabled_ = level < 0 || canvas_.writingMask;
    return level;
}

DrawMask* CanvasStack::DestroyTop() {
    // A level that still takes shapes has to end first.
    if (!levels_.empty() && levels_.back().ended)
        levels_.pop_back();
    // Has to follow the pop, or the canvas would keep a pointer to the freed mask.
    SelectPaintingMask();
    return canvas_.paintingMask;
}

int32_t CanvasStack::Move(int32_t dx, int32_t dy) {
    if (levels_.empty())
        return -1;
    if (!canvas_.paintingMask)
        return 0;
    canvas_.paintingMask->left = dx;
    canvas_.paintingMask->top = dy;
    // A byte offset: 2 pixels of 3 bytes and 1 row of 24 give 30.
    return static_cast<int32_t>(int64_t(dx) * canvas_.bytesPerPixel + int64_t(dy) * canvas_.stride);
}
