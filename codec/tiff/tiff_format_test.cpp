/*
 * Checks reading and writing of TIFF files against what other programs make of the same bytes.
 * Files come from ImageMagick, tiffcp, libtiff, exiftool or the writer under test, pass through a
 * BytesStream, and are read with ReadPicture for pixels or OpenInfo for metadata. Items collected
 * by OpenInfo go into WriteWithItems, which shows whether they survive the way into another file.
 * The tests that run commands need those programs installed, and keep their files in a TestFolder
 * of their own.
 */
#include "codec/test_metadata.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <tiffio.h>

using testing::Each;
using testing::Ge;
using testing::Le;

namespace {

int LargestDifference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    // Different lengths start at 999, which no byte difference reaches and no tolerance here
    // allows.
    int largest = a.size() == b.size() ? 0 : 999;
    // The bytes become int before the subtraction, so 3 - 5 is -2 and counts as 2, not 254.
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

// Red, green and blue as 8 bits, whatever the row layout.
std::vector<uint8_t> RgbOf(const Picture& picture) {
    if (picture.bits != 48)
        return picture.Rgb();
    std::vector<uint8_t> out;
    // A pixel has six bytes: blue, green and red, each low byte first. The high bytes at 5, 3 and
    // 1 are the 8 bit samples.
    for (size_t i = 0; i < picture.pixels.size(); i += 6)
        out.insert(out.end(), {picture.pixels[i + 5], picture.pixels[i + 3], picture.pixels[i + 1]});
    return out;
}

TEST(TiffReading, FilesMadeElsewhere) {
    TestFolder folder;
    const struct {
        const char* arguments;
        // The layout expected from the reader, which need not be that of the file: grey with 4
        // bits arrives as 8, CMYK as RGB with 24, and bilevel as a palette picture.
        int colorModel, bits;
        // A second pass for layouts that the convert arguments don't ask for, such as tiles with
        // separate planes, or strips of 100000 rows for a picture of 67.
        const char* further = ""; // arguments of tiffcp
        // Cases with 16 bits get 1, since RgbOf cuts off the low byte where others round: 511
        // gives 1 when cut, but 511 / 257 rounds to 2.
        int tolerance = 0;
    } cases[] = {
        {"", kColorRgb, 24},
        {"-define tiff:endian=msb", kColorRgb, 24},
        {"-compress none -define tiff:fill-order=lsb", kColorRgb, 24},
        {"-compress LZW", kColorRgb, 24},
        {"-compress Zip -define tiff:predictor=2", kColorRgb, 24},
        {"-compress RLE -interlace plane", kColorRgb, 24},
        {"-compress JPEG -quality 95", kColorRgb, 24, "", 12},
        {"-define tiff:tile-geometry=64x48", kColorRgb, 24},
        {"", kColorRgb, 24, "-t -w 32 -l 16 -p separate -c lzw"},
        {"", kColorRgb, 24, "-r 100000 -c zip"},
        {"-depth 16", kColorRgb, 48, "", 1},
        {"-depth 16 -define tiff:endian=msb -interlace plane", kColorRgb, 48, "", 1},
        {"-depth 16 -define tiff:tile-geometry=32x32", kColorRgb, 48, "", 1},
        {"-alpha on -channel A -evaluate set 60% +channel", kColorRgb, 32},
        {"-alpha on -channel A -evaluate set 60% +channel -define tiff:alpha=associated", kColorRgb, 32, "",
         3},
        {"-colorspace Gray", kColorGrey, 8},
        {"-colorspace Gray -define quantum:polarity=min-is-white", kColorGrey, 8},
        {"-colorspace Gray -depth 16", kColorGrey, 16, "", 1},
        {"-colorspace Gray -depth 4", kColorGrey, 8},
        {"-colorspace Gray -alpha on -channel A -evaluate set 60% +channel", kColorGrey, 8},
        {"-colors 200 -type Palette", kColorPalette, 8, "", 1},
        {"-colors 9 -type Palette -depth 4", kColorPalette, 8, "", 1},
        {"-threshold 50% -type Bilevel -depth 1", kColorPalette, 8},
        {"-threshold 50% -type Bilevel -compress Group4", kColorPalette, 8},
        {"-threshold 50% -type Bilevel -compress Fax -define quantum:polarity=min-is-black", kColorPalette,
         8},
        {"-colorspace CMYK", kColorRgb, 24, "", 2},
        {"-colorspace CMYK -depth 16 -interlace plane", kColorRgb, 24, "", 2},
        {"-colorspace Lab", kColorRgb, 24, "", 32},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.arguments) + c.further);
        // The odd size leaves edges partly filled: 131 is two tiles of 64 and 3 columns more, and
        // a row with one bit per pixel takes 17 bytes with 5 bits unused.
        std::vector<uint8_t> file = MadeByMagick(folder, MakePicture(131, 67), c.arguments, "tif");
        if (*c.further) {
            WriteFileBytes(folder.File("from.tif"), file);
            RunCommand("tiffcp " + std::string(c.further) + " " + folder.File("from.tif") + " " +
                       folder.File("to.tif"));
            file = ReadFileBytes(folder.File("to.tif"));
        }
        BytesStream stream(file);
        const Picture picture = ReadPicture(nullptr, stream);
        // A failure ends the whole test, so the cases behind it don't run; the trace names the one
        // that failed.
        ASSERT_EQ(picture.error, 0);
        EXPECT_EQ(picture.colorModel, c.colorModel);
        EXPECT_EQ(picture.bits, c.bits);
        // Compared with ImageMagick's view of the same file, not with the picture from
        // MakePicture, because the arguments may have changed colors or lost detail before.
        EXPECT_LE(LargestDifference(RgbOf(picture), RgbSeenByMagick(folder, file, "tif")), c.tolerance);
    }
}

