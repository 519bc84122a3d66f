// Each format of the pack written and read through the zelIO functions, and against programs of others.
#include "codec/test_pictures.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

PlugTable* Plugs() {
    // One table for all tests here, loaded once and never unloaded. PlugFiles makes tables of its
    // own, because it changes what lies in the folder.
    static PlugTable* table = zelIOLoadPlugsEx(PROGRAM_FOLDER);
    return table;
}

// One way of writing a format, with what the file must look like. The same case runs for several
// sizes, so the head may hold no bytes that depend on width or height.
struct WriteCase {
    const char* name;
    int format;
    const char* extension;
    // Number of colours for grey and palette pictures; the RGB cases leave it at 0.
    int colorModel, colors;
    // Handed over as an array of int32_t, or as null when empty. In the PNG and GIF cases the
    // second number asks for interlacing. In the TGA cases it is the bits of a pixel, and the
    // third turns on the coding.
    std::vector<int32_t> options;
    std::vector<uint8_t> head; // bytes that the file must begin with from an offset on
    size_t headAt = 0;
    // False where ImageMagick's pixels are not compared; the test then relies on the project's own
    // reader and the head.
    bool seenByMagick = true;
};

// GoogleTest finds this by the type of its argument and names the case in messages instead of
// dumping its bytes.
void PrintTo(const WriteCase& c, std::ostream* out) {
    *out << c.name;
}

class Writing : public testing::TestWithParam<WriteCase> {};

TEST_P(Writing, KeepsPixelsAndOpensElsewhere) {
    const WriteCase& c = GetParam();
    // 131 is no multiple of 8, so rows of 1 or 4 bits a pixel end inside a byte; 8 fills its bytes
    // exactly, and 1 x 1 is the smallest picture.
    for (const auto& [width, height] : {std::pair{131, 67}, {1, 1}, {8, 3}}) {
        SCOPED_TRACE(width);
        const Picture picture = MakePicture(width, height, c.colorModel, c.colors);
        BytesStream stream;
        const void* options = c.options.empty() ? nullptr : c.options.data();
        // Each case also hands over a resolution, so a writer that refuses the item fails here.
        ASSERT_EQ(WritePicture(Plugs(), stream, picture, c.format, options, {{kItemXResolution, 300}}), 0);
        // Has to stop the test, as the comparison below would otherwise run behind the end of a
        // short file.
        ASSERT_GT(stream.bytes.size(), c.headAt + c.head.size());
        EXPECT_TRUE(std::equal(c.head.begin(), c.head.end(), stream.bytes.begin() + c.headAt));

        const Picture back = ReadPicture(Plugs(), stream, c.format);
        ASSERT_EQ(back.error, 0);
        EXPECT_EQ(back.width, width);
        EXPECT_EQ(back.height, height);
        std::vector<uint8_t> expected = picture.Rgb();
        // With 16 bits a pixel a channel keeps its upper five bits, so the lower three are cleared
        // in what is expected: 0x1C becomes 0x18 and 0xFF becomes 0xF8.
        if (c.format == kFormatTga && c.options.size() > 1 && c.options[1] == 16) {
            for (uint8_t& level : expected)
                level &= 0xF8;
        }
        EXPECT_EQ(back.Rgb(), expected);
        if (c.seenByMagick) {
            TestFolder folder;
            // A second reader shows mistakes that the project's writer and reader share, which the
            // round trip above can't.
            EXPECT_EQ(RgbSeenByMagick(folder, stream.bytes, c.extension), expected);
            if (c.format == kFormatPng) {
                EXPECT_TRUE(RunCommand("pngcheck -q " + folder.File("in.png")));
            }
        }
    }
}

