// The layer in cells: bevelled, or each in its mean colour.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"
#include "platform/numbers.h"

using namespace ops;

namespace {

// A draw of 1 steps up, 2 steps down, 0 and 3 stay: 2, 1, 1, 0 give -1, 0, 1, 1. Without `moves`
// the walk is all zeros and uses up no random numbers.
std::vector<int32_t> RandomWalk(int32_t length, bool moves) {
    std::vector<int32_t> walk(length);
    int32_t position = 0;
    for (int32_t& entry : walk) {
        const int32_t draw = moves ? NextRandom() & 3 : 0;
        entry = position += (draw == 1) - (draw == 2);
    }
    return walk;
}

// -1, 0 or 1, for a place in a cell whose last row and column are `last`.
int32_t BevelAt(int32_t x, int32_t y, int32_t last, bool wobbles) {
    if (x == 0 || x == last || y == 0 || y == last)
        return 0;
    // The ring inside the grid line carries the bevel. In its corners both values are set: the
    // plain grid lets the top and bottom win, the wobbling one the sides, with light and dark
    // exchanged.
    const int32_t across = (x == 1) - (x == last - 1), down = (y == 1) - (y == last - 1);
    if (wobbles)
        return across ? -across : down;
    return down ? -down : across;
}

} // namespace

ZelLayer* zop3DGrid(ZelLayer* layer, const Grid3DParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        // One less than a power of two, so it also serves as the mask for the place in a cell,
        // even for negative sums: -1 & 15 is 15. The shades are 92, 60 and 28.
        const int32_t last = (8 << std::clamp(params->gridSize, 1, 3)) - 1,
                      shade = 92 - 32 * std::clamp(params->shadeLevel, 0, 2);
        const bool wobbles = params->wobble > 0;
        // Both walks are drawn for the whole layer before any block, columns first, so the pattern
        // does not depend on the blocks.
        const std::vector<int32_t> ofColumn = RandomWalk(BoundsOf(layer).right, wobbles);
        const std::vector<int32_t> ofRow = RandomWalk(BoundsOf(layer).bottom, wobbles);
        return MapPixels(layer, {progress}, [&](const Pixels& block) {
            for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
                for (int32_t x = block.rect.left; x < block.rect.right; ++x)
                    if (const int32_t bevel =
                            BevelAt((x + ofRow[y]) & last, (y + ofColumn[x]) & last, last, wobbles))
                        for (uint8_t& sample : std::span(block.At(x, y), block.pixelSize))
                            sample = Clamped(sample + bevel * shade);
        });
    });
}

ZelLayer* zopMosaic(ZelLayer* layer, const MosaicParams* params, FilterProgress* progress, int32_t* error) {
    ZelLayer* result = Operation(error, Stores::kStatus, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats | kPalette8);

        const int32_t width = std::clamp(params->cellWidth, 2, 100),
                      height = std::clamp(params->cellHeight, 2, 100);
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& reader) {
            const auto [left, top, right, bottom] = block.rect;
            // Widened to whole cells, so that blocks sharing a cell find the same mean. With cells
            // 30 wide, a block from 64 to 128 reads from 60 to 150.
            const RECT wholeCells{left - left % width, top - top % height,
                                  LONG(DivideUp(right, width) * width),
                                  LONG(DivideUp(bottom, height) * height)};
            const PixelBuffer source = reader.Fetch(Intersect(wholeCells, reader.Bounds()));
            // Counting cells from the source's corner is right only because that corner lies on a
            // cell boundary.
            for (const RECT& cell : CellsOf(source.rect, {width, height})) {
                uint8_t mean[kChannels];
                StoreMean(source.Part(cell), mean);
                block.Part(Intersect(cell, block.rect)).Fill(mean);
            }
        });
    });
    // Only this one code is replaced; refusals and cancelling keep theirs.
    if (!result && error && *error == kImagingNotMade)
        *error = kImagingMemory;
    return result;
}
