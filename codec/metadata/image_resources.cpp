/*
 * Collects the image resources block from a JPEG's segments and cuts it into segments again, and
 * for TIFF takes the press words out of the block or puts them back in front of it. The first pair
 * moves bytes without looking at the resources in them; the second pair parses and builds
 * resources, whose numbers are big-endian.
 */
#include "codec/metadata/image_resources.h"

namespace {

constexpr uint8_t kSegmentName[] = "Photoshop 3.0"; // with its zero
constexpr uint16_t kWordsNumber = 0x0404;

} // namespace

std::vector<uint8_t> ImageResourcesOf(const std::vector<Segment>& segments) {
    std::vector<uint8_t> resources;
    for (const Segment& segment : segments) {
        const auto& payload = segment.payload;
        if (payload.size() > sizeof kSegmentName &&
            std::equal(kSegmentName, std::end(kSegmentName), payload.begin()))
            resources.insert(resources.end(), payload.begin() + sizeof kSegmentName, payload.end());
    }
    return resources;
}

std::vector<Segment> SegmentsOfImageResources(std::span<const uint8_t> resources) {
    std::vector<Segment> segments;
    while (!resources.empty()) {
        const auto part = resources.first(std::min(resources.size(), kLongestSegment - sizeof kSegmentName));
        segments.push_back({kImageResourcesMarker, ByteRecord().Bytes(kSegmentName).Bytes(part).Get()});
        resources = resources.subspan(part.size());
    }
    return segments;
}

// A resource is a mark of four letters, its number, a name with its length in front, the length of its data,
// and the data. Names and data take an even number of bytes.
ImageResources SplitImageResources(std::span<const uint8_t> resources) {
    constexpr size_t kNameAt = 6;
    ImageResources parts;
    while (resources.size() > kNameAt) {
        // Length byte and name together are padded to even. An empty name takes 2 bytes, so the
        // data's length is at 8 and the data at 12; a name of 3 letters takes 4, which moves them
        // to 10 and 14.
        const size_t lengthAt = kNameAt + (resources[kNameAt] / 2 + 1) * 2, dataAt = lengthAt + 4;
        // When the head runs past the end, length becomes the whole rest, which fails the next
        // check and ends the loop.
        const size_t length = dataAt <= resources.size() ? LoadBig32(&resources[lengthAt]) : resources.size();
        if (length > resources.size() - std::min(dataAt, resources.size()))
            break;
        const size_t size = std::min(dataAt + length + length % 2, resources.size());
        // A second such resource goes to the others whole, head included, so words never mixes the
        // data of two.
        const bool isWords = LoadBig16(&resources[4]) == kWordsNumber && parts.words.empty();
        const auto part = isWords ? resources.subspan(dataAt, length) : resources.first(size);
        auto& to = isWords ? parts.words : parts.others;
        to.insert(to.end(), part.begin(), part.end());
        resources = resources.subspan(size);
    }
    // What is no resource stays as it is.
    parts.others.insert(parts.others.end(), resources.begin(), resources.end());
    return parts;
}

std::vector<uint8_t> JoinImageResources(const ImageResources& parts) {
    if (parts.words.empty())
        return parts.others;
    ByteRecord resources;
    // The 16-bit zero is an empty name: its length byte and the pad.
    resources.Text("8BIM").U16(__builtin_bswap16(kWordsNumber)).U16(0);
    resources.U32(__builtin_bswap32(static_cast<uint32_t>(parts.words.size()))).Bytes(parts.words);
    if (parts.words.size() % 2 != 0)
        resources.U8(0);
    return resources.Bytes(parts.others).Get();
}
