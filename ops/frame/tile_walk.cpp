/*
 * Cuts a layer into square tiles, reads each with its margins into a shared buffer, runs the
 * filter and writes back only the tile itself. Both buffers are allocated once, for the largest
 * tile, and used again for each tile and for the mask. The filter must therefore not keep a view
 * of them after it returns.
 */
#include "ops/frame/tile_walk.h"

namespace ops {
namespace {

constexpr int32_t kLargestTile = 1600;

struct TileBuffers {
    int32_t side;
    PixelBuffer source, destination;
};

TileBuffers LargestBuffers(const RECT& bounds, Margins margins, int32_t pixelSize) {
    // Halves the side from 1600 to 800, 400 and so on while memory is short, and gives up only at
    // 1.
    for (int32_t side = kLargestTile;; side /= 2) {
        // 64 bits, so that huge margins cannot overflow before they are limited to the layer.
        const int64_t reach = int64_t{side} + margins.before + margins.after;
        const RECT room{0, 0, static_cast<int32_t>(std::min<int64_t>(reach, bounds.right)),
                        static_cast<int32_t>(std::min<int64_t>(reach, bounds.bottom))};
        try {
            return {side, PixelBuffer(room, pixelSize), PixelBuffer(room, pixelSize)};
        } catch (const std::bad_alloc&) {
            if (side == 1)
                throw;
        }
    }
}

} // namespace

RECT Margins::Around(const RECT& tile, const RECT& bounds) const {
    // A margin larger than the layer fetches nothing more, and the limit keeps the sums below from
    // overflowing. Negative margins count as 0.
    const auto limited = [&](int32_t margin) { return std::clamp(margin, 0, bounds.right + bounds.bottom); };
    return Intersect({tile.left - limited(before), tile.top - limited(before), tile.right + limited(after),
                      tile.bottom + limited(after)},
                     bounds);
}

OwnedLayer FilterTiles(ZelLayer* layer, const Progress& progress, Margins margins, Masking masking,
                       const TileWork& filter) {
    const OwnedLayer source = Made(zelCloneLayer(layer, 1, nullptr));
    const OwnedLayer coverage = masking == Masking::kFilter ? CoverageOf(layer) : OwnedLayer();
    OwnedLayer result = EmptyResult(layer, masking);

    const RECT bounds = BoundsOf(layer);
    const TileBuffers buffers = LargestBuffers(bounds, margins, PixelSizeOf(DepthOf(layer)));
    const auto pass = [&](ZelLayer* from, ZelLayer* to, const RECT& rect, const Progress& share) {
        const RECT fetched = margins.Around(rect, bounds);
        const int32_t pixelSize = PixelSizeOf(DepthOf(from));
        const ptrdiff_t stride = ptrdiff_t{WidthOf(fetched)} * pixelSize;
        // The stride follows the rectangle fetched, not the buffer, so rows stay unpadded for
        // tiles at the border too.
        const Tile tile{rect,
                        {buffers.source.data, fetched, pixelSize, stride},
                        {buffers.destination.data, fetched, pixelSize, stride},
                        share};
        // Clears what the previous tile left in the buffer.
        tile.source.FillBytes(0);
        ReadPixels(from, tile.source);
        WritePixels(to, filter(tile).Part(rect));
    };
    // In a layer of 3200 by 3200 with a range of 0 to 100, the second tile has 25 to 50; with a
    // mask, the layer takes 25 to 37 and the mask 37 to 50.
    for (const RECT& rect : CellsOf(bounds, {buffers.side, buffers.side})) {
        const Progress share =
            progress.Share(rect.top, rect.bottom, bounds.bottom).Share(rect.left, rect.right, bounds.right);
        pass(source, result, rect, coverage ? share.Share(0, 1, 2) : share);
        if (coverage)
            pass(coverage, MaskOf(result), rect, share.Share(1, 2, 2));
    }
    return result;
}

} // namespace ops
