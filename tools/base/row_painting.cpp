/*
 * Prepares a layer for painting and then walks an area of it in bands. PaintRows copies pixels,
 * mask and stencil of a band into buffers, hands their rows to the callback in parallel, and
 * writes pixels and mask back before it goes on to the next band. The stencil is read but not
 * written.
 */
#include "tools/base/row_painting.h"

#include "platform/numbers.h"
#include "platform/parallel.h"

namespace tools {
namespace {

constexpr int32_t kBandRows = 256; // a row of the usual blocks

// Rows of a layer, which may be null, in a buffer.
class Band {
public:
    // `missing` is what a pixel without a block counts as.
    Band(ZelLayer* layer, uint8_t missing) : layer_(layer), missing_(missing) {}

    bool Read(const RECT& inPicture) {
        if (!layer_)
            return true;
        rect_ = InLayer(layer_, inPicture);
        stride_ = RowStride(WidthOf(rect_), DepthOf(layer_));
        // Filled anew for every band, so that no bytes of the band before stand in where the layer
        // has no block.
        bytes_.assign(static_cast<size_t>(stride_) * HeightOf(rect_), missing_);
        return ReadPixels(layer_, rect_, bytes_.data(), stride_);
    }
    bool Write() const { return !layer_ || WritePixels(layer_, rect_, bytes_.data(), stride_); }
    uint8_t* Row(int32_t y) { return layer_ ? &bytes_[static_cast<size_t>(y) * stride_] : nullptr; }

private:
    ZelLayer* const layer_;
    const uint8_t missing_;
    RECT rect_ = {};
    int32_t stride_ = 0;
    std::vector<uint8_t> bytes_;
};

// One corner stands for its whole block, so no pixels are read.
bool HasAllBlocks(ZelLayer* layer) {
    return std::ranges::all_of(TilesOf(BoundsOf(layer), BlockSizeOf(layer)), [&](const RECT& cell) {
        return HasBlockAt(layer, {cell.left, cell.top});
    });
}

} // namespace

LooseLayer CopyForPainting(ZelLayer* layer, ZelPicture* picture, bool mayGrow) {
    // Growing comes first. Otherwise a layer with gaps among its blocks is copied by its rectangle
    // instead of cloned.
    LooseLayer copy = mayGrow && !CoversPicture(layer, picture) ? ExtendLayerToPicture(layer, picture)
                      : HasAllBlocks(layer)                     ? CloneWithPixelMask(layer)
                                                                : CopyLayerToRect(layer, RectOf(layer));
    TurnTextIntoPixels(copy);
    return copy;
}

bool PaintRows(ZelLayer* layer, const RECT& area, ZelLayer* stencil,
               const std::function<void(const PaintedRow&)>& paint) {
    const int32_t depth = DepthOf(layer);
    if (depth != kPixel8 && depth != kPixel24)
        return false;
    const RECT place = RectOf(layer), painted = Intersect(area, place);
    Band pixels(layer, 0), mask(MaskOf(layer), kOpaque), shape(stencil, 0);
    // Bands count from the layer's top, not the area's. With the top at 10 they start at 10, 266
    // and 522, so an area of rows 300 to 309 skips the first and is painted in the second.
    for (int32_t top = place.top; top < place.bottom; top += kBandRows) {
        const RECT band = Intersect(painted, {place.left, top, place.right, top + kBandRows});
        if (IsEmpty(band))
            continue;
        if (!pixels.Read(band) || !mask.Read(band) || !shape.Read(band))
            return false;
        // The callback runs on several threads at once and must write to nothing but its own row.
        ParallelFor(HeightOf(band), [&](int y) {
            const POINT start = {band.left - place.left, band.top + y - place.top};
            paint({start, WidthOf(band), depth / 8, pixels.Row(y), mask.Row(y), shape.Row(y)});
        });
        // False may come after earlier bands were written, which leaves the layer partly painted.
        if (!pixels.Write() || !mask.Write())
            return false;
    }
    return true;
}

} // namespace tools
