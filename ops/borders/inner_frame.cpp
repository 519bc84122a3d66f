// A raised band inside the picture, with a white line along its upper left mitre. Afterwards every pixel is
// mixed with its left neighbour.
#include "ops/borders/borders.h"
#include "ops/frame/operation.h"

using namespace ops;

namespace {

constexpr int32_t kLargestDivisor = 100;
constexpr int32_t kLit = 64, kShaded = -128, kGleam = 255; // offsets of brightness
constexpr int32_t kGleamWidth = 3;

// All distances are in layer coordinates, so a pixel gets the same offset whichever block it is
// drawn in. outer never exceeds inner.
struct Bevel {
    int32_t width, height; // of the layer
    int32_t outer, inner;  // how far the band's edges are from the border

    // The order of the tests settles the corners. With outer 10 and inner 15 in 100 columns, the
    // left band is 10 to 15 and the right one 85 to 90.
    int32_t OffsetAt(int32_t x, int32_t row) const {
        const int32_t y = height - 1 - row;
        if (x < outer || x > width - outer || y < outer || y > height - outer)
            return 0;
        const bool isInTopBand = y >= height - inner;
        if (isInTopBand && x >= row && x < row + kGleamWidth)
            return kGleam;
        // Pixels on or left of the lower left diagonal fall through and are lit with the left
        // band.
        if (y <= inner && x > y)
            return kShaded;
        // Right of the upper right mitre the top band falls through to the shaded right band.
        if ((isInTopBand && row + 1 < width - x) || x <= inner)
            return kLit;
        return x >= width - inner ? kShaded : 0;
    }
};

// Divisors must already be checked, as 0 would divide by zero. 100 by 80 with divisors 36 and 18
// gives 180 / 18 = 10 and 10 + 180 / 36 = 15. Both edges stop at half the shorter side, so small
// layers cannot make opposite bands cross.
Bevel BevelOf(const RECT& bounds, const InnerFrameParams& params) {
    const int32_t sides = bounds.right + bounds.bottom, middle = std::min(bounds.right, bounds.bottom) / 2;
    const int32_t inset = std::min(sides / params.insetDivisor, middle);
    return {bounds.right, bounds.bottom, inset, std::min(inset + sides / params.bandDivisor, middle)};
}

void InnerFrameBlock(const Pixels& block, const LayerReader& source, const Bevel& bevel) {
    const auto [left, top, right, bottom] = block.rect;
    // One more column on the left supplies the neighbour of the block's first pixel.
    const PixelBuffer raised = source.FetchPadded({left - 1, top, right, bottom});
    for (int32_t y = top; y < bottom; ++y) {
        // Column -1 takes the offset of column 0. With outer at 0 it would otherwise stay plain
        // and dull the raised first column.
        for (int32_t x = left - 1; x < right; ++x)
            if (const int32_t offset = bevel.OffsetAt(std::max(x, 0), y))
                for (uint8_t& sample : std::span(raised.At(x, y), block.pixelSize))
                    sample = Clamped(sample + offset);
        // The pointers are one whole pixel apart, so blue meets blue. Reading from the separate
        // buffer keeps mixed pixels out of the next mix.
        const uint8_t *before = raised.Row(y), *own = raised.At(left, y);
        for (uint8_t& sample : std::span(block.Row(y), block.RowSize()))
            sample = static_cast<uint8_t>((*before++ + *own++ + 1) / 2);
    }
}

} // namespace

ZelLayer* zopInnerFrame(ZelLayer* layer, const InnerFrameParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        for (const int32_t divisor : {params->bandDivisor, params->insetDivisor})
            Require(divisor >= 1 && divisor <= kLargestDivisor);
        CheckLayer(layer, kGrey8 | kColor24);
        const Bevel bevel = BevelOf(BoundsOf(layer), *params);
        OwnedLayer result =
            DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
                InnerFrameBlock(block, source, bevel);
            });
        // Moved after the drawing, so an exception above leaves it out.
        if (progress)
            progress->start = Progress(progress).At(1, 2);
        return result;
    });
}
