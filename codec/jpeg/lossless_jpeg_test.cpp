/*
 * Turns JPEG files with the LL calls and checks the results with a decoder, ImageMagick and
 * exiftool. A typical test writes a file into a TestFolder, imports it as a handle, turns it into
 * a second file, closes the handle and reads the second file back. A handle is good for one
 * output, so loops that turn several times import the file anew. Pixels are compared after
 * decoding, metadata as the text exiftool prints. Helpers in the middle build files byte by byte
 * that hold several pictures, an index to them and a film.
 */
#include "codec/bytes.h"
#include "codec/test_metadata.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <malloc.h>

using testing::Each;
using testing::Le;

namespace {

// Each byte becomes one UTF-16 unit without any decoding of UTF-8, so only ASCII paths come out
// right.
std::u16string Wide(const std::string& text) {
    return {text.begin(), text.end()};
}

// Turns a file into another one; what LLTransJpeg says.
int Transform(const std::string& from, int transform, const std::string& to) {
    // The handle is passed on unchecked: a file that can't be imported has to end as a 0 from
    // LLTransJpeg, which FailuresLeaveFilesAlone relies on.
    LLJpegHandle* jpeg = LLImportJpeg(Wide(from).c_str());
    const int result = LLTransJpeg(jpeg, transform, Wide(to).c_str());
    LLCloseJpeg(jpeg);
    return result;
}

std::vector<int> Differences(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    // Bytes that only one side has count as 255, so a wrong size fails any small tolerance: {10,
    // 20} against {12} gives {2, 255}.
    std::vector<int> result(std::max(a.size(), b.size()), 255);
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        result[i] = std::abs(a[i] - b[i]);
    return result;
}

// The parameter holds the ImageMagick options with which the file to be turned is written.
class Turning : public testing::TestWithParam<const char*> {};

TEST_P(Turning, MovesPixelsAndLosesNothing) {
    TestFolder folder;
    // Both sides are multiples of 16 (10 and 6 times), so whole blocks fill the picture with each
    // of the samplings and no edge is trimmed.
    const Picture picture = MakePicture(160, 96);
    const std::vector<uint8_t> file = MadeByMagick(folder, picture, GetParam(), "jpg");
    const std::string path = folder.File("made.jpg"), turned = folder.File("turned.jpg"),
                      back = folder.File("back.jpg");
    const std::vector<uint8_t> original = DecodedByLibrary(file);
    // Quarter turns undo each other; every other transform is its own inverse.
    const struct {
        int transform, inverse;
        const char* operation; // of ImageMagick
    } cases[] = {{kTransformNone, kTransformNone, ""},          {kMirrorLeftRight, kMirrorLeftRight, "-flop"},
                 {kMirrorTopBottom, kMirrorTopBottom, "-flip"}, {kTranspose, kTranspose, "-transpose"},
                 {kTransverse, kTransverse, "-transverse"},     {kRotate90, kRotate270, "-rotate 90"},
                 {kRotate180, kRotate180, "-rotate 180"},       {kRotate270, kRotate90, "-rotate 270"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.transform);
        ASSERT_EQ(Transform(path, c.transform, turned), 1);
        // ImageMagick starts from the decoded JPEG, not from the picture it was made of, so the
        // loss of the first compression doesn't count. The tolerance of 3 is left for rounding
        // while the turned file is decoded.
        WriteFileBytes(folder.File("original.rgb"), original);
        RunCommand("convert -size 160x96 -depth 8 rgb:" + folder.File("original.rgb") + " " + c.operation +
                   " rgb:" + folder.File("expected.rgb"));
        EXPECT_THAT(
            Differences(DecodedByLibrary(ReadFileBytes(turned)), ReadFileBytes(folder.File("expected.rgb"))),
            Each(Le(3)));
        // There and back has to give exactly the same pixels. Decoding and compressing again on
        // the way would add loss and fail here, even where the tolerance above lets it pass.
        ASSERT_EQ(Transform(turned, c.inverse, back), 1);
        EXPECT_EQ(DecodedByLibrary(ReadFileBytes(back)), original);
    }
}

// With 2x1 sampling a unit covers 16 by 8 pixels and a quarter turn makes it 8 by 16, so units
// that aren't square are tried too. The last entry makes a progressive file.
INSTANTIATE_TEST_SUITE_P(Samplings, Turning,
                         testing::Values("-sampling-factor 2x2", "-sampling-factor 2x1",
                                         "-sampling-factor 1x1", "-interlace JPEG -sampling-factor 2x2"));

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
// After a picture is closed, the heap must serve a block of 16 MiB without a new memory mapping.
// The sanitizers bring their own allocator, about which mallinfo2 says nothing, hence the
// condition around the test.
TEST(LosslessJpeg, KeepsMemoryForTheNextPicture) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // in a new process
    TestFolder folder;
    MadeByMagick(folder, MakePicture(160, 96), "", "jpg");
    const auto check = [&] {
        LLCloseJpeg(LLImportJpeg(Wide(folder.File("made.jpg")).c_str()));
        // hblks counts the blocks malloc has mapped one by one. It is read before the big block is
        // allocated, so a rise can only come from that block.
        const size_t mapped = mallinfo2().hblks;
        const std::vector<char> block(16 << 20);
        // The comparison is the exit code: true becomes 1, a failure, and false the 0 expected
        // below.
        std::exit(mallinfo2().hblks > mapped);
    };
    EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
}
#endif