// Where the two compressions don't match, the writer is expected to fall back: fax for RGB, or
// JPEG for a palette or 48 bits, ends as tag 1, uncompressed.
struct WriteCase {
    const char* name;
    int colorModel, colors, bits;
    int compression;     // as an option
    int fileCompression; // as a tag
};

// GoogleTest finds this by argument lookup and prints the name instead of raw bytes, so it must
// stay in the namespace of WriteCase.
void PrintTo(const WriteCase& c, std::ostream* out) {
    *out << c.name;
}

class TiffWriting : public testing::TestWithParam<WriteCase> {};

TEST_P(TiffWriting, KeepsPixelsAndOpensElsewhere) {
    const WriteCase& c = GetParam();
    TestFolder folder;
    Picture picture = MakePicture(131, 67, c.colorModel, c.colors);
    // The two colors of MakePicture would be (255, 0, 0) and (0, 127, 255). Here index 0 is white
    // and index 1 black.
    if (c.colors == 2)
        picture.palette = {{255, 255, 255, 0}, {0, 0, 0, 0}};
    // Doubling each byte turns 8 bits into 16: 0x80 becomes 0x8080, which is 128 * 257, so both
    // the high byte and a rounded division give 128 again. That is why these cases need no
    // tolerance.
    if (c.bits > picture.bits) {
        std::vector<uint8_t> wide;
        for (uint8_t level : picture.pixels)
            wide.insert(wide.end(), {level, level});
        picture.pixels = wide;
        picture.bits = c.bits;
    }
    BytesStream stream;
    // The second number is the compression. The array is handed over as a bare pointer and lives
    // until the picture is written.
    const int32_t options[] = {0, c.compression};
    ASSERT_EQ(WritePicture(nullptr, stream, picture, kFormatTiff, options), 0);
    // Nothing rewinds the stream here, so the reader has to find the start itself.
    const Picture back = ReadPicture(nullptr, stream);
    ASSERT_EQ(back.error, 0);
    EXPECT_EQ(back.info.compression, c.fileCompression);
    // Tag 7 is JPEG, the one lossy compression among the cases; the others must give back every
    // byte.
    const int tolerance = c.fileCompression == 7 ? 16 : 0;
    EXPECT_LE(LargestDifference(RgbOf(back), RgbOf(picture)), tolerance);
    EXPECT_LE(LargestDifference(RgbSeenByMagick(folder, stream.bytes, "tif"), RgbOf(picture)), tolerance);
    WriteFileBytes(folder.File("a.tif"), stream.bytes);
    // Order matters in the redirections: errors go into the pipe first, then normal output is
    // dropped. If grep finds a single line, the command fails, so even a warning from tiffinfo
    // fails the test.
    EXPECT_TRUE(
        RunCommand("tiffinfo -D " + folder.File("a.tif") + " 2>&1 >/dev/null | grep . && exit 1 || exit 0"));
}

