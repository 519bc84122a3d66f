// Pictures at the size that somebody asked for, in layers of a single block.
#include "imaging/files/layer_reader.h"

#include "imaging/document/layer_rows.h"
#include "imaging/pixels/resampling_kernels.h"

namespace {

// Larger pictures are averaged even when they hardly shrink.
constexpr int64_t kSmallPicture = 9 * 1024 * 1024;

enum class Method { PickIndices, PickNearest, Linear, ByArea };

Owned<CLayer> Resize(CLayer& layer, SIZE size, Method method) {
    auto resized = CLayer::Make({0, 0, size.cx, size.cy});
    if (!resized)
        throw CodedError(kImagingRefused);
    resized->bitsPerPixel = layer.bitsPerPixel;
    resized->blockWidth = size.cx;
    resized->blockHeight = size.cy;
    auto block = CBlock::MakeFor(resized->rect, layer.bitsPerPixel);

    const int32_t width = WidthOf(layer.rect), height = HeightOf(layer.rect);
    const int32_t pixelSize = BytesPerPixel(layer.bitsPerPixel);
    const ResizedAxis x{width, size.cx}, y{height, size.cy};
    const bool skipsRows = method != Method::ByArea && y.Ratio() > 2;
    LayerRows rows(layer, 0, width, skipsRows ? 2 : 64);
    const ResizedSource source{[&](int32_t row) { return rows.Row(row); }, 0};
    const ResizedTarget target{block->data, block->stride, resized->rect, pixelSize};
    switch (method) {
    case Method::PickIndices:
        for (int32_t row = 0; row < size.cy; ++row) {
            const uint8_t* from = rows.Row(static_cast<int32_t>(int64_t{row} * height / size.cy));
            uint8_t* to = block->Row(row);
            for (int32_t column = 0; column < size.cx; ++column)
                to = std::copy_n(from + int64_t{column} * width / size.cx * pixelSize, pixelSize, to);
        }
        break;
    case Method::PickNearest:
        ResampleNearest(source, x, y, target);
        break;
    case Method::Linear:
        ResampleLinear(source, x, y, target);
        break;
    case Method::ByArea:
        ResampleByArea(source, x, y, target);
        break;
    }
    resized->AddBlock(std::move(block));
    return resized;
}

} // namespace

Owned<CLayer> ReadSizedLayer(const FileLayer& source, SIZE size, bool keepsAspect) {
    const int32_t width = WidthOf(source.rows.rect), height = HeightOf(source.rows.rect);
    if (width <= 0 || height <= 0)
        throw CodedError(kImagingRefused);
    if (keepsAspect)
        size = FitInto(size, width, height);
    size = {std::max(size.cx, 1), std::max(size.cy, 1)};
    auto whole = ReadLayer(source);
    if (size.cx == width && size.cy == height)
        return whole;

    const bool isSmall = int64_t{source.rows.rowStep} * height <= kSmallPicture;
    const bool shrinks = width > 2 * int64_t{size.cx} || height > 2 * int64_t{size.cy};
    const Method method = source.info.hasPalette ? Method::PickIndices
                          : isSmall && !shrinks  ? Method::Linear
                                                 : Method::ByArea;
    auto resized = Resize(*whole, size, method);
    resized->palette = std::exchange(whole->palette, nullptr);
    if (CLayer* mask = whole->Mask())
        resized->mask =
            Resize(*mask, size, method == Method::Linear ? Method::PickNearest : method).release()->Handle();
    return resized;
}
