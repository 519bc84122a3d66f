#include "codec/metadata/exif_structure.h"

namespace {

constexpr size_t kLongestTiff = 65527; // what a segment holds behind the name
// Room that a thumbnail may fill up to.
constexpr size_t kThumbnailEnd = 65470;
constexpr size_t kTiffHeaderSize = 8;

// The maker notes that are a directory: a name, a version, and the directory, padded to a least size.
constexpr uint8_t kMakerHead[] = {'S', 'I', 'G', 'M', 'A', 0, 0, 0, 1, 0};
constexpr size_t kMakerNameSize = 8;
constexpr size_t kLeastMakerNote = sizeof kMakerHead + 512;

bool ReadGroup(const TiffStructure& exif, uint64_t offset, TagGroup group, DirectoryFilter filter,
               ExifGroups& groups, uint64_t* next = nullptr) {
    TiffStructure::Result read = exif.ReadDirectory(offset);
    if (next)
        *next = read.next;
    if (read.entryCount == 0 || !filter(group, read.entryCount, read.values))
        return false;
    if (!groups[group])
        groups[group] = std::move(read.values);
    else
        for (auto& [tag, value] : read.values)
            groups[group]->insert_or_assign(tag, std::move(value));
    return true;
}

// Takes the offset of a further directory out of the directory that names it.
uint32_t TakeOffset(std::optional<TiffDirectory>& directory, uint16_t tag) {
    const uint32_t offset = NumberOf(*directory, tag);
    directory->erase(tag);
    return offset;
}

bool Has(const std::optional<TiffDirectory>& directory) {
    return directory && !directory->empty();
}

size_t MakerNoteSize(const TiffDirectory& maker) {
    return std::max(sizeof kMakerHead + DirectorySize(maker), kLeastMakerNote);
}

// Says in one directory where another one will stand. The value is there before sizes are computed and gets
// its offset afterwards.
void Name(std::optional<TiffDirectory>& directory, uint16_t tag, uint32_t offset) {
    if (!directory)
        directory.emplace();
    (*directory)[tag] = TiffValue::Long(offset);
}

// The same for a maker note that stands apart from the values of its directory.
void NameMakerNote(std::optional<TiffDirectory>& exif, size_t size, uint32_t offset) {
    Name(exif, kTagMakerNote, offset);
    TiffValue& note = (*exif)[kTagMakerNote];
    note.type = kTagUndefined;
    note.count = static_cast<uint32_t>(size);
}

// Gives everything its offset, one behind the other, around what has one already.
class Places {
public:
    explicit Places(size_t first) : end_(first) {}

    void Reserve(size_t offset, size_t size) {
        reservedAt_ = offset;
        reservedEnd_ = offset + size + ((offset + size) & 1);
    }
    uint32_t Take(size_t size) {
        if (end_ + size > reservedAt_)
            SkipReserved();
        const size_t offset = end_;
        end_ += size + (size & 1);
        return static_cast<uint32_t>(offset);
    }
    uint32_t Take(const std::optional<TiffDirectory>& directory) { return Take(DirectorySize(*directory)); }
    void SkipReserved() { end_ = std::max(end_, reservedEnd_); }
    size_t End() const { return std::max(end_, reservedEnd_); }

private:
    size_t end_;
    size_t reservedAt_ = SIZE_MAX, reservedEnd_ = 0;
};

// Bytes at their offsets. `first` is the offset of the first byte.
class Pieces {
public:
    Pieces(size_t first, bool isBigEndian) : first_(first), isBigEndian_(isBigEndian) {}

