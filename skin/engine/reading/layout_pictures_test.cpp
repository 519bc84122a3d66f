/*
 * Builds small layout files in memory and checks the pictures, sizes and regions that the engine
 * makes of them. The free functions put together the bytes of images; Canvas() numbers them, wraps
 * them in a file with one image set and opens it, and Pixels() reads a plane back under a lock.
 * The fixture keeps the open file in file_, which the next Canvas() replaces, so a test finishes
 * with one canvas before it makes another. The scaler is tested on plain arrays.
 */
#include "skin/engine/reading/scaler.h"
#include "skin/engine/test_files.h"
#include "skin/engine/test_tree.h"
#include "skin/surface/images/images.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Two bytes, the high one first: Short(2) is 00 02.
std::string Short(uint32_t value) {
    return {static_cast<char>(value >> 8), static_cast<char>(value)};
}

std::string Image(uint32_t width, uint32_t height, uint32_t kind, const std::string& body,
                  uint32_t parameter = 255) {
    return Bytes({32, 0, 0, width, height, 0, kind, parameter}, body);
}

std::string Fill(uint32_t width, uint32_t height, uint32_t blueGreenRed) {
    return Image(width, height, 0, Bytes({0, blueGreenRed, blueGreenRed, 0}));
}

// Channels of a picture, each with its compression in front.
std::string Picture(uint32_t width, uint32_t height,
                    const std::vector<std::pair<uint32_t, std::string>>& channels) {
    std::string table, data;
    for (const auto& [id, channel] : channels) {
        table += Short(id) + Bytes({static_cast<uint32_t>(channel.size())});
        data += channel;
    }
    return Image(width, height, 3,
                 Bytes({10, kClassPixelImage}) + Short(static_cast<uint32_t>(channels.size())) + table +
                     data);
}

// The four numbers after the image come back as the insets {1, 2, 3, 4}. Of the last two, the 1
// answers kGetAlignment with 1 and the 2 answers it with 0.
std::string SetOf(uint32_t image) {
    return Bytes({36, 0, 0, 3, 0, 0, 0, 1, 32}) + Bytes({image, 0, 0, 1, 2, 3, 4}) + Short(1) + Short(2);
}

class LayoutPictures : public EngineTest {
protected:
    LayoutPictures() {
        Zel0InitImage();
        TestStream::Register(0);
    }
    ~LayoutPictures() override {
        // The file goes while the stream class and the image library are still there; as a member
        // it would otherwise outlive this body.
        file_.Reset();
        TestStream::Unregister();
        Zel0UninitImage();
    }

    // The canvas that the last image makes; it lies in a set alone.
    ZelObject Canvas(const std::vector<std::string>& images) {
        // Numbers start at 1, and the set names images.size(), which is the last image.
        std::vector<std::pair<uint32_t, std::string>> items;
        for (const std::string& image : images)
            items.emplace_back(static_cast<uint32_t>(items.size()) + 1, image);
        file_.Reset();
        file_ = OpenBytes(TestFile(
            {Indexed("lset", {{1, SetOf(static_cast<uint32_t>(images.size()))}}), Indexed("lyr ", items)}));
        return Send(Send(file_, kFileGetImageSet, 1), kLookGetCanvas, 0);
    }

    std::vector<int> Pixels(ZelObject canvas, int plane) {
        ZelObject image = Send(canvas, kCanvasGetPicture, plane);
        PixelSpan span = {};
        POINT start = {};
        SpanExtra extra = {};
        PixelAccess access = {&span, &start, &extra, kReadPixels};
        SIZE size = {};
        Send(image, kImageGetSize, 0, &size);
        // A plane without pixels to read gives a list of one number, the span's value.
        if (!Send(image, kImageLock, 0, &access) || !span.pixels)
            return {static_cast<int>(span.value)};
        std::vector<int> pixels;
        for (int y = 0; y < size.cy; y++)
            for (int x = 0; x < size.cx * (plane == kPlaneColor ? 3 : 1); x++)
                pixels.push_back(span.pixels[y * span.stride + x]);
        Send(image, kImageUnlock, 0, &extra);
        return pixels;
    }

