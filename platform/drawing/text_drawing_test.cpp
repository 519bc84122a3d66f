/*
 * Checks measuring and drawing of text by drawing on small canvases and comparing the pictures or
 * the bounds of what was drawn. Most expectations are worked out from sizes measured in the same
 * run, not from fixed pixel counts, so they lean on measuring and drawing to agree. The fixture
 * keeps a font selected for the length of a test; tests outside it set up a canvas of their own.
 * Further tests cover smooth text through the Gdip functions, and drawing from several threads at
 * once.
 */
#include "platform/drawing/smooth_text.h"
#include "platform/drawing/test_canvas.h"
#include "platform/drawing/text_drawing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <string>
#include <vector>

namespace {

// The height is negated because a negative lfHeight asks for a letter size instead of a line
// height. The record starts zeroed and copy writes 31 units at most without a terminator, so the
// name still ends in a zero.
LOGFONTW Record(int size, int quality = DEFAULT_QUALITY) {
    LOGFONTW record{};
    record.lfHeight = -size;
    record.lfQuality = static_cast<BYTE>(quality);
    std::u16string(u"DejaVu Sans").copy(record.lfFaceName, LF_FACESIZE - 1);
    return record;
}

// Where something was drawn; right and bottom outside.
RECT Ink(const TestCanvas& canvas, int width) {
    // The picture has a line break after each row, so a row takes width + 1 characters: at a width
    // of 200, index 405 is x 3 in row 2. The width must be that of the canvas, or the places come
    // out wrong.
    const std::string picture = canvas.Picture();
    // Start values that any mark replaces. An empty canvas gives them back unchanged, with right
    // at -1.
    RECT ink{10000, 10000, -1, -1};
    for (size_t i = 0; i < picture.size(); ++i) {
        if (picture[i] != '.' && picture[i] != '\n') {
            const auto x = static_cast<int>(i) % (width + 1), y = static_cast<int>(i) / (width + 1);
            ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                   std::max(ink.bottom, y + 1)};
        }
    }
    return ink;
}

class DrawnText : public testing::Test {
protected:
    void SetUp() override { before_ = SelectObject(canvas.context, font); }
    // Puts the former object back first, so the font is no longer selected when it is deleted.
    void TearDown() override {
        SelectObject(canvas.context, before_);
        DeleteObject(font);
    }
    // Starts the box away from the origin, so a result that forgot to add left or top would show.
    // Every measurement also checks that the returned height matches the box and that left and top
    // stay as they were.
    SIZE Measure(const std::u16string& text, int width, UINT flags) {
        RECT box{7, 9, 7 + width, 9};
        const int height = DrawTextW(canvas.context, text.c_str(), -1, &box, flags | DT_CALCRECT);
        EXPECT_EQ(height, box.bottom - box.top);
        EXPECT_EQ(box.left, 7);
        EXPECT_EQ(box.top, 9);
        return {box.right - box.left, box.bottom - box.top};
    }
    // Passes the real length, since GetTextExtentPoint32W refuses a negative one.
    SIZE Extent(const std::u16string& text) {
        SIZE size{};
        EXPECT_TRUE(
            GetTextExtentPoint32W(canvas.context, text.c_str(), static_cast<int>(text.size()), &size));
        return size;
    }

    TestCanvas canvas{200, 80, 24};
    // Must stay above the font: members are initialised in this order, and the font is made from
    // the record. The 200 of the canvas is the width the tests hand to Ink.
    const LOGFONTW record = Record(13);
    HFONT font = CreateFontIndirectW(&record);

private:
    HGDIOBJ before_ = nullptr;
};

} // namespace