// The names become part of the test names, so each must be unique and made of letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(
    Layouts, TiffWriting,
    testing::Values(
        WriteCase{"Rgb", kColorRgb, 0, 24, 0, 1}, WriteCase{"RgbLzw", kColorRgb, 0, 24, 6, 5},
        WriteCase{"RgbDeflate", kColorRgb, 0, 24, 5, 8}, WriteCase{"RgbJpeg", kColorRgb, 0, 24, 4, 7},
        WriteCase{"RgbNotFax", kColorRgb, 0, 24, 3, 1}, WriteCase{"Rgb48", kColorRgb, 0, 48, 0, 1},
        WriteCase{"Rgb48NotJpeg", kColorRgb, 0, 48, 4, 1}, WriteCase{"Grey", kColorGrey, 256, 8, 6, 5},
        WriteCase{"GreyJpeg", kColorGrey, 256, 8, 4, 7}, WriteCase{"Grey16", kColorGrey, 256, 16, 5, 8},
        WriteCase{"Palette", kColorPalette, 200, 8, 6, 5},
        WriteCase{"PaletteNotJpeg", kColorPalette, 200, 8, 4, 1},
        WriteCase{"TwoColors", kColorPalette, 2, 8, 0, 1}, WriteCase{"Fax3", kColorPalette, 2, 8, 2, 3},
        WriteCase{"Fax4", kColorPalette, 2, 8, 3, 4}),
    [](const auto& info) { return info.param.name; });

TEST(TiffMetadata, SurvivesLoadAndSave) {
    TestFolder folder;
    constexpr char kTags[] = "-ImageDescription -Make -Model -Orientation -Artist -Copyright -XPTitle -ISO "
                             "-ExposureTime -ExposureCompensation -DateTimeOriginal -UserComment -GPS:all "
                             "-MakerNoteUnknownText -XMP:Rating -XMP:Title -ICC_Profile:all -XResolution "
                             "-LensModel -IPTC:Keywords";
    CameraJpeg(folder);
    const std::string path = folder.File("camera.tif");
    // The TIFF file starts without metadata, so what is found in it later comes from the exiftool
    // call below.
    ASSERT_TRUE(RunCommand("convert " + folder.File("camera.jpg") + " -strip " + path));
    ASSERT_TRUE(RunCommand("exiftool -q -overwrite_original -tagsfromfile " + folder.File("camera.jpg") +
                           " -all:all '-icc_profile<=" + folder.File("profile.icc") +
                           "' -XPTitle=Titel -Artist=Ann -XResolution=118 -ResolutionUnit=cm " + path));
    BytesStream source(ReadFileBytes(path));
    Items items;
    OpenInfo(source, &items);
    // 118 per cm are 118 * 2.54 = 299.72 per inch, and the item holds the whole number 299.
    EXPECT_EQ(items.Number(kItemXResolution), 299);
    // The profile is longer than 65535 bytes, so a length kept in 16 bits would cut it.
    EXPECT_EQ(items.values[kItemColorProfile].size(), 70000u);
    const std::string before = SeenByExiftool(folder, source.bytes, kTags);
    BytesStream saved;
    ASSERT_EQ(WriteWithItems(saved, ReadPicture(nullptr, source), kFormatTiff, items), 0);
    std::string expected = before;
    // The saved file states the resolution per inch, so this one value may differ. The 16 is the
    // length of the text searched for; if it is missing, replace throws and the test fails.
    expected.replace(expected.find("XResolution: 118"), 16, "XResolution: 299");
    EXPECT_EQ(SeenByExiftool(folder, saved.bytes, kTags), expected);

    // And from the saved TIFF to JPEG.
    Items ours;
    // The items come from the saved file and not from the source, so a tag damaged by the first
    // save shows up here as well.
    OpenInfo(saved, &ours);
    BytesStream jpeg;
    ASSERT_EQ(WriteWithItems(jpeg, ReadPicture(nullptr, saved), kFormatJpeg, ours), 0);
    EXPECT_EQ(SeenByExiftool(folder, jpeg.bytes, "-Make -GPSLatitude -ISO -XMP:Title -IPTC:Keywords"),
              SeenByExiftool(folder, source.bytes, "-Make -GPSLatitude -ISO -XMP:Title -IPTC:Keywords"));
}