    void Put(size_t offset, std::span<const uint8_t> piece) {
        if (piece.empty())
            return;
        if (bytes_.size() < offset - first_ + piece.size())
            bytes_.resize(offset - first_ + piece.size());
        std::copy(piece.begin(), piece.end(), bytes_.begin() + (offset - first_));
    }
    void Put(uint32_t offset, const std::optional<TiffDirectory>& directory, uint32_t next = 0) {
        if (offset != 0 && directory)
            Put(offset, DirectoryBytes(*directory, offset, next, isBigEndian_));
    }
    void PutMakerNote(uint32_t offset, const std::optional<TiffDirectory>& maker) {
        if (offset == 0)
            return;
        ByteRecord note;
        note.Bytes(kMakerHead).Bytes(DirectoryBytes(*maker, offset + sizeof kMakerHead, 0, isBigEndian_));
        note.Zeros(MakerNoteSize(*maker) - note.Size());
        Put(offset, note.Get());
    }
    const std::vector<uint8_t>& Get() const { return bytes_; }
    bool IsBigEndian() const { return isBigEndian_; }

private:
    size_t first_;
    bool isBigEndian_;
    std::vector<uint8_t> bytes_;
};

std::vector<uint8_t> Segment(const char* name, const Pieces& pieces) {
    return ByteRecord()
        .Text(name)
        .U16(0)
        .Bytes(TiffHeaderBytes(pieces.IsBigEndian()))
        .Bytes(pieces.Get())
        .Get();
}

// Bytes as they lay at an offset, with nothing around them.
class MovedSource final : public ByteSource {
public:
    MovedSource(std::span<const uint8_t> bytes, uint64_t offset) : bytes_(bytes), offset_(offset) {}
    bool Read(uint64_t at, void* to, size_t count) override {
        return at >= offset_ && bytes_.Read(at - offset_, to, count);
    }

private:
    MemorySource bytes_;
    uint64_t offset_;
};

// Where the long values end of a maker note that holds a directory, behind whatever name it begins with,
// whose values are found by offsets from the start of the EXIF data. 0: it holds none, or they aren't in
// `exif`. Also whether an editor seems to have moved the note and left its offsets: it is longer than its
// directory, and the first value doesn't follow that.
uint64_t EndOfLongValues(ByteSource& exif, uint64_t start, const TiffValue& note, bool* wasMoved = nullptr) {
    constexpr uint32_t kLongestName = 32, kCount = 2, kEntry = 12, kPointer = 4;
    MovedSource inside(note.bytes, note.offset);
    uint64_t endOfAll = 0;
    size_t largest = 0; // bytes of the name can pass for a directory of one entry
    for (const bool bigEndian : {false, true}) {
        for (uint32_t at = note.offset; at <= note.offset + kLongestName; at += 2) {
            if (TiffStructure{inside, 0, bigEndian}.ReadDirectory(at).entryCount == 0)
                continue;
            const TiffStructure::Result read = TiffStructure{exif, start, bigEndian}.ReadDirectory(at);
            uint64_t end = 0, first = UINT64_MAX;
            for (const auto& [tag, value] : read.values)
                if (value.bytes.size() > 4) {
                    end = std::max(end, value.offset + uint64_t{value.bytes.size()});
                    first = std::min(first, uint64_t{value.offset});
                }
            if (end != 0 && 2 * read.values.size() > read.entryCount && read.values.size() > largest) {
                largest = read.values.size();
                endOfAll = end;
                const uint64_t entriesEnd = at + kCount + kEntry * uint64_t{read.entryCount};
                if (wasMoved) // some cameras leave out the pointer behind the entries, or a few bytes more
                    *wasMoved = note.offset + note.bytes.size() > entriesEnd + kPointer &&
                                (first < entriesEnd || first > entriesEnd + 2 * kPointer);
            }
        }
    }
    return endOfAll;
}

bool CountsFromOutside(const TiffValue& note) {
    MovedSource inside(note.bytes, note.offset);
    return EndOfLongValues(inside, 0, note) != 0;
}

// Some cameras give a maker note the size of its directory alone, or a little less than all, and the values
// lie behind it. Of one that was moved, readers see by its size where the values are.
void TakeInOutlyingValues(const TiffStructure& exif, TiffValue& note) {
    bool wasMoved = false;
    const uint64_t size = EndOfLongValues(exif.bytes, exif.start, note, &wasMoved) - note.offset;
    if (note.offset == 0 || wasMoved || size <= note.bytes.size() ||
        size > kLongestTiff / 2) // others need room, too
        return;
    std::vector<uint8_t> bytes(size);
    if (exif.bytes.Read(exif.start + note.offset, bytes.data(), size))
        note = {kTagUndefined, static_cast<uint32_t>(size), std::move(bytes), note.offset};
}

// A note that has to leave its place, and would then be read as garbage, is left out.
void DropDisplacedMakerNote(std::optional<TiffDirectory>& exif) {
    const TiffValue* note = exif ? FindValue(*exif, kTagMakerNote) : nullptr;
    if (note && note->offset != 0 && CountsFromOutside(*note))
        exif->erase(kTagMakerNote);
}

// Takes the maker note out of the values of its directory when it can stand where it stood, at `first` or
// behind; else empty.
TiffValue PinMakerNote(std::optional<TiffDirectory>& exif, size_t first, Places& places) {
    const TiffValue* note = exif ? FindValue(*exif, kTagMakerNote) : nullptr;
    if (!note || note->bytes.size() <= 4 || note->offset < first)
        return {};
    if (note->offset + note->bytes.size() > kLongestTiff) { // it came from far inside a TIFF file
        DropDisplacedMakerNote(exif);
        return {};
    }
    const TiffValue pinned = *note;
    places.Reserve(pinned.offset, pinned.bytes.size());
    NameMakerNote(exif, pinned.count, pinned.offset);
    return pinned;
}

// All but the offset of the picture, which depends on the room that the directory takes.
TiffDirectory ThumbnailDirectory(TiffDirectory directory) {
    const uint32_t dots[] = {72, 1};
    for (uint16_t tag : {kTagImageWidth, kTagImageLength, kTagStripOffsets, kTagStripByteCounts})
        directory.erase(tag);
    directory[kTagXResolution] = directory[kTagYResolution] = TiffValue::Of(kTagRational, dots, 1);
    directory[kTagResolutionUnit] = TiffValue::Short(2);
    directory[kTagCompression] = TiffValue::Short(6);
    directory[kTagJpegOffset] = directory[kTagJpegByteCount] = TiffValue::Long(0);
    return directory;
}

} // namespace

