/*
 * Walks the markers of one JPEG stream up to its scan and collects the frame, the difference
 * tables and the restart interval on the way. Other segments are stepped over by their length, and
 * a stream that breaks off, repeats its frame or does not reach a scan is refused as damaged.
 */
#include "raw/decode/jpeg_header.h"

#include <numeric>

namespace raw::dng {
namespace {

// With fill bytes. Many tiles may point at one endless header.
constexpr int32_t kMostMarkers = 256;
constexpr uint8_t kFullSampling = 0x11;

void ReadFrame(const FileBytes& body, JpegHeader& header) {
    header.precision = body.U8(0);
    header.size = {body.U16(3), body.U16(1)};
    header.components = body.U8(5);
    // Sampling bytes stand three apart from byte 7; a lone component's factors change nothing.
    for (int32_t k = 0; k < header.components; ++k)
        header.subsampled |= header.components > 1 && body.U8(7 + 3 * k) != kFullSampling;
}

void ReadTables(const FileBytes& body, JpegHeader& header) {
    for (size_t at = 0; at < body.Size();) {
        const uint8_t name = body.U8(at++);
        const auto counts = body.Part(at, kLongestCode);
        const auto table = body.Part(at, std::accumulate(counts.begin(), counts.end(), kLongestCode));
        // Names from 0x10 on are tables of the other class and are only stepped over.
        if (name < header.tables.size())
            header.tables[name] = table;
        at += table.size();
    }
}

} // namespace

JpegHeader ReadJpegHeader(const FileBytes& segment) {
    // JPEG numbers are big-endian, whatever order the file has.
    const FileBytes bytes(segment.Part(0, segment.Size()), std::endian::big);
    RequireSound(bytes.U8(0) == kMarkerPrefix && bytes.U8(1) == kStartOfImage);
    JpegHeader header;
    size_t at = 2;
    for (int32_t seen = 0; seen < kMostMarkers; ++seen) {
        RequireSound(bytes.U8(at++) == kMarkerPrefix);
        const uint8_t marker = bytes.U8(at);
        // A second prefix byte is fill; the next round reads it as the prefix.
        if (marker == kMarkerPrefix)
            continue;
        // The length counts its own two bytes.
        const size_t length = bytes.U16(at + 1);
        const FileBytes body = bytes.View(at + 1, length).From(2);
        at += 1 + length;
        if (marker == kHuffmanTables) {
            ReadTables(body, header);
        } else if (marker >= kBaselineFrame && marker <= kLastFrameKind) {
            RequireSound(header.frameMarker == 0);
            header.frameMarker = marker;
            ReadFrame(body, header);
        } else if (marker == kRestartInterval) {
            header.restartInterval = body.U16(0);
        } else if (marker == kStartOfScan) {
            // Refuses a scan that has no frame before it.
            RequireSound(header.size.width > 0 && header.size.height > 0 && header.components > 0);
            header.scanHeader = body;
            header.scan = bytes.Part(at, bytes.Size() - at);
            return header;
        }
    }
    throw CodedError(kIspDamagedFile);
}

} // namespace raw::dng
