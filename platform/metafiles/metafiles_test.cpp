/*
 * Checks recorded drawings by building their bytes by hand, playing them onto a small canvas and
 * comparing the result as text, one letter a pixel and one line a row. EnhancedFile and
 * WindowsFile gather records behind a head. Enhanced bytes reach the library through a temporary
 * file in Open, those of Windows metafiles through SetWinMetaFileBits. Play then draws, deletes
 * the metafile and returns the picture. The later tests call the text reader directly, and feed in
 * damaged bytes and drawings that ask for far too much work.
 */
#include "platform/drawing/test_canvas.h"
#include "platform/drawing/text_drawing.h"
#include "platform/metafiles/metafiles.h"
#include "platform/metafiles/recorded_text.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>
#include <unistd.h>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

// Writes the low `size` bytes of each number, lowest first, so 0x300 with size 2 becomes 00 03.
// Higher bytes are dropped, which lets -1 go in as all ones at either size.
void Put(Bytes& to, std::initializer_list<int64_t> numbers, int size = 4) {
    for (const int64_t number : numbers) {
        for (int i = 0; i < size; ++i) {
            to.push_back(static_cast<uint8_t>(number >> (8 * i)));
        }
    }
}

// A float goes in as its bit pattern: 1.0f is the number 0x3F800000 and lands as 00 00 80 3F.
void PutFloats(Bytes& to, std::initializer_list<float> numbers) {
    for (const float number : numbers) {
        uint32_t bits;
        std::memcpy(&bits, &number, 4);
        Put(to, {bits});
    }
}

// A drawing on a device with 10 pixels a millimetre, whose frame is `width` x `height` pixels.
class EnhancedFile {
public:
    // A pixel is a tenth of a millimetre, so ten units of the frame: 12 pixels give a right edge
    // of 120. The bounds include their last pixel, hence the -1. The byte count stays 0 until
    // Finish knows it.
    EnhancedFile(int width, int height) {
        Put(bytes_,
            {1, 108, 0, 0, width - 1, height - 1, 0, 0, width * 10, height * 10, 0x464D4520, 0x10000, 0, 0});
        Put(bytes_, {16, 0}, 2);
        Put(bytes_, {0, 0, 0, 1000, 1000, 100, 100, 0, 0, 0, 100000, 100000});
    }
    // The stored size counts the kind and the size themselves, 8 bytes. Offsets inside a record
    // start at the same place, so content offset 0 is record offset 8.
    EnhancedFile& Add(uint32_t kind, const Bytes& content) {
        Put(bytes_, {kind, static_cast<int64_t>(content.size()) + 8});
        bytes_.insert(bytes_.end(), content.begin(), content.end());
        return *this;
    }
    EnhancedFile& Add(uint32_t kind, std::initializer_list<int64_t> numbers) {
        Bytes content;
        Put(content, numbers);
        return Add(kind, content);
    }
    // Adds the closing record, then writes the total length into bytes 48 to 51, where the head
    // keeps nBytes. The builder itself changes, so call this once and last.
    Bytes Finish() {
        Add(14, {0, 16, 20});
        Bytes size;
        Put(size, {static_cast<int64_t>(bytes_.size())});
        std::copy(size.begin(), size.end(), bytes_.begin() + 48);
        return bytes_;
    }

private:
    Bytes bytes_;
};

// Builds a Windows metafile, whose sizes are in 16-bit words. The head takes nine words, 18 bytes,
// with room for eight objects; its fields for the whole size and the largest record stay 0.
class WindowsFile {
public:
    WindowsFile() { Put(bytes_, {1, 9, 0x300, 0, 0, 8, 0, 0, 0}, 2); }
    WindowsFile& Add(int function, std::initializer_list<int64_t> numbers) {
        Bytes content;
        Put(content, numbers, 2);
        return Add(function, content);
    }
    // The size is in words and includes its own two and the one of the function: a rectangle with
    // four numbers gets 4 + 3 = 7.
    WindowsFile& Add(int function, const Bytes& content) {
        Put(bytes_, {static_cast<int64_t>(content.size() / 2) + 3});
        Put(bytes_, {function}, 2);
        bytes_.insert(bytes_.end(), content.begin(), content.end());
        return *this;
    }
    // The closing record has function 0 and no content, so its size is 3 words. Like any Add it
    // changes the builder.
    Bytes Finish() { return Add(0, {}).bytes_; }

private:
    Bytes bytes_;
};