// A PNG has its bit depth at 24, behind 8 bytes of signature, 8 of chunk header and 8 of width and
// height; colour type and interlacing follow in the same head. In a GIF the low three bits at 10
// give the size of the colour table: 0xE6 ends in 6, so 100 colours get a table of 2 to the 7th,
// or 128. One colour still needs a table of two. The last argument turns the names into parts of
// the test names, so they must be unique and without spaces.
INSTANTIATE_TEST_SUITE_P(
    Formats, Writing,
    testing::Values(
        WriteCase{"PngRgb", kFormatPng, "png", kColorRgb, 0, {}, {8, 2, 0, 0, 0}, 24},
        WriteCase{"PngRgbInterlaced", kFormatPng, "png", kColorRgb, 0, {0, 1}, {8, 2, 0, 0, 1}, 24},
        WriteCase{"PngGrey", kFormatPng, "png", kColorGrey, 256, {}, {8, 0}, 24},
        WriteCase{"PngPalette", kFormatPng, "png", kColorPalette, 200, {}, {8, 3}, 24},
        WriteCase{"PngPalette16", kFormatPng, "png", kColorPalette, 16, {0, 1}, {4, 3}, 24},
        WriteCase{"PngTwoColors", kFormatPng, "png", kColorPalette, 2, {}, {1, 3}, 24},
        WriteCase{"GifGrey", kFormatGif, "gif", kColorGrey, 256, {}, {'G', 'I', 'F', '8', '9', 'a'}},
        WriteCase{"GifPalette", kFormatGif, "gif", kColorPalette, 256, {}, {0xF7}, 10},
        WriteCase{"GifPaletteInterlaced", kFormatGif, "gif", kColorPalette, 100, {0, 1}, {0xE6}, 10},
        WriteCase{"GifTwoColors", kFormatGif, "gif", kColorPalette, 2, {}, {0x80}, 10},
        WriteCase{"GifOneColor", kFormatGif, "gif", kColorPalette, 1, {}, {0x80}, 10},
        WriteCase{"PcxRgb", kFormatPcx, "pcx", kColorRgb, 0, {}, {10, 5, 1, 8}},
        WriteCase{"PcxGrey", kFormatPcx, "pcx", kColorGrey, 256, {}, {10, 5, 1, 8}},
        WriteCase{"PcxPalette", kFormatPcx, "pcx", kColorPalette, 77, {}, {10, 5, 1, 8}},
        WriteCase{"PcxPalette16", kFormatPcx, "pcx", kColorPalette, 16, {}, {10, 5, 1, 4}},
        WriteCase{"PcxTwoColors", kFormatPcx, "pcx", kColorPalette, 2, {}, {10, 5, 1, 8}},
        WriteCase{"TgaRgb", kFormatTga, "tga", kColorRgb, 0, {}, {0, 0, 2}},
        WriteCase{"TgaRgbCoded", kFormatTga, "tga", kColorRgb, 0, {0, 24, 1}, {0, 0, 10}},
        WriteCase{"TgaRgb16", kFormatTga, "tga", kColorRgb, 0, {0, 16, 1}, {16}, 16, false},
        WriteCase{"TgaRgb32", kFormatTga, "tga", kColorRgb, 0, {0, 32, 0}, {32, 8}, 16},
        WriteCase{"TgaRgb32Coded", kFormatTga, "tga", kColorRgb, 0, {0, 32, 1}, {32, 8}, 16},
        WriteCase{"TgaGreyCoded", kFormatTga, "tga", kColorGrey, 256, {0, 8, 1}, {0, 0, 11}},
        WriteCase{"TgaPalette", kFormatTga, "tga", kColorPalette, 30, {0, 8, 0}, {0, 1, 1, 0, 0, 30}},
        WriteCase{"TgaPaletteCoded", kFormatTga, "tga", kColorPalette, 30, {0, 8, 1}, {0, 1, 9}}),
    [](const auto& info) { return info.param.name; });

