/*
 * Blurs a layer: a pixel becomes the mean of a square of side by side pixels, at a cost per pixel
 * that hardly grows with side. MirroredBoxMeans has DrawMeans fill the blocks. It keeps one
 * running sum per column and channel, slides a window over these sums along a row, then moves them
 * down by one row. Mirrored folds rows and columns outside the layer back into it. side must be at
 * least 1, as its square is the divisor.
 */
#include "ops/painting/mirrored_box.h"

namespace ops {
namespace {

int32_t Mirrored(int32_t place, int32_t length, Mirror mirror) {
    const int32_t repeated = mirror == Mirror::kBeyondEdgePixel;
    if (place < 0)
        place = -place - repeated;
    else if (place >= length)
        place = 2 * (length - 1) - place + repeated;
    // One reflection can still miss a layer smaller than the square. With length 1, place -1
    // becomes 1 or 0, and the clamp makes both 0.
    return std::clamp(place, 0, length - 1);
}

void DrawMeans(const Pixels& block, const LayerReader& reader, int32_t side, Mirror mirror) {
    const RECT& bounds = reader.Bounds();
    const int32_t before = side / 2, after = side - 1 - before, samples = block.pixelSize;
    // after is at most before, so this margin also holds the pixels that mirrored places fall on.
    const PixelBuffer source = reader.Fetch(Intersect(Inflated(block.rect, before, before), bounds));

    std::vector<int32_t> columnSums(source.RowSize());
    const auto addRow = [&](int32_t y, int32_t sign) {
        const uint8_t* row = source.Row(Mirrored(y, bounds.bottom, mirror));
        for (size_t i = 0; i < columnSums.size(); ++i)
            columnSums[i] += sign * row[i];
    };
    std::vector<const int32_t*> columns; // all that the windows of a row reach
    for (int32_t x = block.rect.left - before; x < block.rect.right + after; ++x)
        columns.push_back(&columnSums[(Mirrored(x, bounds.right, mirror) - source.rect.left) * samples]);

    for (int32_t y = block.rect.top - before; y < block.rect.top + after; ++y)
        addRow(y, 1);
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
        addRow(y + after, 1);
        for (int32_t channel = 0; channel < samples; ++channel) {
            int32_t sum = 0;
            for (int32_t i = 0; i < side - 1; ++i)
                sum += columns[i][channel];
            uint8_t* row = block.Row(y) + channel;
            for (int32_t i = 0; i < block.Width(); ++i) {
                sum += columns[i + side - 1][channel];
                row[i * samples] = static_cast<uint8_t>(sum / (side * side));
                sum -= columns[i][channel];
            }
        }
        // The row leaves through the same mirroring by which it came, so a row counted twice at an
        // edge is also taken out twice.
        addRow(y - before, -1);
    }
}

} // namespace

OwnedLayer MirroredBoxMeans(ZelLayer* layer, int32_t side, Mirror mirror, EmptyCells emptyCells,
                            const Progress& progress) {
    const LayerReader source(layer);
    const auto average = [&](const Pixels& block) { DrawMeans(block, source, side, mirror); };
    return MapPixels(layer, {progress}, average, emptyCells);
}

} // namespace ops
