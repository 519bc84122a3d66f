// Pictures at the size that somebody asked for, in layers of a single block.
#include "imaging/files/layer_reader.h"

#include "imaging/document/layer_rows.h"
#include "imaging/pixels/resampling_kernels.h"

namespace {

// Larger pictures are averaged even when they hardly shrink.
constexpr int64_t kSmallPicture = 9 * 1024 * 1024;

// Palette indices can only be picked: the mean of indices 2 and 4 is 3, which may be an unrelated
// colour.
enum class Method { PickIndices, PickNearest, Linear, ByArea };

// A layer of a single block that is still to be filled.
class SizedLayer {
public:
    // The block size equals the layer size, which makes the grid a single cell. The block stays
    // outside the layer while it is filled.
    SizedLayer(SIZE size, int32_t bitsPerPixel) : layer_(CLayer::Make({0, 0, size.cx, size.cy})) {
        if (!layer_)
            throw CodedError(kImagingRefused);
        layer_->bitsPerPixel = bitsPerPixel;
        layer_->blockWidth = size.cx;
        layer_->blockHeight = size.cy;
        block_ = CBlock::MakeFor(layer_->rect, bitsPerPixel);
    }
    // Rows `first` up to but without `end`, with the pointer at `first`, so a caller can fill the
    // layer in slices.
    ResizedTarget Rows(int32_t first, int32_t end) const {
        const RECT part{0, first, block_->rect.right, end};
        return {block_->Row(first), block_->stride, part, BytesPerPixel(block_->bitsPerPixel)};
    }
    // Gives away both the block and the layer, so it can be called once and Rows not after it.
    Owned<CLayer> Finish() {
        layer_->AddBlock(std::move(block_));
        return std::move(layer_);
    }

private:
    Owned<CLayer> layer_;
    Owned<CBlock> block_;
};

// Takes the source pixel at position * source / target, rounded down: from 100 rows to 40, row 39
// comes from row 97. The products are 64 bits wide so that large sizes don't overflow, and the
// column is rounded before it is multiplied by the pixel size, which keeps it at the start of a
// pixel.
void PickIndices(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                 const ResizedTarget& target) {
    for (int32_t row = target.part.top; row < target.part.bottom; ++row) {
        const uint8_t* from = source.row(static_cast<int32_t>(int64_t{row} * y.source / y.target));
        uint8_t* to = target.firstRow + target.step * (row - target.part.top);
        for (int32_t column = 0; column < x.target; ++column)
            to = std::copy_n(from + int64_t{column} * x.source / x.target * target.pixelSize,
                             target.pixelSize, to);
    }
}

void Resample(Method method, const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
              const ResizedTarget& target) {
    const auto resample = method == Method::PickIndices   ? PickIndices
                          : method == Method::PickNearest ? ResampleNearest
                          : method == Method::Linear      ? ResampleLinear
                                                          : ResampleByArea;
    resample(source, x, y, target);
}

Owned<CLayer> Resize(CLayer& layer, SIZE size, Method method) {
    SizedLayer resized(size, layer.bitsPerPixel);
    const int32_t width = WidthOf(layer.rect);
    const ResizedAxis x{width, size.cx}, y{HeightOf(layer.rect), size.cy};
    // Averaging needs all the source rows, while the picking and linear methods pass over many
    // when the height shrinks a lot, so fewer are asked for at once.
    const bool skipsRows = method != Method::ByArea && y.Ratio() > 2;
    LayerRows rows(layer, 0, width, skipsRows ? 2 : 64);
    Resample(method, {[&](int32_t row) { return rows.Row(row); }, 0}, x, y, resized.Rows(0, size.cy));
    return resized.Finish();
}

// The same as reading the layer and resizing it, but the picture is never in memory whole.
Owned<CLayer> ReadResized(const FileLayer& source, SIZE size, Method method) {
    SizedLayer colors(size, source.format.bitsPerPixel);
    std::optional<SizedLayer> mask;
    if (source.rows.hasMask)
        mask.emplace(size, kPixel8);
    const ResizedAxis x{WidthOf(source.rows.rect), size.cx}, y{HeightOf(source.rows.rect), size.cy};
    PassingRows rows(source);
    // Colours and mask of a target row are both made before MoveOn, as they come from the same
    // passing source rows.
    for (int32_t i = 0; i < size.cy; ++i, rows.MoveOn()) {
        // Target rows are made in the order of the file: with 50 rows stored bottom first, row 49
        // is the first one made.
        const int32_t row = source.rows.rowOrder == kBottomRowFirst ? size.cy - 1 - i : i;
        Resample(method, {[&](int32_t from) { return rows.Row(from); }, 0}, x, y, colors.Rows(row, row + 1));
        if (mask)
            Resample(method, {[&](int32_t from) { return rows.AlphaRow(from); }, 0}, x, y,
                     mask->Rows(row, row + 1));
    }
    auto layer = colors.Finish();
    if (source.format.palette)
        layer->palette = MakePaletteBlock(*source.format.palette).Release();
    if (mask)
        layer->mask = mask->Finish().release()->Handle();
    return layer;
}

} // namespace

// Averages only when a side shrinks to less than half: 1000 to 500 is still linear, 1001 to 500 is
// not. A layer that already has the size comes back as it is.
Owned<CLayer> ResizeLayer(Owned<CLayer> whole, SIZE size, bool hasPalette) {
    const int32_t width = WidthOf(whole->rect), height = HeightOf(whole->rect);
    if (size.cx == width && size.cy == height)
        return whole;
    const bool shrinks = width > 2 * int64_t{size.cx} || height > 2 * int64_t{size.cy};
    const Method method = hasPalette ? Method::PickIndices : shrinks ? Method::ByArea : Method::Linear;
    auto resized = Resize(*whole, size, method);
    // The palette moves instead of being shared, because `whole` is destroyed on return and owns
    // what it still holds.
    resized->palette = std::exchange(whole->palette, nullptr);
    if (CLayer* mask = whole->Mask())
        resized->mask =
            Resize(*mask, size, method == Method::Linear ? Method::PickNearest : method).release()->Handle();
    return resized;
}

// Chooses between resizing while the file is read, which spares memory, and reading the layer
// whole first. Only a large picture that changes its size, and whose `kind` has its lowest bit
// set, goes the first way. Raises kImagingRefused for an empty source.
Owned<CLayer> ReadSizedLayer(const FileLayer& source, SIZE size, bool keepsAspect) {
    const int32_t width = WidthOf(source.rows.rect), height = HeightOf(source.rows.rect);
    if (width <= 0 || height <= 0)
        throw CodedError(kImagingRefused);
    if (keepsAspect)
        size = FitInto(size, width, height);
    // Comes after the fitting, so that a side of 0 from there also becomes 1.
    size = {std::max(size.cx, 1), std::max(size.cy, 1)};
    // 12000 bytes a row and 800 rows make 9600000, just over the limit of 9437184.
    const bool isSmall = int64_t{source.rows.rowStep} * height <= kSmallPicture;
    const bool isSame = size.cx == width && size.cy == height;
    if (!isSmall && !isSame && (source.rows.kind & 1))
        return ReadResized(source, size, source.info.hasPalette ? Method::PickIndices : Method::ByArea);
    return ResizeLayer(ReadLayer(source), size, source.info.hasPalette);
}
