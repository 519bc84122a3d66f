/*
 * Paints the rows of a shape from the winding counts of its crossings. EmitFill either lets one
 * painter cover the row by the non-zero or even-odd rule or, with fill mode 1 and a line mode
 * other than 1, has BrushPicker choose a painter by count. EmitOutline paints in the single colour
 * of a pen. Both clear the cells as their last step, after everything that reads them.
 */
#include "drw/paint/emitters.h"

#include "drw/paint/painting.h"
#include "drw/scan/coverage.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Picks the brush by how often an area is wound round, and mixes the brushes that share a pixel.
template <int size>
class BrushPicker {
public:
    BrushPicker(const DrawState& state, int32_t pixelRow) : state_(state), row_(pixelRow) {}

    void Run(int32_t first, int32_t end, const int32_t* counts) {
        // Equal counts in all sample rows mean one brush and full coverage for the whole run, so a
        // single call paints it.
        if (std::all_of(counts, counts + kSide, [&](int32_t count) { return count == counts[0]; })) {
            const DrawPainter* const painter = state_.painters.At(BrushOf(counts[0]));
            const CoverageRun run = {first, end, kInterior};
            if (counts[0] && painter)
                painter->Paint(state_.canvas, row_, {&run, 1});
            return;
        }
        int32_t samples[kSide * kSide];
        // Sample i lies in sample row i / kSide, and each row has one count over the whole run, so
        // one array serves all its pixels.
        for (int i = 0; i < kSide * kSide; i++)
            samples[i] = counts[i / kSide];
        for (int32_t column = first; column < end; column++)
            Pixel(column, samples);
    }

    void Pixel(int32_t column, const int32_t* samples) {
        if (state_.canvas.type == CanvasType::Coverage)
            return Cover(column, samples);
        int32_t weights = 0;
        int32_t sums[3] = {};
        uint32_t only = 0;
        for (int i = 0; i < kSide * kSide; i++) {
            const DrawPainter* const painter = samples[i] ? state_.painters.At(BrushOf(samples[i])) : nullptr;
            if (!painter)
                continue;
            // Neighbouring samples mostly share their brush.
            if (i == 0 || samples[i] != samples[i - 1])
                only = painter->ColorAt(column, row_, state_.canvas.dither);
            const int32_t weight = kSixteenths * Channel(only, 3);
            weights += weight;
            for (int channel = 0; channel < 3; channel++)
                sums[channel] += weight * Channel(only, channel);
        }
        // Less than 16 would become alpha 0 in the shift below. Leaving here also keeps a weight
        // of 0 out of the division.
        if (weights < 16)
            return;
        if (kSide > 1) {
            // No sum exceeds 255 * weights, so sum times factor stays within 255 * 2^22 and fits a
            // signed 32-bit integer. Eight samples of level 200 and eight of 100, all opaque, give
            // 612000 * 1028 >> 22 = 149, as fractions are cut.
            const int32_t factor = (1 << 22) / weights;
            only = 0;
            for (int channel = 0; channel < 3; channel++)
                only |= static_cast<uint32_t>((sums[channel] * factor) >> 22) << (8 * channel);
        }
        // Samples without a painter add no weight: half a pixel in an opaque brush gives 2040 >> 4
        // = 127.
        Put(column, WithAlpha(only, std::min(weights >> 4, 255)));
    }

private:
    static constexpr int kSide = 4 / size;
    static constexpr int32_t kSixteenths = 16 / (kSide * kSide); // of a pixel in each sample

    // Both directions of winding count alike, and counts beyond the table take its last entry: -5
    // with 3 entries gives 2.
    int32_t BrushOf(int32_t count) const { return std::min(std::abs(count), state_.painters.Count() - 1); }

    void Put(int32_t column, uint32_t color) const {
        PaintColors(state_.canvas, state_.canvas.type, row_, column, 1, &color, 0, MaskRule::Product);
    }

    // Ignores colour and alpha: a sample counts once its brush has a painter. A quarter of a pixel
    // weighs 64 with 16 samples and 63 with four; a full pixel is held at 255.
    void Cover(int32_t column, const int32_t* samples) const {
        const auto inside = [&](int32_t count) { return count && state_.painters.At(BrushOf(count)); };
        const auto sixteenths =
            static_cast<int32_t>(std::count_if(samples, samples + kSide * kSide, inside)) * kSixteenths;
        if (!sixteenths)
            return;
        // With 16 samples this rule weighs a trace more than the others.
        const int32_t weight = std::min(16 * sixteenths - (size > 1), 255);
        const uint32_t covered = WithAlpha(255, weight);
        PaintColors(state_.canvas, CanvasType::Value, row_, column, 1, &covered, 0, MaskRule::Product);
    }

    const DrawState& state_;
    int32_t row_;
};

template <int size>
void FillByCount(const DrawState& state, const ShapeRow& row) {
    for (int32_t pixelRow = row.firstRow; pixelRow < row.endRow; pixelRow++) {
        BrushPicker<size> picker(state, pixelRow);
        CoarseRow<size>::Walk(row, pixelRow, picker);
    }
}

} // namespace

void EmitFill(const DrawState& state, const ShapeRow& row) {
    const DrawPainter* const painter = state.painters.At(1);
    const auto paint = [&](int32_t pixelRow, std::span<const CoverageRun> runs) {
        painter->Paint(state.canvas, pixelRow, runs);
    };
    // This branch doesn't depend on painter 1, since the picker looks up a painter for each count
    // and skips those without one.
    if (state.fillMode == 1 && state.lineMode != 1) {
        switch (state.UnitSize()) {
        case 1:
            FillByCount<1>(state, row);
            break;
        case 2:
            FillByCount<2>(state, row);
            break;
        default:
            FillByCount<4>(state, row);
            break;
        }
    } else if (painter && state.fillMode == 1) {
        Cover<NonZeroRule>(row, state.UnitSize(), paint);
    } else if (painter) {
        Cover<EvenOddRule>(row, state.UnitSize(), paint);
    }
    row.cells.Clear();
}

void EmitOutline(const DrawState& state, const ShapeRow& row, const DrawPen& pen) {
    const DrawCanvasDesc& canvas = state.canvas;
    // No ColorPainter fits the pen's colour to the canvas, so red and blue are exchanged here.
    const uint32_t color = canvas.swapRedBlue ? ExchangeRedBlue(pen.color) : pen.color;
    Cover<OutlineRule>(row, state.UnitSize(), [&](int32_t pixelRow, std::span<const CoverageRun> runs) {
        PaintSolid(canvas, canvas.type, pixelRow, runs, color);
    });
    row.cells.Clear();
}
