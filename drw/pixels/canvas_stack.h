// Private: the masks of a context. Shapes go into the highest level that is still open; everything that is
// painted goes through the highest level that has ended.
#pragma once

#include "drw/pixels/canvas.h"

#include <vector>

class CanvasStack {
public:
    explicit CanvasStack(DrawCanvasDesc& canvas) : canvas_(canvas) {}

    // False when shapes have nowhere to go. Throws std::bad_alloc when there is no memory for a mask; the
    // level has begun all the same.
    bool Begin(int32_t type);
    int32_t End(int32_t type);
    DrawMask* DestroyTop();
    int32_t Move(int32_t dx, int32_t dy);

    // Drawing is off while the level that takes the shapes has no mask.
    bool IsEnabled() const { return enabled_; }

private:
    struct Level {
        std::unique_ptr<DrawMask> mask; // none when it could not be made
        CanvasType type;
        bool ended = false;
    };
    static constexpr size_t kMaxLevels = 30;

    int32_t Highest(bool ended) const;
    void SelectPaintingMask();

    DrawCanvasDesc& canvas_;
    std::vector<Level> levels_;
    int32_t refused_ = 0; // levels begun beyond kMaxLevels and not ended yet
    bool enabled_ = true;
};
