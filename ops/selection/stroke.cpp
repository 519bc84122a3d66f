// Paints a band along the outline of a selection. The band is where the selection, grown outwards, meets its
// complement, grown inwards.
#include "ops/selection/stamping.h"

using namespace ops;

namespace {

constexpr int32_t kWidestStroke = 120;
constexpr int32_t kHalfSelected = 128;
constexpr int32_t kOpaque = 255;
constexpr SIZE kGridOfComplement = {256, 256}; // that of a new layer

// Worked out block by block, in the coordinates of the layer.
class Band {
public:
    Band(const StrokeParams& params, const RECT& frame)
        : selection_(params.selection), blockSize_(BlockSizeOf(params.selection)),
          dx_(frame.left - RectOf(params.selection).left), dy_(frame.top - RectOf(params.selection).top) {
        const int32_t width = std::clamp(params.width, 1, kWidestStroke);
        inwards_ = params.position <= kStrokeCentred  ? (width + 1) / 2
                   : params.position == kStrokeInside ? width
                                                      : 0;
        outwards_ = width - inwards_;
    }

    // Calls visit(x, y) for its pixels within the rectangle.
    template <class Visit>
    void ForEachPixel(const RECT& rect, Visit visit) const {
        const RECT part = Moved(rect, dx_, dy_);
        const PixelBuffer outer = Grown(part),
                          inner = inwards_ > 0 ? GrownComplement(part) : Complement(part);
        for (int32_t y = part.top; y < part.bottom; ++y)
            for (int32_t x = part.left; x < part.right; ++x)
                if (*outer.At(x, y) >= kHalfSelected && *inner.At(x, y) >= kHalfSelected)
                    visit(x - dx_, y - dy_);
    }

private:
    // These three are in the coordinates of the selection.
    PixelBuffer Complement(const RECT& part) const {
        PixelBuffer values = selection_.Fetch(part);
        values.ForEachPixel([](uint8_t* value) { *value = kSelected - *value; });
        return values;
    }

    PixelBuffer Grown(const RECT& part) const {
        if (outwards_ == 0)
            return selection_.Fetch(part);
        PixelBuffer grown(part, 1);
        StampBlock(
            grown, [&](const RECT& rect) { return selection_.Fetch(rect); }, blockSize_,
            Square::OfRadius(outwards_));
        return grown;
    }

    // A ring around the selection's rectangle stands for all that lies outside, and its corner is the grid's.
    PixelBuffer GrownComplement(const RECT& part) const {
        const auto withRing = [&](const RECT& rect) {
            PixelBuffer values(rect, 1);
            const RECT inside = Intersect(Moved(rect, -1, -1), Inflated(selection_.Bounds(), 1, 1));
            if (!IsEmpty(inside))
                values.MovedBy(-1, -1).CopyFrom(Complement(inside));
            return values;
        };
        PixelBuffer grown(part, 1);
        StampBlock(grown.MovedBy(1, 1), withRing, kGridOfComplement, Square::OfRadius(inwards_));
        return grown;
    }

    const LayerReader selection_;
    const SIZE blockSize_;
    const int32_t dx_, dy_;
    int32_t inwards_, outwards_; // pixels
};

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
    OwnedLayer result = EmptyResult(layer, Masking::kFilter);
    FillBlocks(result, {progress}, [&](Cell& cell) {
        if (!source.HasPixelsIn(cell.rect))
            return;
        const Pixels block = cell.Block().View(), coverage = mask ? cell.MaskBlock().View() : Pixels{};
        source.Read(block);
        if (mask)
            mask->Read(coverage);
        band.ForEachPixel(cell.rect, [&](int32_t x, int32_t y) {
            paint.Apply(block.At(x, y), block.pixelSize, mask ? coverage.At(x, y) : nullptr);
        });
    });
    return result;
}

} // namespace

HANDLE zopSelectStroke(HANDLE layer, const StrokeParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->selection);
        CheckLayer(layer, kGrey8 | kColor24);
        CheckLayer(params->selection, kSelectionFormats);
        return StrokeLayer(layer, Band(*params, RectOf(layer)), PaintFor(layer, *params), progress);
    });
}