TEST(TiffMetadata, LongXmpGoesIntoAJpegFileAndBack) {
    TestFolder folder;
    const Picture picture = MakePicture(20, 10);
    MadeByMagick(folder, picture, "", "tif");
    // A JPEG segment holds less than 64 KB, so 150000 characters can't fit into one and the XMP
    // text has to be divided.
    const std::string words(150000, 'x');
    WriteFileBytes(folder.File("words"), {words.begin(), words.end()});
    // One of the two long properties is an element, the other one an attribute.
    RunCommand("exiftool -q -overwrite_original -api Compact=Shorthand '-XMP-dc:Description<=" +
               folder.File("words") + "' '-XMP-photoshop:Instructions<=" + folder.File("words") +
               "' -XMP:Title=Alps -XMP-tiff:ImageWidth=7 " + folder.File("made.tif"));
    const char kTags[] = "-XMP-dc:all -XMP-photoshop:all -XMP-tiff:all -Warning";
    BytesStream tiff(ReadFileBytes(folder.File("made.tif"))), jpeg, back;
    // The second round reads the JPEG file that the first one wrote, so the divided text must be
    // joined again.
    for (auto [from, to, format] : {std::tuple{&tiff, &jpeg, kFormatJpeg}, {&jpeg, &back, kFormatTiff}}) {
        Items items;
        OpenInfo(*from, &items);
        ASSERT_EQ(WriteWithItems(*to, picture, format, items), 0);
        const std::string seen = SeenByExiftool(folder, to->bytes, kTags);
        // The length is 300000 for both texts and 56 for the labels and short values. ImageWidth
        // was 7 and has to follow the real width of 20; a warning from exiftool would make the
        // output longer.
        EXPECT_EQ(seen.size(),
                  2 * words.size() +
                      std::strlen("Description: \nInstructions: \nTitle: Alps\nImageWidth: 20\n"));
        // The long text must come back in one piece, without a gap or foreign bytes where it was
        // divided.
        EXPECT_NE(seen.find(words), seen.npos);
    }
    // Who knows no second text still finds the short properties in the first.
    const std::string file(jpeg.bytes.begin(), jpeg.bytes.end());
    EXPECT_LT(file.find("Alps"), file.find("/xmp/extension/"));
}

TEST(TiffReading, WhiteOfLabColorsIsWhite) {
    TestFolder folder;
    // The picture is filled with white before it is converted to Lab, so each color byte should
    // come back near 255.
    BytesStream stream(MadeByMagick(folder, MakePicture(8, 8),
                                    "-fill white -colorize 100% -colorspace Lab -white-point 0.3457,0.3585",
                                    "tif"));
    EXPECT_THAT(ReadPicture(nullptr, stream).Rgb(), Each(Ge(250)));
}

struct Page {
    int width; // and height
    // Goes into the subfile type, which marks reduced pictures, pages and masks; 0 leaves the page
    // unmarked.
    uint32_t kind = 0;
    int colors = PHOTOMETRIC_MINISBLACK;
};