HENHMETAFILE Open(const Bytes& bytes) {
    const std::string path =
        std::filesystem::temp_directory_path() / ("metafile-test-" + std::to_string(getpid()) + ".emf");
    // The stream is a temporary, closed at the end of this statement. The bytes are therefore on
    // disk before the next line reads them.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    const HENHMETAFILE metafile = GetEnhMetaFileA(path.c_str());
    // The file goes before anything is played, so the metafile has to work without it.
    std::remove(path.c_str());
    return metafile;
}

// Takes the metafile over: it is deleted here and the caller must not use it again. Drawings that
// are expected to end early need their own call of PlayEnhMetaFile, since this one demands
// success.
std::string Play(HENHMETAFILE metafile, int width, int height) {
    TestCanvas canvas(width, height, 24);
    const RECT all{0, 0, width, height};
    EXPECT_TRUE(PlayEnhMetaFile(canvas.context, metafile, &all));
    EXPECT_TRUE(DeleteEnhMetaFile(metafile));
    return canvas.Picture();
}

// 2 x 2 pixels of 24 bits, bottom row first: red green above blue black.
Bytes SmallBitmap() {
    Bytes bitmap;
    Put(bitmap, {40, 2, 2, 1 | 24 << 16, 0, 0, 0, 0, 0, 0});
    // Each pixel is blue, green, red. Two pixels take 6 bytes and each row is filled up to 8, so
    // the bits are 16 bytes long.
    Put(bitmap, {255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 0, 255, 0, 0, 0}, 1);
    return bitmap;
}

Bytes Joined(Bytes first, const Bytes& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

} // namespace

// Follows objects, the clip and the saved state through one drawing. The second rectangle starts
// at x = 4 and runs past the right edge, but only columns 5 to 7 turn red, because of the clip.
TEST(Metafiles, PlayShapesObjectsAndClips) {
    EnhancedFile file(12, 6);
    file.Add(39, {1, 0, 0x0000FF, 0})    // a red brush
        .Add(38, {2, 0, 0, 0, 0xFF0000}) // a blue pen
        .Add(37, {1})
        .Add(37, {2})
        .Add(43, {0, 0, 3, 3}) // a rectangle with its far edges
        .Add(33, {})           // save
        .Add(30, {5, 0, 8, 6}) // clip
        .Add(37, {0x80000008}) // no pen
        .Add(43, {4, 1, 12, 2})
        .Add(34, {-1}) // restore: blue pen, no clip
        .Add(27, {4, 5})
        .Add(54, {10, 5});
    Bytes line;
    Put(line, {0, 0, 0, 0, 3});
    // The points are 16 bits each here. The line covers (9,0) to (11,0) and (11,1), while its last
    // point (11,2) stays white, as does the end of the line to (10,5).
    Put(line, {9, 0, 11, 0, 11, 2}, 2);
    file.Add(87, line);
    const HENHMETAFILE metafile = Open(file.Finish());
    ASSERT_NE(metafile, nullptr);
    ENHMETAHEADER header;
    EXPECT_EQ(GetEnhMetaFileHeader(metafile, sizeof header, &header), sizeof header);
    EXPECT_EQ(header.rclFrame.right, 120);
    EXPECT_EQ(Play(metafile, 12, 6), "bbbb.....bbb\n"
                                     "brrb.rrr...b\n"
                                     "brrb.rrr....\n"
                                     "bbbb........\n"
                                     "............\n"
                                     "....bbbbbb..\n");
}

