/*
 * Finds the pictures that stand behind the first one of a JPEG file and carries them over when
 * that one is rewritten. Candidates come from the offsets in the index segment and from the first
 * byte other than zero behind a picture. The constructor of Followers collects them and has
 * previews and overlays turned. NewPlace then maps old places to new ones, and UpdateXmp, Write
 * and WriteIndex build on it. Write reads the index back from the new file, so the first picture
 * must be complete there, with its XMP already updated.
 */
#include "codec/jpeg/further_pictures.h"

#include "codec/metadata/segment_chain.h"
#include "codec/metadata/tiff_directory.h"
#include "codec/metadata/xmp_text.h"

#include <charconv>
#include <map>

using namespace std::string_view_literals;

namespace {

constexpr uint8_t kIndexMarker = kApp0 + 2;
// The suffix sv counts the zero at the end, so this name has 4 bytes.
constexpr auto kIndexName = "MPF\0"sv;
constexpr auto kGainMapName = "urn:iso:std:iso:ts:21496:-1"sv;
constexpr uint8_t kFirstWithoutLength = 0xD0, kStartOfPicture = 0xD8, kEndOfPicture = 0xD9,
                  kStartOfScan = 0xDA;
constexpr int64_t kSegmentHead = 4; // marker and length

// The index is a TIFF structure. One of its values has an entry for each picture.
constexpr uint16_t kTagEntries = 0xB002;
constexpr size_t kEntrySize = 16, kSizeAt = 4, kOffsetAt = 8;
// The kind of a picture: its first byte tells previews from photographs that stand for themselves.
constexpr uint32_t kKindMask = 0xFF0000, kPreview = 0x010000, kGainMap = 0x050000;

// Pictures whose XMP knows one of these lie on the first picture, pixel by pixel. The first picture may know
// them too when such a picture follows.
constexpr std::string_view kOverlaySpaces[] = {"http://ns.adobe.com/hdr-gain-map/1.0/",
                                               "http://ns.apple.com/HDRGainMap/1.0/",
                                               "http://ns.apple.com/pixeldatainfo/1.0/"};

// Where the first picture's XMP tells of what follows.
constexpr std::string_view kItemSpace = "http://ns.google.com/photos/1.0/container/item/";
constexpr std::string_view kOverlayItems[] = {"GainMap", "Depth", "Confidence"};
constexpr std::string_view kCameraSpace = "http://ns.google.com/photos/1.0/camera/";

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
    // A segment at 20 gives 28: 4 bytes of marker and length, then 4 of name.
    index.origin = segment.begin + kSegmentHead + static_cast<int64_t>(kIndexName.size());
    StreamSource source(stream);
    TiffStructure structure{source, static_cast<uint64_t>(index.origin)};
    const TiffDirectory directory = structure.ReadDirectory(structure.ReadHeader()).values;
    index.order = structure.bigEndian ? std::endian::big : std::endian::little;
    const TiffValue* entries = FindValue(directory, kTagEntries);
    // This type has one byte per count, so the count is the length. The value must end within the
    // segment, because WriteIndex and GrowSegment overwrite it in place and would otherwise hit
    // other data.
    if (entries && entries->type == kTagUndefined &&
        index.origin + entries->offset + entries->count <= segment.end)
        index.entries = *entries;
    return index;
}

bool BeginsPicture(ZelIOStream* stream, int64_t at) {
    StreamReader reader(stream, at, 3);
    return reader.Next() == 0xFF && reader.Next() == kStartOfPicture && reader.Next() == 0xFF;
}

// With zeros from 100 to 103 and another byte at 104 the answer is 104. Zeros up to `end` give
// `end`, which is how callers recognize mere filling.
int64_t BehindZeros(ZelIOStream* stream, int64_t at, int64_t end) {
    StreamReader reader(stream, at);
    while (reader.Position() < end && reader.Next() == 0)
        at++;
    return at;
}

// The text still has the marker and name of the segment in front, which doesn't disturb a search.
// Without XMP the range is empty, and so is the text.
std::string XmpOf(ZelIOStream* stream, int64_t picture) {
    const FileRange xmp = FindSegment(stream, kApp0 + 1, kXmpName, picture);
    const std::vector<uint8_t> bytes =
        StreamReader(stream, xmp.begin).ReadBytes(static_cast<size_t>(xmp.end - xmp.begin));
    return {bytes.begin(), bytes.end()};
}

