// Making bitmaps and reading their rows.
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_context_private.h"
#include "platform/drawing/pixel_rows.h"

#include <algorithm>
#include <climits>
#include <cstring>

// Pixels of their own, all 0; null when there is no memory for them.
static std::shared_ptr<BitmapObject> MakeBitmap(int64_t width, int64_t height, int bits, bool bottomUp) {
    // Sizes arrive as 64 bits so that they can be checked before the casts to int. Zero and
    // negative sizes end here too.
    if (width < 1 || height < 1 || width > INT_MAX || height > INT_MAX) {
        return nullptr;
    }
    const QImage::Format format = bits == 1    ? QImage::Format_Mono
                                  : bits == 8  ? QImage::Format_Indexed8
                                  : bits == 24 ? QImage::Format_BGR888
                                  : bits == 32 ? QImage::Format_RGB32
                                               : QImage::Format_Invalid;
    const size_t stride = RowStride<size_t>(width, bits);
    if (format == QImage::Format_Invalid || stride > INT_MAX) {
        return nullptr;
    }
    auto bitmap = std::make_shared<BitmapObject>();
    // calloc gives zeroed pixels and fails when height times stride overflows. The QImage below
    // borrows this memory without copying it, so it has to live as long as the surface.
    bitmap->memory.reset(static_cast<uint8_t*>(std::calloc(static_cast<size_t>(height), stride)));
    if (!bitmap->memory) {
        return nullptr;
    }
    bitmap->surface->bottomUp = bottomUp;
    bitmap->surface->Unshared() = QImage(bitmap->memory.get(), static_cast<int>(width),
                                         static_cast<int>(height), static_cast<qsizetype>(stride), format);
    return bitmap->surface->Unshared().isNull() ? nullptr : bitmap;
}

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT, void** bits, HANDLE, DWORD) {
    // Cleared first, so that the caller finds null after a failure.
    if (bits) {
        *bits = nullptr;
    }
    if (!info || info->bmiHeader.biSize < sizeof(BITMAPINFOHEADER)) {
        return nullptr;
    }
    const BITMAPINFOHEADER& head = info->bmiHeader;
    // The height is widened before abs because -2147483648 has no positive counterpart in 32 bits;
    // MakeBitmap then refuses 2147483648. The sign is passed on as the order of rows.
    auto bitmap =
        MakeBitmap(head.biWidth, std::abs(int64_t{head.biHeight}), head.biBitCount, head.biHeight > 0);
    if (!bitmap) {
        return nullptr;
    }
    if (head.biBitCount <= 8) {
        // All 2 or 256 entries start as opaque black, so an index beyond the header's own table
        // still has a colour.
        QList<QRgb> colours(qsizetype{1} << head.biBitCount, 0xFF000000);
        const auto* from = reinterpret_cast<const uint8_t*>(info) + HeadBytes(head);
        for (size_t i = 0; i < ColourTableEntries(head); ++i, from += sizeof(RGBQUAD)) {
            colours[static_cast<qsizetype>(i)] = qRgb(from[2], from[1], from[0]);
        }
        bitmap->surface->Unshared().setColorTable(colours);
    }
    bitmap->isSection = true;
    if (bits) {
        *bits = bitmap->memory.get();
    }
    return KeepDrawingObject(std::move(bitmap));
}

HBITMAP CreateCompatibleBitmap(HDC, int width, int height) {
    // The depth is 32 bits whatever the context is, with the top row first.
    auto bitmap = MakeBitmap(width, height, 32, false);
    return bitmap ? KeepDrawingObject(std::move(bitmap)) : nullptr;
}

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits) {
    auto bitmap = planes == 1 ? MakeBitmap(width, height, static_cast<int>(bitsPerPixel), false) : nullptr;
    if (!bitmap) {
        return nullptr;
    }
    QImage& image = bitmap->surface->Unshared();
    if (bitsPerPixel == 1) {
        image.setColorTable({0xFF000000, 0xFFFFFFFF});
    } else if (bitsPerPixel == 8) {
        QList<QRgb> greys;
        for (int i = 0; i < 256; ++i) {
            greys.append(qRgb(i, i, i));
        }
        image.setColorTable(greys);
    }
    if (bits) {
        // Rows of `bits` are padded to 2 bytes but those of the image to 4, so they are copied one
        // by one: 10 pixels of 1 bit take (10 + 15) / 16 * 2 = 2 bytes here and 4 there.
        const size_t row = (static_cast<size_t>(width) * bitsPerPixel + 15) / 16 * 2;
        for (int y = 0; y < height; ++y) {
            std::memcpy(image.scanLine(y), static_cast<const uint8_t*>(bits) + row * static_cast<size_t>(y),
                        row);
        }
    }
    return KeepDrawingObject(std::move(bitmap));
}