TEST_F(DrawnText, MeasuresLinesAndWords) {
    const SIZE word = Extent(u"panorama"), blank = Extent(u" ");
    TEXTMETRICW metrics;
    ASSERT_TRUE(GetTextMetricsW(canvas.context, &metrics));
    EXPECT_EQ(word.cy, metrics.tmHeight);
    EXPECT_GE(metrics.tmHeight, 13);

    const std::u16string text = u"panorama of a lake";
    const SIZE narrowest = Measure(text, 1, DT_WORDBREAK);
    EXPECT_EQ(narrowest.cx, word.cx) << "a width of 1 gives the widest word";
    // No two words fit in a width of 1, so each of the four gets a line of its own.
    EXPECT_EQ(narrowest.cy, 4 * word.cy);
    EXPECT_EQ(Measure(text, 32767, DT_WORDBREAK).cx, Extent(text).cx);
    EXPECT_EQ(Measure(text, 1, DT_SINGLELINE).cx, Extent(text).cx);
    // A carriage return with a line feed is one break, not two, which makes three lines here. With
    // DT_SINGLELINE the breaks start no new line.
    EXPECT_EQ(Measure(u"a\r\nb\nc", 100, 0).cy, 3 * word.cy);
    EXPECT_EQ(Measure(u"a\r\nb\nc", 100, DT_SINGLELINE).cy, word.cy);
    EXPECT_EQ(Measure(u"", 100, DT_WORDBREAK).cx, 0);
    // The "a" ends before the first tab stop, so "b" begins exactly at eight average letters.
    EXPECT_EQ(Measure(u"a\tb", 100, DT_EXPANDTABS).cx, 8 * metrics.tmAveCharWidth + Extent(u"b").cx);
    EXPECT_GT(blank.cx, 0);
    const std::u16string wide = u"全景照片";
    // Lines may break between these letters without a blank, so the widest line is narrower than
    // the text. DT_NOFULLWIDTHCHARBREAK keeps them together as one word.
    EXPECT_LT(Measure(wide, 1, DT_WORDBREAK).cx, Extent(wide).cx);
    EXPECT_EQ(Measure(wide, 1, DT_WORDBREAK | DT_NOFULLWIDTHCHARBREAK).cx, Extent(wide).cx);
}

TEST_F(DrawnText, WrapsTheSameInTheWidthThatWasMeasured) {
    const std::u16string words[] = {u"Wave",       u"fjord",  u"Taj", u"of",
                                    u"mountains,", u"AVATAR", u"ff",  u"über"};
    std::u16string text;
    for (size_t i = 0; i < 40; ++i) {
        // Mixes the order of the words. The first part gives 0 to 7 and the second 0 to 2, so
        // their exclusive or stays within the eight words: i = 4 gives 4 ^ 1 = 5, "AVATAR".
        text += words[i * 5 % 8 ^ i % 3] + u" ";
    }
    for (int width = 100; width < 400; ++width) {
        const SIZE first = Measure(text, width, DT_WORDBREAK);
        EXPECT_LE(first.cx, width);
        // Feeds the measured width back in, as callers do that size a box and then draw. If
        // rounding lost a fraction of a pixel, the widest line would break again and the text
        // would grow by a line.
        const SIZE again = Measure(text, first.cx, DT_WORDBREAK);
        EXPECT_EQ(again.cx, first.cx) << width;
        EXPECT_EQ(again.cy, first.cy) << width;
    }
}

TEST_F(DrawnText, PlacesTextInItsRectangle) {
    // Without a background only the letters can leave marks for Ink to find.
    SetBkMode(canvas.context, TRANSPARENT);
    const std::u16string text = u"Hill";
    const SIZE size = Extent(text);
    // The expected corner of the text box for each flag. The rectangle below is 160 by 60 and
    // starts at 20, 10, hence right 180 and bottom 70.
    const struct {
        UINT flags;
        int left, top;
    } cases[] = {{DT_LEFT, 20, 10},
                 {DT_RIGHT, 180 - size.cx, 10},
                 {DT_CENTER, 20 + (160 - size.cx) / 2, 10},
                 {DT_SINGLELINE | DT_BOTTOM, 20, 70 - size.cy},
                 {DT_SINGLELINE | DT_VCENTER, 20, 10 + (60 - size.cy) / 2}};
    RECT first{};
    for (const auto& expected : cases) {
        canvas.Clear(RGB(255, 255, 255));
        RECT box{20, 10, 180, 70};
        DrawTextW(canvas.context, text.c_str(), -1, &box, expected.flags);
        const RECT ink = Ink(canvas, 200);
        // The first case, DT_LEFT, records how far the ink lies from the corner of its text box;
        // the cases after it must show the same offset from theirs. So it has to stay first in the
        // table. A right edge of 0 means nothing is recorded yet.
        if (first.right == 0) {
            first = {ink.left - 20, ink.top - 10, ink.right - 20, ink.bottom - 10};
            EXPECT_GE(first.left, 0);
            // One pixel of overhang is allowed, as a stroke may reach past the measured width.
            EXPECT_LE(first.right, size.cx + 1);
            EXPECT_LE(first.bottom, size.cy);
        }
        EXPECT_EQ(ink.left, expected.left + first.left) << expected.flags;
        EXPECT_EQ(ink.top, expected.top + first.top) << expected.flags;
    }
}

