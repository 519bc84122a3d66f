/*
 * Walks the marker segments of a JPEG stream up to its scan and gathers their contents in one
 * Headers, refusing kinds other than baseline. ReadJpegHeaders takes marker after marker, checks
 * the segment's length and passes the body on by kind as a Segment, a cursor that stays within
 * that body. Tables may come before or after the frame and may be defined again, but the frame
 * must precede the scan header; a headers.width other than 0 is the sign that it was read. A
 * reader's false ends the walk without a result.
 */
#include "raw/jpeg/headers.h"

#include <algorithm>

namespace raw::jpeg {
namespace {

// Reading past the end gives zeros and is remembered.
class Segment {
public:
    explicit Segment(Bytes bytes) : rest_(bytes) {}

    int Byte() {
        if (rest_.empty()) {
            overrun_ = true;
            return 0;
        }
        const int value = rest_[0];
        rest_ = rest_.subspan(1);
        return value;
    }
    int Word() {
        // The high byte gets a statement of its own because the operands of | have no fixed order
        // of evaluation.
        const int high = Byte();
        return high << 8 | Byte();
    }
    std::pair<int, int> Nibbles() {
        const int value = Byte();
        return {value >> 4, value & 15};
    }
    bool HasMore() const { return !rest_.empty(); }
    // A reader may read on without checks and ask here at the end: a body too short and a body too
    // long both give false.
    bool EndedExactly() const { return rest_.empty() && !overrun_; }

private:
    Bytes rest_;
    bool overrun_ = false;
};

bool ReadFrame(Segment segment, Headers& headers) {
    if (headers.width != 0 || segment.Byte() != kSampleBits)
        return false;
    headers.height = segment.Word();
    headers.width = segment.Word();
    headers.componentCount = segment.Byte();
    const bool isGray = headers.componentCount == 1;
    if (headers.width == 0 || headers.height == 0 || (!isGray && headers.componentCount != kComponents))
        return false;
    // The limit drops to 1 after the first component: 2x2, 1x1, 1x1 passes, while 2x2, 2x1, 1x1 is
    // refused.
    int mostBlocks = isGray ? 1 : 2;
    for (Component& component : std::span(headers.components.data(), headers.componentCount)) {
        component.id = segment.Byte();
        const auto [columns, rows] = segment.Nibbles();
        component.columns = columns;
        component.rows = rows;
        component.quantization = segment.Byte();
        if (std::min(columns, rows) < 1 || std::max(columns, rows) > mostBlocks ||
            component.quantization >= std::ssize(headers.quantization))
            return false;
        mostBlocks = 1;
    }
    return segment.EndedExactly();
}

bool ReadScan(Segment segment, Headers& headers) {
    if (headers.width == 0 || segment.Byte() != headers.componentCount)
        return false;
    bool named[kComponents] = {};
    for (int& index : std::span(headers.scanOrder.data(), headers.componentCount)) {
        const int id = segment.Byte();
        index = 0;
        // The search stops at the last component, so an id that matches none stands for that one.
        // With frame ids 1, 2, 3 a scan that names 3, 1, 2 gives the order 2, 0, 1.
        while (index < headers.componentCount - 1 && headers.components[index].id != id)
            ++index;
        const auto [dcTable, acTable] = segment.Nibbles();
        if (named[index] || std::max(dcTable, acTable) >= std::ssize(headers.dcTables))
            return false;
        named[index] = true;
        headers.components[index].dcTable = dcTable;
        headers.components[index].acTable = acTable;
    }
    segment.Word(); // the band of coefficients and their approximation mean nothing in a baseline scan
    segment.Byte();
    return segment.EndedExactly();
}

bool ReadHuffmanTables(Segment segment, Headers& headers) {
    while (segment.HasMore()) {
        // Only the AC flag is cleared, so other high bits spoil the number: 0x11 is AC table 1,
        // but 0x20 gives 32 and is refused.
        const int name = segment.Byte(), number = name & ~kAcTableFlag;
        if (number >= std::ssize(headers.dcTables))
            return false;
        HuffmanTable& table = (name & kAcTableFlag ? headers.acTables : headers.dcTables)[number];
        size_t total = 0;
        for (uint8_t& count : table.counts) {
            count = static_cast<uint8_t>(segment.Byte());
            total += count;
        }
        // Sixteen counts can add up to 4080, while the array holds 256 symbols, so this must come
        // before the filling.
        if (total > table.symbols.size())
            return false;
        // A table may be defined twice, and the symbols of a longer earlier one must not stay
        // behind.
        table.symbols = {};
        for (size_t i = 0; i < total; ++i)
            table.symbols[i] = static_cast<uint8_t>(segment.Byte());
    }
    return segment.EndedExactly();
}

bool ReadQuantizationTables(Segment segment, Headers& headers) {
    while (segment.HasMore()) {
        const auto [wide, number] = segment.Nibbles();
        if (number >= std::ssize(headers.quantization))
            return false;
        // Values come in zigzag order and are stored row by row: the third one goes to position 8,
        // the start of the second row.
        for (const int position : kZigZag)
            headers.quantization[number][position] =
                static_cast<uint16_t>(wide ? segment.Word() : segment.Byte());
    }
    return segment.EndedExactly();
}

bool ReadSegment(int marker, Segment segment, Headers& headers) {
    switch (marker) {
    case kBaselineFrame:
        return ReadFrame(segment, headers);
    case kStartOfScan:
        return ReadScan(segment, headers);
    case kHuffmanTables:
        return ReadHuffmanTables(segment, headers);
    case kQuantizationTables:
        return ReadQuantizationTables(segment, headers);
    case kRestartInterval:
        headers.restartInterval = segment.Word();
        return segment.EndedExactly();
    default:
        return true;
    }
}

// The end of the image is among these, and TakeMarker reports it when the bytes run out, so a
// stream that ends before its scan is refused here.
bool IsRefused(int marker) {
    return (marker > kBaselineFrame && marker <= kLastFrameKind && marker != kHuffmanTables) ||
           marker == kStartOfImage || marker == kEndOfImage || marker == kHierarchy || marker == kExpansion ||
           marker == kFirstExtension || marker == kLastExtension;
}

bool HasSegment(int marker) {
    return marker == kBaselineFrame || marker == kHuffmanTables || marker == kComment ||
           (marker >= kStartOfScan && marker <= kLastApplicationSegment);
}

} // namespace

int TakeMarker(Bytes& bytes) {
    // Anything before a marker is skipped, fill bytes and stuffed zeros included: FF FF DB gives
    // DB, and FF 00 is passed over.
    for (size_t i = 1; i < bytes.size(); ++i) {
        const int marker = bytes[i];
        if (bytes[i - 1] == kMarkerPrefix && marker != kMarkerPrefix && marker != 0) {
            bytes = bytes.subspan(i + 1);
            return marker;
        }
    }
    bytes = {};
    return kEndOfImage;
}

std::optional<Headers> ReadJpegHeaders(Bytes stream) {
    // The temporary Segment moves its own view, not `stream`. Fewer than 2 bytes cannot match, so
    // the subspan below has what it needs.
    if (Segment(stream).Word() != (kMarkerPrefix << 8 | kStartOfImage))
        return {};
    stream = stream.subspan(2);
    Headers headers;
    for (int marker = 0; marker != kStartOfScan;) {
        marker = TakeMarker(stream);
        if (IsRefused(marker))
            return {};
        if (!HasSegment(marker))
            continue;
        const size_t length = Segment(stream).Word();
        // The length counts its own 2 bytes; a smaller one would make length - 2 wrap around.
        if (length < 2 || length > stream.size() ||
            !ReadSegment(marker, Segment(stream.subspan(2, length - 2)), headers))
            return {};
        stream = stream.subspan(length);
    }
    // A view of the caller's bytes, which must outlive the headers.
    headers.scan = stream;
    return headers;
}

} // namespace raw::jpeg
