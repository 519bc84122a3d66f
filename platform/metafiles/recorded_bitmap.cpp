// Bitmaps inside metafile records. Their heads, colour tables and sizes are checked here, so that the blits
// need not.
#include "platform/drawing/run_lengths.h"
#include "platform/metafiles/metafile_player.h"

#include <algorithm>
#include <cstring>

// Limits the pixels that Unpack and Picture create. At 4 bytes a pixel, 2^26 of them take 256 MB.
static constexpr int64_t kMostPixels = int64_t{1} << 26;
// A byte of run lengths stands for 128 pixels at most, unless rows are left out.
static constexpr int64_t kMostPixelsPerByte = 256, kSmallBitmap = 4096;

// Copies the head and colours into the bitmap's own 40-byte form and checks that the bits are long
// enough. `rows` is for records that carry only some of the rows. Whatever does not fit gives
// nullopt.
std::optional<RecordedBitmap> RecordedBitmap::Read(const RecordBytes& head, const RecordBytes& bits,
                                                   UINT usage, const PaletteObject& palette,
                                                   std::optional<uint32_t> rows) {
    RecordedBitmap bitmap;
    BITMAPINFOHEADER& info = bitmap.info_.head;
    const uint32_t headSize = head.U32(0);
    size_t colourSize = sizeof(RGBQUAD);
    if (headSize == 12) { // the oldest form: 16-bit sizes, colours of three bytes
        info.biWidth = head.U16(4);
        info.biHeight = head.U16(6);
        info.biBitCount = head.U16(10);
        colourSize = 3;
    } else if (headSize >= sizeof info && head.Has(0, headSize)) {
        std::memcpy(&info, head.Data(), sizeof info);
    } else {
        return std::nullopt;
    }
    info.biSize = sizeof info;
    // Widened before taking the absolute value: the lowest 32-bit height has no positive
    // counterpart in 32 bits.
    const int64_t height = std::abs(int64_t{info.biHeight});
    const int depth = info.biBitCount;
    const bool packed =
        (info.biCompression == BI_RLE8 && depth == 8) || (info.biCompression == BI_RLE4 && depth == 4);
    const bool masked = info.biCompression == BI_BITFIELDS && (depth == 16 || depth == 32);
    const bool known = depth == 1 || depth == 4 || depth == 8 || depth == 16 || depth == 24 || depth == 32;
    // With both sides at most 2^24, their product stays below 2^49, so the 64-bit sums further
    // down cannot overflow.
    if (!known || info.biWidth < 1 || info.biWidth > 1 << 24 || height < 1 || height > 1 << 24 ||
        (info.biCompression != BI_RGB && !packed && !masked)) {
        return std::nullopt;
    }

    if (masked) { // behind the head, or inside the longer forms of it: the same place
        std::memcpy(bitmap.info_.colours, head.View(sizeof info, 12).Data(), 12);
    }
    const size_t count = ColourTableEntries(info);
    for (size_t i = 0; i < count; ++i) {
        uint8_t* colour = bitmap.info_.colours + i * sizeof(RGBQUAD);
        // Here the table holds 16-bit numbers of palette colours instead of colours: entry 3
        // behind a 40-byte head is at 46. A number outside the palette gives black, and one cut
        // off by the end of the head counts as 0.
        if (usage != DIB_RGB_COLORS) {
            const uint64_t at = headSize + i * 2;
            const size_t number = head.Has(at, 2) ? head.U16(at) : 0;
            const COLORREF found = number < palette.colours.size() ? palette.colours[number] : 0;
            colour[0] = GetBValue(found), colour[1] = GetGValue(found), colour[2] = GetRValue(found);
        } else if (head.Has(headSize + i * colourSize, colourSize)) {
            // Only blue, green and red are taken, as entries of the oldest form have no fourth
            // byte.
            std::memcpy(colour, head.View(headSize + i * colourSize, colourSize).Data(), 3);
        }
    }
    // The table has its final layout now, and 0 stands for the full number of colours of the
    // depth. It must come after the count above is taken.
    info.biClrUsed = 0;

    if (packed) {
        return bitmap.Unpack(bits) ? std::optional(std::move(bitmap)) : std::nullopt;
    }
    const int64_t there = std::min<int64_t>(height, rows.value_or(static_cast<uint32_t>(height)));
    // Two pixels of 24 bits take a row of 8 bytes, so two rows need 16.
    if (!bits.Has(0, RowStride<size_t>(info.biWidth, depth) * static_cast<uint64_t>(there))) {
        return std::nullopt;
    }
    // The pixels are not copied: the bytes of the record must outlive the bitmap. The two other
    // ways of reading fill unpacked_ instead.
    bitmap.bits_ = bits.Data();
    bitmap.rows_ = static_cast<int>(there);
    return bitmap;
}