// ImageMagick reads these inverted, so the bytes are looked at.
TEST(Writing, BlackAndWhitePcxHasOneBit) {
    const PaletteColor white{255, 255, 255, 0}, black{0, 0, 0, 0};
    Picture picture = MakePicture(9, 1, kColorPalette, 2);
    // In this palette 1 is black and 0 is white, while the file is expected to hold black first.
    // The indexes are therefore swapped on the way: four black pixels and four white ones give
    // 00001111, or 0x0F, and the ninth, black, starts a second byte of 0x00.
    picture.pixels = {1, 1, 1, 1, 0, 0, 0, 0, 1};
    picture.palette = {white, black};
    BytesStream stream;
    ASSERT_EQ(WritePicture(Plugs(), stream, picture, kFormatPcx), 0);
    EXPECT_EQ(stream.bytes[3], 1);
    // The two colours stand inside the header, at 16; the rows begin behind its 128 bytes.
    EXPECT_THAT(std::vector(stream.bytes.begin() + 16, stream.bytes.begin() + 22),
                ElementsAre(0, 0, 0, 255, 255, 255));
    EXPECT_THAT(std::vector(stream.bytes.begin() + 128, stream.bytes.end()), ElementsAre(0x0F, 0x00));
    // Reading has to undo the swap, so colours are compared and not indexes.
    EXPECT_EQ(ReadPicture(Plugs(), stream).Rgb(), picture.Rgb());
}

TEST(Reading, FilesMadeElsewhere) {
    TestFolder folder;
    const struct {
        const char* extension;
        const char* arguments;
        // What the reader has to report, which is not always what the file holds: channels of 16
        // bits come down to 8, grey of 1 or 4 bits widens to 8, and grey with alpha is given as
        // plain grey.
        int colorModel, bits;
    } cases[] = {
        {"png", "", kColorRgb, 24},
        {"png", "-interlace PNG", kColorRgb, 24},
        {"png", "-depth 16 -define png:bit-depth=16", kColorRgb, 24},
        {"png", "-alpha on -define png:color-type=6", kColorRgb, 32},
        {"png", "-colors 200 -define png:color-type=3", kColorPalette, 8},
        {"png", "-colors 4 -define png:color-type=3 -define png:bit-depth=2", kColorPalette, 8},
        {"png", "-colorspace Gray -define png:color-type=0", kColorGrey, 8},
        {"png", "-colorspace Gray -depth 4 -define png:color-type=0 -define png:bit-depth=4", kColorGrey, 8},
        {"png", "-colorspace Gray -alpha on -define png:color-type=4 -interlace PNG", kColorGrey, 8},
        {"png", "-threshold 50% -define png:bit-depth=1 -define png:color-type=0", kColorGrey, 8},
        {"png", "-threshold 100% -scale 2000x1500! -define png:bit-depth=1 -define png:color-type=0",
         kColorGrey, 8}, // hardly a byte for a thousand
        {"gif", "", kColorPalette, 8},
        {"gif", "-interlace GIF -colors 60", kColorPalette, 8},
        {"gif", "-threshold 50%", kColorPalette, 8},
        {"pcx", "", kColorRgb, 24},
        {"pcx", "-compress None", kColorRgb, 24},
        {"pcx", "-colors 200 -type Palette", kColorPalette, 8},
        {"tga", "", kColorRgb, 24},
        {"tga", "-compress RLE", kColorRgb, 24},
        {"tga", "-alpha on -channel A -evaluate set 100% +channel -type TrueColorAlpha", kColorRgb, 32},
        {"tga", "-colors 200 -type Palette", kColorPalette, 8},
        {"tga", "-colorspace Gray -type Grayscale", kColorGrey, 8},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.extension) + " " + c.arguments);
        const std::vector<uint8_t> file =
            MadeByMagick(folder, MakePicture(123, 45), c.arguments, c.extension);
        // No format is passed to ReadPicture here, and a TGA file has no signature at its start,
        // so the stream gets a name with the right extension. The range takes three letters, which
        // fits all extensions in the table.
        BytesStream stream(file, u"x." + std::u16string(c.extension, c.extension + 3));
        const Picture picture = ReadPicture(Plugs(), stream);
        // Ends the whole test at the first file that can't be read; the trace above tells which
        // one it was.
        ASSERT_EQ(picture.error, 0);
        EXPECT_EQ(picture.colorModel, c.colorModel);
        EXPECT_EQ(picture.bits, c.bits);
        // Compared with ImageMagick's reading of the same file, not with the source picture,
        // because many of the arguments change the pixels before they are stored.
        EXPECT_EQ(picture.Rgb(), RgbSeenByMagick(folder, file, c.extension));
    }
}

