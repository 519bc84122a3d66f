// A part of a layer as it is when the layer is scaled.
#include "imaging/pixels/resampling_kernels.h"

#include "imaging/document/layer_rows.h"

namespace {

constexpr int32_t kSampleLinear = 1, kSampleByArea = 2;

// Beyond this enlargement means of areas are not worth their tables.
constexpr int32_t kLargestAreaZoom = 513;

// The part is given in pixels of the scaled layer, and its corner goes to the first pixel of the
// target, wherever the part lies.
bool Resize(CBlock& target, const RECT& part, CLayer& layer, const ZoomFactor& scaleX,
            const ZoomFactor& scaleY, int32_t mode) {
    if (scaleX.numerator <= 0 || scaleX.denominator <= 0 || scaleY.numerator <= 0 || scaleY.denominator <= 0)
        return false;
    const RECT bounds = layer.Bounds();
    // Sizes round up, so a started pixel counts: 10 columns at 1/3 become 4. The product is taken
    // in 64 bits because it can exceed 32 before the limit below is checked.
    const int64_t width = DivideUp(int64_t{bounds.right} * scaleX.numerator, scaleX.denominator);
    const int64_t height = DivideUp(int64_t{bounds.bottom} * scaleY.numerator, scaleY.denominator);
    if (width > INT32_MAX || height > INT32_MAX || IsEmpty(bounds) || part.left < 0 || part.top < 0 ||
        part.left >= width || part.top >= height)
        return false;
    const ResizedAxis x{bounds.right, static_cast<int32_t>(width)};
    const ResizedAxis y{bounds.bottom, static_cast<int32_t>(height)};
    // One axis beyond the limit is enough to make both linear, whatever mode the caller asked for.
    if (x.Steps() / x.SourceSteps() > kLargestAreaZoom || y.Steps() / y.SourceSteps() > kLargestAreaZoom)
        mode = kSampleLinear;

    const SourceSpan columns = SourceSpanOf(x, part.left, part.right);
    constexpr int32_t kRowsAtOnce = 64;
    // Linear sampling blends two neighbouring rows. When the ratio is above 2 there are rows
    // between those pairs that nothing uses, so reading 64 at a time would be wasted work.
    const bool skipsRows = mode == kSampleLinear && y.Ratio() > 2;
    LayerRows rows(layer, columns.first, columns.end, skipsRows ? 2 : kRowsAtOnce);
    const ResizedSource source{[&](int32_t row) { return rows.Row(row); }, columns.first};
    const ResizedTarget resized{target.Row(target.rect.top), target.RowStep(), part,
                                BytesPerPixel(layer.bitsPerPixel)};
    if (mode == kSampleLinear)
        ResampleLinear(source, x, y, resized);
    else
        ResampleByArea(source, x, y, resized);
    return true;
}

} // namespace

int32_t zelCropResize(BlockRecord* destination, const RECT* rect, ZelLayer* layer, const ZoomFactor* scaleX,
                      const ZoomFactor* scaleY, int32_t mode) {
    return AnswerOr(0, [&] {
        CBlock* target = CBlock::Of(destination);
        auto source = Find<CLayer>(layer);
        if (!target || !rect || IsEmpty(*rect) || !source || !scaleX || !scaleY ||
            (mode != kSampleLinear && mode != kSampleByArea))
            return 0;
        // The record is the caller's word for its memory.
        const bool hasRoom = WidthOf(*rect) <= WidthOf(target->rect) &&
                             HeightOf(*rect) <= HeightOf(target->rect) && target->Holds(source->bitsPerPixel);
        // Size and format are settled first, so a refused block is not materialised. Just the
        // sizes are compared: a rectangle at (4, 0) may go into a block that begins at (0, 0).
        if (!hasRoom || !target->Materialise(false))
            return 0;
        return static_cast<int32_t>(Resize(*target, *rect, *source, *scaleX, *scaleY, mode));
    });
}
