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

// Payloads begin with a name that says whose they are.
inline bool StartsWith(std::span<const uint8_t> bytes, std::string_view name) {
    return bytes.size() >= name.size() &&
           std::equal(name.begin(), name.end(), bytes.begin(),
                      [](char a, uint8_t b) { return static_cast<uint8_t>(a) == b; });
}

// Reports them as the item of an application marker, counted from 0. Nothing when there are none.
void ReportSegments(int marker, const std::vector<Segment>& segments, InfoItemCallback callback, void* user);
// Stops at an entry that no file can hold.
std::vector<Segment> SegmentsOfItem(std::span<const uint8_t> item);