TEST(Reading, PalettesGetTheGammaOfTheirPng) {
    TestFolder folder;
    const auto read = [&](const std::string& arguments) {
        BytesStream stream(MadeByMagick(folder, MakePicture(8, 8), arguments, "png"), u"x.png");
        return ReadPicture(Plugs(), stream).Rgb();
    };
    // The chunks left out could speak for other colours than the gamma does. The text ends in an
    // equals sign, so that the colour type can be added: 3 for a palette, 2 for RGB.
    const std::string linear = "-set gamma 1.0 -define png:exclude-chunk=sRGB,cHRM -define png:color-type=";
    // 8 x 8 pixels have at most 64 colours, so a palette holds them all and both files describe
    // the same picture.
    EXPECT_EQ(read(linear + "3"), read(linear + "2"));
    // Without this the test would also pass if the gamma were ignored in both files.
    EXPECT_NE(read(linear + "3"), MakePicture(8, 8).Rgb());
}

TEST(Writing, EpsText) {
    Picture picture;
    picture.width = 2;
    picture.height = 1;
    picture.colorModel = kColorGrey;
    picture.bits = 8;
    picture.pixels = {0x0A, 0xFF};
    BytesStream stream;
    ASSERT_EQ(WritePicture(Plugs(), stream, picture, kFormatEps), 0);
    const std::string text(stream.bytes.begin(), stream.bytes.end());
    EXPECT_TRUE(text.starts_with("%!PS-Adobe-3.0 EPSF-3.0\r\n"));
    // A grey picture goes from the procedure straight to the image operator, with no line about
    // colour components between. The two pixels fill just four digits, so the end of the picture
    // has to close the line.
    EXPECT_TRUE(text.ends_with("}\r\nimage\r\n0AFF\r\n"));

    BytesStream color;
    ASSERT_EQ(WritePicture(Plugs(), color, MakePicture(10, 2), kFormatEps), 0);
    const std::string lines(color.bytes.begin(), color.bytes.end());
    // 12 is the length of the searched text with its line end, so this is the place of the first
    // digit.
    const size_t data = lines.find("colorimage\r\n") + 12;
    // Ten pixels of six digits fill a line of 60, and the line end makes 62. The last line is full
    // as well and must not be followed by an empty one.
    EXPECT_EQ(lines.size() - data, 2 * 62u);
    // Six digits further on stands the second pixel.
    EXPECT_EQ(lines.substr(data + 6, 6), "07001C"); // red, green, blue
}

TEST(Writing, FullDiskIsNoticed) {
    for (int format : {kFormatPng, kFormatGif, kFormatPcx, kFormatTga, kFormatEps}) {
        // The GIF cases above are all grey or palette pictures, so this format gets a palette here
        // too.
        const Picture picture = MakePicture(90, 70, format == kFormatGif ? kColorPalette : kColorRgb);
        BytesStream whole;
        ASSERT_EQ(WritePicture(Plugs(), whole, picture, format), 0);
        // Room for all but one byte, for about half, and for ten bytes. With one byte missing the
        // failure comes at the very end, so an error while the file is being finished must reach
        // the caller too.
        for (size_t missing : {size_t{1}, whole.bytes.size() / 2, whole.bytes.size() - 10}) {
            BytesStream stream;
            stream.capacity = static_cast<int64_t>(whole.bytes.size() - missing);
            EXPECT_LT(WritePicture(Plugs(), stream, picture, format), 0) << format << " " << missing;
        }
    }
}

