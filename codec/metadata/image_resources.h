// Private: captions and key words as newspapers write them stand in a block of "image resources". A JPEG file
// holds the block in segments, a TIFF file in a tag; some TIFF files have the words alone, in another tag.
#pragma once

#include "codec/metadata/segment_chain.h"

constexpr uint16_t kTagPressWords = 33723;
constexpr uint16_t kTagImageResources = 34377;
constexpr uint8_t kImageResourcesMarker = kApp0 + 13;

std::vector<uint8_t> ImageResourcesOf(const std::vector<Segment>& segments);
std::vector<Segment> SegmentsOfImageResources(std::span<const uint8_t> resources);

// As a TIFF file has them.
struct ImageResources {
    std::vector<uint8_t> words, others;
};
ImageResources SplitImageResources(std::span<const uint8_t> resources);
std::vector<uint8_t> JoinImageResources(const ImageResources& parts);
