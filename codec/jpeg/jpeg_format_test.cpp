/*
 * Checks reading, thumbnails, writing and updating of JPEG files through the public calls, with
 * other programs as judges: exiftool for the metadata, ImageMagick and a decoding library for the
 * pixels. Both programs must be installed. Most files live in a BytesStream, whose capacity can be
 * limited to play a full disk; tests about names, rights and other writers use real files in a
 * TestFolder. Updates follow one order: open, hand over the items, start writing, close.
 */
#include "codec/metadata/exif_structure.h"
#include "codec/test_metadata.h"
#include "platform/kernel/test_user.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Each;
using testing::ElementsAre;
using testing::Le;

namespace {

// The output for these tags is compared as text before and after a save, so a lost or altered one
// shows.
constexpr char kAllTags[] =
    "-ImageDescription -Make -Model -Orientation -Artist -Copyright -ISO -ExposureTime -FocalLength "
    "-ExposureCompensation -DateTimeOriginal -UserComment -InteropIndex -GPS:all -MakerNoteUnknownText "
    "-XMP:Rating -XMP:Title -IPTC:Keywords -ICC_Profile:all -Comment -IFD1:Compression -LensModel";

// Values that only one side has count as 255, so pictures of different sizes fail a check with a
// small limit: {10, 20} and {13} give {3, 255}.
std::vector<int> Differences(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    std::vector<int> result(std::max(a.size(), b.size()), 255);
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        result[i] = std::abs(a[i] - b[i]);
    return result;
}

TEST(JpegStrips, GiveThePixelsOfOneEncoder) {
    // Rows of blocks don't depend on each other, so the top of a large picture is that of a small one.
    const Picture large = MakePicture(4001, 1100);
    Picture top = large;
    top.height = 904;
    // Dropping the end of the pixels leaves the upper 904 rows, which are the same as in the large
    // picture.
    top.pixels.resize(top.RowBytes() * top.height);
    BytesStream inStrips, atOnce, full;
    ASSERT_EQ(WritePicture(nullptr, inStrips, large, kFormatJpeg), 0);
    ASSERT_EQ(WritePicture(nullptr, atOnce, top, kFormatJpeg), 0);
    const std::vector<uint8_t> whole = DecodedByLibrary(inStrips.bytes),
                               part = DecodedByLibrary(atOnce.bytes);
    ASSERT_EQ(whole.size(), large.pixels.size());
    EXPECT_TRUE(std::equal(part.begin(), part.end(), whole.begin()));
    // The comparison above ends at row 904 of 1100. The last value shows that the bottom has
    // arrived too, within what the coding loses.
    EXPECT_NEAR(whole.back(), large.Rgb().back(), 4);

    // Room for all but the last byte: even a failure at the very end must be reported.
    full.capacity = static_cast<int64_t>(inStrips.bytes.size() - 1);
    EXPECT_LT(WritePicture(nullptr, full, large, kFormatJpeg), 0);
}

// Goes from a camera file through our items into a new file and compares what exiftool sees in
// both. Then it reads the new file again, to show that our reader understands our writer.
TEST(JpegMetadata, AllOfItSurvivesLoadAndSave) {
    TestFolder folder;
    const std::vector<uint8_t> camera = CameraJpeg(folder);
    const std::string before = SeenByExiftool(folder, camera, kAllTags);
    // Two empty outputs would be equal as well, so there must be enough to compare.
    ASSERT_GT(std::count(before.begin(), before.end(), '\n'), 30);

    BytesStream source(camera);
    Items items;
    const ImageInfo info = OpenInfo(source, &items);
    EXPECT_EQ(info.width, 640);
    EXPECT_EQ(items.Number(kItemXResolution), 250);
    EXPECT_EQ(items.Number(kItemHasTags), 1);
    // A segment holds less than 65536 bytes, so a profile of this size has to be joined from
    // several.
    EXPECT_EQ(items.values[kItemColorProfile].size(), 70000u);
    ASSERT_NE(items.Thumbnail(), nullptr);
    const auto* thumbnail = static_cast<const ThumbnailBitmap*>(zelHeapLock(nullptr, items.Thumbnail(), 0));
    EXPECT_EQ(thumbnail->width, 160);
    EXPECT_EQ(thumbnail->height, 120);

    BytesStream saved;
    ASSERT_EQ(WriteWithItems(saved, ReadPicture(nullptr, source), kFormatJpeg, items), 0);
    EXPECT_EQ(SeenByExiftool(folder, saved.bytes, kAllTags), before);
    // Maker notes often have offsets that count from outside the note, so they are good only as
    // long as the note stays at its place.
    EXPECT_EQ(PlaceOfMakerNote(saved.bytes), PlaceOfMakerNote(camera));

    // Once more from our own file, which is little-endian.
    Items again;
    OpenInfo(saved, &again);
    for (auto& [id, value] : items.values) {
        // The thumbnail is left out here and checked below as a picture that another program
        // decodes.
        if (id != kItemThumbnail && !value.empty()) {
            EXPECT_EQ(again.values[id], value) << id;
        }
    }
    WriteFileBytes(folder.File("saved.jpg"), saved.bytes);
    RunCommand("exiftool -b -ThumbnailImage " + folder.File("saved.jpg") + " > " + folder.File("t.jpg"));
    // Three bytes for each pixel of 160 x 120, 57600 in all, so the thumbnail can be decoded at
    // its full size.
    EXPECT_EQ(RgbSeenByMagick(folder, ReadFileBytes(folder.File("t.jpg")), "jpg").size(), 160u * 120 * 3);
}

TEST(JpegMetadata, SegmentsOfOthers) {
    TestFolder folder;
    std::vector<uint8_t> file = MadeByMagick(folder, MakePicture(32, 32), "-strip", "jpg");
    // Puts the segment right behind the start marker, so what is inserted last stands first in the
    // file.
    const auto insert = [&](uint8_t marker, std::string payload) {
        // The length counts its own two bytes but not the marker: the 9 bytes of "unknown 2" give
        // 11.
        const size_t length = payload.size() + 2;
        payload = std::string{'\xFF', char(marker), char(length >> 8), char(length)} + payload;
        file.insert(file.begin() + 2, payload.begin(), payload.end());
    };
    // The size is given because the text has zeros inside, at the first of which it would end
    // otherwise.
    const std::string flashPix("FPXR\0\0\2\0\4\0\0\0\0", 13);
    // Inserted before the first part, so that it comes to stand behind it. The check below wants
    // both joined without a head in between.
    insert(0xE2, flashPix + "second part");
    insert(0xE2, flashPix + std::string(28, '\0') + "first and ");
    insert(0xE2, "unknown 2");
    insert(0xE4, "unknown 4");
    insert(0xE3, "not kept");
    insert(0xE1, "unknown 1");
    BytesStream source(file), saved;
    Items items;
    OpenInfo(source, &items);
    ASSERT_EQ(WriteWithItems(saved, ReadPicture(nullptr, source), kFormatJpeg, items), 0);
    const std::string text(saved.bytes.begin(), saved.bytes.end());
    for (const char* kept : {"unknown 1", "unknown 2", "unknown 4", "first and second part"})
        EXPECT_NE(text.find(kept), std::string::npos) << kept;
    EXPECT_EQ(text.find("not kept"), std::string::npos);
}

TEST(JpegReading, SameRowsAsTheLibrary) {
    TestFolder folder;
    // Neither side is a multiple of 8, so the blocks at the right and bottom edges are only partly
    // used.
    const Picture picture = MakePicture(403, 301);
    // Covers the default, colors at full resolution, a progressive file, and colors at half
    // resolution with stronger losses.
    for (const char* arguments :
         {"", "-sampling-factor 1x1", "-interlace JPEG", "-sampling-factor 2x2 -quality 60"}) {
        SCOPED_TRACE(arguments);
        const std::vector<uint8_t> file = MadeByMagick(folder, picture, arguments, "jpg");
        BytesStream stream(file);
        const Picture read = ReadPicture(nullptr, stream);
        ASSERT_EQ(read.error, 0);
        EXPECT_EQ(read.Rgb(), DecodedByLibrary(file, 1));
    }
    const std::vector<uint8_t> grey = MadeByMagick(folder, picture, "-colorspace Gray", "jpg");
    BytesStream stream(grey);
    const Picture read = ReadPicture(nullptr, stream);
    // Grey files stay grey and aren't widened to colors by the reader.
    EXPECT_EQ(read.colorModel, kColorGrey);
    EXPECT_EQ(read.Rgb(), RgbSeenByMagick(folder, grey, "jpg"));
}

// Arithmetic coding brings an empty sheet of 59,999 x 59,999 into less than a megabyte.
TEST(JpegReading, AnEmptySheetThatNoStitchTakesIsRefused) {
    std::vector<uint8_t> file = {0xFF, 0xD8, 0xFF, 0xC9, 0, 11, 8, 0xEA, 0x5F, 0xEA, 0x5F, 1, 1,
                                 0x11, 0,    0xFF, 0xDA, 0, 8,  1, 1,    0,    0,    63,   0};
    // The added bytes are zeros, which is all the data that the huge picture has.
    file.resize(700'000);
    BytesStream stream(file);
    ImageInfo info{};
    info.size = sizeof info;
    // The refusal must come on opening, before anyone reserves rows: even one byte per pixel would
    // make 3.6 GB.
    EXPECT_FALSE(zelIOOpenImage(nullptr, &stream, &info, kFormatJpeg, nullptr));
}

TEST(JpegReading, ReducedByTheDecoder) {
    TestFolder folder;
    const std::vector<uint8_t> file = MadeByMagick(folder, MakePicture(1000, 600), "", "jpg");
    // The decoder can deliver a half, a quarter or an eighth. The picture is fitted into the
    // requested box, and the smallest step that isn't below this is taken: 300 x 300 asks for 300
    // x 180, so 250 is too narrow and 500 x 300 is delivered. 125 is met exactly by an eighth, 126
    // already needs a quarter, and 501 needs the whole.
    const struct {
        int width, height, request, deliveredWidth, deliveredHeight;
    } cases[] = {{300, 300, 0, 500, 300},   {125, 600, 0, 125, 75},
                 {126, 600, 0, 250, 150},   {1, 1, kRequestFast, 125, 75},
                 {501, 4000, 0, 1000, 600}, {300, 300, kRequestSizeOnly, 500, 300}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.width);
        BytesStream stream(file);
        ImageInfo info{};
        info.size = sizeof info;
        info.width = c.width;
        info.height = c.height;
        info.request = c.request;
        ZelIOImage* image = zelIOOpenImage(nullptr, &stream, &info, 0, nullptr);
        ASSERT_NE(image, nullptr);
        EXPECT_EQ(info.width, c.deliveredWidth);
        EXPECT_EQ(info.height, c.deliveredHeight);
        Picture picture;
        picture.info = info;
        picture.rows.size = sizeof picture.rows;
        EXPECT_EQ(zelIOStartReadImage(image, &picture.rows), 0);
        EXPECT_TRUE(ReadRowsOf(image, picture));
        // A fast request may give other pixels than the library does, so only the plain ones are
        // compared.
        if (c.request == 0) {
            // The second argument is the reduction: 1000 / 500 lets the library halve the picture
            // too.
            EXPECT_EQ(picture.Rgb(), DecodedByLibrary(file, 1000 / c.deliveredWidth));
        }
        Items items;
        items.Collect(image);
        // The item tells the width of the file, whatever has been delivered.
        EXPECT_EQ(items.Number(kItemFullWidth), 1000);
        zelIOCloseImage(image);
    }
}

TEST(JpegReading, CmykBecomesRgb) {
    TestFolder folder;
    // Full quality and full color resolution keep the coding losses small, so that the limit of 4
    // tests the conversion.
    const std::vector<uint8_t> file = MadeByMagick(
        folder, MakePicture(64, 48), "-colorspace CMYK -sampling-factor 1x1 -quality 100", "jpg");
    BytesStream stream(file);
    const Picture picture = ReadPicture(nullptr, stream);
    ASSERT_EQ(picture.error, 0);
    EXPECT_EQ(picture.bits, 24);
    EXPECT_THAT(Differences(picture.Rgb(), RgbSeenByMagick(folder, file, "jpg")), Each(Le(4)));
}

// A thumbnail as it is opened, with the size that was asked for.
Picture ReadThumb(const std::vector<uint8_t>& file, int width, int height) {
    BytesStream stream(file);
    Picture picture;
    picture.info.size = sizeof picture.info;
    picture.rows.size = sizeof picture.rows;
    picture.info.width = width;
    picture.info.height = height;
    ZelIOImage* image = zelIOOpenThumb(nullptr, &stream, &picture.info, 0, &picture.error);
    // Rows are read only after both calls succeed. If opening fails, its code is in picture.error
    // and there are no pixels.
    if (image && zelIOStartReadImage(image, &picture.rows) == 0)
        ReadRowsOf(image, picture);
    zelIOCloseImage(image);
    return picture;
}

TEST(JpegThumbnail, ServesUpToItsSize) {
    TestFolder folder;
    const std::vector<uint8_t> file = CameraJpeg(folder);
    // The thumbnail is 160 x 120 and serves requests up to that size. For 320 it would have to be
    // enlarged, so the picture of 640 is decoded at half its size.
    EXPECT_EQ(ReadThumb(file, 160, 160).width, 160);
    EXPECT_EQ(ReadThumb(file, -1, -1).height, 120);
    EXPECT_EQ(ReadThumb(file, 320, 320).width, 320);
    const Picture small = ReadThumb(file, 100, 100);
    EXPECT_THAT(Differences({small.pixels.begin(), small.pixels.begin() + 3}, {0, 0, 254}), Each(Le(8)));
}

TEST(JpegThumbnail, BlackBarsAreCut) {
    TestFolder folder;
    // 3:2, with a thumbnail of 4:3 between bars.
    std::vector<uint8_t> file = CameraJpeg(folder, 900, 600);
    // The 106 rows of content stand in the middle of 120, which leaves a bar of 7 rows above and
    // below. 160 x 106 is 3:2 like the picture, as near as whole rows allow.
    RunCommand("convert -size 160x106 xc:orange -background black -gravity center -extent 160x120 " +
               folder.File("small.jpg"));
    RunCommand("exiftool -q -overwrite_original '-ThumbnailImage<=" + folder.File("small.jpg") + "' " +
               folder.File("camera.jpg"));
    // Reads the file as exiftool left it; `file` still has the bytes from before, with a thumbnail
    // that has no bars. There the picture must serve: 160 x 100 asks for 150 x 100, and of 900 x
    // 600 a quarter, 225 x 150, is the smallest step that suffices.
    const Picture cut = ReadThumb(ReadFileBytes(folder.File("camera.jpg")), 160, 100);
    EXPECT_EQ(cut.width, 160);
    EXPECT_EQ(cut.height, 106);
    // Without bars the thumbnail shows something else, and the picture itself is decoded.
    EXPECT_EQ(ReadThumb(file, 160, 100).width, 225);
}

// Such data has a thumbnail, but neither make nor model by which to look for its bars.
TEST(JpegThumbnail, MoreTagsThanAnybodyKnows) {
    ExifGroups groups;
    groups[kGroupPicture].emplace();
    // Sixty tags with numbers from 0xD000 on, in a directory that has nothing else of its own.
    for (uint16_t i = 0; i < 60; i++)
        (*groups[kGroupPicture])[0xD000 + i] = TiffValue::Long(i);
    const Thumbnail thumbnail{160, 120, std::vector<uint8_t>(160 * 120 * 3), {}};
    const std::vector<uint8_t> exif = BuildExif(groups, &thumbnail);
    // Counts itself but not the marker, and has 16 bits, so the data must stay below 64 KB.
    const auto length = static_cast<uint16_t>(exif.size() + 2);

    BytesStream stream;
    ASSERT_EQ(WritePicture(nullptr, stream, MakePicture(400, 400), kFormatJpeg), 0);
    std::vector<uint8_t>& file = stream.bytes;
    // The data goes in first and its head second, both at 2, so that the head ends up in front.
    file.insert(file.begin() + 2, exif.begin(), exif.end());
    const uint8_t head[] = {0xFF, 0xE1, uint8_t(length >> 8), uint8_t(length)};
    file.insert(file.begin() + 2, head, head + 4);
    const Picture shown = ReadThumb(file, 100, 100);
    EXPECT_EQ(shown.error, 0);
    // 100 is a quarter of 400, so the picture itself was decoded and not the thumbnail, which is
    // 160 wide and has another shape.
    EXPECT_EQ(shown.width, 100);
}

TEST(JpegWriting, OpensElsewhere) {
    TestFolder folder;
    for (int model : {kColorRgb, kColorGrey}) {
        const Picture picture = MakePicture(131, 67, model);
        BytesStream stream;
        const JpegSaveOptions options{0, 100};
        // The two resolutions differ, so that swapping them would be noticed.
        ASSERT_EQ(WritePicture(nullptr, stream, picture, kFormatJpeg, &options,
                               {{kItemXResolution, 300}, {kItemYResolution, 200}}),
                  0);
        EXPECT_THAT(Differences(RgbSeenByMagick(folder, stream.bytes, "jpg"), picture.Rgb()), Each(Le(30)));
        EXPECT_EQ(SeenByExiftool(folder, stream.bytes, "-XResolution -YResolution"),
                  "XResolution: 300\nYResolution: 200\n");
        Items items;
        OpenInfo(stream, &items);
        EXPECT_EQ(items.Number(kItemYResolution), 200);
    }
    // A picture with a palette is refused with the code for unsupported input.
    BytesStream stream;
    EXPECT_EQ(WritePicture(nullptr, stream, MakePicture(9, 9, kColorPalette), kFormatJpeg),
              kErrorUnsupported);
}

TEST(JpegWriting, FullDiskIsNoticed) {
    const Picture picture = MakePicture(900, 700);
    BytesStream whole;
    ASSERT_EQ(WritePicture(nullptr, whole, picture, kFormatJpeg), 0);
    // The room ends one byte early, in the middle, and before the first byte. With one byte
    // missing the error can only show when the file is finished, so that last step has to report
    // it too.
    for (size_t missing : {size_t{1}, whole.bytes.size() / 2, whole.bytes.size()}) {
        BytesStream stream;
        stream.capacity = static_cast<int64_t>(whole.bytes.size() - missing);
        EXPECT_EQ(WritePicture(nullptr, stream, picture, kFormatJpeg), kErrorWrite) << missing;
    }
}

// ---- New EXIF data in place

std::vector<uint8_t> TextItem(const std::u16string& text) {
    // The text in UTF-16 with a zero behind it, then 6 bytes, the last four of which hold the
    // type. "short" takes 18 bytes: text up to 10, the zero up to 12, and the type from 14 on. The
    // vector starts out as zeros, so the end of the text needn't be written.
    std::vector<uint8_t> item((text.size() + 1) * 2 + 6);
    std::memcpy(item.data(), text.data(), text.size() * 2);
    const int32_t type = -1;
    std::memcpy(&item[item.size() - 4], &type, 4);
    return item;
}

// Returns the error of opening or of writing, whichever comes first. The items must be handed over
// before the start, which is when the file is changed.
int Update(ZelIOStream& stream, const Items& items) {
    int32_t error = 0;
    ZelIOImage* image = zelIOOpenImageToUpdateInfo(nullptr, &stream, kFormatJpeg, &error);
    if (!image)
        return error;
    items.HandOver(image);
    error = zelIOStartWriteImage(image);
    zelIOCloseImage(image);
    return error;
}

TEST(JpegUpdating, LeavesThePictureAlone) {
    TestFolder folder;
    const std::vector<uint8_t> camera = CameraJpeg(folder);
    const std::vector<uint8_t> pixels = RgbSeenByMagick(folder, camera, "jpg");
    constexpr int kDescription = 11006, kSoftware = 11019;
    // The same steps run on a stream in memory and on a file, whose bytes are read from the disk
    // anew for each check.
    for (const bool onDisk : {false, true}) {
        SCOPED_TRACE(onDisk);
        const std::string path = folder.File("updated.jpg");
        WriteFileBytes(path, camera);
        const std::u16string widePath(path.begin(), path.end());
        BytesStream memory(camera);
        ZelIOStream* stream = onDisk ? zelIOCreateStdStream(widePath.c_str(), kStreamUpdate) : &memory;
        ASSERT_NE(stream, nullptr);
        const auto bytes = [&] { return onDisk ? ReadFileBytes(path) : memory.bytes; };
        {
            Items items;
            OpenInfo(*stream, &items);
            items.values[kDescription] = TextItem(u"short");
            ASSERT_EQ(Update(*stream, items), 0);
            // The new data fits where the old was, so nothing behind it moves and the size stays.
            EXPECT_EQ(bytes().size(), camera.size());
            EXPECT_EQ(SeenByExiftool(folder, bytes(), "-ImageDescription -InteropIndex -XMP:Title"),
                      "ImageDescription: short\nInteropIndex: R98\nTitle: Alps\n");
            // Too long for the old place, so the file has to grow and what follows the data has to
            // move.
            items.values[kSoftware] = TextItem(std::u16string(9000, u'y'));
            ASSERT_EQ(Update(*stream, items), 0);
            EXPECT_GT(bytes().size(), camera.size());
            // The 11 are "Software: " with 10 characters and the line end.
            EXPECT_EQ(SeenByExiftool(folder, bytes(), "-Software").size(), 9000u + 11);
            EXPECT_EQ(RgbSeenByMagick(folder, bytes(), "jpg"), pixels);

            // The same stream goes on with the new file.
            Items after;
            OpenInfo(*stream, &after);
            EXPECT_EQ(after.values[kSoftware].size(), items.values[kSoftware].size());

            // More than a segment holds changes nothing.
            const std::vector<uint8_t> before = bytes();
            // Three texts of 32000 characters make 96000 bytes even at one byte each, more than
            // the 65535 that a length can tell.
            items.values[kSoftware] = TextItem(std::u16string(32000, u'y'));
            items.values[kDescription] = items.values[11007] = items.values[kSoftware];
            EXPECT_LT(Update(*stream, items), 0);
            EXPECT_EQ(bytes(), before);
        }
        if (onDisk)
            zelIODestroyStdStream(stream);
    }
}

TEST(JpegUpdating, ClosingWritesWhatWasHandedOver) {
    TestFolder folder;
    const std::vector<uint8_t> camera = CameraJpeg(folder);
    // Two copies of one file: the first is updated by closing alone, the second by an explicit
    // start, and both must come out the same.
    BytesStream stream(camera), started(camera);
    // Nothing was handed over, so closing must leave the file as it is.
    zelIOCloseImage(zelIOOpenImageToUpdateInfo(nullptr, &stream, kFormatJpeg, nullptr));
    EXPECT_EQ(stream.bytes, camera);

    Items items;
    items.values[kItemTagsPicture + 6] = TextItem(std::u16string(9000, u'y'));
    ZelIOImage* image = zelIOOpenImageToUpdateInfo(nullptr, &stream, kFormatJpeg, nullptr);
    items.HandOver(image);
    // No start came before, so the writing must happen here.
    zelIOCloseImage(image);
    ASSERT_EQ(Update(started, items), 0);
    EXPECT_NE(stream.bytes, camera);
    EXPECT_EQ(stream.bytes, started.bytes);
}

TEST(JpegUpdating, KeepsWhatAnotherProgramWritesMeanwhile) {
    TestFolder folder;
    const std::string path = folder.File("updated.jpg");
    WriteFileBytes(path, CameraJpeg(folder));
    // This one stream stays open through all rounds, while exiftool puts a new file under the same
    // name.
    const FileStream stream(zelIOCreateStdStream((folder / "updated.jpg").c_str(), kStreamUpdate));
    // Each length is tried with the other program writing before the image is opened, and after
    // the items were handed over but before they are written.
    for (const auto& [length, isBefore] : {std::pair(5, true), {5, false}, {9000, true}, {9000, false}}) {
        SCOPED_TRACE(length); // in its place, and into a new file
        Items items;
        items.values[11019] = TextItem(std::u16string(length, u'y'));
        // Gives 6, 5, 9001 and 9000, a new title in each round, so that one left over from the
        // round before can't pass.
        const std::string title = std::to_string(length + isBefore);
        const std::string command = "exiftool -q -overwrite_original -XMP:Title=" + title + " " + path;
        // The command runs only if isBefore is set; the line behind HandOver does the opposite, so
        // each round runs it once.
        ASSERT_TRUE(!isBefore || RunCommand(command));
        ZelIOImage* image = zelIOOpenImageToUpdateInfo(nullptr, stream.get(), kFormatJpeg, nullptr);
        items.HandOver(image);
        ASSERT_TRUE(isBefore || RunCommand(command));
        EXPECT_EQ(zelIOStartWriteImage(image), 0);
        zelIOCloseImage(image);
        EXPECT_EQ(SeenByExiftool(folder, ReadFileBytes(path), "-XMP:Title"), "Title: " + title + "\n");
        EXPECT_EQ(SeenByExiftool(folder, ReadFileBytes(path), "-Software").size(), length + 11u);
    }
}

TEST(JpegUpdating, StaysWithItsFileWhenTheProcessGoesElsewhere) {
    TestFolder folder, other;
    const std::vector<uint8_t> camera = CameraJpeg(folder);
    // Both folders have the same file under the same name, so an update that went to the wrong one
    // would succeed without an error and be seen only in the bytes.
    for (const TestFolder* each : {&folder, &other})
        WriteFileBytes(each->File("a.jpg"), camera);
    Items items;
    items.values[11019] = TextItem(u"new");
    const CurrentFolder first(folder.Path());
    // The name is relative and means the first folder at this moment; the change of folder comes
    // while the stream is open.
    const FileStream stream(zelIOCreateStdStream(u"a.jpg", kStreamUpdate));
    const CurrentFolder second(other.Path());
    EXPECT_EQ(Update(*stream, items), 0);
    EXPECT_NE(ReadFileBytes(folder.File("a.jpg")), camera);
    EXPECT_EQ(ReadFileBytes(other.File("a.jpg")), camera);
    char16_t name[260];
    EXPECT_TRUE(stream->getName(stream.get(), name));
    // The stream still gives the name as it was opened, without the folder.
    EXPECT_EQ(name, std::u16string(u"a.jpg"));
}

TEST(JpegUpdating, LeavesFilesThatItMayNotWriteTo) {
    TestFolder folder;
    // Everybody may write to the folder, so a refusal can't come from there. Replacing a file
    // needs only the rights of the folder, so an update by way of a new file has to ask about the
    // old one itself.
    permissions(folder.Path(), std::filesystem::perms::all);
    const std::vector<uint8_t> camera = CameraJpeg(folder);
    const std::vector<uint8_t> another = MadeByMagick(folder, MakePicture(64, 64), "", "jpg");
    for (const size_t length : {5, 9000}) { // in its place, and into a new file
        const std::string name = std::to_string(length), path = folder.File(name);
        Items items;
        items.values[11019] = TextItem(std::u16string(length, u'y'));
        WriteFileBytes(path, camera);
        const FileStream reading(zelIOCreateStdStream((folder / name).c_str(), kStreamReadOnly));
        // The stream was opened for reading only, so the update fails although the file itself
        // could be written to.
        EXPECT_EQ(Update(*reading, items), kErrorWrite);
        EXPECT_EQ(ReadFileBytes(path), camera);

        const FileStream stream(zelIOCreateStdStream((folder / name).c_str(), kStreamUpdate));
        // The stream was opened on the camera file; now another one stands under its name. That
        // one must keep its bytes, whether the update would go in its place or into a new file.
        std::filesystem::remove(path);
        WriteFileBytes(path, another);
        // An owner loses the right to write here. For root such a mode is no obstacle, so there
        // the change of user below has to do it.
        if (geteuid() != 0)
            permissions(path, std::filesystem::perms::owner_read);
        const AsOrdinaryUser user;
        EXPECT_EQ(Update(*stream, items), kErrorWrite);
        EXPECT_EQ(ReadFileBytes(path), another);
    }

    // Nobody can tell what such a name stands for, so nothing takes its place.
    const std::string path = folder.File("b.jpg");
    WriteFileBytes(path, camera);
    const FileStream stream(zelIOCreateStdStream((folder / "b.jpg").c_str(), kStreamUpdate));
    std::filesystem::remove(path);
    // The link leads to itself, so following it never arrives at a file.
    std::filesystem::create_symlink("b.jpg", path);
    Items items;
    items.values[11019] = TextItem(std::u16string(9000, u'y'));
    EXPECT_EQ(Update(*stream, items), kErrorWrite);
    // The link is still there: the update has neither replaced nor removed it.
    EXPECT_TRUE(std::filesystem::is_symlink(path));
}

TEST(JpegUpdating, KeepsWhatNoItemNames) {
    TestFolder folder;
    const std::vector<uint8_t> camera = CameraJpeg(folder);
    // Lets exiftool take the thumbnail out of the file, so that the comparison is about its bytes
    // and not about our reader.
    const auto thumbnail = [&](const std::vector<uint8_t>& file) {
        WriteFileBytes(folder.File("a.jpg"), file);
        RunCommand("exiftool -b -ThumbnailImage " + folder.File("a.jpg") + " > " + folder.File("t.jpg"));
        return ReadFileBytes(folder.File("t.jpg"));
    };
    // The short text and the long one lead to different ways of writing, and both must keep the
    // rest.
    for (const size_t length : {5, 5000}) {
        BytesStream stream(camera);
        Items one;
        one.values[11006] = TextItem(std::u16string(length, u'z'));
        ASSERT_EQ(Update(stream, one), 0);
        // Only the description was handed over. The lens, which has no item, must survive, while
        // the line for ISO must not appear.
        EXPECT_EQ(SeenByExiftool(folder, stream.bytes, "-LensModel -ISO"), "LensModel: 50mm\n");
        EXPECT_EQ(thumbnail(stream.bytes), thumbnail(camera));
    }
}

TEST(JpegUpdating, WithoutOldDataAndWithoutRoom) {
    TestFolder folder;
    const std::vector<uint8_t> plain = MadeByMagick(folder, MakePicture(64, 64), "", "jpg");
    Items items;
    BytesStream none(plain);
    // No old data and no items: the update succeeds and adds no empty segment.
    EXPECT_EQ(Update(none, items), 0);
    EXPECT_EQ(none.bytes, plain);

    items.values[11008] = TextItem(u"Model X");
    // The file has no EXIF data yet, so a segment for it must be made.
    BytesStream fresh(plain);
    EXPECT_EQ(Update(fresh, items), 0);
    EXPECT_EQ(SeenByExiftool(folder, fresh.bytes, "-Model"), "Model: Model X\n");
    EXPECT_EQ(RgbSeenByMagick(folder, fresh.bytes, "jpg"), RgbSeenByMagick(folder, plain, "jpg"));

    BytesStream full(plain);
    // Ten more bytes aren't enough for the new segment. The update must fail, and the old bytes
    // must all be there afterwards.
    full.capacity = static_cast<int64_t>(plain.size() + 10);
    EXPECT_EQ(Update(full, items), kErrorWrite);
    EXPECT_TRUE(std::equal(plain.begin(), plain.end(), full.bytes.begin()));

    // Begins like a bitmap and not like a JPEG file, so the update must report an error.
    BytesStream other({'B', 'M', 0, 0});
    EXPECT_LT(Update(other, items), 0);
}

} // namespace