// Turns a bitmap of the device, with rows filled up to 16 bits, into one with the row length of
// RowStride. In bitmaps of one bit, `zero` and `one` become the two colours.
std::optional<RecordedBitmap> RecordedBitmap::ReadDeviceBitmap(const RecordBytes& head,
                                                               const RecordBytes& bits, COLORREF zero,
                                                               COLORREF one) {
    const int width = head.I16(2), height = head.I16(4);
    const int depth = head.U16(8) >> 8;
    // A negative width counts as 0 here, as it would turn into a huge unsigned number before the
    // check below refuses it. Two pixels of one bit give (2 + 15) / 16 * 2 = 2 bytes.
    const size_t rowBytes =
        (static_cast<size_t>(std::max(width, 0)) * static_cast<size_t>(depth) + 15) / 16 * 2;
    if (width < 1 || height < 1 || (head.U16(8) & 255) != 1 || (depth != 1 && depth != 24 && depth != 32) ||
        head.U16(6) < rowBytes) {
        return std::nullopt;
    }
    const size_t step = head.U16(6), stride = RowStride<size_t>(width, depth);
    const RecordBytes rows = bits.View(0, step * static_cast<size_t>(height));
    RecordedBitmap bitmap;
    // The negative height marks the top row as the first, the order in which the rows are copied
    // below.
    bitmap.info_.head = {
        sizeof(BITMAPINFOHEADER), width, -height, 1, static_cast<WORD>(depth), BI_RGB, 0, 0, 0, 0, 0};
    const RGBQUAD colours[2] = {{GetBValue(zero), GetGValue(zero), GetRValue(zero), 0},
                                {GetBValue(one), GetGValue(one), GetRValue(one), 0}};
    std::memcpy(bitmap.info_.colours, colours, sizeof colours);
    bitmap.rows_ = height;
    bitmap.unpacked_.resize(stride * static_cast<size_t>(height));
    for (size_t y = 0; y < static_cast<size_t>(height); ++y) {
        // Rows are `step` apart in the record and `stride` apart here. Only the bytes that hold
        // pixels are copied, since `step` may be larger than a row needs.
        std::memcpy(&bitmap.unpacked_[y * stride], rows.Data() + y * step, rowBytes);
    }
    return bitmap;
}

// Replaces run lengths by one byte a pixel and changes the head to match. Read must have filled
// the colour table before, because its size depends on the old depth.
bool RecordedBitmap::Unpack(const RecordBytes& bits) {
    BITMAPINFOHEADER& info = info_.head;
    const int64_t width = info.biWidth, height = info.biHeight;
    // Stops a few bytes from claiming a huge picture: 100 bytes may stand for 25,600 pixels at
    // most, while up to 4096 pixels are accepted for any length. Packed bitmaps with a negative
    // height are refused.
    if (height < 1 || width * height > kMostPixels ||
        width * height > std::max(static_cast<int64_t>(bits.Size()) * kMostPixelsPerByte, kSmallBitmap)) {
        return false;
    }
    // Must be read before the depth is set to 8.
    const bool halves = info.biBitCount == 4;
    info.biBitCount = 8;
    info.biCompression = BI_RGB;
    unpacked_ = UnpackRunLengths(bits.Part(0, bits.Size()), {info.biWidth, info.biHeight}, halves);
    rows_ = info.biHeight;
    return true;
}

// Cuts out a part as an image of 32 bits. A part that is empty, too large or reaches beyond the
// rows there are gives a null image.
QImage RecordedBitmap::Picture(const DirectedRect& part, bool withAlpha) const {
    const PixelRows rows = Rows();
    // A negative width runs to the left from x: x = 10 with width -4 means columns 6 to 9, which
    // are mirrored at the end.
    const int64_t x = part.width < 0 ? part.x + part.width : part.x, width = std::abs(part.width);
    const int64_t y = part.height < 0 ? part.y + part.height : part.y, height = std::abs(part.height);
    if (x < 0 || y < 0 || width < 1 || height < 1 || x + width > rows.Width() || y + height > rows.Height() ||
        width * height > kMostPixels) {
        return {};
    }
    QImage picture(static_cast<int>(width), static_cast<int>(height), QImage::Format_ARGB32_Premultiplied);
    for (int i = 0; i < picture.height(); ++i) {
        auto* to = reinterpret_cast<uint32_t*>(picture.scanLine(i));
        const int from = static_cast<int>(y) + i;
        // Copied as they are, so the colours must already be multiplied by their alpha. All other
        // pixels go through the conversion of Read.
        if (withAlpha && rows.Bits() == 32) {
            std::memcpy(to, rows.Row(from) + 4 * x, 4 * static_cast<size_t>(width));
        } else {
            rows.Read(static_cast<int>(x), from, picture.width(), to);
        }
    }
    return picture.mirrored(part.width < 0, part.height < 0);
}