bool SpeaksOfOverlays(ZelIOStream* stream, int64_t picture) {
    return AnswerOr(false, [&] {
        const FileRange gains = FindSegment(stream, kIndexMarker, kGainMapName, picture);
        const std::string xmp = XmpOf(stream, picture);
        return gains.begin != gains.end ||
               std::ranges::any_of(kOverlaySpaces, [&](auto space) { return xmp.find(space) != xmp.npos; });
    });
}

// Whether the list of what follows, in the first picture's XMP, has such a picture of this length.
bool ListsOverlay(std::string_view xmp, int64_t length) {
    constexpr std::string_view kItem = "<rdf:li";
    for (size_t at = xmp.find(kItem); at != xmp.npos; at = xmp.find(kItem, at + 1)) {
        // Without a closing tag the item reaches to the end of the text, since substr cuts an
        // excessive count.
        const std::string_view item = xmp.substr(at, xmp.find("</rdf:li", at) - at);
        const auto holds = [&](const std::string& value) {
            return item.find('"' + value + '"') != item.npos || item.find('\'' + value + '\'') != item.npos ||
                   item.find('>' + value + '<') != item.npos;
        };
        if (holds(std::to_string(length)) &&
            std::ranges::any_of(kOverlayItems, [&](auto name) { return holds(std::string(name)); }))
            return true;
    }
    return false;
}

// The whole text must be the number: an empty one, "12 " or one beyond 64 bits gives none.
std::optional<int64_t> NumberIn(std::string_view text) {
    int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

} // namespace

// Walks from segment to segment by their lengths, without looking into those of other markers or
// names. It stops at the first scan, so a segment behind that isn't found.
FileRange FindSegment(ZelIOStream* stream, uint8_t wanted, std::string_view name, int64_t picture) {
    if (!BeginsPicture(stream, picture))
        throw CodedError(kErrorUnsupported);
    StreamReader reader(stream, picture + 2, 4096);
    const FileRange none{reader.Position(), reader.Position()};
    for (;;) {
        if (reader.Next() != 0xFF)
            throw CodedError(kErrorUnsupported);
        int marker = reader.Next();
        // Further 0xFF bytes may fill the space in front of a marker's code.
        while (marker == 0xFF)
            marker = reader.Next();
        if (marker < 0)
            throw CodedError(kErrorUnsupported);
        if (marker > kStartOfPicture && marker <= kStartOfScan)
            return none;
        const int64_t lengthAt = reader.Position();
        // Reads the length and as many bytes as the name has, even when the segment is shorter;
        // the Seek below starts from the length again, not from where this reading ended.
        const std::vector<uint8_t> head = reader.ReadBytes(2 + name.size());
        const uint16_t length = LoadBig16(head.data());
        // The length counts its own two bytes. A smaller one would lead the walk back to where it
        // has been.
        if (length < 2)
            throw CodedError(kErrorUnsupported);
        // A name of 4 bytes needs a length of at least 6; otherwise the comparison would reach
        // into the next segment. With the marker at 2 and a length of 100, lengthAt is 4 and the
        // range is 2 to 104.
        if (marker == wanted && length >= head.size() && StartsWith(std::span(head).subspan(2), name))
            return {lengthAt - 2, lengthAt + length};
        reader.Seek(lengthAt + length);
    }
}

// Segments are skipped by their length, so the end marker of a thumbnail inside one isn't taken
// for the picture's. Behind the head of a scan the coded pixels are read byte by byte until the
// next real marker.
int64_t EndOfPicture(ZelIOStream* stream, int64_t begin) {
    StreamReader reader(stream, begin);
    for (int byte = reader.Next(); byte >= 0; byte = reader.Next()) {
        if (byte != 0xFF)
            continue;
        while (byte == 0xFF)
            byte = reader.Next();
        if (byte == kEndOfPicture)
            return reader.Position();
        // Zeros stand behind plain bytes of the pixels.
        if (byte <= 1 || (byte >= kFirstWithoutLength && byte <= kStartOfPicture))
            continue;
        const int high = reader.Next(), low = reader.Next();
        if (low < 0)
            break;
        // A length of 16 skips 14 more bytes, as its own two are read already. Lengths of 0 and 1
        // count as 2, so the reader never goes backwards.
        reader.Skip(std::max(high << 8 | low, 2) - 2);
    }
    return 0;
}