TEST(LosslessJpeg, EdgesThatFitNoBlockAreTrimmed) {
    TestFolder folder;
    MadeByMagick(folder, MakePicture(1000, 750), "-sampling-factor 2x2", "jpg");
    const std::string path = folder.File("made.jpg"), turned = folder.File("turned.jpg");
    LLJpegHandle* jpeg = LLImportJpeg(Wide(path).c_str());
    // 1 means the transform loses nothing, 2 that it trims an edge, 0 that it can't be done. The
    // units are 16 by 16 pixels and neither 1000 nor 750 is a multiple, so only leaving the
    // picture alone and transposing keep the partial units at the right and the bottom. 8 and 9
    // are no transforms.
    const int expected[] = {1, 2, 2, 1, 2, 2, 2, 2, 0, 0};
    for (int transform = 0; transform < 10; transform++)
        EXPECT_EQ(LLJpegCanTrans(jpeg, transform), expected[transform]) << transform;
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 1);
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 0); // the handle is used up
    LLCloseJpeg(jpeg);
    BytesStream stream(ReadFileBytes(turned));
    const ImageInfo info = OpenInfo(stream, nullptr);
    // The bottom edge would come to the left, where no partial unit can stand: 750 is cut to 46 *
    // 16 = 736. The right edge comes to the bottom and keeps all 1000.
    EXPECT_EQ(info.width, 736);
    EXPECT_EQ(info.height, 1000);

    // This picture is smaller than one unit, so trimming would leave nothing, and the transforms
    // that answered 2 above answer 0 here.
    MadeByMagick(folder, MakePicture(8, 8), "-sampling-factor 2x2", "jpg");
    jpeg = LLImportJpeg(Wide(path).c_str());
    for (int transform = 0; transform < 8; transform++)
        EXPECT_EQ(LLJpegCanTrans(jpeg, transform), transform == kTransformNone || transform == kTranspose);
    LLCloseJpeg(jpeg);
}

