/*
 * Turns a caller's memory block into a CellBitmap that can be handed to drawing calls. The header
 * is copied and normalised, a gray table is put behind it, and the rows stay in the block, which
 * must therefore outlive the result.
 */
#include "print/cell_bitmap.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"

#include <cstdlib>

namespace printdesk {

std::optional<CellBitmap> CellBitmap::Lock(HANDLE block) {
    const auto* header = static_cast<const BITMAPINFOHEADER*>(GlobalLock(block));
    if (!header || GlobalSize(block) < sizeof *header)
        return std::nullopt;
    const int64_t width = std::abs(int64_t{header->biWidth}), height = std::abs(int64_t{header->biHeight});
    const int64_t stride = RowStride(width, header->biBitCount);
    const auto room = static_cast<int64_t>(GlobalSize(block) - sizeof *header);
    // Dividing the room avoids a product of height and stride, which could overflow.
    if (header->biCompression != BI_RGB || stride == 0 || height == 0 || height > room / stride)
        return std::nullopt;

    CellBitmap bitmap = {*header, {}, header + 1};
    bitmap.header.biSize = sizeof *header;
    bitmap.header.biWidth = ToInt(static_cast<double>(width));
    bitmap.header.biClrUsed = 0;
    const int levels = header->biBitCount <= 8 ? 1 << header->biBitCount : 0;
    for (int i = 0; i < levels; ++i) {
        // With 4 bits the 16 levels are 17 apart, so the last is 255.
        const auto gray = static_cast<BYTE>(i * UINT8_MAX / (levels - 1));
        bitmap.grays[i] = {gray, gray, gray, 0};
    }
    return bitmap;
}

} // namespace printdesk