bool SpeaksOfFurtherPictures(uint8_t marker, std::span<const uint8_t> payload) {
    return marker == kIndexMarker && (StartsWith(payload, kIndexName) || StartsWith(payload, kGainMapName));
}

// ---- Followers

Followers::Followers(ZelIOStream* file, int64_t end, const TurnPicture& turn)
    : file_(file), end_(end), size_(file->seek(file, 0, 2)) {
    const Index index = ReadIndex(file);
    const ByteView entries(index.entries.bytes, index.order);
    // Sorted, and keeps its iterators valid on insertion, so the loop below can add places while
    // it walks.
    std::map<int64_t, uint32_t> kinds; // by the place where a picture may begin
    // Entry 0 is the first picture itself and is left out.
    for (size_t at = kEntrySize; entries.Has(at, kEntrySize); at += kEntrySize)
        kinds[index.origin + entries.U32(at + kOffsetAt)] = entries.U32(at) & kKindMask;
    // The place right behind the first picture is tried even when no index names it. try_emplace
    // keeps the kind that the index gave; 0 means unknown.
    kinds.try_emplace(BehindZeros(file, end, size_), 0);
    const bool isOverlaid = SpeaksOfOverlays(file, 0);
    const std::string xmp = AnswerOr(std::string(), [&] { return XmpOf(file, 0); });
    for (auto next = kinds.lower_bound(end); next != kinds.end(); ++next) {
        const auto [begin, kind] = *next;
        // `end` moves along with the pictures found, so an entry that points into the previous one
        // is passed over.
        if (begin < end || !BeginsPicture(file, begin))
            continue;
        end = EndOfPicture(file, begin);
        // The index has the first word. Only for kind 0 do the XMP and the gain map segments
        // decide, and if the first picture speaks of overlays, each follower of kind 0 counts as
        // one.
        const bool isOverlay =
            kind == kGainMap ||
            (kind == 0 && (isOverlaid || SpeaksOfOverlays(file, begin) || ListsOverlay(xmp, end - begin)));
        if (end == 0) {
            if (isOverlay)
                throw CodedError(kErrorUnsupported);
            // Without an end marker this is no picture for the list, but Write still copies its
            // bytes. Going back to `begin` leaves later places open to the search.
            end = begin;
            continue;
        }
        Picture& picture = pictures_.emplace_back(Picture{{begin, end}, kind == kPreview, {}});
        if (turn && (isOverlay || picture.isPreview))
            picture.turned = turn(StreamReader(file, begin).ReadBytes(static_cast<size_t>(end - begin)));
        // A preview that can't be turned stays as it was. An overlay that stays would no longer
        // fit the first picture, so this is an error.
        if (turn && isOverlay && picture.turned.empty())
            throw CodedError(kErrorUnsupported);
        // The new place lies behind the current one, so the loop still comes to it.
        kinds.try_emplace(BehindZeros(file, end, size_), 0); // not every file has an index
    }
}

bool Followers::WouldBeMissed() const {
    int64_t at = end_;
    for (const Picture& picture : pictures_) {
        // Any byte other than zero between two pictures is a loss as well, since nobody knows what
        // it means.
        if (!picture.isPreview || BehindZeros(file_, at, picture.place.begin) < picture.place.begin)
            return true;
        at = picture.place.end;
    }
    return BehindZeros(file_, at, size_) < size_;
}

// But for what the first picture has grown.
int64_t Followers::NewPlace(int64_t old) const {
    int64_t place = old;
    for (const auto& [range, isPreview, turned] : pictures_) {
        // If a picture from 1000 to 1500 becomes 1700 bytes long, places from 1500 on move by 1200
        // and those before stay. So its own begin stays, and NewPlace(end) - NewPlace(begin) is
        // its new size.
        if (range.end <= old && !turned.empty())
            place += static_cast<int64_t>(turned.size()) - (range.end - range.begin);
    }
    return place;
}

