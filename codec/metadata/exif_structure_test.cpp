/*
 * Builds EXIF and face-data segments, or whole TIFF structures by hand, reads them back, and
 * compares what arrives with what went in. Most of it goes through BuildExif and ReadExif with
 * KeepKnownTags as the filter, so a tag missing from the tables counts as lost. The hand-made
 * structures cover what the builders wouldn't write: odd counts, a directory that names itself,
 * maker notes with a wrong size. Offsets in them are fixed numbers, and zeros fill the gaps
 * between the parts.
 */
#include "codec/metadata/exif_structure.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

using testing::ElementsAre;

namespace {

// "Exif" or "Meta" and two zero bytes, 4 + 2. The readers want the bytes from the TIFF header on.
constexpr size_t kNameSize = 6;

// Offsets stay out of the comparison: a value that was read knows where it stood, one made here
// doesn't.
bool Same(const TiffDirectory& a, const TiffDirectory& b) {
    // The sizes come first, since std::equal takes as many entries from b as a has.
    return a.size() == b.size() &&
           std::equal(a.begin(), a.end(), b.begin(), [](const auto& x, const auto& y) {
               return x.first == y.first && x.second.type == y.second.type &&
                      x.second.bytes == y.second.bytes;
           });
}

// Random levels compress badly, so the size of the JPEG data grows with the picture. The fixed
// seed gives the same pixels in each run.
Thumbnail Noise(int width, int height) {
    Thumbnail picture{width, height, std::vector<uint8_t>(size_t(width) * height * 3), {}};
    std::mt19937 random(1);
    for (uint8_t& level : picture.pixels)
        level = static_cast<uint8_t>(random());
    return picture;
}

ExifGroups Read(const std::vector<uint8_t>& segment, std::optional<Thumbnail>& thumbnail) {
    ExifGroups groups;
    ReadExif(std::span(segment).subspan(kNameSize), KeepKnownTags, groups, thumbnail);
    return groups;
}

TEST(ExifStructure, DirectoriesFindEachOther) {
    ExifGroups groups;
    // Numerator and denominator in turn: 48/1, 30/1 and 1234/100, which is 12.34.
    const uint32_t position[] = {48, 1, 30, 1, 1234, 100};
    groups[kGroupPicture] = {{kTagMake, TiffValue::Text("Acme & Sons")},
                             {kTagOrientation, TiffValue::Short(6)}};
    groups[kGroupExif] = {{0x8827, TiffValue::Short(200)}};
    groups[kGroupInterop] = {{0x0001, TiffValue::Text("R98")}};
    groups[kGroupGps] = {{0x0002, TiffValue::Of(kTagRational, position, 3)}};
    // Travels as a maker note with the known head. The reader turns that back into a group and
    // erases the note, so the EXIF group comes back with its one tag.
    groups[kGroupMaker] = {{0x0002, TiffValue::Text("a serial number")}, {0x003C, TiffValue::Long(7)}};
    groups[kGroupMeta] = {{0xC36B, TiffValue::Text("version")}};
    groups[kGroupFace] = {{0x0001, TiffValue::Text("algorithm")}};
    const Thumbnail picture = Noise(40, 30);
    // Both builders take a copy, so the offsets they add never show in `groups`. The readers take
    // them out again, which is why the groups can be compared whole.
    const std::vector<uint8_t> exif = BuildExif(groups, &picture), meta = BuildMeta(groups);

    std::optional<Thumbnail> thumbnail;
    ExifGroups read = Read(exif, thumbnail);
    ReadMeta(std::span(meta).subspan(kNameSize), KeepKnownTags, read);
    for (int group = 0; group < kTagGroupCount; group++) {
        // BuildExif makes this directory itself for the thumbnail, and `groups` has none to
        // compare with.
        if (group != kGroupThumbnail) {
            EXPECT_TRUE(read[group] && Same(*read[group], *groups[group])) << group;
        }
    }
    ASSERT_TRUE(thumbnail && thumbnail->Decode());
    EXPECT_EQ(thumbnail->width, 40);

    // Only GPS data still makes EXIF data.
    ExifGroups gps;
    // The picture directory is then made just to hold the GPS offset, and is empty again once that
    // was taken out.
    gps[kGroupGps] = groups[kGroupGps];
    EXPECT_TRUE(Same(*Read(BuildExif(gps, nullptr), thumbnail)[kGroupGps], *gps[kGroupGps]));
}

TEST(ExifStructure, ThumbnailTakesTheRoomThatIsLeft) {
    ExifGroups groups;
    // Leaves the thumbnail less than 65470 - 40008 = 25462 bytes, and its directory comes out of
    // that too.
    groups[kGroupPicture] = {{0x9C9C, TiffValue::Of(kTagByte, std::string(40000, 'c').data(), 40000)}};
    for (const auto& [width, height, fits] :
         {std::tuple(160, 120, true), {400, 300, true}, {1500, 1500, false}}) {
        const Thumbnail picture = Noise(width, height);
        const std::vector<uint8_t> segment = BuildExif(groups, &picture);
        ASSERT_GT(segment.size(), 40000u);
        // The 65527 bytes that BuildExif allows, and 6 for the name.
        EXPECT_LE(segment.size(), 65533u);
        std::optional<Thumbnail> thumbnail;
        EXPECT_EQ(Read(segment, thumbnail)[kGroupPicture]->size(), 1u);
        EXPECT_EQ(thumbnail.has_value(), fits) << width;
    }
    (*groups[kGroupPicture])[0x9C9B] = (*groups[kGroupPicture])[0x9C9C];
    // Two values of 40000 bytes exceed a segment, and with no maker note to move there is no
    // second try: nothing is written, rather than a part.
    EXPECT_TRUE(BuildExif(groups, nullptr).empty());
}

TEST(ExifStructure, PlainThumbnail) {
    // Two pixels, red and blue, in a directory of its own behind an empty text.
    const std::vector<uint8_t> pixels = {255, 0, 0, 0, 0, 255};
    const uint16_t bits[] = {8, 8, 8};
    // Two pixels of three bytes need 6 bytes, but the strip claims 600, more than the data has.
    // The thumbnail is expected all the same.
    TiffDirectory small = {{kTagImageWidth, TiffValue::Short(2)},
                           {kTagImageLength, TiffValue::Short(1)},
                           {kTagBitsPerSample, TiffValue::Of(kTagShort, bits, 3)},
                           {kTagCompression, TiffValue::Short(1)},
                           {kTagPhotometric, TiffValue::Short(2)},
                           {kTagStripOffsets, TiffValue::Long(200)},
                           {kTagSamplesPerPixel, TiffValue::Short(3)},
                           {kTagStripByteCounts, TiffValue::Long(600)},
                           {kTagPlanarConfig, TiffValue::Short(1)}};
    ByteRecord tiff;
    // The directory at 8 names the one at 40 as its next. Its single entry matters: ReadExif gives
    // up on a picture directory without entries and would never get to the thumbnail.
    tiff.Text("II").U16(42).U32(8).Bytes(DirectoryBytes({{kTagMake, TiffValue::Text("")}}, 8, 40));
    tiff.Zeros(40 - tiff.Size()).Bytes(DirectoryBytes(small, 40));
    tiff.Zeros(200 - tiff.Size()).Bytes(pixels);
    ExifGroups groups;
    std::optional<Thumbnail> thumbnail;
    ReadExif(tiff.Get(), KeepKnownTags, groups, thumbnail);
    ASSERT_TRUE(thumbnail);
    // Levels come out as blue, green, red, the reverse of the file.
    EXPECT_THAT(thumbnail->pixels, ElementsAre(0, 0, 255, 255, 0, 0));
}

TEST(ExifStructure, StrangeDirectories) {
    // Gives the number of tags kept, or -1 when the whole directory was dropped.
    const auto read = [](const TiffDirectory& directory) {
        ExifGroups groups;
        std::optional<Thumbnail> thumbnail;
        const std::vector<uint8_t> bytes = DirectoryBytes(directory, 8);
        ReadExif(ByteRecord().Text("II").U16(42).U32(8).Bytes(bytes).Get(), KeepKnownTags, groups, thumbnail);
        return groups[kGroupPicture] ? static_cast<int>(groups[kGroupPicture]->size()) : -1;
    };
    // One known tag and 55 unknown ones make 56 entries, just as many as the picture table has
    // rows.
    TiffDirectory directory = {{kTagMake, TiffValue::Text("A")}};
    for (uint16_t tag = 0xE000; directory.size() < 56; tag++)
        directory[tag] = TiffValue::Short(1);
    EXPECT_EQ(read(directory), 1); // nobody knows the others
    directory[0xF000] = TiffValue::Short(1);
    EXPECT_EQ(read(directory), -1); // more than there are tags
    // Make alone survives. The model claims 2 GB at an offset far outside, the EXIF offset leads
    // back to this same directory, and the last tag is private. Following the offset ends, since
    // each group is read from a fixed place and not by recursion.
    directory = {{kTagMake, TiffValue::Text("A")},
                 {kTagModel, {kTagAscii, 0x7FFFFFFF, {0, 0, 0, 1}, 0}},
                 {kTagExifDirectory, TiffValue::Long(8)},
                 {0xFD56, TiffValue::Long(1)}};
    EXPECT_EQ(read(directory), 1);
}

TEST(ExifStructure, AMakerNoteThatMustMoveStaysOnlyIfItIsReadableAnywhere) {
    constexpr uint32_t kFarInside = 5'000'000;
    // With 0 the note's offsets count from its own start and hold anywhere. With the other they
    // count from the start of the file it came from, and break when it moves.
    for (const uint32_t countedFrom : {0u, kFarInside}) {
        const std::vector<uint8_t> note = DirectoryBytes({{1, TiffValue::Text("some lens")}}, countedFrom);
        ExifGroups groups;
        groups[kGroupExif] = {{kTagMakerNote, {kTagUndefined, uint32_t(note.size()), note, kFarInside}},
                              {kTagPixelXDimension, TiffValue::Long(9)}};
        // At 5,000,000 the note lies beyond what a segment can reach, so it can't be pinned to its
        // place.
        const std::vector<uint8_t> bytes = BuildTiffExif(groups, 8).bytes;
        EXPECT_EQ(std::ranges::search(bytes, note).empty(), countedFrom != 0);
    }
}

TEST(ExifStructure, ValuesBehindTheNamedSizeOfAMakerNoteStayWithIt) {
    constexpr uint32_t kExifAt = 40, kNoteAt = 200;
    const struct {
        std::string name; // before the directory
        uint32_t namedSize;
        bool isBigEndian = false;
        uint32_t movedBy = 0; // by an editor, which left the offsets
    } cases[] = {{"", 30},
                 {"", 30, true},
                 {"ACME CAMERA ", 42},
                 {{"ACME\0\0\1\0", 8}, 38, true}, // its end and what follows look like an entry
                 {"", 36},
                 {"", 102},
                 {"", 40, false, 16}};
    // Two entries take 2 + 2 * 12 + 4 = 30 bytes and the text 10 more. So 30 names the directory
    // alone, 36 cuts into the text, and 102 goes beyond it all.
    const TiffDirectory directory = {{0x200, TiffValue::Short(0)}, {0x201, TiffValue::Text("some lens")}};
    for (const auto& [name, namedSize, isBigEndian, movedBy] : cases) {
        const auto directoryAt = static_cast<uint32_t>(kNoteAt + name.size());
        // Four bytes that hold the offset are stored in the entry as they are. With the type and
        // count changed, a reader takes them for the place of a long value.
        TiffValue place = TiffValue::Long(kNoteAt);
        place.type = kTagUndefined;
        place.count = namedSize;
        ByteRecord tiff;
        tiff.Text("II").U16(42).U32(8);
        tiff.Bytes(DirectoryBytes({{kTagExifDirectory, TiffValue::Long(kExifAt)}}, 8));
        tiff.Zeros(kExifAt - tiff.Size()).Bytes(DirectoryBytes({{kTagMakerNote, place}}, kExifAt));
        tiff.Zeros(kNoteAt - tiff.Size()).Bytes(std::vector<uint8_t>(name.begin(), name.end()));
        tiff.Bytes(DirectoryBytes(directory, directoryAt + movedBy, 0, isBigEndian));
        const auto wholeSize = static_cast<uint32_t>(tiff.Size() - kNoteAt);
        // Room behind the note, so that a reader taking too much gets zeros and fails the
        // comparison instead of stopping at the end of the data. The named size of 102 needs it,
        // too.
        tiff.Zeros(1000);
        ExifGroups groups;
        std::optional<Thumbnail> thumbnail;
        ReadExif(tiff.Get(), KeepKnownTags, groups, thumbnail);
        const auto from = tiff.Get().begin() + kNoteAt;
        // The larger of both sizes: a note is extended to its values but never cut. The moved one
        // names its whole 40 bytes; trusting its offsets would make it 56.
        EXPECT_EQ(groups[kGroupExif]->at(kTagMakerNote).bytes,
                  std::vector<uint8_t>(from, from + std::max(namedSize, wholeSize)))
            << name << namedSize;
    }
}

} // namespace
