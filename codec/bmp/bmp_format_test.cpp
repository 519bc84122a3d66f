/*
 * Checks bitmaps in both directions: written files are read back and, except at 16 bits, compared
 * with what ImageMagick sees in them, and files made by ImageMagick or by hand are read. The
 * bitmaps under test pass through streams in memory, so a test can look at single header bytes,
 * damage them, cut the file short or limit its room. The run-length encoder is also called
 * directly and compared byte by byte.
 */
#include "codec/bmp/bmp_run_length.h"
#include "codec/test_pictures.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

// Pairs a way of saving with the depth and the compression code that the file must then show.
struct WriteCase {
    const char* name;
    int colorModel, colors;
    BmpSaveOptions options;
    int fileBits, compression;
};

// GoogleTest finds this by the type of its argument and then prints the name of a case instead of
// its raw bytes.
void PrintTo(const WriteCase& c, std::ostream* out) {
    *out << c.name;
}

class BmpWriting : public testing::TestWithParam<WriteCase> {};

TEST_P(BmpWriting, KeepsPixelsAndOpensElsewhere) {
    const WriteCase& c = GetParam();
    // 37 pixels leave padding at the end of a row at each depth but 32, and the odd width ends a
    // 4-bit row in the middle of a byte.
    const Picture picture = MakePicture(37, 21, c.colorModel, c.colors);
    BytesStream stream;
    // Cases without a depth pass no options at all and so cover the defaults.
    const void* options = c.options.bits ? &c.options : nullptr;
    ASSERT_EQ(WritePicture(nullptr, stream, picture, kFormatBmp, options, {{kItemXResolution, 300}}), 0);
    EXPECT_EQ(stream.bytes[28], c.fileBits);
    EXPECT_EQ(stream.bytes[30], c.compression);
    uint32_t fileSize;
    // For coded rows this size is known only at the end, so the check also covers the correction
    // of the head.
    std::memcpy(&fileSize, &stream.bytes[2], 4);
    EXPECT_EQ(fileSize, stream.bytes.size());

    const Picture back = ReadPicture(nullptr, stream);
    ASSERT_EQ(back.error, 0);
    std::vector<uint8_t> expected = picture.Rgb();
    // The low bits are lost in 16-bit files: 0x0F comes back as 0x08, or as 0x0C for green with 6
    // bits. ImageMagick isn't asked here, since it needn't fill the missing bits with zeros.
    if (c.fileBits == 16) {
        for (size_t i = 0; i < expected.size(); i++)
            expected[i] &= c.options.layout16 && i % 3 == 1 ? 0xFC : 0xF8;
        EXPECT_EQ(back.Rgb(), expected);
    } else {
        EXPECT_EQ(back.Rgb(), expected);
        TestFolder folder;
        EXPECT_EQ(RgbSeenByMagick(folder, stream.bytes, "bmp"), expected);
    }
}

constexpr int kTag = kBmpOptionsTag;
// The last two numbers are what the file must contain, not what was asked for. TopDown and
// TwoColors ask for run lengths but expect compression 0, as neither 24-bit nor 1-bit rows are
// coded.
INSTANTIATE_TEST_SUITE_P(
    Layouts, BmpWriting,
    testing::Values(WriteCase{"Rgb", kColorRgb, 0, {}, 24, 0},
                    WriteCase{"Rgb32", kColorRgb, 0, {0, 32, 0, 0, 0}, 32, 0},
                    WriteCase{"Rgb565", kColorRgb, 0, {kTag, 16, 0, 0, 1}, 16, 3},
                    WriteCase{"Rgb555", kColorRgb, 0, {0, 16, 0, 0, 0}, 16, 0},
                    WriteCase{"TopDown", kColorRgb, 0, {kTag, 24, 1, 1, 0}, 24, 0},
                    WriteCase{"Grey", kColorGrey, 256, {}, 8, 0},
                    WriteCase{"GreyRunLength", kColorGrey, 256, {0, 8, 1, 0, 0}, 8, 1},
                    WriteCase{"Palette", kColorPalette, 200, {}, 8, 0},
                    WriteCase{"PaletteRunLength", kColorPalette, 9, {0, 8, 1, 0, 0}, 8, 1},
                    WriteCase{"Palette16", kColorPalette, 13, {0, 4, 0, 0, 0}, 4, 0},
                    WriteCase{"Palette16RunLength", kColorPalette, 13, {0, 4, 1, 0, 0}, 4, 2},
                    WriteCase{"TwoColors", kColorPalette, 2, {0, 1, 1, 0, 0}, 1, 0}),
    [](const auto& info) { return info.param.name; });

TEST(BmpReading, FilesMadeElsewhere) {
    TestFolder folder;
    // The tolerance of 7 is the largest gap for 5 bits: 31 becomes 248 here and 255 if widened to
    // the full range.
    const struct {
        const char* arguments;
        const char* version;
        int colorModel;
        int tolerance = 0;
    } cases[] = {{"", "bmp3", kColorRgb},
                 {"-colors 200 -type palette", "bmp3", kColorPalette},
                 {"-colors 12 -type palette", "bmp3", kColorPalette},
                 {"-threshold 50% -type bilevel", "bmp3", kColorPalette},
                 {"-colors 200 -type palette -compress RLE", "bmp3", kColorPalette},
                 {"-alpha on", "bmp", kColorRgb},
                 {"", "bmp2", kColorRgb},
                 {"-define bmp:subtype=RGB565", "bmp", kColorRgb, 7}}; // 5 bits are widened by zeros
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.version) + c.arguments);
        const std::vector<uint8_t> file = MadeByMagick(folder, MakePicture(45, 17), c.arguments, c.version);
        BytesStream stream(file, u"A.Bmp");
        const Picture picture = ReadPicture(nullptr, stream);
        ASSERT_EQ(picture.error, 0);
        EXPECT_EQ(picture.colorModel, c.colorModel);
        // The comparison is with ImageMagick's view of the same file, not with the picture it was
        // made from, because reducing the colours changes the pixels.
        const std::vector<uint8_t> seen = RgbSeenByMagick(folder, file, "bmp");
        EXPECT_THAT(picture.Rgb(), Pointwise(testing::Truly([&](const auto& pair) {
                                                 return std::abs(std::get<0>(pair) - std::get<1>(pair)) <=
                                                        c.tolerance;
                                             }),
                                             seen));
    }
}