TEST_F(DrawnText, UnderlinesMnemonicsUnlessToldNotTo) {
    // A single & is a mark and takes no room, while && stands for one & that is shown. With
    // DT_NOPREFIX both are measured as written.
    EXPECT_EQ(Measure(u"&Save && go", 500, 0).cx, Extent(u"Save & go").cx);
    EXPECT_EQ(Measure(u"&Save && go", 500, DT_NOPREFIX).cx, Extent(u"&Save && go").cx);
    SetBkMode(canvas.context, TRANSPARENT);
    RECT box{0, 0, 200, 80};
    DrawTextW(canvas.context, u"Save", -1, &box, DT_LEFT);
    const RECT plain = Ink(canvas, 200);
    // Drawn over the first text without clearing. The letters fall on the same pixels, so ink
    // further down can only be the underline.
    DrawTextW(canvas.context, u"&Save", -1, &box, DT_LEFT);
    EXPECT_GT(Ink(canvas, 200).bottom, plain.bottom);
}

TEST_F(DrawnText, ShortensWhatDoesNotFit) {
    const std::u16string path = u"/pictures/summer/lake.jpg";
    // Just wide enough for the shortened path, so the full one must lose its middle.
    const int room = Extent(u"/pict.../lake.jpg").cx;
    SetBkMode(canvas.context, TRANSPARENT);
    const struct {
        UINT flags;
        const char16_t* shown;
    } cases[] = {{DT_PATH_ELLIPSIS, u"/pict.../lake.jpg"}, {DT_END_ELLIPSIS, u"/pictures/su..."}};
    for (const auto& expected : cases) {
        canvas.Clear(RGB(255, 255, 255));
        RECT box{0, 0, room, 20};
        DrawTextW(canvas.context, path.c_str(), -1, &box, DT_SINGLELINE | expected.flags);
        const std::string drawn = canvas.Picture();
        canvas.Clear(RGB(255, 255, 255));
        // Draws the expected text without trimming into the same box. Equal pictures show that the
        // dots and the letters kept are the same and in the same places.
        DrawTextW(canvas.context, expected.shown, -1, &box, DT_SINGLELINE);
        EXPECT_EQ(drawn, canvas.Picture());
    }
}

TEST_F(DrawnText, FillsItsBackgroundWhenOpaque) {
    SetBkColor(canvas.context, RGB(0, 255, 0));
    SetTextColor(canvas.context, RGB(0, 0, 0));
    TextOutW(canvas.context, 5, 5, u"x", 1);
    const SIZE size = Extent(u"x");
    // The first and last pixel of the measured box are filled and the column after it is not: a
    // letter 8 wide at 5 fills columns 5 to 12 and leaves 13 white.
    EXPECT_EQ(GetPixel(canvas.context, 5, 5), RGB(0, 255, 0));
    EXPECT_EQ(GetPixel(canvas.context, 5 + size.cx - 1, 5 + size.cy - 1), RGB(0, 255, 0));
    EXPECT_EQ(GetPixel(canvas.context, 5 + size.cx, 5), RGB(255, 255, 255));
    canvas.Clear(RGB(255, 255, 255));
    SetBkMode(canvas.context, TRANSPARENT);
    // The second letter starts 50 pixels after the first. An "I" stands on the baseline with
    // nothing below, so with the baseline at 40 the last row of ink is 39, and Ink gives the edge
    // after it.
    const int distances[] = {50, 20};
    SetTextAlign(canvas.context, TA_BASELINE);
    ExtTextOutW(canvas.context, 0, 40, 0, nullptr, u"II", 2, distances);
    const RECT ink = Ink(canvas, 200);
    EXPECT_EQ(ink.bottom, 40);
    EXPECT_GT(ink.right, 50);
}

// Charts often count upwards. There fonts turn the other way round, and the text stays where it was.
TEST(TurnedText, ReadsTheSameWhereYGrowsUpwards) {
    TestCanvas canvas(60, 80, 24);
    SetBkMode(canvas.context, TRANSPARENT);
    SetMapMode(canvas.context, MM_ANISOTROPIC);
    // With upwards at -1 the window's height is negative and y is mirrored. The text then goes to
    // y = -60, which lands on the same pixel row 60 as y = 60 does without mirroring.
    const auto draw = [&](int upwards, int escapement) {
        canvas.Clear(RGB(255, 255, 255));
        SetWindowExtEx(canvas.context, 60, upwards * 80, nullptr);
        SetViewportExtEx(canvas.context, 60, 80, nullptr);
        LOGFONTW record = Record(13);
        record.lfEscapement = escapement;
        const HFONT font = CreateFontIndirectW(&record);
        const HGDIOBJ before = SelectObject(canvas.context, font);
        TextOutW(canvas.context, 30, upwards * 60, u"Lake", 4);
        SelectObject(canvas.context, before);
        DeleteObject(font);
        return canvas.Picture();
    };
    // 2700 under the mirrored mapping is a turn of 270 degrees clockwise, and 900 without it one
    // of 90 anticlockwise: the same direction.
    EXPECT_EQ(draw(-1, 2700), draw(1, 900));
    // Looks at whichever picture was drawn last; the two are equal by now. The text starts at row
    // 60, so ink above row 40 means it runs up.
    EXPECT_LT(Ink(canvas, 60).top, 40) << "it reads upwards";
}

