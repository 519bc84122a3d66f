#include "codec/jpeg/further_pictures.h"

#include "codec/metadata/segment_chain.h"
#include "codec/metadata/tiff_directory.h"

using namespace std::string_view_literals;

namespace {

constexpr uint8_t kIndexMarker = kApp0 + 2;
constexpr auto kIndexName = "MPF\0"sv;
constexpr auto kGainMapName = "urn:iso:std:iso:ts:21496:-1"sv;
constexpr uint8_t kStartOfPicture = 0xD8, kStartOfScan = 0xDA;
constexpr int64_t kSegmentHead = 4; // marker and length

// The index is a TIFF structure. One of its values has an entry for each picture.
constexpr uint16_t kTagEntries = 0xB002;
constexpr size_t kEntrySize = 16, kSizeAt = 4, kOffsetAt = 8;

struct Index {
    int64_t origin = 0; // in the file; offsets count from here
    TiffValue entries;
    std::endian order = std::endian::little;
};

// Without entries when the file has none.
Index ReadIndex(ZelIOStream* stream) {
    const FileRange segment =
        AnswerOr(FileRange{}, [&] { return FindSegment(stream, kIndexMarker, kIndexName); });
    Index index;
    if (segment.begin == segment.end)
        return index;
    index.origin = segment.begin + kSegmentHead + static_cast<int64_t>(kIndexName.size());
    StreamSource source(stream);
    TiffStructure structure{source, static_cast<uint64_t>(index.origin)};
    const TiffDirectory directory = structure.ReadDirectory(structure.ReadHeader()).values;
    index.order = structure.bigEndian ? std::endian::big : std::endian::little;
    const TiffValue* entries = FindValue(directory, kTagEntries);
    if (entries && entries->type == kTagUndefined &&
        index.origin + entries->offset + entries->count <= segment.end)
        index.entries = *entries;
    return index;
}

bool BeginsPicture(ZelIOStream* stream, int64_t at) {
    StreamReader reader(stream, at, 2);
    return reader.Next() == 0xFF && reader.Next() == kStartOfPicture;
}

} // namespace

FileRange FindSegment(ZelIOStream* stream, uint8_t wanted, std::string_view name) {
    if (!BeginsPicture(stream, 0))
        throw CodedError(kErrorUnsupported);
    StreamReader reader(stream, 2, 4096);
    const FileRange none{reader.Position(), reader.Position()};
    for (;;) {
        if (reader.Next() != 0xFF)
            throw CodedError(kErrorUnsupported);
        int marker = reader.Next();
        while (marker == 0xFF)
            marker = reader.Next();
        if (marker < 0)
            throw CodedError(kErrorUnsupported);
        if (marker > kStartOfPicture && marker <= kStartOfScan)
            return none;
        const int64_t lengthAt = reader.Position();
        const std::vector<uint8_t> head = reader.ReadBytes(2 + name.size());
        const uint16_t length = LoadBig16(head.data());
        if (length < 2)
            throw CodedError(kErrorUnsupported);
        if (marker == wanted && length >= head.size() && StartsWith(std::span(head).subspan(2), name))
            return {lengthAt - 2, lengthAt + length};
        reader.Seek(lengthAt + length);
    }
}

bool SpeaksOfFurtherPictures(uint8_t marker, std::span<const uint8_t> payload) {
    return marker == kIndexMarker && (StartsWith(payload, kIndexName) || StartsWith(payload, kGainMapName));
}

void CopyRestWithoutFurtherPictures(ZelIOStream* from, int64_t end, ZelIOStream* to) {
    const int64_t fileSize = from->seek(from, 0, 2);
    const Index index = ReadIndex(from);
    const ByteView entries(index.entries.bytes, index.order);
    std::vector<FileRange> pictures;
    for (size_t at = 0; entries.Has(at, kEntrySize); at += kEntrySize) {
        const int64_t begin = index.origin + entries.U32(at + kOffsetAt);
        if (begin >= end && BeginsPicture(from, begin))
            pictures.push_back({begin, std::min(begin + entries.U32(at + kSizeAt), fileSize)});
    }
    std::ranges::sort(pictures, {}, &FileRange::begin);
    for (const FileRange& picture : pictures) {
        CopyBytes(from, end, picture.begin, to);
        end = std::max(end, picture.end);
    }
    CopyBytes(from, end, fileSize, to);
}

void GrowFirstPicture(ZelIOStream* stream, uint32_t growth) {
    const Index index = ReadIndex(stream);
    const ByteView entries(index.entries.bytes, index.order);
    if (!entries.Has(0, kEntrySize))
        return;
    const uint32_t size = entries.U32(kSizeAt) + growth;
    stream->seek(stream, index.origin + index.entries.offset + static_cast<int64_t>(kSizeAt), 0);
    WriteToStream(stream,
                  ByteRecord().U32(index.order == std::endian::big ? __builtin_bswap32(size) : size).Get());
}
