/*
 * Collects the rows of a picture, compresses them in batches on several threads and writes one
 * JPEG file to a stream. Add copies rows into a buffer; when that is full or the last row has
 * come, WriteWaiting has Compress turn each 64 rows into a small file in memory and then joins the
 * pieces in order. Rows must come from top to bottom, and no more of them than the height given.
 */
#include "codec/jpeg/jpeg_strips.h"

#include "codec/bytes.h"
#include "platform/numbers.h"
#include "platform/parallel.h"
#include "platform/system/memory.h"

#include <utility>

namespace {

// Eight rows of blocks: restart markers count to eight and begin again.
constexpr int kStripRows = 64;
constexpr int kRowsAtOnce = 8 * kStripRows;

constexpr uint8_t kStartOfFrame = 0xC0, kStartOfScan = 0xDA;
// A full strip has the markers D0 to D6 between its eight rows of blocks, so D7 is due behind it
// and the next strip can begin with D0 again.
constexpr uint8_t kLastRestart[] = {0xFF, 0xD7}, kEndOfPicture[] = {0xFF, 0xD9};
constexpr size_t kHeightInFrame = 5;

struct GrowingStream : ZelIOStream {
    std::vector<uint8_t> bytes;

    GrowingStream() : ZelIOStream{} {
        write = [](ZelIOStream* stream, const void* from, uint32_t count) {
            auto& to = static_cast<GrowingStream*>(stream)->bytes;
            const auto* first = static_cast<const uint8_t*>(from);
            return AnswerOr(0u, [&] { return to.insert(to.end(), first, first + count), count; });
        };
    }
};

// Where a segment begins in a file that libjpeg has just made, and where it ends.
std::pair<size_t, size_t> PlaceOfSegment(const std::vector<uint8_t>& file, uint8_t marker) {
    const ByteView bytes(file, std::endian::big);
    size_t at = 2;
    while (bytes.U8(at + 1) != marker)
        at += 2 + bytes.U16(at + 2);
    return {at, at + 2 + bytes.U16(at + 2)};
}

} // namespace

JpegStrips::JpegStrips(ZelIOStream* stream, int height, size_t rowBytes, Start start)
    : stream_(stream), height_(height), rowBytes_(rowBytes), start_(std::move(start)) {
    const size_t bytes = rowBytes * std::min(height, kRowsAtOnce);
    ReserveInLargePages(rows_, bytes);
    rows_.resize(bytes);
}

void JpegStrips::Add(const uint8_t* row) {
    std::memcpy(&rows_[rowBytes_ * waiting_++], row, rowBytes_);
    if (waiting_ == kRowsAtOnce || RowsLeft() == 0)
        WriteWaiting();
}

// Without its last marker; all but the first one also without its head.
std::vector<uint8_t> JpegStrips::Compress(int strip) {
    // With 488 rows waiting, strip 7 begins at row 448 and has only 40.
    const int first = strip * kStripRows, count = std::min(kStripRows, waiting_ - first);
    const bool isFirst = written_ + first == 0;
    GrowingStream file;
    JpegEncoder encoder(&file);
    start_(encoder, count, isFirst);
    JSAMPROW rows[kStripRows];
    for (int i = 0; i < count; i++)
        rows[i] = &rows_[rowBytes_ * (first + i)];
    const bool good = encoder.Try([&] {
        jpeg_write_scanlines(&encoder.info, rows, count);
        jpeg_finish_compress(&encoder.info);
    });
    if (!good)
        throw CodedError(kErrorWrite);

    std::vector<uint8_t>& bytes = file.bytes;
    bytes.resize(bytes.size() - sizeof kEndOfPicture);
    if (isFirst) {
        // The frame gives the strip's own rows until the whole height replaces them, high byte
        // first.
        uint8_t* height = &bytes[PlaceOfSegment(bytes, kStartOfFrame).first + kHeightInFrame];
        height[0] = static_cast<uint8_t>(height_ >> 8);
        height[1] = static_cast<uint8_t>(height_);
    } else {
        // What remains is decoded with the first strip's tables, so start_ must set the same ones
        // for every strip.
        bytes.erase(bytes.begin(), bytes.begin() + PlaceOfSegment(bytes, kStartOfScan).second);
    }
    return std::move(bytes);
}

void JpegStrips::WriteWaiting() {
    std::vector<std::vector<uint8_t>> strips(DivideUp(waiting_, kStripRows));
    ParallelFor(static_cast<int>(strips.size()), [&](int i) { strips[i] = Compress(i); });
    // Compress finds its rows by both counts, so they may change only when all strips are done.
    written_ += std::exchange(waiting_, 0);
    for (const std::vector<uint8_t>& strip : strips) {
        WriteToStream(stream_, strip);
        WriteToStream(stream_, RowsLeft() == 0 && &strip == &strips.back() ? kEndOfPicture : kLastRestart);
    }
}