void Followers::UpdateXmp(std::string& xmp) const {
    ChangeXmp(xmp, kItemSpace, "Length", [&](std::string_view old) -> std::optional<std::string> {
        const std::optional<int64_t> length = NumberIn(old);
        if (length == end_) // the first picture's own, which may as well be left out
            return "0";
        // Pictures are recognized by their old length alone; of two with the same length the first
        // turned one answers.
        for (const auto& [range, isPreview, turned] : pictures_) {
            if (length == range.end - range.begin && !turned.empty())
                return std::to_string(turned.size());
        }
        return std::nullopt;
    });
    ChangeXmp(xmp, kCameraSpace, "MicroVideoOffset", [&](std::string_view old) -> std::optional<std::string> {
        const std::optional<int64_t> fromEnd = NumberIn(old);
        // The offset counts back from the end of the file. In a file of 10000 bytes, 3000 means
        // place 7000: a picture in front that grows moves both ends and leaves 3000, while one
        // behind that grows by 50 makes it 3050.
        return fromEnd ? std::optional(std::to_string(NewPlace(size_) - NewPlace(size_ - *fromEnd)))
                       : std::nullopt;
    });
}

void Followers::Write(ZelIOStream* to) const {
    // Where the new first picture ends; its distance from end_ is what all followers move by in
    // addition to NewPlace.
    const int64_t newEnd = to->seek(to, 0, 1);
    int64_t at = end_;
    for (const auto& [range, isPreview, turned] : pictures_) {
        // Pictures left as they were go along with the bytes around them in the next copy.
        if (turned.empty())
            continue;
        CopyBytes(file_, at, range.begin, to);
        WriteToStream(to, turned);
        at = range.end;
    }
    CopyBytes(file_, at, size_, to);
    if (HasPictures())
        WriteIndex(to, newEnd);
}

// Both files have the same index, at different places.
void Followers::WriteIndex(ZelIOStream* to, int64_t newEnd) const {
    const Index old = ReadIndex(file_), index = ReadIndex(to);
    const ByteView entries(old.entries.bytes, old.order);
    ByteRecord changed(old.order);
    for (size_t at = 0; entries.Has(at, kEntrySize); at += kEntrySize) {
        const int64_t offset = entries.U32(at + kOffsetAt), size = entries.U32(at + kSizeAt);
        // The first picture begins at 0, whatever its entry says.
        const int64_t begin = at == 0 ? 0 : old.origin + offset;
        const bool follows = begin >= end_;
        const int64_t newSize = at == 0   ? size + newEnd - end_
                                : follows ? NewPlace(begin + size) - NewPlace(begin)
                                          : size;
        // With the old end at 5000, the new one at 5200 and the new index at 100, a picture that
        // began at 5000 gets the offset 5100.
        const int64_t newOffset = follows ? NewPlace(begin) + newEnd - end_ - index.origin : offset;
        changed.U32(entries.U32(at))
            .U32(static_cast<uint32_t>(newSize))
            .U32(static_cast<uint32_t>(newOffset));
        changed.Bytes(entries.Part(at + 12, 4));
    }
    // The entries are written over those in the new file, so they must have the same length there.
    if (changed.Size() == 0 || index.entries.bytes.size() != old.entries.bytes.size())
        return;
    to->seek(to, index.origin + index.entries.offset, 0);
    WriteToStream(to, changed.Get());
    to->seek(to, 0, 2);
}

// Called when the segment has already grown, as the index is read at its present place. The
// segment belongs to the first picture, so the size in entry 0 grows in any case.
void GrowSegment(ZelIOStream* stream, int64_t place, uint32_t growth) {
    const Index index = ReadIndex(stream);
    const ByteView entries(index.entries.bytes, index.order);
    ByteRecord changed(index.order);
    for (size_t at = 0; entries.Has(at, kEntrySize); at += kEntrySize) {
        // Offsets count from the index, which has moved along unless it stands in front.
        const bool moves = at > 0 && index.origin < place;
        changed.U32(entries.U32(at)).U32(entries.U32(at + kSizeAt) + (at == 0 ? growth : 0));
        changed.U32(entries.U32(at + kOffsetAt) + (moves ? growth : 0)).Bytes(entries.Part(at + 12, 4));
    }
    stream->seek(stream, index.origin + index.entries.offset, 0);
    WriteToStream(stream, changed.Get());
}
