// Private: rectangles of pixels in plain memory, taken from layers and given back. All places are in picture
// coordinates. What the engine cannot read or write raises.
#pragma once

#include "tools/base/layers.h"

#include <vector>

namespace tools::brushes {

constexpr int32_t kColorChannels = 3;
enum Channel { kBlue, kGreen, kRed };

// Strokes are painted and kept for undo in cells of this size.
constexpr SIZE kTileSize = {256, 256};

struct Patch {
    Patch() = default;
    Patch(const RECT& rect, int32_t channels, uint8_t value = 0)
        : rect(rect), channels(channels), bytes(static_cast<size_t>(Stride()) * HeightOf(rect), value) {}

    int32_t Stride() const { return WidthOf(rect) * channels; }
    uint8_t* At(int32_t x, int32_t y) { return bytes.data() + OffsetOf(x, y); }
    const uint8_t* At(int32_t x, int32_t y) const { return bytes.data() + OffsetOf(x, y); }
    bool IsBlank() const;

    // Leaves what lies outside the layer or in none of its blocks. A null layer changes nothing.
    void ReadFrom(ZelLayer* layer);
    void WriteTo(ZelLayer* layer) const;
    // The layer gets these pixels, and the patch those of the layer.
    void SwapWith(ZelLayer* layer);
    // The same for a layer that may have been moved since it had the rectangle `then`, in which the patch
    // lies.
    void SwapWithMoved(ZelLayer* layer, const RECT& then);

    // Every pixel outside becomes the nearest one inside. The two rectangles must meet.
    void RepeatEdgesOf(const RECT& inside);

    RECT rect = {};
    int32_t channels = 1;
    std::vector<uint8_t> bytes; // rows from the top, without padding
    bool keepsGaps = false;     // writing leaves cells without a block as they are

private:
    size_t OffsetOf(int32_t x, int32_t y) const {
        return static_cast<size_t>(y - rect.top) * Stride() + static_cast<size_t>(x - rect.left) * channels;
    }
};

// With as many channels as the layer has.
Patch ReadPatch(ZelLayer* layer, const RECT& rect, uint8_t missing = 0);

// Pixels and how much of them shows.
struct LayerPatch {
    Patch pixels, alpha;
};

// The alpha is 0 outside the layer and where it has no block.
LayerPatch ReadLayerPatch(ZelLayer* layer, const RECT& rect);

// Calls back with each cell that `part` meets, of a grid that starts at the corner of `whole` and ends with
// it.
template <class Visit>
void ForCells(const RECT& whole, SIZE cell, const RECT& part, Visit visit) {
    const RECT inside = Intersect(whole, part);
    if (IsEmpty(inside))
        return;
    cell = {std::min(cell.cx, WidthOf(whole)), std::min(cell.cy, HeightOf(whole))};
    for (int32_t y = inside.top - (inside.top - whole.top) % cell.cy; y < inside.bottom; y += cell.cy)
        for (int32_t x = inside.left - (inside.left - whole.left) % cell.cx; x < inside.right; x += cell.cx)
            visit(Intersect(whole, RectAt({x, y}, cell)));
}

// The cells of the layer's own grid, within a rectangle, that hold no block.
std::vector<RECT> MissingBlocks(ZelLayer* layer, const RECT& rect);

// Sorts the cells of one grid.
struct ByCorner {
    bool operator()(const RECT& a, const RECT& b) const {
        return std::pair(a.top, a.left) < std::pair(b.top, b.left);
    }
};

// A layer as the history remembers it: later steps may put other layers in its place and take them back.
struct LayerPlace {
    ZelLayer* In(ZelPicture* picture) const {
        ZelLayer* layer = zelGetLayer(picture, index, nullptr);
        return isFloating ? zelLayerGetFloat(layer, nullptr) : layer;
    }
    bool Swap(ZelPicture* picture, LooseLayer& layer) const {
        return (isFloating ? SwapFloatAt : SwapLayerAt)(picture, index, layer);
    }

    int32_t index = 0;
    bool isFloating = false;
};

// For PictureEdit::Add: what a part of a layer was before a change.
struct PatchExchange {
    void operator()(ZelPicture* picture) { held.SwapWithMoved(place.In(picture), layerRect); }

    LayerPlace place;
    RECT layerRect; // at the time of the change
    Patch held;
};

// The floating layer of the layer at the index, or that layer itself.
inline LayerPlace UppermostAt(ZelPicture* picture, int32_t index) {
    return {index, LayerPlace{index, true}.In(picture) != nullptr};
}

} // namespace tools::brushes