TEST(LosslessJpeg, MetadataGoesAlongAndFits) {
    TestFolder folder;
    CameraJpeg(folder);
    const std::string path = folder.File("camera.jpg"), turned = folder.File("turned.jpg");
    // Tags that must read the same before and after. Those that turning or the calls below change,
    // such as the orientation and the width, are checked on their own.
    constexpr char kTags[] =
        "-ImageDescription -Make -Model -Copyright -ISO -ExposureTime -DateTimeOriginal "
        "-UserComment -InteropIndex -GPS:all -MakerNoteUnknownText -XMP:all -IPTC:Keywords "
        "-ICC_Profile:all -Comment -JFIF:XResolution -LensModel";
    // A segment holds at most 65533 bytes of payload, so this description has to be spread over
    // several and still be read as one.
    folder.Write("words", std::string(70000, 'x')); // more than a segment holds
    RunCommand("exiftool -q -overwrite_original '-XMP-dc:Description<=" + folder.File("words") + "' " + path);
    std::vector<uint8_t> withFilm = ReadFileBytes(path);
    // Bytes behind the picture stand for a film; they have to be the last bytes of the turned file
    // as well.
    withFilm.insert(withFilm.end(), 100000, 'f');
    WriteFileBytes(path, withFilm);
    LLJpegHandle* jpeg = LLImportJpeg(Wide(path).c_str());
    EXPECT_EQ(LLJpegSetExifString(jpeg, 0x013B, "Somebody"), 1);
    const uint16_t program = 2;
    // The same value is taken for 80012 and refused for 80014; the refusal must not spoil the
    // handle for the turn that follows.
    EXPECT_EQ(LLJpegSetExifInfo(jpeg, 80012, 0x8822, kTagShort, &program, 1), 1);
    EXPECT_EQ(LLJpegSetExifInfo(jpeg, 80014, 1, kTagShort, &program, 1), 0);
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 1);
    LLCloseJpeg(jpeg);

    const std::vector<uint8_t> file = ReadFileBytes(turned);
    // The file at path is still as it was, since the tags set above go only into the turned one.
    EXPECT_EQ(SeenByExiftool(folder, file, kTags), SeenByExiftool(folder, ReadFileBytes(path), kTags));
    EXPECT_EQ(
        SeenByExiftool(folder, file, "-Artist -Orientation -ExposureProgram -ExifVersion -ExifImageWidth"),
        "Artist: Somebody\nOrientation: 1\nExposureProgram: 2\nExifVersion: 0220\nExifImageWidth: 480\n");
    EXPECT_EQ(std::count(file.end() - 100000, file.end(), 'f'), 100000);
    // Offsets inside a maker note often count from the start of the Exif data, so a note that
    // moved could no longer be read properly.
    EXPECT_EQ(PlaceOfMakerNote(file), PlaceOfMakerNote(withFilm));

    BytesStream stream(file);
    Items items;
    OpenInfo(stream, &items);
    const auto* thumbnail = static_cast<const ThumbnailBitmap*>(zelHeapLock(nullptr, items.Thumbnail(), 0));
    // The pixels follow right behind the header, so the block must be there before anything is
    // computed from its address.
    ASSERT_NE(thumbnail, nullptr);
    EXPECT_EQ(thumbnail->width, 120);
    EXPECT_EQ(thumbnail->height, 160);
    // Red was at the top and is at the right now.
    const auto* lastOfRow = reinterpret_cast<const uint8_t*>(thumbnail + 1) + 119 * 3;
    // The last pixel of a row 120 wide starts at byte 119 * 3 = 357. Its bytes are blue, green,
    // red, so index 2 is the red one.
    EXPECT_GT(lastOfRow[2], 230);
    EXPECT_LT(lastOfRow[0], 25);
}

TEST(LosslessJpeg, TheOnlyDateOfAPhotographStays) {
    TestFolder folder;
    MadeByMagick(folder, MakePicture(16, 16), "", "jpg");
    const std::string path = folder.File("made.jpg"), turned = folder.File("turned.jpg");
    // Each call adds its tags to the same made.jpg, so the second file has those of the first as
    // well.
    const auto dateAfterTurning = [&](const std::string& tags) {
        RunCommand("exiftool -q -overwrite_original -Make=Acme '-ModifyDate=2004:05:06 07:08:09' " + tags +
                   " " + path);
        LLJpegHandle* jpeg = LLImportJpeg(Wide(path).c_str());
        EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 1);
        LLCloseJpeg(jpeg);
        return SeenByExiftool(folder, ReadFileBytes(turned), "-ModifyDate");
    };
    const std::string date = "ModifyDate: 2004:05:06 07:08:09\n";
    EXPECT_EQ(dateAfterTurning("-ISO=100"), date);
    // Once the file has the date of the exposure too, ModifyDate no longer has to be preserved and
    // must not keep its old value.
    EXPECT_NE(dateAfterTurning("'-DateTimeOriginal=2004:05:06 07:08:09'"), date);
}

