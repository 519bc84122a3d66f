// Private. A colour that is laid over the pixels of a grey or 24-bit layer and adds to their coverage.
#pragma once

#include "ops/frame/block_walk.h"
#include "ops/frame/colors.h"

namespace ops {

constexpr int32_t kOpaque = 255;

// One coverage over another.
constexpr int32_t UnionOf(int32_t a, int32_t b) {
    return a + b - a * b / kOpaque;
}

class Paint {
public:
    // The opacity is 0 to 100 percent. Under the layer's coverage lock only colours change.
    Paint(ZelLayer* layer, Rgb color, int32_t percent)
        : channels_(PixelSizeOf(DepthOf(layer))), samples_{channels_ == 1
                                                               ? GreyOf(color.red, color.green, color.blue)
                                                               : color.blue,
                                                           color.green, color.red},
          opacity_((percent * kOpaque + 50) / 100), keepsCoverage_(MaskingByLock(layer) == Masking::kCopy) {}

    // `coverage` is null for a layer without a mask.
    void Apply(uint8_t* pixel, uint8_t* coverage) const {
        const int32_t united = UnionOf(coverage ? *coverage : kOpaque, opacity_);
        if (united == 0)
            return;
        for (int32_t i = 0; i < channels_; ++i)
            pixel[i] = static_cast<uint8_t>(pixel[i] + (samples_[i] - pixel[i]) * opacity_ / united);
        if (coverage && !keepsCoverage_)
            *coverage = static_cast<uint8_t>(united);
    }

private:
    const int32_t channels_;
    const int32_t samples_[kChannels];
    const int32_t opacity_;
    const bool keepsCoverage_;
};

// forPlaces(cell, visit) calls visit(x, y) for the pixels of a cell that are painted. Cells without a block
// stay empty.
template <class ForPlaces>
OwnedLayer Painted(ZelLayer* layer, const Paint& paint, const Progress& progress, ForPlaces forPlaces) {
    const LayerReader source(layer);
    const auto mask = MaskReader(layer);
    OwnedLayer result = EmptyResult(layer, Masking::kFilter);
    FillBlocks(result, {progress}, [&](Cell& cell) {
        const Pixels coverage = mask ? cell.MaskBlock().View() : Pixels{};
        if (mask)
            mask->Read(coverage);
        if (!source.HasPixelsIn(cell.rect))
            return;
        const Pixels block = cell.Block().View();
        source.Read(block);
        forPlaces(cell.rect, [=](int32_t x, int32_t y) {
            paint.Apply(block.At(x, y), coverage.data ? coverage.At(x, y) : nullptr);
        });
    });
    return result;
}

} // namespace ops