// Puts a page scale, a world transform and the scaling into the rectangle on top of each other,
// then plays a record that lacks its content.
TEST(Metafiles, ScaleTheirFrameIntoTheRectangle) {
    EnhancedFile file(4, 2);
    file.Add(17, {8}).Add(9, {40, 20}).Add(11, {4, 2}); // ten units a pixel
    Bytes quarter;
    PutFloats(quarter, {0, 1, -1, 0, 40, 0}); // a quarter turn about the upper right corner
    file.Add(35, quarter).Add(37, {0x80000004}).Add(76, Bytes());
    Bytes pattern;
    // The box is 10 x 20 units at the origin. The turn maps (x, y) to (40 - y, x), so it covers x
    // 20 to 40 and y 0 to 10, which is 2 x 1 pixels at the upper right. Played at double size that
    // makes 4 x 2.
    Put(pattern, {0, 0, 0, 0, 0, 0, 10, 20, 0xF00021, 0, 0});
    PutFloats(pattern, {1, 0, 0, 1, 0, 0});
    Put(pattern, {0, 0, 0, 0, 0, 0});
    EnhancedFile whole(4, 2);
    whole.Add(17, {8})
        .Add(9, {40, 20})
        .Add(11, {4, 2})
        .Add(35, quarter)
        .Add(37, {0x80000004})
        .Add(76, pattern);
    EXPECT_EQ(Play(Open(whole.Finish()), 8, 4), "....####\n....####\n........\n........\n");

    TestCanvas canvas(8, 2, 24);
    const RECT part{2, 0, 6, 2};
    // The bitmap record without content does not keep the file from opening. Only playing it finds
    // the damage.
    const HENHMETAFILE damaged = Open(file.Finish());
    ASSERT_NE(damaged, nullptr);
    EXPECT_FALSE(PlayEnhMetaFile(canvas.context, damaged, &part)) << "a record too short for its kind";
    EXPECT_TRUE(DeleteEnhMetaFile(damaged));
}

TEST(Metafiles, DrawBitmapsTextAndPaths) {
    const Bytes bitmap = SmallBitmap();
    Bytes stretch;
    // Offsets count from the start of the record: 8 bytes of kind and size plus 72 of numbers put
    // the bitmap head at 80, and its 40 bytes put the bits at 120. The 2 x 2 pixels are stretched
    // to 4 x 4.
    Put(stretch, {0, 0, 0, 0, 0, 0, 0, 0, 2, 2, 80, 40, 120, 16, 0, 0xCC0020, 4, 4});
    EnhancedFile file(8, 4);
    file.Add(81, Joined(stretch, bitmap));
    // The path is the box from (5,0) to (8,3). It is filled only after it has been closed and
    // ended, and covers columns 5 to 7 of three rows.
    file.Add(59, {}).Add(27, {5, 0}).Add(54, {8, 0}).Add(54, {8, 3}).Add(54, {5, 3}).Add(61, {}).Add(60, {});
    file.Add(37, {0x80000004}).Add(62, {});
    EXPECT_EQ(Play(Open(file.Finish()), 8, 4), "rrgg.###\nrrgg.###\nbb##.###\nbb##....\n");

    EnhancedFile text(80, 30);
    Bytes font;
    Put(font, {1, -20, 0, 0, 0, 400});
    Put(font, {0, 0, 0, 1, 0, 0, 0, 0}, 1);
    for (const char letter : std::string("DejaVu Sans")) {
        Put(font, {letter}, 2);
    }
    // Fills the rest of the face name with zeros, so that the record holds a whole LOGFONTW behind
    // the 4 bytes of the object number.
    font.resize(4 + sizeof(LOGFONTW));
    Bytes words;
    // The letters start at 76, behind 8 + 68 bytes. Two letters of 2 bytes end at 80, where the
    // two distances begin.
    Put(words, {0, 0, 0, 0, 2, 0, 0, 2, 2, 2, 76, 0, 0, 0, 0, 0, 80});
    Put(words, {'I', 'I'}, 2);
    Put(words, {40, 20});
    text.Add(82, font).Add(37, {1}).Add(18, {1}).Add(84, words);
    const std::string picture = Play(Open(text.Finish()), 80, 30);
    EXPECT_EQ(picture.find('+'), std::string::npos)
        << "no smoothing: two renders are compared pixel by pixel";
    // A line of the picture is 80 letters and a line break, so row 12 starts at 81 * 12. That row
    // has to cut through both letters.
    const size_t row = size_t{81} * 12;
    const size_t first = picture.find('#', row);
    EXPECT_LT(first, row + 12);
    EXPECT_EQ(picture[first + 40], '#') << "the second letter stands where its distance says";
}

