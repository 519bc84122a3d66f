/*
 * Checks that metafiles are recognised, sized and drawn, with files built byte by byte.
 * MakeDrawing makes a Windows metafile whose red part has a chosen width, and Draw writes it to a
 * folder and reads it through a stream that knows its path. The other tests change the bytes, the
 * name or the current folder, or ask for a small size. Files must exist on disk while they are
 * read, because enhanced metafiles are opened by name.
 */
#include "codec/bytes.h"
#include "codec/test_pictures.h"

#include <gtest/gtest.h>

namespace {

// A placeable Windows metafile of 96 x 48 pixels whose whole area is 1440 x 720 units. It fills the left
// part, as wide as told, with red.
std::vector<uint8_t> MakeDrawing(int filled) {
    ByteRecord records;
    const auto add = [&](int function, std::vector<int> words) {
        // The size counts words, with three for the size and the function: five values make 8.
        records.U32(static_cast<uint32_t>(words.size() + 3)).U16(function);
        for (int word : words)
            records.U16(word);
    };
    add(0x0103, {8});             // map mode: anisotropic
    add(0x020B, {0, 0});          // window origin
    add(0x020C, {720, 1440});     // window extent
    add(0x02FA, {5, 0, 0, 0, 0}); // no pen
    add(0x012D, {0});
    add(0x02FC, {0, 255, 0, 0}); // red brush
    add(0x012D, {1});
    // Bottom, right, top and left. Three edges lie one unit outside the area, so only the right
    // one can leave pixels open.
    add(0x041B, {721, filled, -1, -1}); // rectangle
    add(0, {});

    ByteRecord file;
    file.U32(0x9AC6CDD7).U16(0).U16(0).U16(0).U16(1440).U16(720).U16(1440).U32(0).U16(0);
    // The 9 words of the head plus the records, two objects, and 8 words for the largest record,
    // the pen.
    file.U16(1).U16(9).U16(0x300).U32(static_cast<uint32_t>(9 + records.Size() / 2)).U16(2).U32(8).U16(0);
    file.Bytes(records.Get());
    return file.Get();
}

Picture Draw(int filled) {
    TestFolder folder;
    const std::string path = folder.File("drawing.wmf");
    WriteFileBytes(path, MakeDrawing(filled));
    ZelIOStream* stream =
        zelIOCreateStdStream(std::u16string(path.begin(), path.end()).c_str(), kStreamReadOnly);
    Picture picture = ReadPicture(nullptr, *stream);
    zelIODestroyStdStream(stream);
    return picture;
}

TEST(Metafile, CoversAll) {
    // 20 units wider than the area, so nothing stays open and no mask is needed.
    const Picture picture = Draw(1460);
    ASSERT_EQ(picture.error, 0);
    EXPECT_EQ(picture.width, 96);
    EXPECT_EQ(picture.height, 48);
    EXPECT_EQ(picture.bits, 24);
    std::vector<uint8_t> red;
    for (int i = 0; i < 96 * 48; i++)
        red.insert(red.end(), {255, 0, 0});
    EXPECT_EQ(picture.Rgb(), red);
}

TEST(Metafile, LeavesPartsOpen) {
    const Picture picture = Draw(720);
    ASSERT_EQ(picture.error, 0);
    ASSERT_EQ(picture.bits, 32);
    // The first row, at 15 units a pixel: 720 units fill 48 pixels, so pixel 10 is covered red and
    // pixel 90 is open, white with coverage 0.
    EXPECT_EQ(LoadAs<uint32_t>(&picture.pixels[4 * 10]), 0xFFFF0000);
    EXPECT_EQ(LoadAs<uint32_t>(&picture.pixels[4 * 90]), 0x00FFFFFF);
}

TEST(Metafile, CountsItsWordsItself) {
    std::vector<uint8_t> drawing = MakeDrawing(1460);
    // Behind the 22 placeable bytes, byte 6 of the head begins the file's size in words, which now
    // claims 11 too many.
    drawing[22 + 6] += 11;
    TestFolder folder;
    const std::string path = folder.File("drawing.wmf");
    WriteFileBytes(path, drawing);
    BytesStream stream(drawing, std::u16string(path.begin(), path.end()));
    EXPECT_EQ(ReadPicture(nullptr, stream).Rgb(), Draw(1460).Rgb());
}

TEST(Metafile, IsDrawnSmallForThumbnails) {
    TestFolder folder;
    // The name says JPEG, so the contents have to decide.
    WriteFileBytes(folder.File("drawing.jpg"), MakeDrawing(720));
    ZelIOStream* stream = zelIOCreateStdStream((folder / "drawing.jpg").c_str(), kStreamReadOnly);
    ImageInfo info{};
    info.size = sizeof info;
    info.width = info.height = 6;
    ZelIOImage* image = zelIOOpenImage(nullptr, stream, &info, kFormatAny, nullptr);
    // A quarter of 96 x 48, four times the 6 pixels asked for across.
    EXPECT_EQ(info.width, 24);
    EXPECT_EQ(info.height, 12);
    zelIOCloseImage(image);
    zelIODestroyStdStream(stream);
}

TEST(Metafile, IsFoundWhenTheProcessGoesElsewhere) {
    // Just a head and an end record, with a frame of 1000 hundredths of a millimetre each way.
    constexpr int kHeadSize = 108, kEndSize = 20, kEnd = 14, kSide = 1000;
    ByteRecord file;
    file.U32(1).U32(kHeadSize).Zeros(16).U32(0).U32(0).U32(kSide).U32(kSide);
    file.U32(FourBytes(" EMF")).U32(0x10000).U32(kHeadSize + kEndSize).U32(2).U32(1).Zeros(12);
    file.U32(kSide).U32(kSide).U32(300).U32(300).Zeros(kHeadSize - 88);
    file.U32(kEnd).U32(kEndSize).Zeros(8).U32(kEndSize);
    const TestFolder folder, other;
    WriteFileBytes(folder.File("a.emf"), file.Get());
    const CurrentFolder first(folder.Path());
    const FileStream stream(zelIOCreateStdStream(u"a.emf", kStreamReadOnly));
    // The bare name no longer leads to the file from here, so reading works only if the stream's
    // name holds the full path.
    const CurrentFolder second(other.Path());
    EXPECT_EQ(ReadPicture(nullptr, *stream).error, 0);
}

TEST(Metafile, OtherFiles) {
    // Valid bytes, but no path by which to open them.
    BytesStream nameless(MakeDrawing(720));
    EXPECT_EQ(ReadPicture(nullptr, nameless).error, kErrorUnknown);
    // Long enough to be tried, but neither kind of metafile.
    BytesStream text(std::vector<uint8_t>(1000, 'x'), u"/nowhere/a.emf");
    EXPECT_EQ(ReadPicture(nullptr, text).error, kErrorUnknown);
}

} // namespace
