/*
 * Checks how long texts are cut, and how SurfaceText measures and renders. The first test calls
 * the cutting functions directly with an invented width for each unit. The others build a block,
 * set its style, and then measure it or look for ink in its alpha mask. SurfaceText has one style
 * at a time, so Block must come right before the work on that block. Engine settings are shared by
 * all tests, so a test that changes one resets it at its end.
 */
#include "skin/surface/ellipsis.h"
#include "skin/surface/surface_text.h"
#include "skin/surface/test_window.h"

#include <gtest/gtest.h>

namespace {

// Every unit is ten wide.
int Tens(std::u16string_view text) {
    // Counts UTF-16 units, so a character made of a surrogate pair is 20 wide.
    return 10 * static_cast<int>(text.size());
}

// CutStart keeps as much of the end as fits beside three dots: in 80, the dots take 30 and "graph"
// 50. The dots stay even where they don't fit, as in 20. A surrogate pair is never split: 40 has
// room for the dots and one unit, yet only the dots remain. CutAroundMiddle has dots on both
// sides. It gives up letters first, down to one, then dots: 75 holds "...g..." at 70, and 60 only
// "..g.." at 50.
TEST(Ellipsis, CutsWhereThereIsNoRoom) {
    const struct {
        std::u16string (*cut)(std::u16string_view, int, const TextWidth&);
        std::u16string text;
        int room;
        std::u16string result;
    } cases[] = {{CutStart, u"photograph", 100, u"photograph"},
                 {CutStart, u"photograph", 80, u"...graph"},
                 {CutStart, u"photograph", 20, u"..."},
                 {CutStart, u"photo\U0001F600", 50, u"...\U0001F600"},
                 {CutStart, u"photo\U0001F600", 40, u"..."},
                 {CutAroundMiddle, u"photograph", 99, u"...ogr..."},
                 {CutAroundMiddle, u"photograph", 85, u"...gr..."},
                 {CutAroundMiddle, u"photograph", 75, u"...g..."},
                 {CutAroundMiddle, u"photograph", 60, u"..g.."},
                 {CutAroundMiddle, u"photograph", 30, u".g."},
                 {CutAroundMiddle, u"photograph", 10, u"g"},
                 {CutAroundMiddle, u"", 0, u""}};
    for (const auto& each : cases)
        EXPECT_EQ(each.cut(each.text, each.room, Tens), each.result);
}

class SurfaceTexts : public testing::Test {
protected:
    // Declared before the text, so the engine and GDI+ run before the text is made and until it is
    // gone.
    TestDesktop desktop;
    SurfaceText text;

    // A block outside any window, in a style of its own.
    ObjectRef Block(const char16_t* content, int lineMode, bool hasEllipsis, int alignment = 1) {
        // No inset at the sides, so that widths and ink are those of the text alone.
        ObjectRef block = TextCanvas(content, 0x123456, 16, alignment, 0);
        SIZE widths = {};
        // SetStyle writes its answer through the pointer: cx is the least width and cy the
        // greatest.
        const TextStyleRequest style = {&widths, block, lineMode, hasEllipsis};
        text.SetStyle(style);
        least = widths.cx;
        greatest = widths.cy;
        return block;
    }
    SIZE Measure(ZelObject block, int width) {
        // The limit goes in as cx, and the measured size comes back in its place.
        SIZE size = {width, 0};
        EXPECT_TRUE(text.Measure(block, &size));
        return size;
    }
    // The first and the last column with ink of the rendered block.
    std::pair<int, int> Ink(ZelObject block, SIZE box) {
        EXPECT_TRUE(text.Render(block, box));
        POINT start = {};
        PixelSpan span = {};
        SpanExtra extra = {};
        PixelAccess access = {&span, &start, &extra, kReadPixels};
        const ZelObject mask = Send(block, kCanvasGetPicture, kPlaneAlpha);
        EXPECT_TRUE(Send(mask, kImageLock, 0, &access));
        // Without ink the pair stays at the box's width and -1. Only mask values above 100 of 255
        // count, so faint edges of letters don't move the columns.
        std::pair<int, int> ink(box.cx, -1);
        for (int y = 0; y < box.cy; y++)
            for (int x = 0; x < box.cx; x++)
                if (span.pixels[y * span.stride + x] > 100)
                    ink = {std::min(ink.first, x), std::max(ink.second, x)};
        Send(mask, kImageUnlock, 0, &extra);
        return ink;
    }

