/*
 * Turns GDI bitmaps and packed DIBs into new layers, or into rows of plain 24-bit pixels. A bitmap
 * is first copied into memory with GetDIBits while a DIB is read where it lies, and both then take
 * the same step, which describes the rows to the layer by a pointer and a signed stride. Masks are
 * made as 24-bit layers first and converted afterwards.
 */
#include "app/view/overlays/bitmap_layers.h"

#include "app/shell/pictures/layers.h"
#include "platform/numbers.h"
#include "viewpane/viewpane.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int kMostColors = 256;

// A copy of a bitmap's pixels, the top row first; no rows when it can't be read.
struct BitmapRows {
    BitmapRows(HDC context, HBITMAP bitmap, int32_t bitsPerPixel) {
        // GetDIBits writes a colour table behind the header for 8-bit pixels, and a plain
        // BITMAPINFO has room for only one entry.
        struct {
            BITMAPINFOHEADER header;
            RGBQUAD colors[kMostColors];
        } record = {};
        auto* info = reinterpret_cast<BITMAPINFO*>(&record);
        record.header.biSize = sizeof header;
        // Without a buffer and with a bit count of 0 this fills in only the header, which gives
        // the width that the size of the rows depends on.
        const int height = GetDIBits(context, bitmap, 0, 0, nullptr, info, DIB_RGB_COLORS);
        // A negative height asks for the top row first. The sign stays in `header`, and
        // LayerFromRows and CopyBitmapBits both rely on it.
        record.header.biHeight = -height;
        record.header.biBitCount = static_cast<WORD>(bitsPerPixel);
        rows.resize(RowStride<size_t>(record.header.biWidth, bitsPerPixel) * height);
        if (!rows.empty() && !GetDIBits(context, bitmap, 0, height, rows.data(), info, DIB_RGB_COLORS))
            rows.clear();
        header = record.header;
    }

    BITMAPINFOHEADER header;
    std::vector<uint8_t> rows;
};

ObjectRef LayerFromRows(const BITMAPINFOHEADER& header, const uint8_t* rows) {
    if (header.biWidth < 1 || header.biHeight == 0)
        return {};
    const RECT whole = {0, 0, header.biWidth, std::abs(header.biHeight)};
    const int32_t stride = RowStride(header.biWidth, header.biBitCount);
    // In a bottom-up DIB the lowest row comes first in memory, so the data starts at the last row
    // and the stride runs backwards. With 3 x 2 pixels of 24 bits a row takes 12 bytes: the data
    // starts at byte 12 and the stride is -12.
    const bool isBottomUp = header.biHeight > 0;
    const LayerBitsRecord bits = {.data = const_cast<uint8_t*>(rows) +
                                          (isBottomUp ? ptrdiff_t{stride} * (whole.bottom - 1) : 0),
                                  .rect = whole,
                                  .bitsPerPixel = header.biBitCount,
                                  .stride = isBottomUp ? -stride : stride};
    ObjectRef layer = MakeLayer(whole, header.biBitCount);
    return Send(layer, kLayerWriteBits, 0, &bits) ? std::move(layer) : ObjectRef();
}

ObjectRef AsGreys(const ObjectRef& layer) {
    return ObjectRef::Take(Send(layer, kLayerConvert, 0, LayerConversion::kTo8));
}

} // namespace

ObjectRef LayerFromBitmap(HDC context, HBITMAP bitmap, int32_t bitsPerPixel) {
    if (bitsPerPixel != kPixel8 && bitsPerPixel != kPixel24)
        return {};
    const BitmapRows copy(context, bitmap, bitsPerPixel);
    return copy.rows.empty() ? ObjectRef() : LayerFromRows(copy.header, copy.rows.data());
}

ObjectRef LayerFromDib(const BITMAPINFOHEADER* dib) {
    if (!dib || dib->biBitCount != kPixel24)
        return {};
    return LayerFromRows(*dib, reinterpret_cast<const uint8_t*>(dib + 1));
}

ObjectRef MaskLayerFromBitmap(HDC context, HBITMAP bitmap) {
    return AsGreys(LayerFromBitmap(context, bitmap, kPixel24));
}

ObjectRef MaskLayerFromDib(const BITMAPINFOHEADER* dib) {
    return AsGreys(LayerFromDib(dib));
}

bool CopyBitmapBits(HDC context, HBITMAP bitmap, uint8_t* destination, BITMAPINFOHEADER* header,
                    ptrdiff_t stride) {
    const BitmapRows copy(context, bitmap, kPixel24);
    if (copy.rows.empty())
        return false;
    *header = copy.header;
    const size_t width = header->biWidth;
    // The height is negative here, as BitmapRows left it. At a width of 5, 15 bytes of each
    // 16-byte row are copied.
    for (int32_t y = 0; y < -header->biHeight; y++)
        std::copy_n(&copy.rows[y * RowStride(width)], width * kPixel24 / 8, destination + y * stride);
    return true;
}