    ObjectRef file_;
};

TEST_F(LayoutPictures, ReadPlainAndPackedChannels) {
    // Compression 1 gives the packed size of each row first, here 4 and 2. The byte 02 copies the
    // next three, A, B and C; FE, which is -2, repeats D three times.
    const std::string packed = Short(1) + Short(4) + Short(2) + "\x02" + "ABC" + "\xFE" + "D"; // 3 + 3 bytes
    ZelObject canvas = Canvas({Picture(3, 2,
                                       {{0, Short(0) + "rrrrrr"},
                                        {7, "unknown"},
                                        {1, Short(0) + "gggggg"},
                                        {2, packed},
                                        {0xFFFF, Short(0) + "012345"}})});
    // Channel 2 comes first in each pixel and channel 0 last. Channel 7 leaves no trace, though
    // its data lies between those of 0 and 1.
    EXPECT_THAT(Pixels(canvas, kPlaneColor), ElementsAre('A', 'g', 'r', 'B', 'g', 'r', 'C', 'g', 'r', 'D',
                                                         'g', 'r', 'D', 'g', 'r', 'D', 'g', 'r'));
    EXPECT_THAT(Pixels(canvas, kPlaneAlpha), ElementsAre('0', '1', '2', '3', '4', '5'));
    RECT insets = {};
    Send(canvas, kGetInsets, 0, &insets);
    EXPECT_EQ(insets, (RECT{1, 2, 3, 4}));
    EXPECT_EQ(Send(canvas, kGetAlignment, 1), 1);
    EXPECT_EQ(Send(canvas, kGetAlignment, 0), 2);
}

TEST_F(LayoutPictures, FollowTheScaleOfTheDisplay) {
    const double scale = 2, none = 1;
    Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&scale));
    // The length is given because the first byte is zero, where a plain literal would end.
    const std::string row = Short(0) + std::string("\0\xFF", 2);
    ZelObject canvas = Canvas({Picture(2, 1, {{0, row}, {1, row}, {2, row}, {0xFFFF, row}})});
    // Two samples become four: the inner ones lie a quarter and three quarters of the way from 0
    // to 255, at 63.75 and 191.25, and lose their fractions. The second row repeats the first.
    EXPECT_THAT(Pixels(canvas, kPlaneAlpha), ElementsAre(0, 63, 191, 255, 0, 63, 191, 255));
    SIZE size = {};
    Send(Send(Canvas({Fill(3, 0, 0x01020300)}), kCanvasGetPicture, 0), kImageGetSize, 0, &size);
    EXPECT_EQ(size.cx, 6);
    EXPECT_EQ(size.cy, 0);
    Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&none));
}

TEST_F(LayoutPictures, BuildNineGridsOfOtherImages) {
    // The first column and row are as large as their last pieces say; the corner itself does not count.
    const std::string corner = Fill(9, 9, 0x11111100), side = Fill(2, 1, 0x22222200),
                      top = Fill(1, 3, 0x33333300), centre = Fill(1, 1, 0x03020100);
    // The last nine numbers are the grid, row by row: 1 3 0, 2 4 2, 0 3 0, where 0 leaves a place
    // empty. The sides are 2 wide and the tops 3 high, so the 9 of the corner shows in neither
    // sum.
    ZelObject canvas = Canvas(
        {corner, side, top, centre, Image(0, 0, 4, Bytes({0, 1, 1, 0, 0, 1, 3, 0, 2, 4, 2, 0, 3, 0}))});
    SIZE size = {};
    Send(Send(canvas, kCanvasGetPicture, kPlaneAlpha), kImageGetSize, 0, &size);
    EXPECT_EQ(size.cx, 2 + 1 + 2);
    EXPECT_EQ(size.cy, 3 + 1 + 3);
}