// The tags stand with the first page. The others may stand below it.
std::vector<uint8_t> FileOfPages(const std::vector<Page>& pages, bool isBelow = false) {
    TestFolder folder;
    TIFF* tiff = TIFFOpen(folder.File("pages.tif").c_str(), "w");
    for (const Page& page : pages) {
        // One row of zeros at 8 bits per pixel serves for all rows; the tests look at sizes and
        // tags, not at pixels.
        std::vector<uint8_t> row(page.width);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, page.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, page.width);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, page.colors);
        TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, page.kind);
        // Placeholders for the offsets of the other pages. When the SubIFD tag is set, libtiff
        // links that many of the next directories below this page and fills in where they are.
        const std::vector<uint64_t> below(pages.size() - 1);
        // The loop goes by reference, so comparing addresses tells the first page even if a later
        // one has equal values.
        if (&page == &pages[0]) {
            TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_RIGHTTOP);
            TIFFSetField(tiff, TIFFTAG_ICCPROFILE, 5, "sRGB!");
            // Offset 8 is the first byte behind the file header, enough to give the page an EXIF
            // directory to point to.
            TIFFSetField(tiff, TIFFTAG_EXIFIFD, uint64_t{8});
            if (isBelow)
                TIFFSetField(tiff, TIFFTAG_SUBIFD, static_cast<int>(below.size()), below.data());
        }
        for (int y = 0; y < page.width; y++)
            TIFFWriteScanline(tiff, row.data(), y, 0);
        // Ends this page; the tags set after it belong to a new directory.
        TIFFWriteDirectory(tiff);
    }
    TIFFClose(tiff);
    return ReadFileBytes(folder.File("pages.tif"));
}

// Behind the thumbnail, or below it; as with cameras, the tags stand with the thumbnail.
TEST(TiffReading, ThePictureIsFoundBehindItsThumbnail) {
    for (const bool isBelow : {false, true}) {
        for (const Page& thumbnail : {Page{5}, {10, FILETYPE_REDUCEDIMAGE}}) {
            // The first page is a thumbnail either by its size, 5 against 20, or by its mark. The
            // marked page of 15 has to be passed over as well, although it is larger than the
            // first.
            BytesStream stream(FileOfPages({thumbnail, {15, FILETYPE_REDUCEDIMAGE}, {20}}, isBelow));
            Items items;
            EXPECT_EQ(OpenInfo(stream, &items).width, 20);
            // The right top orientation is 6, so the first byte of the stored value is enough.
            EXPECT_EQ(items.values[kItemTagsPicture + 10][0], ORIENTATION_RIGHTTOP);
            EXPECT_EQ(items.values[kItemColorProfile].size(), 5u);
            EXPECT_TRUE(items.values.contains(kItemHasTags)); // those of the EXIF directory
        }
    }
}

TEST(TiffReading, TheFirstPageIsTakenUnlessItIsAThumbnail) {
    // Together with the test above this bounds the rule for unmarked pages: a later page 4 times
    // as wide makes the first one a thumbnail, one 2.7 times as wide does not. A page mark on the
    // first, or a mask or sensor data in the second, rules it out even at 10 times.
    const std::vector<Page> files[] = {
        {{10}, {27}},                       // scans of different papers
        {{10, FILETYPE_PAGE}, {100}},       // a small cover
        {{10}, {100, FILETYPE_MASK}},       // masks may be finer than their picture
        {{10}, {100, 0, PHOTOMETRIC_CFA}},  // what the sensor saw
        {{10, FILETYPE_REDUCEDIMAGE}, {2}}, // wrongly marked
    };
    for (const std::vector<Page>& pages : files) {
        BytesStream stream(FileOfPages(pages));
        EXPECT_EQ(OpenInfo(stream, nullptr).width, 10) << pages[1].width;
    }
}

TEST(TiffReading, SignedSamplesAreRefused) {
    TestFolder folder;
    // Signed samples have their zero elsewhere, so taking them as unsigned would give wrong
    // colors; an error is expected instead.
    BytesStream stream(
        MadeByMagick(folder, MakePicture(8, 8), "-depth 16 -define quantum:format=signed", "tif"));
    EXPECT_LT(ReadPicture(nullptr, stream).error, 0);
}

