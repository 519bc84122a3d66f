/*
 * Measures bars on drawn thumbnails and looks cameras up in a "Thumbs.ini" that the test writes
 * itself. The lookup depends on the order of its steps: FindBorders keeps the first list that has
 * entries for the rest of the process, so nothing may have loaded one before.
 */
#include "codec/jpeg/black_borders.h"
#include "codec/test_pictures.h"
#include "outside/zelsys/zelsys.h"

#include <gtest/gtest.h>

namespace {

// White, with dark bars of these widths.
Thumbnail Barred(int width, int height, const BorderWidths& bars) {
    Thumbnail picture{width, height, std::vector<uint8_t>(size_t(width) * height * 3, 255), {}};
    for (int y = 0; y < height; y++) {
        for (int x = 0; x < width; x++) {
            // Grey 20 is well below the limit for dark and has no colour; the white around it is
            // far above.
            if (x < bars.left || x >= width - bars.right || y < bars.top || y >= height - bars.bottom)
                std::fill_n(&picture.pixels[(size_t(y) * width + x) * 3], 3, 20);
        }
    }
    return picture;
}

bool Same(const BorderWidths& a, const BorderWidths& b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

TEST(BlackBorders, Measured) {
    // The expected widths follow from the shapes: 3000x2000 on 160 columns needs 106 rows of 120,
    // which leaves two bars of 7, and 1250x1000 on 120 rows needs 150 columns of 160, two bars of
    // 5.
    const struct {
        const char* name;
        int width, height, thumbnailWidth, thumbnailHeight;
        BorderWidths bars, found;
        bool fits;
    } cases[] = {
        {"3:2", 3000, 2000, 160, 120, {0, 7, 0, 7}, {0, 7, 0, 7}, true},
        {"uneven bars become even", 3000, 2000, 160, 120, {0, 7, 0, 6}, {0, 7, 0, 7}, true},
        {"same shape", 4000, 3000, 160, 120, {}, {}, true},
        {"5:4", 1250, 1000, 160, 120, {5, 0, 5, 0}, {5, 0, 5, 0}, true},
        {"upright", 2000, 3000, 120, 160, {7, 0, 7, 0}, {7, 0, 7, 0}, true},
        {"no bars", 3000, 2000, 160, 120, {}, {}, false},
        {"another shape of thumbnail", 3000, 2000, 160, 107, {}, {}, false},
        {"square picture", 2000, 2000, 160, 120, {}, {}, false},
        {"large thumbnail", 3000, 2000, 200, 150, {}, {}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        BorderWidths found;
        const Thumbnail picture = Barred(c.thumbnailWidth, c.thumbnailHeight, c.bars);
        EXPECT_EQ(MeasureBorders(picture, c.width, c.height, found), c.fits);
        // Without a fit the widths mean nothing, so they are not compared.
        if (c.fits) {
            EXPECT_TRUE(Same(found, c.found));
        }
    }
    // A black picture has no shape to find.
    BorderWidths found;
    // A left bar of 160 columns covers the whole picture.
    MeasureBorders(Barred(160, 120, {160, 0, 0, 0}), 3000, 2000, found);
    EXPECT_LT(found.top + found.bottom, 160);
}

TEST(BlackBorders, KnownCameras) {
    char16_t folder[260];
    ASSERT_TRUE(zelGetWorkDirectory(0, folder));
    const std::u16string wide = std::u16string(folder) + u"Thumbs.ini";
    // Copies unit by unit, which is right only for a folder with an ASCII name.
    const std::string path(wide.begin(), wide.end());
    // The first line stands before the section and must not count. Two entries share the same
    // sizes, so the first has to win, and the last two lines lack fields or a maker. Both kinds of
    // line ends occur.
    const std::string text = "Maker\tOutside\t1,1,1,1\tH,0,0,1,1,r0\r\n[BLACK_BORDER_INFOS]\r\n"
                             "Maker\tModel X\t3008,2000,160,120\tH,0,0,7,8,r0\r\n"
                             "Maker\tModel X\t3008,2000,160,120\tV,0,0,9,9,r0\n"
                             "Maker\tModel X\t10,20,30,40\tV,0,0,7,7,r1\n"
                             "Maker\tModel X\t10,20\tV\n\tNone\t1,1,1,1\tH,0,0,0,0,r0\n";
    BorderWidths found;
    // Asked before the file exists: the empty list must not be kept, or the next question would
    // fail.
    EXPECT_EQ(FindBorders(u"Maker", u"Model X", {3008, 2000, 160, 120}, found), BorderAnswer::unknown);
    WriteFileBytes(path, {text.begin(), text.end()});
    EXPECT_EQ(FindBorders(u"Maker", u"Model X", {3008, 2000, 160, 120}, found), BorderAnswer::known);
    EXPECT_TRUE(Same(found, {0, 7, 0, 8}));
    EXPECT_EQ(FindBorders(u"Maker", u"Model X", {10, 20, 30, 40}, found), BorderAnswer::neverUse);
    // One row more in the thumbnail is already another size; nothing is rounded.
    EXPECT_EQ(FindBorders(u"Maker", u"Model X", {10, 20, 30, 41}, found), BorderAnswer::unknown);
    EXPECT_EQ(FindBorders(u"Maker", u"Outside", {1, 1, 1, 1}, found), BorderAnswer::unknown);
    // Only the file goes; the list read from it stays loaded.
    std::remove(path.c_str());
}

} // namespace