TEST(LosslessJpeg, ResolutionsTurnWithThePicture) {
    TestFolder folder;
    MadeByMagick(folder, MakePicture(16, 16), "-units PixelsPerInch -density 204x98", "jpg");
    const std::string path = folder.File("made.jpg"), turned = folder.File("turned.jpg");
    RunCommand("exiftool -q -overwrite_original -EXIF:XResolution=204 -EXIF:YResolution=98 " + path);
    // A quarter turn swaps 204 and 98, a half turn keeps them. JFIF and Exif each hold a copy, and
    // both are read, so changing only one of them fails.
    for (const int transform : {kRotate90, kRotate180}) {
        LLJpegHandle* jpeg = LLImportJpeg(Wide(path).c_str());
        EXPECT_EQ(LLTransJpeg(jpeg, transform, Wide(turned).c_str()), 1);
        LLCloseJpeg(jpeg);
        const std::string across = transform == kRotate90 ? "98" : "204";
        EXPECT_EQ(SeenByExiftool(folder, ReadFileBytes(turned), "-JFIF:XResolution -EXIF:XResolution"),
                  "XResolution: " + across + "\nXResolution: " + across + "\n");
    }
}

// Pictures behind the first one, with their index in front of its segments, and a film.
std::vector<uint8_t> PhoneJpeg(const std::vector<uint8_t>& first,
                               const std::vector<std::pair<uint32_t, std::vector<uint8_t>>>& others,
                               const char* film) {
    // Offsets in the index count from its byte order mark, behind the start marker (2), the
    // segment's marker and length (4) and the name with its zero (4).
    constexpr uint32_t kOrigin = 10; // the index follows the first marker
    const auto count = static_cast<uint32_t>(others.size() + 1);
    // 34 bytes come before the entries, marker and length included, and each picture has an entry
    // of 16. The length is written with a high byte of 0, so there is room for 13 pictures at
    // most.
    const uint32_t segment = 34 + 16 * count;
    // Where the first picture ends and the next one starts. With two others the segment has 34 +
    // 48 = 82 bytes; a first picture of 1000 bytes then ends at 1082, and the entry of the second
    // says 1072.
    uint32_t end = static_cast<uint32_t>(first.size()) + segment;
    ByteRecord file;
    file.U16(0xD8FF).U16(0xE2FF).U8(0).U8(segment - 2).Text("MPF").U8(0).Text("II").U16(42).U32(8);
    // The entries start at 26: a header of 8 bytes, the count of 2, one tag of 12 and the 4 of the
    // next directory.
    file.U16(1).U16(0xB002).U16(kTagUndefined).U32(16 * count).U32(26).U32(0);
    file.U32(0x030000).U32(end).Zeros(8);
    for (const auto& [kind, picture] : others) {
        file.U32(kind).U32(static_cast<uint32_t>(picture.size())).U32(end - kOrigin).U32(0);
        end += static_cast<uint32_t>(picture.size());
    }
    // The start marker is already written, so the first picture goes in without its own.
    file.Bytes(std::span(first).subspan(2));
    for (const auto& [kind, picture] : others)
        file.Bytes(picture);
    return file.Text(film).Get();
}

std::vector<uint8_t> WithSegment(std::vector<uint8_t> jpeg, int marker, const std::string& payload) {
    // The length counts its own two bytes but not the marker, so a payload may have up to 65533
    // bytes.
    const auto size = static_cast<uint32_t>(payload.size() + 2);
    const std::vector<uint8_t> segment = ByteRecord(std::endian::big).U16(0xFF00 + marker).U16(size).Get();
    // Both go in right behind the start marker, so the payload is inserted first and then pushed
    // back by its header.
    jpeg.insert(jpeg.begin() + 2, payload.begin(), payload.end());
    jpeg.insert(jpeg.begin() + 2, segment.begin(), segment.end());
    return jpeg;
}

std::string XmpOf(const std::string& properties) {
    // The length is given because the name includes its closing zero, at which a plain conversion
    // would stop.
    return std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
           "<x:xmpmeta xmlns:x='adobe:ns:meta/'>"
           "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description " +
           properties + "/></rdf:RDF></x:xmpmeta>";
}

TEST(LosslessJpeg, ExifDataWithoutAnythingReadableIsNoHindrance) {
    TestFolder folder;
    const std::vector<uint8_t> jpeg = MadeByMagick(folder, MakePicture(64, 48), "", "jpg");
    ByteRecord exif;
    exif.Text("Exif").U16(0).Text("II").U16(42).U32(8);
    // Twenty characters don't fit into the entry, so its last field is an offset, and 60000 lies
    // far beyond the end of the segment.
    exif.U16(1).U16(0x010F).U16(kTagAscii).U32(20).U32(60000).U32(0); // the make, outside the data
    WriteFileBytes(folder.File("odd.jpg"), WithSegment(jpeg, 0xE1, {exif.Get().begin(), exif.Get().end()}));
    EXPECT_EQ(Transform(folder.File("odd.jpg"), kRotate90, folder.File("turned.jpg")), 1);
}