TEST(TiffReading, LogarithmicSamples) {
    TestFolder folder;
    // One sample is luminance alone, three are X, Y and Z.
    for (const int samples : {1, 3}) {
        TIFF* tiff = TIFFOpen(folder.File("log.tif").c_str(), "w");
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 1);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, samples == 1 ? PHOTOMETRIC_LOGL : PHOTOMETRIC_LOGLUV);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_SGILOG);
        // This setting belongs to the codec, so the compression must be set first. It lets the
        // test hand over floats, which libtiff encodes itself.
        TIFFSetField(tiff, TIFFTAG_SGILOGDATAFMT, SGILOGDATAFMT_FLOAT);
        // A square root curve turns 0.25 into 0.5, hence the 128 expected below; the margin of 3
        // allows for the coarse logarithmic steps. Equal X, Y and Z should give a grey. With one
        // sample only the first float is used.
        float quarterOfWhite[] = {0.25f, 0.25f, 0.25f};
        TIFFWriteScanline(tiff, quarterOfWhite, 0, 0);
        TIFFClose(tiff);
        BytesStream stream(ReadFileBytes(folder.File("log.tif")));
        const Picture picture = ReadPicture(nullptr, stream);
        ASSERT_EQ(picture.error, 0) << samples;
        EXPECT_LE(LargestDifference(picture.Rgb(), {128, 128, 128}), 3) << samples;
    }
}

TEST(TiffMetadata, FilesWithLongOffsets) {
    TestFolder folder;
    // Both byte orders, since the tags have to be converted from either one.
    for (const char* order : {"lsb", "msb"}) {
        const std::string path = folder.File("big.tif");
        ASSERT_TRUE(RunCommand("convert -size 8x8 xc:red -define tiff:endian=" + std::string(order) +
                               " -orient right-top TIFF64:" + path));
        TIFF* tiff = TIFFOpen(path.c_str(), "r+");
        ASSERT_TRUE(tiff && TIFFIsBigTIFF(tiff));
        uint64_t exifOffset = 0;
        TIFFFreeDirectory(tiff); // libtiff would lose what it has read
        // The EXIF directory is written first because its offset is known only afterwards. Then
        // the main directory becomes current again, receives that offset and is written anew.
        TIFFCreateEXIFDirectory(tiff);
        TIFFSetField(tiff, EXIFTAG_EXPOSURETIME, 0.25);
        TIFFSetField(tiff, EXIFTAG_DATETIMEORIGINAL, "2020:01:02 03:04:05");
        TIFFWriteCustomDirectory(tiff, &exifOffset);
        TIFFSetDirectory(tiff, 0);
        // With its zero this takes 5 bytes, which fit into the 8 byte value field of a BigTIFF
        // entry but not into the 4 bytes of a classic one, so it has to move when the tags go into
        // a JPEG file.
        TIFFSetField(tiff, TIFFTAG_MAKE, "Acme");
        // With 21 bytes this lies outside the entry in both kinds of file, behind a 64 bit offset
        // in this one.
        TIFFSetField(tiff, TIFFTAG_ARTIST, "Ann of the long name");
        TIFFSetField(tiff, TIFFTAG_EXIFIFD, exifOffset);
        TIFFRewriteDirectory(tiff);
        TIFFClose(tiff);

        BytesStream source(ReadFileBytes(path)), saved;
        Items items;
        OpenInfo(source, &items);
        // Only the tags matter here, so the pixels are a fresh picture and not those of the
        // source.
        ASSERT_EQ(WriteWithItems(saved, MakePicture(8, 8), kFormatJpeg, items), 0);
        // EXIF data in a JPEG file uses 32 bit offsets, so each entry must have been rewritten.
        // Orientation 6 is the right top from the convert call.
        EXPECT_EQ(
            SeenByExiftool(folder, saved.bytes, "-Make -Artist -Orientation -ExposureTime -DateTimeOriginal"),
            "Make: Acme\nArtist: Ann of the long name\nOrientation: 6\nExposureTime: 0.25\n"
            "DateTimeOriginal: 2020:01:02 03:04:05\n");
    }
}

