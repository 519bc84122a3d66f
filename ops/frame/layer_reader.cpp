/*
 * Serves pixels from clones, so that several cores can read at once. The constructor clones the
 * layer, and each core's clone is made from that one. Every access to pixels or blocks goes
 * through WithLayer, which lends the work the current core's clone.
 */
#include "ops/frame/layer_reader.h"

namespace ops {

// The function that makes the clones uses original_ through `this`, so original_ must be declared
// before clones_.
LayerReader::LayerReader(ZelLayer* layer)
    : original_(zelCloneLayer(layer, 1, nullptr)), bounds_(BoundsOf(layer)), blockSize_(BlockSizeOf(layer)),
      pixelSize_(PixelSizeOf(DepthOf(layer))),
      clones_([this] { return Made(zelCloneLayer(original_, 1, nullptr)); }) {}

void LayerReader::WithLayer(const std::function<void(ZelLayer*)>& work) const {
    clones_.Use([&](const OwnedLayer& clone) { work(clone); });
}

void LayerReader::Read(const Pixels& target) const {
    WithLayer([&](ZelLayer* layer) { ReadPixels(layer, target); });
}

PixelBuffer LayerReader::Fetch(const RECT& rect) const {
    PixelBuffer buffer(rect, pixelSize_);
    Read(buffer);
    return buffer;
}

PixelBuffer LayerReader::FetchPadded(const RECT& rect) const {
    PixelBuffer buffer = Fetch(rect);
    const RECT inside = Intersect(rect, bounds_);
    if (IsEmpty(inside))
        return buffer;
    // Columns come first, because the loop after this copies whole rows, corners included. In a
    // layer 100 wide, a rectangle from 95 to 105 gets pixel 99 repeated in columns 100 to 104.
    for (int32_t y = inside.top; y < inside.bottom; ++y) {
        buffer.Part({rect.left, y, inside.left, y + 1}).Fill(buffer.At(inside.left, y));
        buffer.Part({inside.right, y, rect.right, y + 1}).Fill(buffer.At(inside.right - 1, y));
    }
    for (int32_t y = rect.top; y < rect.bottom; ++y)
        if (const int32_t nearest = std::clamp(y, inside.top, inside.bottom - 1); nearest != y)
            std::memcpy(buffer.Row(y), buffer.Row(nearest), buffer.RowSize());
    return buffer;
}

bool LayerReader::HasPixelsIn(const RECT& rect) const {
    const RECT inside = Intersect(rect, bounds_);
    const LONG width = blockSize_.cx, height = blockSize_.cy;
    bool isFound = false;
    WithLayer([&](ZelLayer* layer) {
        // Starts at the corner of the cell that holds the first pixel: with cells 64 wide, 70
        // becomes 64.
        for (int32_t y = inside.top / height * height; y < inside.bottom && !isFound; y += height)
            for (int32_t x = inside.left / width * width; x < inside.right && !isFound; x += width)
                isFound = HasBlockAt(layer, {x, y});
    });
    return isFound;
}

std::unique_ptr<LayerReader> MaskReader(ZelLayer* layer) {
    return MaskOf(layer) ? std::make_unique<LayerReader>(CoverageOf(layer)) : nullptr;
}

} // namespace ops