    int least = 0, greatest = 0;
};

TEST_F(SurfaceTexts, BothEnginesMeasureAndRender) {
    for (int version : {0, 1}) {
        Zel0ConfigEngine(kConfigLayoutVersion, version);
        SurfaceText fresh;
        ObjectRef block = Block(u"Some words of a text", 3, false);
        EXPECT_GT(greatest, 100);
        EXPECT_LT(least, greatest / 2);
        // A limit of 1000 leaves the text in one line; half its width forces a break, which must
        // add at least half a line's height.
        const SIZE line = Measure(block, 1000), wrapped = Measure(block, greatest / 2);
        EXPECT_EQ(line.cx, greatest);
        EXPECT_LE(wrapped.cx, greatest / 2);
        EXPECT_GE(wrapped.cy, line.cy * 3 / 2);
        // No limit is too small: below the least width the result stays the same.
        EXPECT_EQ(Measure(block, 0).cx, Measure(block, 1).cx);
        EXPECT_EQ(Measure(Block(u"", 3, false), 100).cx, 0);

        // The empty block above changed the style, so the block is made anew before it is
        // rendered.
        block = Block(u"Some words of a text", 3, false);
        const auto ink = Ink(block, line);
        EXPECT_LT(ink.first, 5);
        EXPECT_GT(ink.second, line.cx - 6);
        uint32_t color = 0;
        Send(Send(block, kCanvasGetPicture, kPlaneColor), kImageGetValue, 0, &color);
        EXPECT_EQ(color, 0x123456u);
    }
    Zel0ConfigEngine(kConfigLayoutVersion, -1);
}

TEST_F(SurfaceTexts, LongLinesAreCutOnTheSideTheyCanSpare) {
    for (int version : {0, 1}) {
        Zel0ConfigEngine(kConfigLayoutVersion, version);
        for (int alignment : {0, 1, 2}) {
            ObjectRef block = Block(u"/photographer/panorama-of-the-alps.jpg", kLineSingle, true, alignment);
            const SIZE box = {120, 20};
            // Only layout version 1 has to report a width within the limit. With both versions the
            // ink must reach close to both sides of the box, whatever the alignment.
            EXPECT_LE(Measure(block, box.cx).cx, version ? box.cx : 1000) << alignment;
            const auto ink = Ink(block, box);
            EXPECT_LT(ink.first, 20) << alignment;
            EXPECT_GT(ink.second, 100) << alignment;
        }
    }
    Zel0ConfigEngine(kConfigLayoutVersion, -1);
}

// Only a cut in the middle of a letter leaves ink in the last column.
TEST_F(SurfaceTexts, MirroredTextEndsWithDots) {
    Zel0ConfigEngine(kConfigLayoutVersion, 1);
    Zel0ConfigEngine(kConfigRightToLeft, 1);
    // The steps of three pixels move the right edge to different places within a letter.
    for (int width : {110, 113, 116, 119, 122}) {
        const SIZE box = {width, 20};
        const auto ink = Ink(Block(u"mmmmmmmmmmmmmmmmmmmmmmmmmmmmmmm", kLineSingle, true, 2), box);
        EXPECT_GT(ink.first, 0) << width;
        EXPECT_LT(ink.second, width - 1) << width;
    }
    Zel0ConfigEngine(kConfigRightToLeft, 0);
    Zel0ConfigEngine(kConfigLayoutVersion, -1);
}

// The first check relies on the setting being off, as the other tests leave it.
TEST_F(SurfaceTexts, RightToLeftIsAskedForOnlyWhenItIsSwitchedOn) {
    EXPECT_FALSE(NeedsRightToLeft(u"שלום", nullptr));
    Zel0ConfigEngine(kConfigRightToLeft, 1);
    EXPECT_TRUE(NeedsRightToLeft(u"שלום", nullptr));
    EXPECT_FALSE(NeedsRightToLeft(u"hello", nullptr));
    Zel0ConfigEngine(kConfigRightToLeft, 0);
}

} // namespace
