// Private. Lets all cores read one layer, anywhere, in layer coordinates.
//
// A layer belongs to one thread at a time, so each core reads a clone of its own; clones share the pixels.
// The reader shows the layer as it was at the start, whatever a progress function does to it meanwhile.
#pragma once

#include "ops/frame/layers.h"
#include "ops/frame/per_core.h"

namespace ops {

class LayerReader {
public:
    explicit LayerReader(ZelLayer* layer);

    const RECT& Bounds() const { return bounds_; }
    int32_t PixelSize() const { return pixelSize_; }

    // What lies outside the layer or in a cell without a block is left as it is.
    void Read(const Pixels& target) const;

    // 0 outside the layer and in cells without a block.
    PixelBuffer Fetch(const RECT& rect) const;

    // Outside the layer its nearest pixel is repeated. The rectangle meets the layer.
    PixelBuffer FetchPadded(const RECT& rect) const;

    // Whether any cell under the rectangle has a block.
    bool HasPixelsIn(const RECT& rect) const;

    // For other calls of the engine that only read.
    void WithLayer(const std::function<void(ZelLayer*)>& work) const;

private:
    const OwnedLayer original_; // only cloned, never read
    const RECT bounds_;
    const SIZE blockSize_;
    const int32_t pixelSize_;
    mutable PerCore<OwnedLayer> clones_;
};

// A reader of CoverageOf(layer); null without a mask.
std::unique_ptr<LayerReader> MaskReader(ZelLayer* layer);

} // namespace ops