TEST(TiffMetadata, WhatScannersAndPhonesWriteIsKept) {
    TestFolder folder;
    WriteFileBytes(folder.File("scan.tif"), MadeByMagick(folder, MakePicture(8, 8), "", "tif"));
    ASSERT_TRUE(RunCommand("exiftool -q -overwrite_original -DocumentName=Album -PageName=12 "
                           "-HostComputer=Phone -ImageHistory=scanned " +
                           folder.File("scan.tif")));
    BytesStream source(ReadFileBytes(folder.File("scan.tif")));
    Items items;
    OpenInfo(source, &items);
    // Both files are written from the same items, so writing must leave them usable for a second
    // time.
    for (int format : {kFormatTiff, kFormatJpeg}) {
        BytesStream saved;
        ASSERT_EQ(WriteWithItems(saved, MakePicture(8, 8), format, items), 0);
        EXPECT_EQ(SeenByExiftool(folder, saved.bytes, "-DocumentName -PageName -HostComputer -ImageHistory"),
                  "DocumentName: Album\nPageName: 12\nHostComputer: Phone\nImageHistory: scanned\n");
    }
}

TEST(TiffMetadata, MakerNotesKeepTheirPlaceAndEveryFileItsByteOrder) {
    TestFolder folder;
    CameraJpeg(folder);
    // The comment is stored with the high byte first. Text of two bytes per character shows at
    // once if the byte order is mixed up on the way.
    ASSERT_TRUE(RunCommand("exiftool -q -overwrite_original -ExifUnicodeByteOrder=MM -UserComment=東京 " +
                           folder.File("camera.jpg")));
    BytesStream source(ReadFileBytes(folder.File("camera.jpg")));
    // Maker notes often hold offsets counted from the TIFF header, which break when the note
    // moves. So its distance from the header is measured here and compared after each save.
    const size_t place = PlaceOfMakerNote(source.bytes) - 6; // from the TIFF header
    for (int format : {kFormatTiff, kFormatJpeg}) {          // and from the one to the other
        Items items;
        OpenInfo(source, &items);
        BytesStream saved;
        ASSERT_EQ(WriteWithItems(saved, ReadPicture(nullptr, source), format, items), 0);
        const std::string text(saved.bytes.begin(), saved.bytes.end());
        // The header contains a zero byte, so its length of 4 is given; without it the string
        // would end after MM.
        EXPECT_EQ(text.find("ACME private words") - text.find(std::string("MM\0*", 4)), place);
        EXPECT_EQ(SeenByExiftool(folder, saved.bytes, "-ExifByteOrder -UserComment -ISO"),
                  "ExifByteOrder: MM\nUserComment: 東京\nISO: 200\n");
        // The next round starts from the file just saved, which makes the way JPEG to TIFF to
        // JPEG.
        source.bytes = saved.bytes;
    }
}

TEST(TiffMetadata, ResolutionOfExifDataComesFirst) {
    Items items;
    items.values[kItemXResolution] = items.values[kItemYResolution] = {250, 0, 0, 0};
    // The low byte comes first: 44 + 1 * 256 = 300.
    items.values[kItemTagsPicture + 14] = {44, 1, 0, 0, 1, 0, 0, 0, 0, 0, 14, 0, 0, 0}; // 300 / 1
    BytesStream stream;
    ASSERT_EQ(WriteWithItems(stream, MakePicture(8, 8), kFormatTiff, items), 0);
    Items back;
    OpenInfo(stream, &back);
    // Width and height are decided apart: the tag gives 300 for X, while Y has no tag and keeps
    // the 250 of its item.
    EXPECT_EQ(back.Number(kItemXResolution), 300);
    EXPECT_EQ(back.Number(kItemYResolution), 250);
}

