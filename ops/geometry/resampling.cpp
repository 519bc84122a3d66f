/*
 * Makes a rectangle of a scaled layer, or an unscaled cut of it, block by block. Resample holds
 * the loop for both ways of scaling: it gives the pixels and then the mask, if there is one, to
 * the same Resampler, so that both are sampled at the same places. NearestResize looks its source
 * columns and rows up in tables made beforehand, and EngineResize hands its blocks to the engine.
 * CropCopy copies directly and leaves the mask to its caller.
 */
#include "ops/geometry/resampling.h"

#include "platform/numbers.h"

namespace ops {
namespace {

Walk TileWalk(const Progress& progress) {
    return {.progress = progress, .cancelEvery = 1};
}

using Resampler = std::function<void(const LayerReader& source, const FreeBlock& block)>;

// Cells outside `filled`, which is in the result's layer coordinates, stay empty.
OwnedLayer Resample(ZelLayer* layer, OwnedLayer result, const RECT& filled, const Progress& progress,
                    const Resampler& resample) {
    const LayerReader source(layer);
    const auto mask = MaskReader(layer);
    if (mask)
        AttachEmptyMask(result);
    FillBlocks(result, TileWalk(progress), [&](Cell& cell) {
        if (IsEmpty(Intersect(cell.rect, filled)))
            return;
        resample(source, cell.Block());
        if (mask)
            resample(*mask, cell.MaskBlock());
    });
    return result;
}

// ---- The nearest pixel

// The source's column, or row, for each of the result's.
struct NearestAxis {
    std::vector<int32_t> sources;
    int32_t first = 0, end = 0; // those that lie inside the source

    // Place start + i of the result shows (start + i) * denominator / numerator, less the source's
    // start. At 3/2 the places 0 to 5 take 0, 0, 1, 2, 2, 3. Sources do not fall as i grows, so
    // those inside form one run; if there are none, end stays 0 and the run is empty.
    NearestAxis(int32_t start, int32_t count, ZoomFactor scale, int32_t sourceStart, int32_t sourceCount)
        : sources(count) {
        for (int32_t i = 0; i < count; ++i) {
            const int64_t source = int64_t{start + i} * scale.denominator / scale.numerator - sourceStart;
            // The division cuts towards 0, so at 2/1 place -1 would come out as source 0; hence
            // the separate test of the sign.
            if (start + i < 0 || source < 0) {
                first = i + 1;
            } else if (source < sourceCount) {
                sources[i] = static_cast<int32_t>(source);
                end = i + 1;
            }
        }
    }
};

template <int32_t kPixelSize>
void PickPixels(const LayerReader& source, const NearestAxis& columns, const NearestAxis& rows,
                int32_t rowsAtOnce, const Pixels& target) {
    // The target has to lie within the filled part, where the table entries are valid.
    const int32_t* column = &columns.sources[target.rect.left];
    const int32_t width = target.Width(), left = column[0];
    const PixelBuffer buffer({left, 0, column[width - 1] + 1, rowsAtOnce}, kPixelSize);
    Pixels fetched;
    for (int32_t y = target.rect.top; y < target.rect.bottom; ++y) {
        const int32_t row = rows.sources[y];
        // Source rows do not fall as y grows, so the buffer moves on when a row passes its end. It
        // is cleared because it is reused and may reach past the source.
        if (row >= fetched.rect.bottom) {
            fetched = buffer.MovedBy(0, row);
            fetched.FillBytes(0);
            source.Read(fetched);
        }
        const uint8_t* from = fetched.Row(row);
        uint8_t* to = target.Row(y);
        for (int32_t x = 0; x < width; ++x)
            std::memcpy(to + x * kPixelSize, from + (column[x] - left) * kPixelSize, kPixelSize);
    }
}

} // namespace

OwnedLayer NearestResize(ZelLayer* layer, POINT corner, const RECT& rect, const ResizeParams& scale,
                         const Progress& progress) {
    OwnedLayer result = EmptyLike(layer, rect);
    DropTextContent(result);
    const RECT bounds = BoundsOf(layer);
    const NearestAxis columns(rect.left, WidthOf(rect), {scale.xNum, scale.xDen}, corner.x, bounds.right);
    const NearestAxis rows(rect.top, HeightOf(rect), {scale.yNum, scale.yDen}, corner.y, bounds.bottom);
    const RECT filled{columns.first, rows.first, columns.end, rows.end};
    constexpr int32_t kRowsAtOnce = 16;
    // This is a whole division: 5/2 still reads 16 rows at once, 3/1 reads one.
    const int32_t rowsAtOnce = scale.yDen / scale.yNum > 2 ? 1 : kRowsAtOnce; // most would not be used

    return Resample(layer, std::move(result), filled, progress, [&](auto& source, const FreeBlock& block) {
        const Pixels target = block.View().Part(Intersect(block.Record()->rect, filled));
        WithPixelSize(target.pixelSize, [&]<int32_t kPixelSize>() {
            PickPixels<kPixelSize>(source, columns, rows, rowsAtOnce, target);
        });
    });
}

OwnedLayer EngineResize(ZelLayer* layer, POINT corner, const RECT& rect, const ResizeParams& scale,
                        const Progress& progress) {
    OwnedLayer result = EmptyLike(layer, rect);
    const ZoomFactor scaleX{scale.xNum, scale.xDen}, scaleY{scale.yNum, scale.yDen};
    const RECT bounds = BoundsOf(layer);
    RECT scaled;
    zopCalcResizeRect(&scaled, &bounds, &scaleX, &scaleY);
    // Adding dx takes a column of the result to one of the scaled source. With rect.left 35 and
    // corner.x 60, dx is -25, and the filled part starts at column 25.
    const int32_t dx = ToInt(double(rect.left) - corner.x), dy = ToInt(double(rect.top) - corner.y);
    const RECT filled{ToInt(-double(dx)), ToInt(-double(dy)), ToInt(double(scaled.right) - dx),
                      ToInt(double(scaled.bottom) - dy)};

    const auto fill = [&](const LayerReader& source, const FreeBlock& block) {
        const RECT part = Moved(block.Record()->rect, dx, dy);
        source.WithLayer([&](ZelLayer* own) {
            Expect(zelCropResize(block.Record(), &part, own, &scaleX, &scaleY, scale.mode));
        });
    };
    // A cell that starts before the filled part is made in a smaller block of its own, which is
    // then copied into place.
    return Resample(layer, std::move(result), filled, progress, [&](auto& source, const FreeBlock& block) {
        const RECT& cell = block.Record()->rect;
        if (cell.left >= filled.left && cell.top >= filled.top)
            return fill(source, block);
        // The engine takes no rectangle that starts before the layer.
        const FreeBlock inside(Intersect(cell, filled), block.Record()->bitsPerPixel);
        fill(source, inside);
        block.View().CopyFrom(inside.View());
    });
}

OwnedLayer CropCopy(ZelLayer* layer, const RECT& rect, const Progress& progress) {
    const RECT inside = Intersect(rect, BoundsOf(layer)), place = RectOf(layer);
    Expect(!IsEmpty(inside));
    const LayerReader source(layer);
    OwnedLayer result = EmptyLike(layer, Moved(inside, place.left, place.top));
    DropTextContent(result);
    // Moved by the corner of the cut, the block's view has the source's coordinates, so Read can
    // fill it in place.
    FillBlocks(result, TileWalk(progress),
               [&](Cell& cell) { source.Read(cell.Block().View().MovedBy(inside.left, inside.top)); });
    return result;
}

} // namespace ops
