// Expanding a selection, turning it into its border, and smoothing it.
#include "ops/selection/selection.h"
#include "ops/selection/stamping.h"

using namespace ops;

namespace {

constexpr int32_t kLargestRadius = 100, kWidestBorder = 200;
constexpr int32_t kEndOfBorder = 100; // of its progress, whatever the record says

// Selected pixels whose two neighbours, in the row or in the column, are at most half selected.
PixelBuffer EdgePixels(const LayerReader& selection, const RECT& rect) {
    PixelBuffer block(rect, 1);
    // One pixel more on each side, for the neighbours. Beyond the selection they read as 0, so
    // selected pixels at its border can count as edges too.
    const PixelBuffer source = selection.Fetch(Inflated(block.rect, 1, 1));
    const ptrdiff_t down = source.stride;
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
        const uint8_t* value = source.At(block.rect.left, y);
        for (uint8_t& mark : std::span(block.Row(y), block.RowSize())) {
            // Two neighbours are at most half selected when their sum is at most 255. One full and
            // one empty neighbour make an edge, 255; two of 128 do not, 256.
            const bool isEdge = std::min(value[-1] + value[1], value[-down] + value[down]) <= kSelected;
            // The pointer must move on for every pixel, so its step stands before the &&, where it
            // is not skipped.
            mark = *value++ && isEdge ? kSelected : 0;
        }
    }
    return block;
}

void MajorityBlock(const Pixels& block, const LayerReader& selection, Square window) {
    // The side is odd, so halving it rounds down: a window of 9 pixels gives 4 * 255, which four
    // full pixels only equal and five exceed.
    const int32_t half = kSelected * (window.side * window.side / 2);
    ForEachWindowSum(
        selection.Fetch(window.Around(block.rect)), block.rect, window, std::identity(),
        [&](int32_t x, int32_t y, int32_t sum) { *block.At(x, y) = sum > half ? kSelected : 0; });
}

} // namespace

ZelLayer* zopSelectExpand(ZelLayer* selection, const int32_t* growth, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, Stores::kFailures, [&] {
        Require(growth);
        CheckLayer(selection, kSelectionFormats);
        const LayerReader reader(selection);
        return StampSquares(
            selection, [&](const RECT& part) { return reader.Fetch(part); },
            Square::OfRadius(std::clamp(*growth, 1, kLargestRadius)), progress);
    });
}

ZelLayer* zopSelectBorder(ZelLayer* selection, const int32_t* width, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, [&] {
        Require(width);
        CheckLayer(selection, kGrey8);
        const int32_t side = std::clamp(*width, 1, kWidestBorder);
        // Takes the caller's start before the record is changed below. The work then reports from
        // there to 100.
        const Progress whole = Progress(progress).Between(progress ? progress->start : 0, kEndOfBorder);
        // Reached only after the checks, so a refused call leaves the record alone. A record of 0
        // to 80 becomes 40 to 100.
        if (progress)
            progress->start = std::exchange(progress->end, kEndOfBorder) / 2;
        const LayerReader reader(selection);
        // Only the edge pixels are stamped, each with a square as wide as the band. Width 3 lets
        // the result grow by 2 on every side.
        return StampSquares(
            selection, [&](const RECT& part) { return EdgePixels(reader, part); }, {(side + 1) / 2, side},
            whole);
    });
}

ZelLayer* zopSelectSmooth(ZelLayer* selection, const int32_t* radius, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, [&] {
        Require(radius);
        CheckLayer(selection, kGrey8);
        const Square window = Square::OfRadius(std::clamp(*radius, 1, kLargestRadius));
        // The windows read the source and never the new layer, so blocks already smoothed do not
        // influence the others.
        return DrawBlocks(selection, {progress}, [&](const Pixels& block, const LayerReader& source) {
            MajorityBlock(block, source, window);
        });
    });
}

ZelLayer* zopRemoveHoles(ZelLayer*, FilterProgress*, int32_t*) {
    return nullptr;
}