void ReadExifDirectory(const TiffStructure& exif, uint64_t offset, DirectoryFilter filter,
                       ExifGroups& groups) {
    groups.isBigEndian = exif.bigEndian;
    if (!ReadGroup(exif, offset, kGroupExif, filter, groups))
        return;
    if (const uint32_t interop = TakeOffset(groups[kGroupExif], kTagInteropDirectory))
        ReadGroup(exif, interop, kGroupInterop, filter, groups);
    const auto found = groups[kGroupExif]->find(kTagMakerNote);
    if (found == groups[kGroupExif]->end())
        return;
    TiffValue& note = found->second;
    if (note.bytes.size() > sizeof kMakerHead &&
        std::equal(kMakerHead, kMakerHead + kMakerNameSize, note.bytes.begin()) &&
        ReadGroup(exif, note.offset + sizeof kMakerHead, kGroupMaker, filter, groups))
        groups[kGroupExif]->erase(found);
    else
        TakeInOutlyingValues(exif, note);
}

void ReadGpsDirectory(const TiffStructure& exif, uint64_t offset, DirectoryFilter filter,
                      ExifGroups& groups) {
    ReadGroup(exif, offset, kGroupGps, filter, groups);
}

void ReadExif(std::span<const uint8_t> bytes, DirectoryFilter filter, ExifGroups& groups,
              std::optional<Thumbnail>& thumbnail) {
    MemorySource source(bytes);
    TiffStructure exif{source};
    const uint64_t first = exif.ReadHeader();
    groups.isBigEndian = exif.bigEndian;
    uint64_t next = 0;
    if (!ReadGroup(exif, first, kGroupPicture, filter, groups, &next))
        return;
    if (ReadGroup(exif, next, kGroupThumbnail, filter, groups))
        thumbnail = ReadThumbnail(exif, *groups[kGroupThumbnail]);
    if (const uint32_t offset = TakeOffset(groups[kGroupPicture], kTagExifDirectory))
        ReadExifDirectory(exif, offset, filter, groups);
    if (const uint32_t offset = TakeOffset(groups[kGroupPicture], kTagGpsDirectory))
        ReadGpsDirectory(exif, offset, filter, groups);
}

void ReadMeta(std::span<const uint8_t> bytes, DirectoryFilter filter, ExifGroups& groups) {
    MemorySource source(bytes);
    TiffStructure meta{source};
    const uint64_t first = meta.ReadHeader();
    if (!ReadGroup(meta, first, kGroupMeta, filter, groups))
        return;
    if (const uint32_t face = TakeOffset(groups[kGroupMeta], kTagFaceDirectory))
        ReadGroup(meta, face, kGroupFace, filter, groups);
}

