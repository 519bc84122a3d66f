// Private: finding a small red blemish in a layer of 24 bits, and taking its red out. All places are in layer
// coordinates.
#pragma once

#include "tools/base/layers.h"

#include <optional>

namespace tools {

// A rectangle of a layer's pixels.
class Patch {
public:
    // As much of the rectangle as lies in the layer.
    Patch(HANDLE layer, const RECT& rect);

    const RECT& Rect() const { return rect_; }
    size_t IndexOf(POINT at) const {
        return static_cast<size_t>(at.y - rect_.top) * WidthOf(rect_) + (at.x - rect_.left);
    }
    uint8_t* At(POINT at) { return &pixels_[IndexOf(at) * kPixelSize]; }

    // The layer gets these pixels, and the patch those that were there.
    void ExchangeWith(HANDLE layer);

private:
    static constexpr int32_t kPixelSize = 3;

    RECT rect_;
    std::vector<uint8_t> pixels_;
};

// The spot near a point as it is when repaired; none without one, or when it is too large or not round.
std::optional<Patch> RepairedSpotAt(HANDLE layer, POINT point);

} // namespace tools
