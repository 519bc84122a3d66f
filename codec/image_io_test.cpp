// The way from a stream to its plug, and the streams themselves.
#include "codec/io/streams.h"
#include "codec/plug_table.h"
#include "codec/test_pictures.h"

#include <gtest/gtest.h>

namespace {

// Only the first entry is pinned to BMP. Formats may be added behind it freely, but anything
// registered ahead of it fails here.
TEST(PlugTable, BuiltInFormatsComeFirst) {
    PlugTable* table = zelIOLoadPlugs();
    std::vector<int> formats;
    zelIOEnumPlugsInfoEx(
        table,
        [](const PlugInfo* info, void* user) {
            static_cast<std::vector<int>*>(user)->push_back(info->format);
            return 0;
        },
        &formats);
    zelIOUnloadPlugs(table);
    // Stops the test on an empty list, because front() of an empty vector is undefined.
    ASSERT_FALSE(formats.empty());
    EXPECT_EQ(formats.front(), kFormatBmp);
}

TEST(PlugTable, FindsByExtension) {
    PlugTable table;
    const auto find = [&](const char16_t* name) {
        // The stream has no bytes, so nothing but the name can decide the match.
        BytesStream stream({}, name);
        return table.FindByExtension(&stream);
    };
    // Case doesn't matter, and the dot in the folder name is passed over for the last one in the
    // file name.
    EXPECT_EQ(find(u"/a.b/photo.Rle"), table.At(0));
    // The only dot is in the folder, so the name has no extension. A search for the last dot in
    // the whole path would wrongly find "b/photo".
    EXPECT_EQ(find(u"/a.b/photo"), nullptr);
    // The beginning of an extension is not a match.
    EXPECT_EQ(find(u"photo.bm"), nullptr);
    EXPECT_EQ(find(u""), nullptr);
}

TEST(ImageIO, Errors) {
    ImageInfo info{};
    info.size = sizeof info;
    int32_t error = 0;
    BytesStream bmp;
    // A valid picture in memory, so that the failures below come from what is asked for and not
    // from the bytes.
    ASSERT_EQ(WritePicture(nullptr, bmp, MakePicture(4, 4), kFormatBmp), 0);

    EXPECT_EQ(zelIOOpenThumb(nullptr, &bmp, &info, kFormatAny, &error), nullptr);
    EXPECT_EQ(error, kErrorNoThumbnail);
    // BMP can be written, as above, but its information can't be updated in place, and that is
    // reported as a missing writer.
    EXPECT_EQ(zelIOOpenImageToUpdateInfo(nullptr, &bmp, kFormatBmp, &error), nullptr);
    EXPECT_EQ(error, kErrorNoWriter);
    // The name claims a BMP and the bytes don't. The extension alone must not get the file opened.
    BytesStream text({'t', 'e', 'x', 't'}, u"a.bmp");
    EXPECT_EQ(zelIOOpenImage(nullptr, &text, &info, kFormatAny, &error), nullptr);
    EXPECT_EQ(error, kErrorUnknown);
    // 99 stands for a format that no plug writes.
    ImageCreateInfo create = CreateInfoOf(MakePicture(4, 4), 99);
    EXPECT_EQ(zelIOCreateImage(nullptr, &text, &create, nullptr, &error), nullptr);
    EXPECT_EQ(error, kErrorNoWriter);
    EXPECT_EQ(zelIOStartReadImage(nullptr, nullptr), kErrorLock);
    EXPECT_EQ(zelIOReadRows(nullptr, 1, nullptr, 1), kErrorLock);

    // The image bears calls that make no sense.
    ZelIOImage* image = zelIOOpenImage(nullptr, &bmp, &info, kFormatAny, &error);
    ASSERT_TRUE(image);
    // Rows are asked for before reading was started and without a buffer. These calls must fail
    // and still leave the image usable, since starting to read succeeds afterwards.
    EXPECT_LT(zelIOReadRows(image, 1, nullptr, 12), 0);
    EXPECT_LT(zelIONextLayer(image), 0);
    EXPECT_LT(zelIOWriteRows(image, 1, nullptr, 12), 0);
    EXPECT_EQ(zelIOStartReadImage(image, nullptr), 0);
    zelIOEnumLayerInfo(image, nullptr, nullptr);
    zelIOCloseImage(image);
    zelIOCloseImage(nullptr);
}

TEST(Streams, Memory) {
    uint8_t buffer[100] = {1, 2, 3};
    uint8_t out[200];
    // A buffer of size zero gets no stream.
    EXPECT_EQ(MemoryStreamCreate(buffer, false, 0), nullptr);
    // With false the buffer counts as already full: a read of 200 is cut to 100, a seek to 150
    // stops at 100, and a write there finds no room.
    ZelIOStream* fixed = MemoryStreamCreate(buffer, false, 100);
    EXPECT_EQ(fixed->read(fixed, out, 200), 100u);
    EXPECT_EQ(fixed->read(fixed, out, 200), 0u);
    EXPECT_EQ(fixed->seek(fixed, 150, 0), 100);
    EXPECT_EQ(fixed->write(fixed, out, 1), 0u);
    MemoryStreamDestroy(fixed);

    // With true the same buffer starts out empty, and 100 is only the limit it may grow to.
    ZelIOStream* growing = MemoryStreamCreate(buffer, true, 100);
    EXPECT_EQ(growing->read(growing, out, 10), 0u);
    EXPECT_EQ(growing->write(growing, out, 10), 10u);
    EXPECT_EQ(growing->seek(growing, 0, 2), 10);
    // Going past the end lengthens the stream: 10 bytes were written, and after this the size is
    // 50.
    EXPECT_EQ(growing->seek(growing, 50, 0), 50);
    EXPECT_EQ(CodecStreamSize(growing), 50);
    // A refused seek leaves the position alone, as does asking for the size: the next line still
    // finds 50.
    EXPECT_EQ(CodecStreamSeek(growing, -1, 0), -1);
    EXPECT_EQ(growing->seek(growing, 0, 1), 50);
    // From position 50 only 50 of the 200 bytes fit below the limit of 100.
    EXPECT_EQ(growing->write(growing, out, 200), 50u);
    MemoryStreamDestroy(growing);
}

// Disks that the file manager opens refuse every further write after that.
TEST(Streams, ANewFileIsOpenedOnceAndNotRead) {
    const TestFolder folder;
    NewFile file((folder / "picture.jpg").c_str());
    ASSERT_TRUE(file.Stream());
    const char byte = 0;
    file.Stream()->write(file.Stream(), &byte, 1);
    int count = 0;
    std::error_code error;
    // Every descriptor of this process is a link here. One that can't be read gives an empty path,
    // which doesn't count as being in the folder.
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd"))
        count += std::filesystem::read_symlink(open, error).parent_path() == folder.Path();
    EXPECT_EQ(count, 1);

    // What is read back comes from memory, which shows when the file changes behind its back.
    const std::vector<uint8_t> bytes(100, 1);
    file.Stream()->write(file.Stream(), bytes.data(), 100);
    std::vector<uint8_t> back(200);
    for (int i = 0; i < 2; i++) {
        // Byte 0 is the single zero written first. From 1 on there are 100 ones, so the read of
        // 200 ends after 100.
        file.Stream()->seek(file.Stream(), 1, 0);
        EXPECT_EQ(file.Stream()->read(file.Stream(), back.data(), 200), 100u);
        EXPECT_TRUE(std::equal(bytes.begin(), bytes.end(), back.begin()));
        // The first round empties the file on the disk, so the second gets its 100 bytes only if
        // they don't come from there.
        for (const auto& entry : std::filesystem::directory_iterator(folder.Path()))
            std::filesystem::resize_file(entry, 0);
    }
}

TEST(Streams, Files) {
    TestFolder folder;
    const std::string path = folder.File("picture.bmp");
    // Each byte becomes one UTF-16 unit, which holds for ASCII paths only.
    const std::u16string name(path.begin(), path.end());
    // Opening for reading must not create the file, which doesn't exist yet.
    EXPECT_EQ(zelIOCreateStdStream(name.c_str(), kStreamReadOnly), nullptr);
    const Picture picture = MakePicture(33, 20);
    ZelIOStream* stream = zelIOCreateStdStream(name.c_str(), kStreamCreate);
    ASSERT_TRUE(stream);
    EXPECT_EQ(WritePicture(nullptr, *stream, picture, kFormatBmp), 0);
    zelIODestroyStdStream(stream);

    stream = zelIOCreateStdStream(name.c_str(), kStreamReadOnly);
    ASSERT_TRUE(stream);
    char16_t seen[260];
    EXPECT_EQ(stream->getName(stream, seen), 1);
    EXPECT_EQ(seen, name);
    // The stream is left at byte 7 on purpose: the picture must be read whole from there too.
    EXPECT_EQ(stream->seek64(stream, 7, 0, 0), 7);
    EXPECT_EQ(ReadPicture(nullptr, *stream).Rgb(), picture.Rgb());
    zelIODestroyStdStream(stream);
}

} // namespace