TEST(LosslessJpeg, AllBehindThePictureGoesAlong) {
    TestFolder folder;
    const std::vector<uint8_t> otherEye = MadeByMagick(folder, MakePicture(64, 48), "", "jpg");
    const std::vector<uint8_t> gainMap =
        WithSegment(MadeByMagick(folder, MakePicture(20, 10), "-set comment gains", "jpg"), 0xE1,
                    XmpOf("xmlns:hdrgm='http://ns.adobe.com/hdr-gain-map/1.0/' hdrgm:GainMapMax='2'"));
    // The length of the gain map, as the first picture's XMP states it. The gain map is turned and
    // changes its size, so this number has to be written anew, like the orientation and the width.
    const std::string lengths = XmpOf("xmlns:Item='http://ns.google.com/photos/1.0/container/item/' "
                                      "xmlns:tiff='http://ns.adobe.com/tiff/1.0/' tiff:Orientation='6' "
                                      "tiff:ImageWidth='64' Item:Length='" +
                                      std::to_string(gainMap.size()) + "'");
    const std::u16string turned = Wide(folder.File("turned.jpg"));
    for (const int width : {64, 60}) { // the second fills no blocks and is encoded anew
        SCOPED_TRACE(width);
        const std::vector<uint8_t> first =
            WithSegment(MadeByMagick(folder, MakePicture(width, 48), "", "jpg"), 0xE1, lengths);
        WriteFileBytes(folder.File("phone.jpg"),
                       PhoneJpeg(first, {{0x020002, otherEye}, {0, gainMap}}, "a film"));
        LLJpegHandle* jpeg = LLImportJpeg(Wide(folder.File("phone.jpg")).c_str());
        ASSERT_EQ(LLTransWholeJpeg(jpeg, kRotate270, turned.c_str()), 1);
        LLCloseJpeg(jpeg);

        const std::vector<uint8_t> file = ReadFileBytes(folder.File("turned.jpg"));
        // The literal is split because the a of the film would otherwise be read as another digit
        // of \xD9.
        EXPECT_THAT(folder.Read("turned.jpg"), testing::EndsWith("\xFF\xD9"
                                                                 "a film"));
        // exiftool finds the pictures through the index, so these two files are right only if its
        // offsets and sizes are.
        RunCommand("exiftool -b -MPImage2 " + folder.File("turned.jpg") + " > " + folder.File("eye.jpg"));
        RunCommand("exiftool -b -MPImage3 " + folder.File("turned.jpg") + " > " + folder.File("gains.jpg"));
        EXPECT_EQ(ReadFileBytes(folder.File("eye.jpg")), otherEye);
        const std::vector<uint8_t> gains = ReadFileBytes(folder.File("gains.jpg"));
        // The gain map is turned along, from 20 by 10 to 10 by 20, and keeps its metadata, while
        // the other eye above stays the same byte for byte.
        EXPECT_EQ(SeenByExiftool(folder, gains, "-ImageSize -Comment -GainMapMax"),
                  "ImageSize: 10 20\nComment: gains\nGainMapMax: 2\n");
        EXPECT_EQ(
            SeenByExiftool(folder, file, "-ImageSize -XMP-tiff:all -XMP-GContainer:all -DirectoryItemLength"),
            "ImageSize: 48 " + std::to_string(width) + "\nOrientation: 1\nImageWidth: 48\n");
        EXPECT_NE(folder.Read("turned.jpg").find("Length='" + std::to_string(gains.size()) + "'"),
                  std::string::npos);
    }

    // A gain map that is cut off can't be turned.
    const std::vector<uint8_t> cut(gainMap.begin(), gainMap.end() - 20);
    // The index gives the shortened size, so the gap shows only in the gain map itself. The first
    // picture is whole, yet the call has to fail.
    WriteFileBytes(folder.File("cut.jpg"), PhoneJpeg(otherEye, {{0, cut}}, ""));
    EXPECT_EQ(Transform(folder.File("cut.jpg"), kRotate90, folder.File("new.jpg")), 0);
}