TEST(BmpReading, JumpsInRunLengthData) {
    // 6 x 3 pixels: 5 right and 2 down, then one pixel of 9.
    std::vector<uint8_t> file = {'B', 'M', 0, 0, 0, 0, 0, 0, 0, 0, 54, 4, 0, 0, 40, 0, 0,
                                 0,   6,   0, 0, 0, 3, 0, 0, 0, 1, 0,  8, 0, 1, 0,  0, 0};
    // Fills up the header and a black palette of 256 entries with zeros, so that the codes begin
    // at 1078, the offset given by the bytes 54 and 4.
    file.resize(54 + 1024);
    // The codes are a jump, a run of one pixel, the end of the row and the end of the picture.
    // Rows are stored from the bottom up, so the third one, with the 9 in column 5, is the first
    // in pixels.
    for (int byte : {0, 2, 5, 2, 1, 9, 0, 0, 0, 1})
        file.push_back(static_cast<uint8_t>(byte));
    BytesStream stream(file);
    const Picture picture = ReadPicture(nullptr, stream);
    ASSERT_EQ(picture.error, 0);
    EXPECT_THAT(picture.pixels, ElementsAre(0, 0, 0, 0, 0, 9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0));
}

TEST(BmpReading, DamagedFiles) {
    const Picture original = MakePicture(40, 30);
    BytesStream whole;
    ASSERT_EQ(WritePicture(nullptr, whole, original, kFormatBmp), 0);
    // Byte 18 is the low byte of the width, so 40 becomes 0. Setting byte 20 to 0x7F makes the
    // width 8323112, and one such row is far longer than the file of 3654 bytes.
    struct {
        const char* name;
        size_t at;
        uint8_t value;
    } const cases[] = {{"no width", 18, 0}, {"a row longer than the file", 20, 0x7F}, {"7 bits", 28, 7}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        BytesStream damaged(whole.bytes);
        damaged.bytes[c.at] = c.value;
        EXPECT_EQ(ReadPicture(nullptr, damaged).error, kErrorUnsupported);
    }
    // What a cut file lacks is black.
    BytesStream cut(whole.bytes);
    // Ten rows of 120 bytes remain. They are the bottom ones, so they match the last 1200 bytes of
    // the picture, while the first pixel is missing.
    cut.bytes.resize(54 + 10 * 120);
    const Picture picture = ReadPicture(nullptr, cut);
    ASSERT_EQ(picture.error, 0);
    EXPECT_EQ(picture.pixels[0], 0);
    EXPECT_TRUE(std::equal(picture.pixels.end() - 1200, picture.pixels.end(), original.pixels.end() - 1200));
}

TEST(BmpWritingErrors, FullDisk) {
    // The room ends inside the head, right after it, among the rows, and 4 bytes before the end of
    // the 3654.
    for (int capacity : {20, 54, 2000, 3650}) {
        BytesStream stream;
        stream.capacity = capacity;
        EXPECT_EQ(WritePicture(nullptr, stream, MakePicture(40, 30), kFormatBmp), kErrorWrite) << capacity;
    }
}

// A width of 0 stands for as many pixels as the bytes hold: two bytes at 4 bits are 4 pixels.
std::vector<uint8_t> CodedRow(std::vector<uint8_t> row, int bits, size_t width = 0) {
    std::vector<uint8_t> out;
    AppendBmpRunLengthRow(out, row, bits, width ? width : row.size() * 8 / bits);
    return out;
}

TEST(BmpRunLength, CodedRows) {
    EXPECT_THAT(CodedRow({5, 5}, 8), ElementsAre(2, 5, 0, 0));
    // Three literals get a zero to make their number even, and then the two zeros that end the
    // row. Two literals, as in 1, 2, 4, 4, are too few for that form and become runs of one.
    EXPECT_THAT(CodedRow({1, 2, 3}, 8), ElementsAre(0, 3, 1, 2, 3, 0, 0, 0));
    EXPECT_THAT(CodedRow({7}, 8), ElementsAre(1, 7, 0, 0));
    EXPECT_THAT(CodedRow({1, 2, 4, 4}, 8), ElementsAre(1, 1, 1, 2, 2, 4, 0, 0));
    // A count has to fit into a byte, so 300 is split into 255 and 45.
    EXPECT_THAT(CodedRow(std::vector<uint8_t>(300, 6), 8), ElementsAre(255, 6, 45, 6, 0, 0));
    EXPECT_THAT(CodedRow({0x12}, 4), ElementsAre(2, 0x12, 0, 0));
    EXPECT_THAT(CodedRow({0x12, 0x34}, 4), ElementsAre(0, 4, 0x12, 0x34, 0, 0));
    // An odd width ends in the middle of a byte.
    EXPECT_THAT(CodedRow({0x10}, 4, 1), ElementsAre(1, 0x10, 0, 0));
    EXPECT_THAT(CodedRow({0, 0}, 4, 3), ElementsAre(3, 0, 0, 0));
    EXPECT_THAT(CodedRow({0x12, 0x30}, 4, 3), ElementsAre(0, 3, 0x12, 0x30, 0, 0));
}

} // namespace
