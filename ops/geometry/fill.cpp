// Painting a colour over a layer, or over an area of it. What is painted becomes covered.
#include "ops/frame/operation.h"

using namespace ops;

namespace {

struct Paint {
    std::array<int32_t, kChannels> samples; // of a pixel
    int32_t opacity;                        // 0 to 255
    bool keepsCoverage;
};

Paint PaintFor(HANDLE layer, const FillColorParams& params) {
    const int32_t first =
        BitsOf(layer) == kPixel8 ? GreyOf(params.red, params.green, params.blue) : params.blue;
    const int32_t transparency = std::min<int32_t>(params.transparency, 100);
    return {{first, params.green, params.red},
            (255 * (100 - transparency) + 50) / 100,
            MaskingByLock(layer) == Masking::kCopy};
}

// Without `coverage` the row is opaque; without `area` all of it is painted.
void PaintRow(const Paint& paint, uint8_t* pixel, int32_t pixelSize, uint8_t* coverage, const uint8_t* area,
              int32_t width) {
    for (int32_t x = 0; x < width; ++x, pixel += pixelSize) {
        const int32_t before = coverage ? coverage[x] : 255;
        const int32_t after = before + paint.opacity - paint.opacity * before / 255;
        if ((area && !area[x]) || after == 0)
            continue;
        for (int32_t i = 0; i < pixelSize; ++i)
            pixel[i] += (paint.samples[i] - pixel[i]) * paint.opacity / after;
        if (coverage && !paint.keepsCoverage)
            coverage[x] = after;
    }
}

} // namespace

HANDLE zopFillColor(HANDLE layer, const FillColorParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        Require(params);
        CheckLayer(layer, kGrey8 | kColor24);
        if (params->area)
            CheckLayer(params->area, kGrey8 | kPalette8);

        const Paint paint = PaintFor(layer, *params);
        const RECT rect = RectOf(layer), areaRect = RectOf(params->area);
        const LayerReader source(layer);
        const auto mask = MaskReader(layer);
        const auto area = params->area ? std::make_unique<LayerReader>(params->area) : nullptr;
        OwnedLayer result = EmptyResult(layer, Masking::kFilter);

        FillBlocks(result, {progress}, [&](Cell& cell) {
            const Pixels coverage = mask ? cell.MaskBlock().View() : Pixels{};
            if (mask)
                mask->Read(coverage);
            if (!source.HasPixelsIn(cell.rect))
                return;
            const Pixels block = cell.Block().View();
            source.Read(block);
            const PixelBuffer inside(area ? cell.rect : RECT{}, 1);
            if (area)
                area->Read(inside.MovedBy(rect.left - areaRect.left, rect.top - areaRect.top));
            for (int32_t y = cell.rect.top; y < cell.rect.bottom; ++y)
                PaintRow(paint, block.Row(y), block.pixelSize, mask ? coverage.Row(y) : nullptr,
                         area ? inside.Row(y) : nullptr, block.Width());
        });
        return result;
    });
}
