// Pictures of every depth, and their files.
#include "stitch/session/picture.h"

#include "platform/kernel/test_folder.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

class PictureFiles : public testing::Test {
protected:
    // The members below are built before this body runs, so world can already supply the
    // callbacks.
    PictureFiles() { SetHost(world.Callbacks()); }

    PhotographedWorld world{{{"seen.jpg", 0, 0, 8, 6}}};
    const TestFolder folder;
};

TEST_F(PictureFiles, KeepEveryDepthButEightBitsWhichBecomeGreys) {
    const struct {
        int bits;
        // 54 bytes of head, 4 for each palette colour, then two rows padded to 4 bytes: at 24
        // bits, 5 pixels take 15 bytes, stored as 16.
        size_t fileSize;
        int loadedStride;
    } cases[] = {
        {1, 54 + 8 + 2 * 4, 4}, {8, 54 + 1024 + 2 * 8, 16}, {24, 54 + 2 * 16, 16}, {32, 54 + 2 * 20, 20}};
    for (const auto& [bits, fileSize, loadedStride] : cases) {
        SCOPED_TRACE(bits);
        CImage picture, loaded;
        picture.Create(5, 2, bits);
        std::memset(picture.Pixels(), 7, picture.PixelBytes());
        picture.Row(1)[0] = 200;
        picture.Pixels()[-1] = 9; // in the last colour of a palette
        picture.Save(folder / "p.Jpeg");
        EXPECT_EQ(folder.Read("p.BMP").size(), fileSize);
        // An ordinary bitmap starts with BM, which the next test expects to be refused.
        EXPECT_TRUE(folder.Read("p.BMP").starts_with("MB"));
        loaded.Load((folder / "p.BMP").c_str());
        // Null leaves the loaded picture as it is, and the checks below still read it.
        loaded.Load(nullptr);
        EXPECT_EQ(loaded.Stride(), loadedStride);
        EXPECT_EQ(loaded.Row(1)[0], 200);
        // A grey becomes three equal bytes, so byte 2 still belongs to the first pixel; at other
        // depths it keeps the 7 of the fill.
        EXPECT_EQ(loaded.Row(1)[2], bits == 8 ? 200 : 7);
        EXPECT_EQ(loaded.Pixels()[-1] == 9, bits == 1);
    }
}

TEST_F(PictureFiles, AJpegComesFromTheHostAndABadFileChangesNothing) {
    CImage picture;
    picture.Load(u"seen.jpg");
    picture.Save(folder / "good");
    const std::string good = folder.Read("good");
    folder.Write("short", good.substr(0, good.size() - 1));
    // The width 0x55555556 at 3 bytes a pixel makes 4294967298 bytes a row, which 32 bits would
    // cut to 2.
    const struct {
        const char* name;
        size_t at;
        // A number in braces is one byte, so {0} is a single zero and not an empty string.
        std::string bytes;
    } damages[] = {
        {"ordinary", 0, "BM"},
        {"longer head", 14, {124}},
        {"without columns", 18, {0}},
        {"without rows", 22, {0}},
        {"of 4 GB a row", 18, "\x56\x55\x55\x55"},
        {"of 16 bits", 28, {16}},
    };
    for (const auto& [name, at, bytes] : damages) {
        folder.Write(name, std::string(good).replace(at, bytes.size(), bytes));
        EXPECT_EQ(Guarded([&] { picture.Load((folder / name).c_str()); }), kStitchNoMemory) << name;
    }
    for (const auto& [name, error] :
         {std::pair{"short", kStitchNoMemory}, {"none", kStitchNoMemory}, {"none.JPG", kStitchNoPicture}})
        EXPECT_EQ(Guarded([&] { picture.Load((folder / name).c_str()); }), error) << name;
    // The host's picture from the start has outlasted all nine failed loads.
    EXPECT_EQ(picture.Width(), 8);
    ReleaseHostPicture(picture.Detach());
}

TEST_F(PictureFiles, OnlyAWholePictureIsTakenFromTheHost) {
    const struct {
        int width, height;
        WORD bits;
    } cases[] = {{0, 6, 24}, {8, -6, 24}, {8, 6, 16}}; // the second one runs downwards
    for (const auto& [width, height, bits] : cases) {
        // Only a head, with no pixels behind it: Attach has to refuse by these fields alone.
        BITMAPINFOHEADER block{};
        block.biWidth = width;
        block.biHeight = height;
        block.biBitCount = bits;
        CImage picture;
        EXPECT_EQ(Guarded([&] { picture.Attach(&block); }), kStitchNoPicture) << width << " " << height;
        EXPECT_FALSE(picture.Block());
    }
}

} // namespace
