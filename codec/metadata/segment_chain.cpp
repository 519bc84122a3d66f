/*
 * Packs segments into one item for the callback and unpacks such an item again, copying payloads
 * both ways.
 */
#include "codec/metadata/segment_chain.h"

namespace {

constexpr size_t kEntryHead = 8;

} // namespace

void ReportSegments(int marker, const std::vector<Segment>& segments, InfoItemCallback callback, void* user) {
    if (segments.empty())
        return;
    ByteRecord item;
    for (const Segment& segment : segments)
        item.U32(segment.marker).U32(static_cast<uint32_t>(segment.payload.size())).Bytes(segment.payload);
    // Read as a marker, these four letters are far above 0xFF, so SegmentsOfItem stops here even
    // when more bytes follow.
    item.Text("REVO").U32(0);
    callback(kItemSegmentChain + marker, static_cast<int32_t>(item.Size()), item.Get().data(), user);
}

std::vector<Segment> SegmentsOfItem(std::span<const uint8_t> item) {
    std::vector<Segment> segments;
    while (item.size() >= kEntryHead) {
        const uint32_t marker = LoadAs<uint32_t>(item.data()), length = LoadAs<uint32_t>(item.data() + 4);
        const bool known = (marker >= kApp0 && marker < kApp0 + 16) || marker == kComment;
        // The loop's condition keeps the subtraction from wrapping. An entry cut short ends the
        // list; the ones before it stay.
        if (!known || length > kLongestSegment || length > item.size() - kEntryHead)
            break;
        const auto payload = item.subspan(kEntryHead, length);
        segments.push_back({static_cast<uint8_t>(marker), {payload.begin(), payload.end()}});
        item = item.subspan(kEntryHead + length);
    }
    return segments;
}
