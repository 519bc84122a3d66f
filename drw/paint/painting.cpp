/*
 * Brings colours to their destination: the pixels of a Paint canvas, or the writing mask of a
 * Value or Coverage canvas. PaintSolid cuts runs into chunks and passes them to PaintColors or
 * WriteCoverage; gradients call PaintColors directly. A painting mask scales the weights of
 * pixels, but only opens or closes the way to a writing mask.
 */
#include "drw/paint/painting.h"

#include <algorithm>
#include <cstring>

namespace {

// With alpha 255 and k = 255, Product gives 65025 >> 8 = 254, a trace short of full. The other
// rules avoid that loss for strong mask values.
int32_t Weight(int32_t alpha, int32_t k, MaskRule rule) {
    if (k == 0)
        return 0;
    switch (rule) {
    case MaskRule::Product:
        return (alpha * k) >> 8;
    case MaskRule::Exact:
        return k < kOpaqueWeight ? (alpha * k) >> 8 : alpha;
    case MaskRule::Opaque:
        return k;
    case MaskRule::Solid:
        return k < kOpaqueWeight ? k : 255;
    }
    return 0;
}

// Calls write(index) for the pixels that the painting mask lets through: here it is a gate, not a weight.
template <class Write>
void ThroughGate(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t count, Write write) {
    // Left unset and unread when there is no painting mask. It holds one chunk, so count must not
    // exceed kPixelChunk.
    uint8_t gate[kPixelChunk];
    if (canvas.paintingMask)
        canvas.paintingMask->Read(row, first, count, gate);
    for (int32_t i = 0; i < count; i++)
        if (!canvas.paintingMask || gate[i])
            write(i);
}

void WriteValues(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t count,
                 const uint32_t* colors, int32_t colorStep) {
    if (!canvas.writingMask)
        return;
    // Indexed by canvas row and column directly, without left and top, so the pixels must lie
    // within the mask's own width and height.
    uint8_t* const mask = canvas.writingMask->Row(row) + first;
    ThroughGate(canvas, row, first, count, [=](int32_t i) {
        const uint32_t color = colors[i * colorStep];
        // Adding 1 turns alpha 255 into 256, the same full weight that 16 sixteenths give in
        // WriteCoverage.
        mask[i] = Towards(mask[i], Channel(color, 0), Channel(color, 3) + 1);
    });
}

void WriteCoverage(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t count,
                   int32_t sixteenths) {
    if (!canvas.writingMask)
        return;
    uint8_t* const mask = canvas.writingMask->Row(row) + first;
    ThroughGate(canvas, row, first, count,
                [=](int32_t i) { mask[i] = Towards(mask[i], 255, 16 * sixteenths); });
}

// Cuts a run into pieces of at most kPixelChunk pixels.
template <class Paint>
void InChunks(const CoverageRun& run, Paint paint) {
    for (int32_t first = run.first; first < run.end; first += kPixelChunk)
        paint(first, std::min(run.end - first, kPixelChunk));
}

} // namespace

void DrawMask::Read(int32_t row, int32_t first, int32_t count, uint8_t* coverageOut) const {
    const int64_t maskRow = int64_t(row) - top;
    // Pixels [from, to) of the request overlap the mask. With left = 3, width = 4, first = 0 and
    // count = 10 they are 3 to 7, and zeros fill both sides. The 64-bit sums can't overflow for a
    // mask moved far away.
    const int64_t from = std::clamp<int64_t>(int64_t(left) - first, 0, count);
    const int64_t to = std::clamp<int64_t>(int64_t(left) + width - first, from, count);
    if (maskRow < 0 || maskRow >= height || from == to) {
        std::memset(coverageOut, 0, count);
        return;
    }
    std::memset(coverageOut, 0, from);
    std::memcpy(coverageOut + from, coverage.get() + maskRow * width + (first + from - left), to - from);
    std::memset(coverageOut + to, 0, count - to);
}

void PaintColors(const DrawCanvasDesc& canvas, CanvasType type, int32_t row, int32_t first, int32_t count,
                 const uint32_t* colors, int32_t colorStep, MaskRule rule) {
    if (type == CanvasType::Value)
        return WriteValues(canvas, row, first, count, colors, colorStep);
    uint8_t weights[kPixelChunk];
    if (canvas.paintingMask) {
        canvas.paintingMask->Read(row, first, count, weights);
        // The rule matters just here; without a painting mask the weight is the plain alpha.
        for (int32_t i = 0; i < count; i++)
            weights[i] = static_cast<uint8_t>(Weight(Channel(colors[i * colorStep], 3), weights[i], rule));
    } else {
        for (int32_t i = 0; i < count; i++)
            weights[i] = static_cast<uint8_t>(colors[i * colorStep] >> 24);
    }
    canvas.operations->blendEach(canvas.At(first, row), count, colors, colorStep, weights);
}

void PaintSolid(const DrawCanvasDesc& canvas, CanvasType type, int32_t row, std::span<const CoverageRun> runs,
                uint32_t color) {
    if (type == CanvasType::Paint && !canvas.paintingMask)
        return canvas.operations->paintSolid(canvas.At(0, row), runs, color);

    for (const CoverageRun& run : runs) {
        const int32_t sixteenths = std::min(run.coverage, 16);
        // Edge coverage is folded into alpha: 8 sixteenths of 255 give 127.
        const uint32_t weighted = WithAlpha(color, (sixteenths * Channel(color, 3)) >> 4);
        // Only interior runs may use Solid, which ignores alpha and would otherwise lose the
        // partial coverage of an edge.
        const bool solid = run.coverage == kInterior && Channel(color, 3) >= kOpaqueWeight;
        InChunks(run, [&](int32_t first, int32_t count) {
            if (type == CanvasType::Coverage) {
                WriteCoverage(canvas, row, first, count, sixteenths);
            } else {
                PaintColors(canvas, type, row, first, count, &weighted, 0,
                            solid ? MaskRule::Solid : MaskRule::Product);
            }
        });
    }
}
