// Sharpens along rows or along columns with the kernel (-1, 4, -1) / 2. The edges of each tile count as the
// layer's.
#include "ops/filters/filtering.h"
#include "ops/filters/filters.h"
#include "ops/frame/tile_walk.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

// `before` and `after` count samples.
template <class Sample>
VECTOR_CODE void Sharpen(const Sample* __restrict from, ptrdiff_t before, ptrdiff_t after,
                         Sample* __restrict to, ptrdiff_t count) {
    // The weights add up to 1, so even areas stay as they are; 100 between two samples of 90
    // becomes 110.
    for (ptrdiff_t i = 0; i < count; ++i)
        to[i] = Clamped<Sample>((4 * from[i] - from[i - before] - from[i + after]) >> 1);
}

template <class Sample>
void SharpenRow(const Tile& tile, int32_t y, bool alongRows) {
    const Sample* from = tile.source.Row<Sample>(y);
    Sample* to = tile.destination.Row<Sample>(y);
    const ptrdiff_t count = tile.source.RowSize() / sizeof(Sample),
                    pixel = tile.source.pixelSize / sizeof(Sample), last = count - pixel;
    // At the tile's first and last row a distance of 0 lets the sample stand in for its missing
    // neighbour. Elsewhere count is also the distance between rows, which needs source rows
    // without gaps.
    if (!alongRows)
        return Sharpen(from, y > tile.rect.top ? count : 0, y + 1 < tile.rect.bottom ? count : 0, to, count);
    // The first and last pixel are done apart, so the long middle run needs no edge test. In a
    // tile one pixel wide the neighbour is the pixel itself, the middle count is negative and its
    // loop does not run.
    const ptrdiff_t neighbour = last > 0 ? pixel : 0;
    Sharpen(from, 0, neighbour, to, pixel);
    Sharpen(from + pixel, pixel, pixel, to + pixel, last - pixel);
    Sharpen(from + last, neighbour, 0, to + last, pixel);
}

} // namespace

ZelLayer* zopDirSharpen(ZelLayer* layer, const int32_t* direction, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(direction);
        const int32_t bits = CheckLayer(layer, kFilterFormats);

        const auto sharpen = bits == kPixel48 ? SharpenRow<uint16_t> : SharpenRow<uint8_t>;
        return FilterTiles(layer, progress, {}, FilterMasking(layer), [&](const Tile& tile) {
            tile.progress.CheckCancel();
            // Rows can be done in any order, since each reads only the source and writes only its
            // own row.
            Spread(HeightOf(tile.rect),
                   [&](int row) { sharpen(tile, tile.rect.top + row, *direction == 0); });
            tile.progress.Report(1, 1);
            return tile.destination;
        });
    });
}