TEST(Metafiles, PlayWindowsRecords) {
    WindowsFile file;
    // Numbers come last argument first, so this is height, then width. On the canvas of 8 x 4
    // pixels one pixel is 5 units.
    file.Add(0x020C, {20, 40})          // a window of 40 x 20 units
        .Add(0x02FC, {0, 0x00FF, 0, 0}) // object 0: a red brush
        .Add(0x02FA, {5, 0, 0, 0, 0})   // object 1: no pen
        .Add(0x012D, {0})
        .Add(0x012D, {1})
        .Add(0x041B, {10, 20, 0, 0}) // bottom, right, top, left
        .Add(0x01F0, {0})
        .Add(0x02FC, {0, 0, 0x00FF, 0}) // object 0 again: blue
        .Add(0x012D, {0})
        .Add(0x0324, {4, 20, 10, 40, 10, 40, 20, 20, 20});
    Bytes bitmap;
    Put(bitmap, {0x20, 0xCC}, 2);
    // The target is 10 x 10 units at (30, 0), which is 2 x 2 pixels from column 6 on. The bitmap
    // therefore appears unscaled at the upper right.
    Put(bitmap, {0, 2, 2, 0, 0, 10, 10, 0, 30}, 2);
    file.Add(0x0F43, Joined(bitmap, SmallBitmap()));
    // Two colours of the moment: a bitmap of the device, 2 x 1 pixels at the lower left.
    file.Add(0x0209, {0x00FF, 0}).Add(0x0201, {0xFF00, 0});
    // The bits 0x40 begin with 0 and 1. A 0 takes the text colour, red, and a 1 the background
    // colour, green, which gives "rg" at y = 15 / 5 = 3.
    file.Add(0x0B23, {0x20, 0xCC, 1, 2, 0, 0, 5, 10, 15, 0, 0, 2, 1, 2, 1 | 1 << 8, 0x40});
    const Bytes bytes = file.Finish();
    const HENHMETAFILE metafile =
        SetWinMetaFileBits(static_cast<UINT>(bytes.size()), bytes.data(), nullptr, nullptr);
    ASSERT_NE(metafile, nullptr);
    EXPECT_EQ(Play(metafile, 8, 4), "rrrr..rg\nrrrr..b#\n....bbbb\nrg..bbbb\n");
}

