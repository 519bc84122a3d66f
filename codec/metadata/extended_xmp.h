// Private: XMP that is longer than a segment of a JPEG file. Its longest properties stand in a second text
// there, which is cut into segments of its own; the first text names it. A TIFF file holds one text of any
// length.
#pragma once

#include "codec/metadata/segment_chain.h"

#include <optional>

struct SplitXmp {
    std::vector<uint8_t> first;                   // at most as long as asked
    std::vector<std::vector<uint8_t>> extensions; // payloads of segments
};
// None when the text is damaged.
std::optional<SplitXmp> SplitLongXmp(std::span<const uint8_t> xmp, size_t longest);

// The whole text again. Without a second one that belongs to the first and is complete, the first as it is.
std::vector<uint8_t> JoinXmp(const std::vector<uint8_t>& first, const std::vector<Segment>& segments);