TEST_F(LayoutPictures, DamagedOnesMakeNoObject) {
    const std::string plane = Short(0) + "1234";
    const std::vector<std::pair<uint32_t, std::string>> colors = {{0, plane}, {1, plane}, {2, plane}};
    EXPECT_TRUE(Canvas({Picture(2, 2, colors)}));
    // Four bytes fill 2 by 2, but 2 by 3 needs six.
    EXPECT_FALSE(Canvas({Picture(2, 3, colors)}));
    // An alpha plane that nobody can unpack is left out.
    std::vector<std::pair<uint32_t, std::string>> channels = colors;
    channels.emplace_back(0xFFFF, Short(2) + "1234");
    ZelObject opaque = Canvas({Picture(2, 2, channels)});
    EXPECT_TRUE(opaque);
    EXPECT_FALSE(Send(opaque, kCanvasGetPicture, kPlaneAlpha));
    // The product of these sides is near 2 to the 62nd, with four bytes to fill it.
    EXPECT_FALSE(Canvas({Picture(0x7FFFFFFF, 0x7FFFFFFF, colors)}));
    EXPECT_FALSE(Canvas({Picture(2, 2, {{0, plane}, {1, plane}})}));
    // The packed row holds 81 and x, which makes 128 copies, and channel 1 has four bytes; the
    // width asks for 60000.
    EXPECT_FALSE(Canvas({Picture(60000, 1, {{0, Short(1) + Short(2) + "\x81x"}, {1, plane}, {2, plane}})}));
    // Fill() writes the same colour twice; here the two differ, and no canvas comes of it.
    EXPECT_FALSE(Canvas({Image(1, 1, 0, Bytes({0, 1, 2, 0}))}));
    EXPECT_FALSE(Canvas({Image(1, 1, 9, "")}));
    // A nine-grid that contains itself.
    EXPECT_TRUE(Canvas({Image(0, 0, 4, Bytes({0, 1, 1, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1}))}));
}

TEST_F(LayoutPictures, MasksBecomeRegions) {
    const std::string row = Short(0) + std::string("\0\0\1\2\3\0\4", 7);
    const std::string image = Picture(7, 1, {{0, row}, {1, row}, {2, row}, {0xFFFF, row}});
    Canvas({image});
    HRGN region = Send(file_, kFileMakeRegion, 1);
    ASSERT_TRUE(region);
    std::string inside;
    // Every alpha above 0 is inside, even 1. The loop goes one past the width of 7 to see that the
    // region ends there.
    for (int x = 0; x < 8; x++)
        inside += PtInRegion(region, x, 0) ? 'x' : '.';
    EXPECT_EQ(inside, "..xxx.x.");
    DeleteObject(region);
}

TEST(Scaler, MixesNeighbours) {
    uint8_t source[] = {0, 100, 200, 50};
    auto scaled = [&](int width, int height, int toWidth, int toHeight) {
        std::vector<uint8_t> target(static_cast<size_t>(toWidth) * toHeight);
        EXPECT_TRUE(
            ScaleSamples({source, width, height, width}, {target.data(), toWidth, toHeight, toWidth}, false));
        return std::vector<int>(target.begin(), target.end());
    };
    EXPECT_THAT(scaled(2, 2, 2, 2), ElementsAre(0, 100, 200, 50));
    // Shrinking takes the mean: 0 and 100 give 50, 200 and 50 give 125, and the single row fills
    // both new ones. All four samples together give 350 / 4 = 87.5, cut to 87.
    EXPECT_THAT(scaled(4, 1, 2, 2), ElementsAre(50, 125, 50, 125));
    EXPECT_THAT(scaled(1, 4, 1, 2), ElementsAre(50, 125));
    EXPECT_THAT(scaled(2, 2, 1, 1), ElementsAre(87));
    EXPECT_FALSE(ScaleSamples({source, 2, 2, 2}, {source, 0, 1, 1}, false));
}

} // namespace
