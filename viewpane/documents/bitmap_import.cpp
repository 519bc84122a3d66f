/*
 * Builds a layer from a packed bitmap in global memory. Import checks the header, makes a layer of
 * at least 8 bits, attaches a palette where one is needed and has WriteRows copy the pixels,
 * unpacking run lengths and widening single bits on the way. Reads of the block go through Bytes,
 * which throws when the block is too short; LayerFromPackedBitmap turns that into null.
 */
#include "viewpane/documents/bitmap_import.h"

#include "platform/bytes.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/run_lengths.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"

namespace viewpane {
namespace {

using Bytes = BoundedBytes<kImagingFile>;

constexpr int32_t kOneBit = 1;
constexpr uint32_t kPaletteSize = 256;
constexpr uint64_t kColorMasksSize = 3 * sizeof(DWORD);

uint32_t ColorCount(const BITMAPINFOHEADER& header) {
    if (header.biBitCount > kPixel8)
        return 0;
    // A count of 0 stands for the full table: 2 colours at 1 bit, 256 at 8.
    return header.biClrUsed ? header.biClrUsed : 1u << header.biBitCount;
}

uint64_t StartOfRows(const BITMAPINFOHEADER& header) {
    // The three masks follow only the plain 40 byte header; longer ones contain them. Rows thus
    // start at 40 + 12 = 52 with masks, and at 40 + 16 * 4 = 104 with 16 colours. The sum is taken
    // in 64 bits, so a huge biClrUsed can't wrap around.
    const bool hasMasks = header.biCompression == BI_BITFIELDS && header.biSize == sizeof header;
    return header.biSize + (hasMasks ? kColorMasksSize : uint64_t{ColorCount(header)} * sizeof(RGBQUAD));
}

LayerPalette GreyRamp() {
    LayerPalette ramp = {kPaletteSize, {}};
    for (uint32_t i = 0; i < kPaletteSize; i++)
        ramp.colors[i].blue = ramp.colors[i].green = ramp.colors[i].red = static_cast<uint8_t>(i);
    return ramp;
}

LayerPalette ReadPalette(const Bytes& bytes, const BITMAPINFOHEADER& header) {
    // A table may claim more than 256 entries. The surplus is not read here, but StartOfRows still
    // skips it.
    LayerPalette palette = {static_cast<int32_t>(std::min(ColorCount(header), kPaletteSize)), {}};
    for (int32_t i = 0; i < palette.count; i++) {
        const auto color =
            LoadAs<RGBQUAD>(bytes.Part(header.biSize + i * sizeof(RGBQUAD), sizeof(RGBQUAD)).data());
        // The fourth byte is set to 0 whatever the file holds, as it is in GreyRamp, or the
        // comparison in AttachPalette would fail for a grey table.
        palette.colors[i] = {color.rgbBlue, color.rgbGreen, color.rgbRed, 0};
    }
    return palette;
}

void AttachPalette(ZelLayer* layer, const Bytes& bytes, const BITMAPINFOHEADER& header) {
    const LayerPalette grey = GreyRamp();
    // One-bit rows are widened to 0 and 255, the two ends of the ramp. An 8 bit layer whose table
    // equals the ramp goes without a palette; the count is compared too, so 16 grey entries are
    // kept.
    const LayerPalette palette = header.biBitCount == kOneBit ? grey : ReadPalette(bytes, header);
    if (header.biBitCount != kOneBit && std::memcmp(&palette, &grey, sizeof grey) == 0)
        return;
    HeapBlock block(sizeof palette);
    if (!block)
        throw std::bad_alloc();
    *block.As<LayerPalette>() = palette;
    SetPropertyOf(layer, kLayerPalette, block.Release());
}

bool WriteOneBitRows(ZelLayer* layer, const uint8_t* topRow, ptrdiff_t stride, SIZE size) {
    std::vector<uint8_t> grey(size.cx);
    for (int32_t y = 0; y < size.cy; y++) {
        const uint8_t* bits = topRow + y * stride;
        // The highest bit is the leftmost pixel. In the byte 0x40 pixel 1 is set: shifted left by
        // 1 it gives 0x80, hence 255.
        for (int32_t x = 0; x < size.cx; x++)
            grey[x] = bits[x / 8] << x % 8 & 0x80 ? 255 : 0;
        if (!WritePixels(layer, {0, y, size.cx, y + 1}, grey.data(), size.cx))
            return false;
    }
    return true;
}

bool WriteRows(ZelLayer* layer, const Bytes& bytes, const BITMAPINFOHEADER& header, SIZE size) {
    Bytes rows = bytes.From(StartOfRows(header));
    // Declared out here because `rows` goes on pointing into it after the branch.
    std::vector<uint8_t> unpacked;
    if (header.biCompression == BI_RLE8 || header.biCompression == BI_RLE4) {
        if (header.biBitCount != kPixel8)
            return false;
        unpacked = UnpackRunLengths(rows.Part(0, rows.Size()), size, header.biCompression == BI_RLE4);
        rows = Bytes(unpacked);
    }
    int32_t stride = RowStride(size.cx, header.biBitCount);
    // Part checks the full extent of the rows once, with the stride still positive.
    const uint8_t* topRow = rows.Part(0, uint64_t(stride) * size.cy).data();
    // A positive height means that the bottom row is stored first. For two rows of 4 bytes the top
    // one starts at offset 4, and the stride becomes -4.
    if (header.biHeight > 0) {
        topRow += ptrdiff_t{stride} * (size.cy - 1);
        stride = -stride;
    }
    if (header.biBitCount == kOneBit)
        return WriteOneBitRows(layer, topRow, stride, size);
    return WritePixels(layer, RectAt({}, size), topRow, stride);
}

LooseLayer Import(const Bytes& bytes) {
    const auto header = LoadAs<BITMAPINFOHEADER>(bytes.Part(0, sizeof(BITMAPINFOHEADER)).data());
    constexpr int32_t kDepths[] = {kOneBit, kPixel8, kPixel16, kPixel24, kPixel32, kPixel48};
    // INT32_MIN has no positive counterpart, so std::abs below would overflow.
    if (header.biSize < sizeof header || header.biHeight == INT32_MIN ||
        !std::ranges::count(kDepths, header.biBitCount))
        return nullptr;
    const SIZE size = {header.biWidth, std::abs(header.biHeight)};
    LooseLayer layer = NewLayer(RectAt({}, size), std::max<int32_t>(header.biBitCount, kPixel8));
    if (!layer)
        return nullptr;
    if (header.biBitCount <= kPixel8)
        AttachPalette(layer, bytes, header);
    return WriteRows(layer, bytes, header, size) ? std::move(layer) : nullptr;
}

} // namespace

LooseLayer LayerFromPackedBitmap(HANDLE globalBlock) {
    const auto* data = static_cast<const uint8_t*>(GlobalLock(globalBlock));
    LooseLayer layer;
    try {
        // A failed lock gives an empty range, and the first read of the header throws.
        layer = Import(Bytes(data, data ? GlobalSize(globalBlock) : 0));
    } catch (const std::exception&) {
        // Cut short, or no memory: there is no layer.
    }
    GlobalUnlock(globalBlock);
    return layer;
}

} // namespace viewpane