std::vector<uint8_t> BuildExif(ExifGroups groups, const Thumbnail* thumbnail) {
    ExifGroups original = groups;
    auto& [picture, small, exif, gps, interop, maker, meta, face] = static_cast<ExifDirectories&>(groups);
    if (Has(maker))
        NameMakerNote(exif, MakerNoteSize(*maker), 0);
    if (Has(interop))
        Name(exif, kTagInteropDirectory, 0);
    if (Has(exif))
        Name(picture, kTagExifDirectory, 0);
    if (Has(gps))
        Name(picture, kTagGpsDirectory, 0);
    if (!Has(picture))
        return {};

    Places places(kTiffHeaderSize);
    const TiffValue pinnedNote = PinMakerNote(exif, kTiffHeaderSize + DirectorySize(*picture), places);
    const uint32_t pictureAt = places.Take(picture);
    const uint32_t exifAt = Has(exif) ? places.Take(exif) : 0;
    const uint32_t interopAt = Has(interop) ? places.Take(interop) : 0;
    const uint32_t gpsAt = Has(gps) ? places.Take(gps) : 0;
    const uint32_t makerAt = Has(maker) ? places.Take(MakerNoteSize(*maker)) : 0;
    places.SkipReserved();

    uint32_t smallAt = 0, jpegAt = 0;
    std::vector<uint8_t> jpeg;
    if (thumbnail) {
        small = ThumbnailDirectory(small ? std::move(*small) : TiffDirectory());
        const size_t begin = places.End() + DirectorySize(*small);
        if (begin < kThumbnailEnd)
            jpeg = CompressThumbnail(*thumbnail, kThumbnailEnd - begin);
    }
    if (!jpeg.empty()) {
        smallAt = places.Take(small);
        jpegAt = places.Take(jpeg.size());
        Name(small, kTagJpegOffset, jpegAt);
        Name(small, kTagJpegByteCount, static_cast<uint32_t>(jpeg.size()));
    }
    if (places.End() > kLongestTiff) {
        if (pinnedNote.bytes.empty())
            return {};
        (*original[kGroupExif])[kTagMakerNote].offset = 0;
        return BuildExif(std::move(original), thumbnail);
    }

    if (exifAt != 0)
        Name(picture, kTagExifDirectory, exifAt);
    if (gpsAt != 0)
        Name(picture, kTagGpsDirectory, gpsAt);
    if (interopAt != 0)
        Name(exif, kTagInteropDirectory, interopAt);
    if (makerAt != 0)
        NameMakerNote(exif, MakerNoteSize(*maker), makerAt);
    Pieces pieces(kTiffHeaderSize, groups.isBigEndian);
    pieces.Put(pictureAt, picture, smallAt);
    pieces.Put(exifAt, exif);
    pieces.Put(interopAt, interop);
    pieces.Put(gpsAt, gps);
    pieces.PutMakerNote(makerAt, maker);
    pieces.Put(pinnedNote.offset, pinnedNote.bytes);
    pieces.Put(smallAt, small);
    if (jpegAt != 0)
        pieces.Put(jpegAt, jpeg);
    return Segment("Exif", pieces);
}

std::vector<uint8_t> BuildEmptyExif(bool isBigEndian) {
    constexpr uint8_t kNoEntries[6] = {};
    Pieces pieces(kTiffHeaderSize, isBigEndian);
    pieces.Put(kTiffHeaderSize, kNoEntries);
    return Segment("Exif", pieces);
}

std::vector<uint8_t> BuildMeta(ExifGroups groups) {
    auto& meta = groups[kGroupMeta];
    auto& face = groups[kGroupFace];
    if (Has(face))
        Name(meta, kTagFaceDirectory, 0);
    if (!Has(meta))
        return {};
    Places places(kTiffHeaderSize);
    const uint32_t metaAt = places.Take(meta);
    const uint32_t faceAt = Has(face) ? places.Take(face) : 0;
    if (places.End() > kLongestTiff)
        return {};
    if (faceAt != 0)
        Name(meta, kTagFaceDirectory, faceAt);
    Pieces pieces(kTiffHeaderSize, false);
    pieces.Put(metaAt, meta);
    pieces.Put(faceAt, face);
    return Segment("Meta", pieces);
}

TiffExif BuildTiffExif(ExifGroups groups, uint32_t offset) {
    auto& exif = groups[kGroupExif];
    const auto& gps = groups[kGroupGps];
    const auto& interop = groups[kGroupInterop];
    const auto& maker = groups[kGroupMaker];
    if (Has(interop))
        Name(exif, kTagInteropDirectory, 0);
    if (Has(maker))
        NameMakerNote(exif, MakerNoteSize(*maker), 0);

    TiffExif result;
    Places places(offset);
    const TiffValue pinnedNote = PinMakerNote(exif, offset, places);
    result.exifOffset = Has(exif) ? places.Take(exif) : 0;
    const uint32_t interopAt = Has(interop) ? places.Take(interop) : 0;
    const uint32_t makerAt = Has(maker) ? places.Take(MakerNoteSize(*maker)) : 0;
    result.gpsOffset = Has(gps) ? places.Take(gps) : 0;
    if (interopAt != 0)
        Name(exif, kTagInteropDirectory, interopAt);
    if (makerAt != 0)
        NameMakerNote(exif, MakerNoteSize(*maker), makerAt);
    Pieces pieces(offset, groups.isBigEndian);
    pieces.Put(result.exifOffset, exif);
    pieces.Put(interopAt, interop);
    pieces.PutMakerNote(makerAt, maker);
    pieces.Put(result.gpsOffset, gps);
    pieces.Put(pinnedNote.offset, pinnedNote.bytes);
    result.bytes = pieces.Get();
    return result;
}
