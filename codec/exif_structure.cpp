/*
 * Reads the directories of Exif and Meta data into tag groups and builds such data from groups
 * again. Reading follows offsets from one directory to another, takes the followed offsets out of
 * the groups, and lets a filter refuse a directory. Building goes over the groups twice:
 * sub-directories are first named in their parents with offset 0, so that sizes are settled, then
 * Plan hands out the real offsets. The append calls must come in the order of the Place calls, or
 * offsets point at the wrong bytes.
 */
#include "codec/exif_structure.h"

namespace {

// A JPEG segment counts at most 65535 bytes, 2 of them for the length itself and 6 for the name:
// 65535 - 2 - 6 = 65527.
constexpr size_t kLongestTiff = 65527; // what a segment holds behind the name
// Room that a thumbnail may fill up to.
constexpr size_t kThumbnailEnd = 65470;
constexpr size_t kTiffHeaderSize = 8;
constexpr size_t kNameSize = 6; // "Exif" or "Meta" with its zeros

// The maker notes that are a directory: a name, a version, and the directory, padded to a least size.
constexpr uint8_t kMakerHead[] = {'S', 'I', 'G', 'M', 'A', 0, 0, 0, 1, 0};
// Only the name with its zeros is compared when reading, so a note with another version is taken
// too.
constexpr size_t kMakerNameSize = 8;
constexpr size_t kLeastMakerNote = sizeof kMakerHead + 512;

// False when the directory has no entries or the filter refuses it; the group then stays as it
// was.
bool ReadGroup(const TiffStructure& exif, uint32_t offset, TagGroup group, DirectoryFilter filter,
               ExifGroups& groups, uint32_t* next = nullptr) {
    TiffStructure::Result read = exif.ReadDirectory(offset);
    if (next)
        *next = read.next;
    if (read.entryCount == 0 || !filter(group, read.entryCount, read.values))
        return false;
    // A group may be filled from several directories; for a tag that comes twice the later value
    // wins.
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

// A directory of 100 bytes gives 110 with the head and is raised to 522; one of 600 gives 610.
size_t MakerNoteSize(const TiffDirectory& maker) {
    return std::max(sizeof kMakerHead + DirectorySize(maker), kLeastMakerNote);
}

// Says in one directory where another one will stand. The value is there before sizes are computed and gets
// its offset afterwards.
void Name(std::optional<TiffDirectory>& directory, uint16_t tag, uint32_t offset) {
    // A parent that is missing is made here, so a lone maker note brings an Exif directory into
    // being, and that one a picture directory.
    if (!directory)
        directory.emplace();
    (*directory)[tag] = TiffValue::Long(offset);
}

// The maker note is a value of its own kind: its bytes stand apart, so that its offsets fit its place.
void NameMakerNote(std::optional<TiffDirectory>& exif, const TiffDirectory& maker, uint32_t offset) {
    Name(exif, kTagMakerNote, offset);
    TiffValue& note = (*exif)[kTagMakerNote];
    // The count is at least 522, more than the four bytes that a TIFF entry can hold itself, so
    // the number stored by Name is read as an offset.
    note.type = kTagUndefined;
    note.count = static_cast<uint32_t>(MakerNoteSize(maker));
}

// Directories under construction. `end` is the offset behind those that have their place.
struct Plan {
    ExifGroups& groups;
    size_t end;

    // The group must be there and must keep its size from now on; later only numbers of the same
    // width may be replaced in it.
    uint32_t Place(TagGroup group) {
        const size_t offset = end;
        end += DirectorySize(*groups[group]);
        return static_cast<uint32_t>(offset);
    }
    uint32_t PlaceMakerNote() {
        const size_t offset = end;
        const size_t size = MakerNoteSize(*groups[kGroupMaker]);
        // Keeps what follows at an even offset: a note of 611 bytes takes 612, while its entry
        // still says 611.
        end += size + (size & 1);
        return static_cast<uint32_t>(offset);
    }
};

void AppendGroup(ByteRecord& out, int64_t start, const std::optional<TiffDirectory>& directory,
                 uint32_t next = 0) {
    if (directory)
        AppendDirectory(out, start, *directory, next);
}

void AppendMakerNote(ByteRecord& out, int64_t start, const std::optional<TiffDirectory>& maker) {
    if (!Has(maker))
        return;
    const size_t at = out.Size();
    out.Bytes(kMakerHead);
    AppendDirectory(out, start, *maker, 0);
    const size_t size = MakerNoteSize(*maker);
    // Fills up to what PlaceMakerNote reserved: after a head and directory of 110 bytes come 412
    // zeros.
    out.Zeros(size + (size & 1) - (out.Size() - at));
}

// The name must have four characters: with two zeros it makes up kNameSize, where offsets start
// counting. The header says little-endian and puts the first directory at 8, where Plan begins.
ByteRecord StartStructure(const char* name) {
    ByteRecord out;
    out.Text(name).U16(0).Text("II").U16(42).U32(kTiffHeaderSize);
    return out;
}

// All but the offset of the picture, which depends on the room that the directory takes.
TiffDirectory ThumbnailDirectory(TiffDirectory directory) {
    const uint32_t dots[] = {72, 1};
    // These describe uncompressed strips, but the thumbnail is written as a JPEG stream.
    for (uint16_t tag : {kTagImageWidth, kTagImageLength, kTagStripOffsets, kTagStripByteCounts})
        directory.erase(tag);
    // 72/1 with unit 2, the inch, is 72 dots per inch; compression 6 is JPEG.
    directory[kTagXResolution] = directory[kTagYResolution] = TiffValue::Of(kTagRational, dots, 1);
    directory[kTagResolutionUnit] = TiffValue::Short(2);
    directory[kTagCompression] = TiffValue::Short(6);
    directory[kTagJpegOffset] = directory[kTagJpegByteCount] = TiffValue::Long(0);
    return directory;
}

} // namespace

void ReadExifDirectory(const TiffStructure& exif, uint32_t offset, DirectoryFilter filter,
                       ExifGroups& groups) {
    if (!ReadGroup(exif, offset, kGroupExif, filter, groups))
        return;
    if (const uint32_t interop = TakeOffset(groups[kGroupExif], kTagInteropDirectory))
        ReadGroup(exif, interop, kGroupInterop, filter, groups);
    // The directory's offsets count from the start of the whole structure, not of the note. Once
    // read as a group the note is erased, since building makes it from the group; any other note
    // stays as plain bytes.
    const TiffValue* note = FindValue(*groups[kGroupExif], kTagMakerNote);
    if (note && note->bytes.size() > sizeof kMakerHead &&
        std::equal(kMakerHead, kMakerHead + kMakerNameSize, note->bytes.begin()) &&
        ReadGroup(exif, note->offset + sizeof kMakerHead, kGroupMaker, filter, groups))
        groups[kGroupExif]->erase(kTagMakerNote);
}

void ReadGpsDirectory(const TiffStructure& exif, uint32_t offset, DirectoryFilter filter,
                      ExifGroups& groups) {
    ReadGroup(exif, offset, kGroupGps, filter, groups);
}

void ReadExif(std::span<const uint8_t> bytes, DirectoryFilter filter, ExifGroups& groups,
              std::optional<Thumbnail>& thumbnail) {
    MemorySource source(bytes);
    TiffStructure exif{source};
    const uint32_t first = exif.ReadHeader();
    uint32_t next = 0;
    // The picture directory leads to all the others, so nothing more is read without it.
    if (!ReadGroup(exif, first, kGroupPicture, filter, groups, &next))
        return;
    if (ReadGroup(exif, next, kGroupThumbnail, filter, groups))
        thumbnail = DecodeThumbnail(exif, *groups[kGroupThumbnail]);
    if (const uint32_t offset = TakeOffset(groups[kGroupPicture], kTagExifDirectory))
        ReadExifDirectory(exif, offset, filter, groups);
    if (const uint32_t offset = TakeOffset(groups[kGroupPicture], kTagGpsDirectory))
        ReadGpsDirectory(exif, offset, filter, groups);
}

void ReadMeta(std::span<const uint8_t> bytes, DirectoryFilter filter, ExifGroups& groups) {
    MemorySource source(bytes);
    TiffStructure meta{source};
    const uint32_t first = meta.ReadHeader();
    if (!ReadGroup(meta, first, kGroupMeta, filter, groups))
        return;
    if (const uint32_t face = TakeOffset(groups[kGroupMeta], kTagFaceDirectory))
        ReadGroup(meta, face, kGroupFace, filter, groups);
}

std::vector<uint8_t> BuildExif(ExifGroups groups, const Thumbnail* thumbnail) {
    // The names must follow the order of TagGroup, because Plan reaches the same groups by index.
    auto& [picture, small, exif, gps, interop, maker, meta, face] = groups;
    // From the inside out: maker and interop may create exif, which must exist before it is named
    // in picture.
    if (Has(maker))
        NameMakerNote(exif, *maker, 0);
    if (Has(interop))
        Name(exif, kTagInteropDirectory, 0);
    if (Has(exif))
        Name(picture, kTagExifDirectory, 0);
    if (Has(gps))
        Name(picture, kTagGpsDirectory, 0);
    if (!Has(picture))
        return {};

    Plan plan{groups, kTiffHeaderSize};
    plan.Place(kGroupPicture);
    if (Has(exif))
        Name(picture, kTagExifDirectory, plan.Place(kGroupExif));
    if (Has(interop))
        Name(exif, kTagInteropDirectory, plan.Place(kGroupInterop));
    if (Has(gps))
        Name(picture, kTagGpsDirectory, plan.Place(kGroupGps));
    if (Has(maker))
        NameMakerNote(exif, *maker, plan.PlaceMakerNote());

    uint32_t smallOffset = 0;
    std::vector<uint8_t> jpeg;
    if (thumbnail) {
        small = ThumbnailDirectory(small ? std::move(*small) : TiffDirectory());
        const size_t begin = plan.end + DirectorySize(*small);
        // The test also keeps the subtraction from wrapping. With begin at 2000 the JPEG data may
        // take 63470 bytes.
        if (begin < kThumbnailEnd)
            jpeg = CompressThumbnail(*thumbnail, kThumbnailEnd - begin);
        if (!jpeg.empty()) {
            // Placing the directory moves plan.end to where the JPEG data will start.
            smallOffset = plan.Place(kGroupThumbnail);
            (*small)[kTagJpegOffset] = TiffValue::Long(static_cast<uint32_t>(plan.end));
            (*small)[kTagJpegByteCount] = TiffValue::Long(static_cast<uint32_t>(jpeg.size()));
        }
    }
    if (plan.end + jpeg.size() > kLongestTiff)
        return {};

    ByteRecord out = StartStructure("Exif");
    // The thumbnail directory is linked as the next one; 0 ends the chain when no thumbnail
    // fitted.
    AppendGroup(out, kNameSize, picture, smallOffset);
    AppendGroup(out, kNameSize, exif);
    AppendGroup(out, kNameSize, interop);
    AppendGroup(out, kNameSize, gps);
    AppendMakerNote(out, kNameSize, maker);
    if (smallOffset != 0)
        AppendGroup(out, kNameSize, small);
    out.Bytes(jpeg);
    return out.Get();
}

std::vector<uint8_t> BuildMeta(ExifGroups groups) {
    auto& meta = groups[kGroupMeta];
    auto& face = groups[kGroupFace];
    if (Has(face))
        Name(meta, kTagFaceDirectory, 0);
    if (!Has(meta))
        return {};
    Plan plan{groups, kTiffHeaderSize};
    plan.Place(kGroupMeta);
    if (Has(face))
        Name(meta, kTagFaceDirectory, plan.Place(kGroupFace));
    if (plan.end > kLongestTiff)
        return {};
    ByteRecord out = StartStructure("Meta");
    AppendGroup(out, kNameSize, meta);
    AppendGroup(out, kNameSize, face);
    return out.Get();
}

// The caller must put the bytes at exactly this offset of its file and name the returned offsets
// in its own directory.
TiffExif BuildTiffExif(ExifGroups groups, uint32_t offset) {
    auto& exif = groups[kGroupExif];
    auto& gps = groups[kGroupGps];
    const auto& maker = groups[kGroupMaker];
    // The interop group is not written here, so its offset would lead nowhere.
    if (exif)
        exif->erase(kTagInteropDirectory);
    if (Has(maker))
        NameMakerNote(exif, *maker, 0);

    TiffExif result;
    Plan plan{groups, offset};
    if (Has(exif))
        result.exifOffset = plan.Place(kGroupExif);
    if (Has(maker))
        NameMakerNote(exif, *maker, plan.PlaceMakerNote());
    if (Has(gps))
        result.gpsOffset = plan.Place(kGroupGps);

    ByteRecord out;
    // Makes positions in the block count as file offsets: with offset 1000 the first byte stands
    // at 0 - (-1000) = 1000.
    const int64_t start = -static_cast<int64_t>(offset);
    AppendGroup(out, start, exif);
    AppendMakerNote(out, start, maker);
    AppendGroup(out, start, gps);
    result.bytes = out.Get();
    return result;
}
