// Private: application segments of a JPEG file that nobody here understands. They travel in one item for each
// marker: an entry is the marker and the length, 32 bits each, and the payload; a last entry closes the item.
#pragma once

#include "codec/bytes.h"

constexpr uint8_t kApp0 = 0xE0;
constexpr uint8_t kComment = 0xFE; // comments travel with the first marker's
constexpr size_t kLongestSegment = 65533;

struct Segment {
    uint8_t marker;
    std::vector<uint8_t> payload;
};

// Reports them as the item of an application marker, counted from 0. Nothing when there are none.
void ReportSegments(int marker, const std::vector<Segment>& segments, InfoItemCallback callback, void* user);
// Stops at an entry that no file can hold.
std::vector<Segment> SegmentsOfItem(std::span<const uint8_t> item);