TEST(Metafiles, FrameWhatWindowsRecordsDraw) {
    const auto open = [](const Bytes& bytes, const METAFILEPICT* picture) {
        return SetWinMetaFileBits(static_cast<UINT>(bytes.size()), bytes.data(), nullptr, picture);
    };
    WindowsFile file;
    file.Add(0x041B, {7}) // a damaged record is passed over
        .Add(0x02FC, {0, 0x00FF, 0, 0})
        .Add(0x012D, {0})
        .Add(0x02FA, {5, 0, 0, 0, 0})
        .Add(0x012D, {1});
    // Copied here so that both drawings share the damaged record, the red brush and the missing
    // pen, but not the rectangles that follow.
    WindowsFile moved = file;
    file.Add(0x041B, {2030, 1040, 2010, 1000}); // 40 x 20 pixels far outside the screen
    const HENHMETAFILE plain = open(file.Finish(), nullptr);
    ASSERT_NE(plain, nullptr);
    ENHMETAHEADER header;
    GetEnhMetaFileHeader(plain, sizeof header, &header);
    // The bounds hold the last pixel drawn, not the edge behind it: the rectangle ends at 2030, so
    // the bottom is 2029.
    EXPECT_EQ(header.rclBounds.left, 1000);
    EXPECT_EQ(header.rclBounds.bottom, 2029);
    TestCanvas canvas(4, 2, 24);
    const RECT all{0, 0, 4, 2};
    // The answer is FALSE although the rectangle fills the whole canvas: the failure is reported
    // without giving up the records that follow.
    EXPECT_FALSE(PlayEnhMetaFile(canvas.context, plain, &all));
    EXPECT_EQ(canvas.Picture(), "rrrr\nrrrr\n");
    DeleteEnhMetaFile(plain);

    // With a size of its own the window fills the frame, wherever the file puts its viewport.
    moved.Add(0x0103, {8}).Add(0x020C, {20, 40}).Add(0x020D, {700, 900}).Add(0x020E, {10, 10});
    moved.Add(0x041B, {20, 20, 0, 0});
    // The size is 4 x 2 millimetres in hundredths. The window of 40 x 20 units fills it, so the
    // square of 20 units takes the left half of the canvas.
    const METAFILEPICT picture{8, 400, 200, nullptr};
    const HENHMETAFILE placed = open(moved.Finish(), &picture);
    canvas.Clear(RGB(255, 255, 255));
    PlayEnhMetaFile(canvas.context, placed, &all);
    EXPECT_EQ(canvas.Picture(), "rr..\nrr..\n");
    DeleteEnhMetaFile(placed);
}

TEST(Metafiles, ReadTextInTheCharacterSetOfItsFont) {
    LOGFONTW font{};
    // Gives every byte a distance of 5, so that the result shows how many bytes went into each
    // letter.
    const auto read = [&](std::initializer_list<int64_t> bytes, int set, const char16_t* face) {
        Bytes letters;
        Put(letters, bytes, 1);
        font.lfCharSet = static_cast<BYTE>(set);
        CopyText(font.lfFaceName, LF_FACESIZE, face);
        return ReadText({letters.data(), letters.size()}, false, std::vector<int>(letters.size(), 5), 1,
                        font);
    };
    EXPECT_EQ(read({'5', 0x80, 0x92}, 0, u"Arial").letters, u"5€’");
    EXPECT_EQ(read({0xCC, 0xE8, 0xF0}, 204, u"Arial").letters, u"Мир");
    const RecordedText wide = read({0x93, 0xFA, 'a', 0x96}, 128, u"Arial");
    EXPECT_EQ(wide.letters, u"日a\u0096") << "half a letter stays as it is";
    // The first letter was made of two bytes and gets both their distances, 5 + 5.
    EXPECT_EQ(wide.distances, (std::vector<int>{10, 5, 5}));
    EXPECT_EQ(read({'a', 0xB3}, SYMBOL_CHARSET, u"Symbol").letters, u"α≥");
}

TEST(Metafiles, DrawGradients) {
    EnhancedFile file(4, 2);
    Bytes gradient;
    // Two corners and one rectangle between them. The first corner is red at (0, 0), the second
    // blue at (4, 2), and the colour changes from left to right.
    Put(gradient, {0, 0, 0, 0, 2, 1, 0, 0, 0});
    Put(gradient, {0xFF00, 0, 0, 0}, 2);
    Put(gradient, {4, 2});
    Put(gradient, {0, 0, 0xFF00, 0}, 2);
    Put(gradient, {0, 1});
    const std::string picture = Play(Open(file.Add(118, gradient).Finish()), 400, 2);
    EXPECT_EQ(picture[0], 'r');
    EXPECT_EQ(picture[200], '+');
    EXPECT_EQ(picture[399], 'b');
}