// The colour table that a header of 1, 4 or 8 bits gets: the bitmap's own when it has as many entries, else
// greys.
static void WriteColourTable(BITMAPINFO& info, const QList<QRgb>& own) {
    // Takes 1 bit or more, since the greys are divided by entries - 1: 0 and 255 for 1 bit, `i`
    // itself for 8. The caller's memory must have room for all entries behind the head.
    const size_t entries = size_t{1} << info.bmiHeader.biBitCount;
    auto* to = reinterpret_cast<uint8_t*>(&info) + HeadBytes(info.bmiHeader);
    for (size_t i = 0; i < entries; ++i, to += sizeof(RGBQUAD)) {
        const auto grey = static_cast<int>(i * 255 / (entries - 1));
        const QRgb colour = static_cast<size_t>(own.size()) == entries ? own[static_cast<qsizetype>(i)]
                                                                       : qRgb(grey, grey, grey);
        to[0] = static_cast<uint8_t>(qBlue(colour));
        to[1] = static_cast<uint8_t>(qGreen(colour));
        to[2] = static_cast<uint8_t>(qRed(colour));
        to[3] = 0;
    }
}

int GetDIBits(HDC, HBITMAP bitmap, UINT firstRow, UINT rows, void* bits, BITMAPINFO* info, UINT) {
    const auto found = Find<BitmapObject>(bitmap);
    if (!found || !info || info->bmiHeader.biSize < sizeof(BITMAPINFOHEADER)) {
        return 0;
    }
    BITMAPINFOHEADER& head = info->bmiHeader;
    DrawingSurface& surface = *found->surface;
    Guard guard(surface.lock);
    PixelRows from(surface);
    // Depth 0 without `bits` asks what the bitmap is like. The filled header then goes through the
    // checks below and gets its image size as well.
    if (!bits && head.biBitCount == 0) {
        head.biWidth = from.Width();
        head.biHeight = from.Height();
        head.biPlanes = 1;
        head.biBitCount = static_cast<WORD>(from.Bits());
        head.biCompression = BI_RGB;
    }
    const int depth = head.biBitCount;
    if ((depth != 1 && depth != 8 && depth != 24 && depth != 32) || head.biCompression != BI_RGB) {
        return 0;
    }
    const size_t stride = RowStride<size_t>(from.Width(), depth);
    head.biSizeImage = static_cast<DWORD>(stride * static_cast<size_t>(from.Height()));
    // The table has to be in the header before `to` is built from it, because SameColours is asked
    // about it later.
    if (depth <= 8 && bits) {
        head.biClrUsed = 0;
        WriteColourTable(*info, surface.image.colorTable());
    }
    if (!bits) {
        return from.Height();
    }
    const auto height = static_cast<UINT>(from.Height());
    // The comparison comes first because height - firstRow would wrap around. Of 2 rows, asking
    // for 5 from row 1 gives 1.
    const UINT count = firstRow < height ? std::min(rows, height - firstRow) : 0;
    const int width = std::min<int>(from.Width(), std::max(head.biWidth, 0));
    if (count == 0 || width == 0) {
        return 0;
    }
    BITMAPINFO* target = info;
    const LONG heightAsked = head.biHeight;
    // While `to` is built, the header's height is the number of rows to copy, with the caller's
    // sign for their order. Afterwards the caller's own height is put back.
    head.biHeight = heightAsked < 0 ? -static_cast<LONG>(count) : static_cast<LONG>(count);
    PixelRows to(*target, bits, static_cast<int>(count));
    head.biHeight = heightAsked;
    std::vector<uint32_t> row(static_cast<size_t>(width));
    // `i` and `source` count from the top. For 4 rows, firstRow 1 and count 2, source is 1 and
    // then 2, which are rows 2 and 1 from the bottom.
    for (UINT i = 0; i < count; ++i) {
        // Rows are counted from the bottom, whichever comes first in memory.
        const int source = from.Height() - 1 - static_cast<int>(firstRow + count - 1 - i);
        // Equal depths allow copying bytes, but up to 8 bits these hold indexes, which mean the
        // same only with equal tables. Otherwise the pixels pass through `row` as 32-bit values.
        if (depth == from.Bits() && (depth > 8 || to.SameColours(from))) {
            std::memcpy(to.Row(static_cast<int>(i)), from.Row(source),
                        (static_cast<size_t>(width) * static_cast<size_t>(depth) + 7) / 8);
        } else {
            from.Read(0, source, width, row.data());
            to.Write(0, static_cast<int>(i), width, row.data());
        }
    }
    return static_cast<int>(count);
}
