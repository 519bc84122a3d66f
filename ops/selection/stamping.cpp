// A full stamp selects a pixel fully, and so do 255 partial ones, for each adds at least 1. Counting finds
// those pixels. Only the others are really stamped, and as a union is rounded, in a fixed order.
#include "ops/selection/stamping.h"

#include <tuple>

namespace ops {
namespace {

// Block by block. In a block diagonally: the first row, the first column, what is left of the second row...
auto TurnOf(POINT place, SIZE blockSize) {
    const int32_t x = place.x % blockSize.cx, y = place.y % blockSize.cy;
    return std::tuple(place.y / blockSize.cy, place.x / blockSize.cx, std::min(x, y), y > x, std::max(x, y));
}

// The partly selected pixels whose squares cover a marked one.
std::vector<POINT> StampsOver(const Pixels& marks, const Pixels& source, Square square) {
    const PixelBuffer padded(square.Around(source.rect), 1);
    padded.CopyFrom(marks);
    std::vector<POINT> stamps;
    ForEachWindowSum(padded, source.rect, square, std::identity(),
                     [&](int32_t x, int32_t y, int32_t covered) {
                         if (covered && *source.At(x, y))
                             stamps.push_back({x, y});
                     });
    return stamps;
}

} // namespace

void StampBlock(const Pixels& block, const SelectionValues& selection, SIZE blockSize, Square square) {
    const PixelBuffer source = selection(square.Mirrored().Around(block.rect));
    const PixelBuffer unsettled(block.rect, 1);
    bool isSettled = true;
    ForEachWindowSum(
        source, block.rect, square.Mirrored(),
        [](int32_t value) { return value == kSelected ? kSelected : int32_t{value != 0}; },
        [&](int32_t x, int32_t y, int32_t atLeast) {
            if (atLeast >= kSelected) {
                *block.At(x, y) = kSelected;
            } else if (atLeast > 0) {
                *unsettled.At(x, y) = 1;
                isSettled = false;
            }
        });
    if (isSettled)
        return;

    std::vector<POINT> stamps = StampsOver(unsettled, source, square);
    std::ranges::sort(stamps, {}, [&](POINT place) { return TurnOf(place, blockSize); });
    for (const POINT place : stamps) {
        const uint8_t value = *source.At(place.x, place.y);
        const Pixels covered = block.Part(Intersect(square.Around(RectAt(place, {1, 1})), block.rect));
        for (int32_t y = covered.rect.top; y < covered.rect.bottom; ++y)
            for (uint8_t& pixel : std::span(covered.Row(y), covered.RowSize()))
                pixel = static_cast<uint8_t>(UnionOf(pixel, value));
    }
}

OwnedLayer StampSquares(ZelLayer* selection, const SelectionValues& values, Square square,
                        const Progress& progress) {
    const int32_t margin = square.before;
    const SIZE blockSize = BlockSizeOf(selection);
    OwnedLayer result = Made(NewLayer(Inflated(RectOf(selection), margin, margin), kPixel8));
    FillBlocks(result, {progress}, [&](Cell& cell) {
        StampBlock(cell.Block().View().MovedBy(-margin, -margin), values, blockSize, square);
    });
    return result;
}

} // namespace ops