// Every damaged file is refused or ends early, whatever its lengths and counts say.
TEST(Metafiles, BearDamage) {
    EnhancedFile enhanced(12, 6);
    Bytes polygons;
    Put(polygons, {0, 0, 0, 0, 2, 6, 3, 3, 0, 0, 5, 0, 5, 5, 6, 0, 9, 0, 9, 5});
    enhanced.Add(8, polygons).Add(40, {1}).Add(75, {48, 5, 32, 1, 1, 16, 0, 0, 9, 9, 0, 0, 9, 9});
    Bytes stretch;
    Put(stretch, {0, 0, 0, 0, 0, 0, 0, 0, 2, 2, 80, 40, 120, 16, 0, 0xCC0020, 4, 4});
    enhanced.Add(81, Joined(stretch, SmallBitmap())).Add(49, {1, 0x300 | 1 << 16, 0xFF}).Add(48, {1});
    const Bytes whole = enhanced.Finish();
    Bytes windows =
        WindowsFile().Add(0x0538, {1, 3, 0, 0, 5, 5, 0, 5}).Add(0x0521, {2, 0x4141, 1, 1}).Finish();

    // The head still names the full length, so every shorter file has to be refused on opening,
    // whatever record the cut falls in.
    for (size_t size = 0; size < whole.size(); size += 4) {
        EXPECT_EQ(Open(Bytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size))), nullptr) << size;
    }
    TestCanvas canvas(12, 6, 24);
    const RECT all{0, 0, 12, 6};
    // The fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    const int interesting[] = {0, 1, 127, 128, 255};
    for (int i = 0; i < 3000; ++i) {
        Bytes damaged = i % 2 ? whole : windows;
        for (int k = 0; k < 3; ++k) {
            // The heads, 108 and 18 bytes long, stay whole. Otherwise many files would be refused
            // at once and their records never be played.
            const size_t start = i % 2 ? 108 : 18;
            damaged[start + random() % (damaged.size() - start)] =
                static_cast<uint8_t>(interesting[random() % 5]);
        }
        const HENHMETAFILE metafile =
            i % 2 ? Open(damaged)
                  : SetWinMetaFileBits(static_cast<UINT>(damaged.size()), damaged.data(), nullptr, nullptr);
        // Neither result is checked, as damaged bytes may be refused, play in part or play fully.
        // The metafile may also be null here.
        PlayEnhMetaFile(canvas.context, metafile, &all);
        DeleteEnhMetaFile(metafile);
    }

    // Few bytes that ask for endless work.
    EnhancedFile endless(12, 6);
    Bytes enlarge;
    // Asks for 2 x 2 pixels to be stretched to 2^27 in both directions.
    Put(enlarge, {0, 0, 0, 0, -9, -9, 0, 0, 2, 2, 80, 40, 120, 16, 0, 0xCC0020, 1 << 27, 1 << 27});
    endless.Add(21, {4}).Add(81, Joined(enlarge, SmallBitmap()));
    for (int i = 0; i < 3000; ++i) {
        endless.Add(33, {}); // saved and never restored
    }
    EnhancedFile repeated(12, 6);
    constexpr int kTexts = 100'000, kLetters = 2'000'000;
    Bytes texts;
    Put(texts, {0, 0, 0, 0, 1, 0, 0, kTexts});
    for (int i = 0; i < kTexts; ++i) {
        // Each entry is 40 bytes and the first one starts at 40, so the shared letters lie at 40 +
        // 40 * 100,000 = 4,000,040. About 8 MB thus ask for 2 * 10^11 letters.
        Put(texts, {1, 1, kLetters, 40 + 40 * kTexts, 0, 0, 0, 0, 0, 0}); // all have the same letters
    }
    texts.resize(texts.size() + size_t{kLetters} * 2, 'a');
    repeated.Add(97, texts);
    // Both files are well formed and open. Playing has to stop at the limit of work and say so.
    for (EnhancedFile* file : {&endless, &repeated}) {
        const HENHMETAFILE metafile = Open(file->Finish());
        EXPECT_FALSE(PlayEnhMetaFile(canvas.context, metafile, &all));
        EXPECT_TRUE(DeleteEnhMetaFile(metafile));
    }
    EXPECT_EQ(GetEnhMetaFileA("/nowhere/at/all.emf"), nullptr);
    EXPECT_EQ(GetEnhMetaFileA(nullptr), nullptr);
}