TEST_F(DrawnText, ScalesDistancesAlongTheLine) {
    SetBkMode(canvas.context, TRANSPARENT);
    SetMapMode(canvas.context, MM_ANISOTROPIC);
    SetWindowExtEx(canvas.context, 100, 200, nullptr); // a unit is two pixels across and one down
    SetViewportExtEx(canvas.context, 200, 200, nullptr);
    const int distances[] = {50, 20};
    ExtTextOutW(canvas.context, 0, 40, 0, nullptr, u"II", 2, distances);
    // At two pixels a unit the second letter starts at 100. Had the distance been taken as pixels,
    // it would start at 50 and the ink would end well before 100.
    EXPECT_GT(Ink(canvas, 200).right, 100);
}

TEST_F(DrawnText, HardEdgesOnlyWhenAsked) {
    SetBkMode(canvas.context, TRANSPARENT);
    TextOutW(canvas.context, 5, 5, u"Sage", 4);
    // Smooth edges appear as '+' in the picture, and text with hard edges must have none. The
    // search for '#' further down makes sure that something was drawn, as an empty picture has no
    // '+' either.
    EXPECT_NE(canvas.Picture().find('+'), std::string::npos);
    canvas.Clear(RGB(255, 255, 255));
    const LOGFONTW hard = Record(13, NONANTIALIASED_QUALITY);
    const HFONT font = CreateFontIndirectW(&hard);
    const HGDIOBJ before = SelectObject(canvas.context, font);
    TextOutW(canvas.context, 5, 5, u"Sage", 4);
    EXPECT_EQ(canvas.Picture().find('+'), std::string::npos);
    EXPECT_NE(canvas.Picture().find('#'), std::string::npos);
    SelectObject(canvas.context, before);
    DeleteObject(font);
}

TEST(LetterTypes, TellTheReadingDirection) {
    WORD types[4];
    ASSERT_TRUE(GetStringTypeExW(LOCALE_SYSTEM_DEFAULT, CT_CTYPE2, u"a\u05D0\u0627 ", 4, types));
    EXPECT_EQ(types[0], C2_LEFTTORIGHT);
    EXPECT_EQ(types[1], C2_RIGHTTOLEFT);
    EXPECT_EQ(types[2], C2_RIGHTTOLEFT);
    // Only rules out right-to-left for the blank and leaves open which other number it gets.
    EXPECT_NE(types[3], C2_RIGHTTOLEFT);
}

