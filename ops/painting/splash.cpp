// Every pixel takes the colour of one picked by chance from a square around it.
#include "ops/frame/effects.h"
#include "ops/frame/tile_walk.h"
#include "ops/painting/painting.h"

using namespace ops;

ZelLayer* zopSplash(ZelLayer* layer, const int32_t* size, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(size && *size >= 1 && *size <= 100);
        CheckLayer(layer, kEffectFormats);

        // For size 9 the margin is 5 and side is 5, so a pick lies at most 2 pixels away. For size
        // 1 side is 2, and the pick is the pixel's own place or the next.
        const int32_t margin = (*size + 1) / 2, side = std::max(*size / 2, 1) + 1;
        const auto near = [&](int32_t place, int32_t first, int32_t end) {
            return std::clamp(place + side / 2 - NextRandom() % side, first, end - 1);
        };
        return FilterTiles(layer, progress, {margin, margin}, Masking::kCopy, [&](const Tile& tile) {
            const RECT& rect = tile.source.rect;
            // Seeded anew per tile, so the same layer is scattered alike on each run.
            SeedRandom(static_cast<uint32_t>(WidthOf(rect) * HeightOf(rect)));
            for (int32_t y = rect.top; y < rect.bottom; ++y) {
                tile.progress.Report(y - rect.top + 1, HeightOf(rect));
                tile.progress.CheckCancel();
                for (int32_t x = rect.left; x < rect.right; ++x) {
                    // The column must be drawn before the row: exchanging the two calls hands the
                    // random numbers out differently and changes the picture.
                    const int32_t column = near(x, rect.left, rect.right);
                    const int32_t row = near(y, rect.top, rect.bottom);
                    CopyPixel(tile.source.At(column, row), tile.destination.At(x, y), tile.source.pixelSize);
                }
            }
            return tile.destination;
        });
    });
}