TEST(LosslessJpeg, FurtherPicturesGoWithTheirIndex) {
    TestFolder folder;
    const std::vector<uint8_t> first = MadeByMagick(folder, MakePicture(64, 48), "", "jpg");
    const std::vector<uint8_t> second = MadeByMagick(folder, MakePicture(16, 8), "", "jpg");
    const std::vector<uint8_t> file = PhoneJpeg(first, {{0, second}}, "");
    BytesStream source(file), saved;
    Items items;
    OpenInfo(source, &items);
    // Here the picture is encoded anew from its pixels, without the second one, so an index must
    // not come along with the items.
    ASSERT_EQ(WriteWithItems(saved, ReadPicture(nullptr, source), kFormatJpeg, items), 0);
    EXPECT_EQ(SeenByExiftool(folder, saved.bytes, "-MPImageLength"), "");

    // New tags alone leave them, and the index true.
    items.values[kItemTagsPicture + 14] = {44, 1, 0, 0, 1, 0, 0, 0, 0, 0, 14, 0, 0, 0};
    const FileImage image(zelIOOpenImageToUpdateInfo(nullptr, &source, kFormatJpeg, nullptr));
    items.HandOver(image.get());
    ASSERT_EQ(zelIOStartWriteImage(image.get()), 0);
    EXPECT_GT(source.bytes.size(), file.size());
    // The second picture stays as it is at the end, so all growth belongs to the first one, and
    // the second must be listed as starting where that ends.
    const size_t firstSize = source.bytes.size() - second.size();
    EXPECT_EQ(SeenByExiftool(folder, source.bytes, "-MPImageLength -MPImageStart"),
              "MPImageLength: " + std::to_string(firstSize) +
                  "\nMPImageLength: " + std::to_string(second.size()) +
                  "\nMPImageStart: 0\nMPImageStart: " + std::to_string(firstSize) + "\n");
}

TEST(LosslessJpeg, TheSameNameInAnotherFolderIsAnotherFile) {
    TestFolder folder, other;
    MadeByMagick(folder, MakePicture(64, 64), "", "jpg");
    other.Write("made.jpg", "old");
    const CurrentFolder first(folder.Path());
    LLJpegHandle* jpeg = LLImportJpeg(u"made.jpg");
    const CurrentFolder second(other.Path());
    // The name is the same as at the import but now means the file in the other folder, so it must
    // not be refused as writing a file onto itself.
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, u"made.jpg"), 1);
    LLCloseJpeg(jpeg);
}

TEST(LosslessJpeg, FailuresLeaveFilesAlone) {
    TestFolder folder;
    const std::vector<uint8_t> file = MadeByMagick(folder, MakePicture(64, 64), "", "jpg");
    const std::string path = folder.File("made.jpg"), old = folder.File("old.jpg");
    WriteFileBytes(old, {1, 2, 3});
    WriteFileBytes(folder.File("cut.jpg"), {file.begin(), file.begin() + 200});
    // No transform, the source as its own target, a missing folder and a file cut off after 200
    // bytes: each must give 0 and leave the target alone.
    EXPECT_EQ(Transform(path, 9, old), 0);
    EXPECT_EQ(Transform(path, kRotate90, path), 0);
    EXPECT_EQ(Transform(path, kRotate90, folder.File("no/such.jpg")), 0);
    EXPECT_EQ(Transform(folder.File("cut.jpg"), kRotate90, old), 0);
    // Here pixel data is missing, not just the end marker as in the next file, which can still be
    // turned.
    WriteFileBytes(folder.File("half.jpg"), {file.begin(), file.end() - 100});
    EXPECT_EQ(Transform(folder.File("half.jpg"), kRotate90, old), 0);
    WriteFileBytes(folder.File("nearly.jpg"),
                   {file.begin(), file.end() - 2}); // only the last marker is missing
    EXPECT_EQ(Transform(folder.File("nearly.jpg"), kRotate90, folder.File("new.jpg")), 1);
    EXPECT_EQ(Transform(folder.File("none.jpg"), kRotate90, old), 0);
    EXPECT_EQ(ReadFileBytes(path), file);
    EXPECT_EQ(ReadFileBytes(old).size(), 3u);
    EXPECT_EQ(LLJpegSetExifString(nullptr, 1, "x"), 0);
    LLCloseJpeg(nullptr);
}

} // namespace
