/*
 * Decodes one strip or tile and puts the part inside the active area into the picture's samples.
 * DecodeSegment opens a reader for the layout's compression, asks it for one stored row after
 * another, and has Levels convert what is kept. It writes only the pixels of its own segment, so
 * different segments can be decoded at the same time.
 */
#include "raw/decode/segments.h"

#include "raw/decode/lossless_jpeg.h"
#include "raw/jpeg/jpeg.h"

#include <functional>

namespace raw::dng {
namespace {

// Gives a segment's row as the file has it. Rows are asked for in order, from 0.
using RowReader = std::function<void(int32_t row, std::span<uint16_t> stored)>;

// Whole words have the file's byte order; all other depths come high bit first.
void Unpack(const FileBytes& row, int32_t bits, std::span<uint16_t> stored) {
    const uint8_t* at = row.Data();
    if (bits == 16 && row.Order() == std::endian::native) {
        std::memcpy(stored.data(), at, stored.size_bytes());
        return;
    }
    // At most 15 bits are left over before a byte is added, so the cache can't lose any that are
    // needed. With 12 bits, AB CD EF gives ABC, keeps D, and then gives DEF.
    uint32_t cache = 0;
    int32_t ready = 0;
    for (uint16_t& sample : stored) {
        for (; ready < bits; ready += 8)
            cache = cache << 8 | *at++;
        ready -= bits;
        sample = static_cast<uint16_t>(cache >> ready & ((1u << bits) - 1));
    }
}

// The stream's own size is checked first, so that it can't claim more memory than its segment may.
RowReader OpenLossy(const Layout& layout, const Segment& segment) {
    constexpr int32_t kWidestPadding = 2 * jpeg::kBlockSide;
    const Size size = ReadJpegHeader(segment.bytes).size;
    // The stream must cover the part inside the picture, and may pass the segment's size only by
    // less than the padding.
    RequireSound(size.width >= segment.area.Width() && size.height >= segment.area.Height() &&
                 size.width < layout.segmentSize.width + kWidestPadding &&
                 size.height < layout.segmentSize.height + kWidestPadding);
    // Shared, because a std::function must be able to copy what it holds.
    const auto pixels = std::make_shared<Buffer<uint8_t>>();
    Size made;
    bool wasCut = false;
    const JpegStatus status = DecodeJpegToBgr(segment.bytes.Data(), segment.bytes.Size(), pixels.get(),
                                              &made.width, &made.height, &wasCut, true);
    if (status == kJpegNoMemory)
        throw std::bad_alloc();
    RequireSound(status == kJpegOk && !wasCut && made == size);
    return [=, width = segment.area.Width()](int32_t row, std::span<uint16_t> stored) {
        // The decoder's rows run from the bottom up: with a height of 256, row 0 is at 255. Its
        // blue, green, red is turned round too, since Levels takes red first.
        const uint8_t* from = pixels->data() + (size.height - 1 - row) * JpegRowStride(size.width);
        for (int32_t at = 0; at < width * kSamplesPerPixel; at += kSamplesPerPixel)
            std::reverse_copy(from + at, from + at + kSamplesPerPixel, &stored[at]);
    };
}

RowReader OpenSegment(const Layout& layout, const Segment& segment) {
    if (layout.compression == kLossyJpeg)
        return OpenLossy(layout, segment);
    if (layout.compression == kLosslessJpeg)
        return [jpeg = LosslessJpeg(segment.bytes)](int32_t, std::span<uint16_t> stored) mutable {
            jpeg.Read(stored);
        };
    // This reader refers to the layout and the segment without copying them, so both must outlive
    // it.
    return [&](int32_t row, std::span<uint16_t> stored) {
        Unpack(segment.bytes.View(row * layout.PackedRowBytes(), layout.PackedRowBytes()), layout.bits,
               stored);
    };
}

} // namespace

void DecodeSegment(const Layout& layout, const Levels& levels, int32_t index, uint16_t* samples) {
    const Segment segment = layout.SegmentAt(index);
    const Rect &area = segment.area, &active = layout.active;
    const Rect kept = {std::max(area.left, active.left), std::min(area.right, active.right),
                       std::max(area.top, active.top), std::min(area.bottom, active.bottom)};
    if (kept.IsEmpty())
        return;
    const RowReader readRow = OpenSegment(layout, segment);
    // A whole row with its overhang, since a lossless stream has to be read past the picture's
    // edge to reach the next row.
    std::vector<uint16_t> stored(layout.RowSamples());
    const int32_t left = kept.left - active.left;
    // Rows above the active area are read and dropped, because the lossless reader ignores the row
    // number and only gives what comes next. Rows below it are not read.
    for (int32_t y = area.top; y < kept.bottom; ++y) {
        readRow(y - area.top, stored);
        if (y < kept.top)
            continue;
        const size_t firstPixel = static_cast<size_t>(y - active.top) * active.Width() + left;
        // The stored row counts from the segment's left, the levels from the active area's. With a
        // segment at 0 and an active area from 8, reading starts at pixel 8 and column 0.
        levels.Convert(&stored[(kept.left - area.left) * layout.planes], y - active.top, left,
                       left + kept.Width(), samples + firstPixel * layout.planes);
    }
}

} // namespace raw::dng
