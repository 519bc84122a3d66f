/*
 * Packs JPEG segments into one block of bytes and takes them out again. An entry is a marker and a
 * length of four bytes each, then the payload.
 */
#include "codec/segment_chain.h"

namespace {

constexpr size_t kEntryHead = 8;

} // namespace

std::vector<uint8_t> ItemOfSegments(const std::vector<Segment>& segments) {
    ByteRecord item;
    for (const auto& [marker, payload] : segments)
        item.U32(marker).U32(static_cast<uint32_t>(payload.size())).Bytes(payload);
    return item.Text("REVO").U32(0).Get();
}

std::vector<Segment> SegmentsOfItem(std::span<const uint8_t> item) {
    std::vector<Segment> segments;
    while (item.size() >= kEntryHead) {
        const uint32_t marker = LoadAs<uint32_t>(item.data()), length = LoadAs<uint32_t>(item.data() + 4);
        const bool known = (marker >= kApp0 && marker < kApp0 + 16) || marker == kComment;
        // The closing "REVO" is no known marker and ends the loop here. A broken length does too,
        // and the segments before it are kept.
        if (!known || length > kLongestSegment || length > item.size() - kEntryHead)
            break;
        const auto payload = item.subspan(kEntryHead, length);
        segments.push_back({static_cast<uint8_t>(marker), {payload.begin(), payload.end()}});
        item = item.subspan(kEntryHead + length);
    }
    return segments;
}