// The way the skin measures and draws: a mask of the measured size, width rounded up and one row more.
TEST(SmoothText, IsWholeInTheBoxThatWasMeasured) {
    TestCanvas canvas(300, 60, 24);
    GpGraphics* graphics;
    ASSERT_EQ(GdipCreateFromHDC(canvas.context, &graphics), Ok);
    GpSolidFill* brush;
    ASSERT_EQ(GdipCreateSolidFill(0xFF000000, &brush), Ok);
    const std::u16string texts[] = {u"Stitch", u"Wave of light", u"jAVATAR of", u"Ä&bc"};
    // Both hints and all sizes from 9 to 23 are tried, since rounding may fail at one size and
    // pass at the next.
    for (const int hint : {TextRenderingHintAntiAliasGridFit, TextRenderingHintAntiAlias}) {
        GdipSetTextRenderingHint(graphics, hint);
        for (int size = 9; size < 24; ++size) {
            const LOGFONTW record = Record(size);
            GpFont* font;
            ASSERT_EQ(GdipCreateFontFromLogfontW(canvas.context, &record, &font), Ok);
            for (const std::u16string& text : texts) {
                GpStringFormat* format;
                GdipCreateStringFormat(StringFormatFlagsLineLimit, 0, &format);
                GdipSetStringFormatHotkeyPrefix(format, HotkeyPrefixShow);
                // Wide enough that no text here needs to wrap; the lines are counted to be sure.
                const GpRectF limit{0, 0, 32767, 0};
                GpRectF box;
                int lines;
                ASSERT_EQ(GdipMeasureString(graphics, text.c_str(), -1, font, &limit, format, &box, nullptr,
                                            &lines),
                          Ok);
                EXPECT_EQ(lines, 1);
                // Width 41.2 becomes 42, and a height of 17 or 17.4 becomes 18. Measured again in
                // this room, the text must stay on one line and keep exactly its width.
                const GpRectF room{0, 0, std::ceil(box.Width), std::floor(box.Height + 1)};
                GpRectF again;
                GdipMeasureString(graphics, text.c_str(), -1, font, &room, format, &again, nullptr, &lines);
                EXPECT_EQ(lines, 1);
                EXPECT_EQ(again.Width, box.Width);
                canvas.Clear(RGB(255, 255, 255));
                EXPECT_EQ(GdipDrawString(graphics, text.c_str(), -1, font, &room, format, brush), Ok);
                const RECT ink = Ink(canvas, 300);
                EXPECT_LE(ink.right, room.Width) << size;
                EXPECT_LE(ink.bottom, room.Height) << size;
                // The upper limits alone would also pass for an empty or badly cut text, so the
                // ink has to fill more than half of the room.
                EXPECT_GT(ink.right, room.Width / 2) << size;
                GdipDeleteStringFormat(format);
            }
            GdipDeleteFont(font);
        }
    }
    EXPECT_EQ(GdipDeleteBrush(brush), Ok);
    EXPECT_EQ(GdipDeleteGraphics(graphics), Ok);
    EXPECT_EQ(GdipCreateFromHDC(nullptr, &graphics), InvalidParameter);
}

// In lines that run downwards the stroke of "one" still lies, and a Latin bar lies down.
TEST(SmoothText, KeepsEastAsianLettersUpright) {
    TestCanvas canvas(60, 60, 24);
    GpGraphics* graphics;
    ASSERT_EQ(GdipCreateFromHDC(canvas.context, &graphics), Ok);
    GpSolidFill* brush;
    GdipCreateSolidFill(0xFF000000, &brush);
    GpFontFamily* family;
    GdipCreateFontFamilyFromName(u"Noto Sans CJK JP", nullptr, &family);
    GpFont* font;
    GdipCreateFont(family, 40, 0, UnitPixel, &font);
    GpStringFormat* format;
    GdipCreateStringFormat(StringFormatFlagsDirectionVertical, 0, &format);
    const GpRectF room{0, 0, 60, 60};
    // U+4E00 is one level stroke and stays wide only if it is not turned with the line. The bar is
    // upright by nature and becomes wide only if it is turned. So one check, more than three times
    // as wide as high, covers both.
    for (const char16_t* letter : {u"\u4E00", u"|"}) {
        canvas.Clear(RGB(255, 255, 255));
        EXPECT_EQ(GdipDrawString(graphics, letter, 1, font, &room, format, brush), Ok);
        const RECT ink = Ink(canvas, 60);
        EXPECT_GT(ink.right - ink.left, 3 * (ink.bottom - ink.top)) << int(*letter);
    }
    GdipDeleteStringFormat(format);
    GdipDeleteFont(font);
    GdipDeleteFontFamily(family);
    GdipDeleteBrush(brush);
    GdipDeleteGraphics(graphics);
}

TEST(TextInThreads, LooksTheSame) {
    // Each call has its own canvas and font, so the threads share only what the library itself
    // keeps.
    const auto draw = [] {
        TestCanvas canvas(120, 20, 24);
        const LOGFONTW record = Record(13);
        const HFONT font = CreateFontIndirectW(&record);
        const HGDIOBJ before = SelectObject(canvas.context, font);
        RECT box{0, 0, 120, 20};
        // Drawing the same text repeatedly changes nothing in the picture but gives the threads
        // time to overlap.
        for (int i = 0; i < 50; ++i) {
            DrawTextW(canvas.context, u"Lake & hills", -1, &box, DT_SINGLELINE | DT_NOPREFIX | DT_CENTER);
        }
        SelectObject(canvas.context, before);
        DeleteObject(font);
        return canvas.Picture();
    };
    // Drawn before any thread starts, as the measure for the others.
    const std::string expected = draw();
    std::vector<std::future<std::string>> others;
    for (int i = 0; i < 6; ++i) {
        // std::launch::async is needed here: the default policy may put the work off until get,
        // and then the drawings would run one after another.
        others.push_back(std::async(std::launch::async, draw));
    }
    for (auto& other : others) {
        EXPECT_EQ(other.get(), expected);
    }
}