TEST(Reading, CutFiles) {
    for (int format : {kFormatPng, kFormatGif, kFormatPcx, kFormatTga}) {
        const Picture picture = MakePicture(20, 9, format == kFormatGif ? kColorPalette : kColorRgb);
        BytesStream whole;
        ASSERT_EQ(WritePicture(Plugs(), whole, picture, format), 0);
        const bool hasChecks = format == kFormatPng || format == kFormatGif;
        // Tries each shorter length, from the empty file to the one that lacks a single byte.
        for (size_t length = 0; length < whole.bytes.size(); length++) {
            // The stream has no name, so the format is passed on when reading.
            BytesStream cut({whole.bytes.begin(), whole.bytes.begin() + length});
            const Picture back = ReadPicture(Plugs(), cut, format);
            // What PCX and TGA lack is black; the others know that something is missing.
            if (back.error != 0)
                continue;
            // A reader that reports success must deliver the full number of pixels, whatever the
            // file lacks.
            EXPECT_EQ(back.pixels.size(), picture.pixels.size());
            // PNG and GIF may succeed only with the right pixels, as when nothing but the end of
            // the file is gone.
            EXPECT_TRUE(!hasChecks || back.Rgb() == picture.Rgb()) << format << " " << length;
        }
    }
}

// Each claims far more than it holds.
TEST(Reading, HostileFiles) {
    // Puts the PNG signature before the chunks, so that the reader gets as far as looking at them.
    const auto png = [](std::vector<uint8_t> chunk) {
        std::vector<uint8_t> file = {0x89, 'P', 'N', 'G', 13, 10, 26, 10};
        file.insert(file.end(), chunk.begin(), chunk.end());
        return file;
    };
    const struct {
        const char* name;
        int format;
        std::vector<uint8_t> file;
    } cases[] = {
        {"a text chunk of 1.2 GB", kFormatPng,
         png({0, 0, 0, 13,   'I',  'H',  'D',  'R',  0,    0,    0,    13,  0,   0,   0,   7,   8,   0,
              0, 0, 0, 0xF6, 0x1B, 0x98, 0xC6, 0x49, 0x48, 0x44, 0x52, 't', 'E', 'X', 't', 'd', 0xAE})},
        {"an interlaced picture of 65535 x 65535",
         kFormatGif,
         {'G',  'I', 'F', '8', '9', 'a',  0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0,
          0x2C, 0,   0,   0,   0,   0xFF, 0xFF, 0xFF, 0xFF, 0x40, 8, 1, 0}},
        {"grey with alpha", kFormatTga, {0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 16, 8, 90, 255}},
        {"a colour map behind the end",
         kFormatTga,
         {0, 1, 1, 0, 0, 0, 1, 24, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 8, 0, 1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        BytesStream stream(c.file);
        // Any negative error will do. What matters is that the reader answers at all, without
        // trusting the sizes in the file.
        EXPECT_LT(ReadPicture(Plugs(), stream, c.format).error, 0);
    }
}

TEST(Reading, EmptySheetsAreOpenedOnlyAsFarAsAStitchTakesThem) {
    const struct {
        int side;
        // The checksum of the header chunk, which covers the side; another side needs another
        // value here.
        uint32_t check;
        bool opens;
    } cases[] = {{37000, 0x221E1997, true}, {59999, 0xC47D2422, false}};
    for (const auto& c : cases) {
        // PNG stores numbers with the high byte first: 37000 is 0x9088, so 0x90 and 0x88.
        const auto high = static_cast<uint8_t>(c.side >> 8), low = static_cast<uint8_t>(c.side);
        std::vector<uint8_t> file = {0x89, 'P', 'N', 'G',  13,  10, 26, 10,   0,   0, 0, 13, 'I', 'H', 'D',
                                     'R',  0,   0,   high, low, 0,  0,  high, low, 1, 0, 0,  0,   0};
        for (int shift = 24; shift >= 0; shift -= 8)
            file.push_back(static_cast<uint8_t>(c.check >> shift));
        file.insert(file.end(), {0, 6, 0, 0, 'I', 'D', 'A', 'T'});
        // One bit a pixel and a thousandth of that: 37000 gives 171,125 bytes and 59999 gives
        // 449,985. The product is beyond 32 bits, so it is formed in 64. The bytes added are zeros
        // and no real pixel data, which is why the test opens the picture and reads no rows.
        file.resize(int64_t{c.side} * c.side / 8 / 1000); // as small as these get
        BytesStream stream(file);
        ImageInfo info{};
        info.size = sizeof info;
        ZelIOImage* image = zelIOOpenImage(Plugs(), &stream, &info, kFormatPng, nullptr);
        // Both files are equally thin for their size, so it is the size of the sheet that decides.
        EXPECT_EQ(image != nullptr, c.opens) << c.side;
        zelIOCloseImage(image);
    }
}

TEST(PlugFiles, AreFoundBelowTheFolder) {
    TestFolder folder;
    // Puts a copy of the real pack below the folder, under a name of the test's choice.
    const auto copyTo = [&](const std::string& place, const std::string& name) {
        const std::u16string pack = PROGRAM_FOLDER u"/zelFormats.fll";
        RunCommand("mkdir -p " + folder.File(place));
        RunCommand("cp " + std::string(pack.begin(), pack.end()) + " " + folder.File(place) + "/" + name);
    };
    const auto count = [&] {
        const std::string path = folder.File("");
        // A new table for each count, because a table looks for files just once. The last
        // character of the path is cut, as ScanFolder puts its own slash behind a folder.
        PlugTable* table = zelIOLoadPlugsEx(std::u16string(path.begin(), path.end() - 1).c_str());
        int formats = 0;
        zelIOEnumPlugsInfoEx(
            table, [](const PlugInfo*, void* user) { return ++*static_cast<int*>(user); }, &formats);
        zelIOUnloadPlugs(table);
        return formats;
    };
    // 3 is the length of the built-in table in PlugTable::At, 8 the number of sets in the pack.
    // Both change when a format is added.
    constexpr int kBuiltIn = 3, kInPack = 8;
    // This file ends in .fll but can't be loaded, so the folder yields no set and the search goes
    // on to the program's folder.
    WriteFileBytes(folder.File("broken.fll"), {1, 2, 3});
    EXPECT_EQ(count(), kBuiltIn + kInPack); // those of the program's own folder
    // Two folders down and in mixed case, and still to be found. From now on the folder yields
    // sets, so the program's folder is no longer scanned.
    copyTo("a/b", "One.FlL");
    copyTo(".hidden", "Two.fll");
    copyTo("c", "Three.so");
    // The same sum as before, but from the copy. Had the hidden folder or the .so file been loaded
    // too, there would be eight more for each.
    EXPECT_EQ(count(), kBuiltIn + kInPack);
    copyTo("c", "Four.fll");
    // Formats that come twice are not merged: 3 + 2 * 8 = 19.
    EXPECT_EQ(count(), kBuiltIn + 2 * kInPack);
}

TEST(SaveLists, OfTheFormats) {
    const auto list = [](int format) {
        std::vector<std::pair<int, int>> result;
        SaveListEntry entries[16];
        const int count = zelIOGetSaveList(Plugs(), format, 16, entries);
        for (int i = 0; i < count; i++)
            result.emplace_back(entries[i].colorModel, entries[i].bits);
        // With no room and no array the call must still tell the full number, so that a caller can
        // ask for it first.
        EXPECT_EQ(zelIOGetSaveList(Plugs(), format, 0, nullptr), count);
        return result;
    };
    using Pair = std::pair<int, int>;
    // The order counts as well as the content. The models stand as plain numbers, so a changed
    // constant is noticed here.
    EXPECT_THAT(list(kFormatPng), ElementsAre(Pair(2, 24), Pair(16, 8), Pair(8, 8)));
    EXPECT_THAT(list(kFormatGif), ElementsAre(Pair(16, 8), Pair(8, 8)));
    EXPECT_THAT(list(kFormatLmd), ElementsAre(Pair(1, 16), Pair(1, 8), Pair(16, 16), Pair(16, 8)));
    EXPECT_THAT(list(kFormatMetafile), ElementsAre());
}

} // namespace