TEST(TiffReading, RawFilesAreRefused) {
    // A picture of 1 x 1 whose maker note, a directory, holds one tag.
    const auto file = [](uint32_t noteTag) {
        // The header: low byte first, the number 42, and the main directory at offset 8.
        std::vector<uint8_t> bytes = {'I', 'I', 42, 0, 8, 0, 0, 0};
        const auto u16 = [&](uint32_t v) { bytes.insert(bytes.end(), {uint8_t(v), uint8_t(v >> 8)}); };
        // An entry is six words of 16 bits, 12 bytes in all. The offsets passed below depend on
        // this size.
        const auto entry = [&](uint32_t tag, uint32_t type, uint32_t count, uint32_t value) {
            for (uint32_t word : {tag, type, count & 0xFFFF, count >> 16, value & 0xFFFF, value >> 16})
                u16(word);
        };
        // Nine entries end the directory at 8 + 2 + 9 * 12 + 4 = 122. The maker's name of 6 bytes
        // stands there, the EXIF directory follows at 128, and with one entry it ends at 128 + 18
        // = 146, where the maker note begins. Adding an entry shifts all three offsets.
        u16(9);
        entry(256, 3, 1, 1);
        entry(257, 3, 1, 1);
        entry(258, 3, 1, 8);
        entry(259, 3, 1, 1);
        entry(262, 3, 1, 1);
        entry(271, 2, 6, 122);
        // The strip is the one byte at offset 8, the low byte of the entry count, so the file
        // needs no pixel data of its own.
        entry(273, 4, 1, 8);
        entry(279, 4, 1, 1);
        entry(34665, 4, 1, 128);
        // Two zero words are the offset of the next directory: there is none.
        for (int i = 0; i < 2; i++)
            u16(0);
        for (char c : std::string("Canon\0", 6))
            bytes.push_back(static_cast<uint8_t>(c));
        u16(1);
        // The note claims 100000 bytes although the file ends at 160, so the reader must find its
        // directory without relying on that length.
        entry(37500, 7, 100000, 146);
        for (int i = 0; i < 2; i++)
            u16(0);
        u16(1);
        entry(noteTag, 4, 1, 0);
        return bytes;
    };
    // The two files differ in this one tag alone, so it decides between refusing the file and
    // reading it.
    BytesStream raw(file(0x81)), tiff(file(0x82));
    EXPECT_EQ(ReadPicture(nullptr, raw).error, kErrorUnknown);
    EXPECT_EQ(ReadPicture(nullptr, tiff).error, 0);
}

TEST(TiffWriting, FullDiskIsNoticed) {
    const Picture picture = MakePicture(90, 70);
    BytesStream whole;
    ASSERT_EQ(WritePicture(nullptr, whole, picture, kFormatTiff), 0);
    // Leaves room for all but the last byte, for about half, and for nothing, so a failure is
    // tested at the end, in the middle and at the first write.
    for (size_t missing : {size_t{1}, whole.bytes.size() / 2, whole.bytes.size()}) {
        BytesStream stream;
        stream.capacity = static_cast<int64_t>(whole.bytes.size() - missing);
        EXPECT_EQ(WritePicture(nullptr, stream, picture, kFormatTiff), kErrorUnsupported);
    }
}

TEST(TiffReading, DamagedFiles) {
    BytesStream whole;
    ASSERT_EQ(WritePicture(nullptr, whole, MakePicture(90, 70), kFormatTiff), 0);
    // Keeps the first 5000 bytes, so the written file must be longer than that.
    BytesStream cut({whole.bytes.begin(), whole.bytes.begin() + 5000});
    EXPECT_LT(ReadPicture(nullptr, cut).error, 0);
    int32_t error = 0;
    // This file is undamaged: updating information in place is refused for TIFF, with null and an
    // error code.
    EXPECT_EQ(zelIOOpenImageToUpdateInfo(nullptr, &whole, kFormatTiff, &error), nullptr);
    EXPECT_EQ(error, kErrorUnsupported);
}

} // namespace
