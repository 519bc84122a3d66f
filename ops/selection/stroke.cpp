// Paints a band along the outline of a selection. The band is where the selection, grown outwards, meets its
// complement, grown inwards.
#include "ops/selection/stamping.h"

using namespace ops;

namespace {

constexpr int32_t kWidestStroke = 120;
constexpr int32_t kHalfSelected = 128;
constexpr int32_t kOpaque = 255;

OwnedLayer GrowMask(HANDLE selection, int32_t pixels, const Progress& progress) {
    return StampSquares(selection, Square::OfRadius(pixels), progress);
}

// A ring around the selection's rectangle stands for all that lies outside.
OwnedLayer GrowComplement(HANDLE selection, int32_t pixels, const Progress& progress) {
    const OwnedLayer complement = MapSelection(
        selection, Inflated(RectOf(selection), 1, 1), progress.Share(0, 1, 5),
        [](const Pixels& block) { block.ForEachPixel([](uint8_t* value) { *value = kSelected - *value; }); });
    return GrowMask(complement, pixels, progress.Share(1, 5, 5));
}

struct Band {
    OwnedLayer inner, outer;
    bool liesWithinInner; // else around it
};

Band BandOf(const StrokeParams& params, const Progress& progress) {
    const int32_t width = std::clamp(params.width, 1, kWidestStroke);
    HANDLE selection = params.selection;
    if (params.position <= kStrokeCentred)
        return {GrowComplement(selection, (width + 1) / 2, progress.Share(0, 1, 2)),
                GrowMask(selection, width / 2, progress.Share(1, 2, 2)), true};
    if (params.position == kStrokeInside)
        return {GrowComplement(selection, width, progress), CopyOf(selection), true};
    return {CopyOf(selection), GrowMask(selection, width, progress), false};
}

struct Paint {
    int32_t samples[kChannels]; // grey layers take the first
    int32_t opacity;
    bool keepsCoverage;

    // `coverage` is null for a layer without a mask.
    void Apply(uint8_t* pixel, int32_t channels, uint8_t* coverage) const {
        const int32_t united = UnionOf(coverage ? *coverage : kOpaque, opacity);
        for (int32_t i = 0; i < channels; ++i)
            pixel[i] = static_cast<uint8_t>(pixel[i] + (samples[i] - pixel[i]) * opacity / united);
        if (coverage && !keepsCoverage)
            *coverage = static_cast<uint8_t>(united);
    }
};

Paint PaintFor(HANDLE layer, const StrokeParams& params) {
    const int32_t red = params.color & 255, green = params.color >> 8 & 255, blue = params.color >> 16 & 255;
    const int32_t percent = params.opacity >= 1 && params.opacity <= 99 ? params.opacity : 100;
    return {{BitsOf(layer) == kPixel8 ? GreyOf(red, green, blue) : blue, green, red},
            (percent * kOpaque + 50) / 100,
            Property(layer, kLayerCoverageLock) != 0};
}

OwnedLayer StrokeLayer(HANDLE layer, const Band& band, const Paint& paint, const Progress& progress) {
    const LayerReader source(layer);
    const auto mask = MaskReader(layer);
    const SelectionReader innerReader(band.inner, RectOf(layer)), outerReader(band.outer, RectOf(layer));
    OwnedLayer result = EmptyResult(layer, Masking::kFilter);
    FillBlocks(result, {progress}, [&](Cell& cell) {
        if (!source.HasPixelsIn(cell.rect))
            return;
        const Pixels block = cell.Block().View(), coverage = mask ? cell.MaskBlock().View() : Pixels{};
        source.Read(block);
        if (mask)
            mask->Read(coverage);
        const PixelBuffer inner = innerReader.Fetch(cell.rect), outer = outerReader.Fetch(cell.rect);
        for (int32_t y = cell.rect.top; y < cell.rect.bottom; ++y)
            for (int32_t x = cell.rect.left; x < cell.rect.right; ++x)
                if (*outer.At(x, y) >= kHalfSelected &&
                    (*inner.At(x, y) >= kHalfSelected) == band.liesWithinInner)
                    paint.Apply(block.At(x, y), block.pixelSize, mask ? coverage.At(x, y) : nullptr);
    });
    return result;
}

} // namespace

HANDLE zopSelectStroke(HANDLE layer, const StrokeParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->selection);
        CheckLayer(layer, kGrey8 | kColor24);
        CheckLayer(params->selection, kSelectionFormats);
        const Progress whole(progress);
        const Band band = BandOf(*params, whole.Share(0, 1, 2));
        return StrokeLayer(layer, band, PaintFor(layer, *params), whole.Share(1, 2, 2));
    });
}
