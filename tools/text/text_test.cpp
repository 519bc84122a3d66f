/*
 * Tests the text tool from line breaks and font choice up to layers, shadows and undo. A Lettering
 * holds the parameters together with the heap block of its text. The TextTool fixture shows a
 * white picture of 300 by 200 and applies a Lettering in one of two ways: Set through the control,
 * at the last click, or Place through the tool, at the origin in the parameters. Results are
 * mostly read back as the bounds of pure red or blue pixels. The last lines add the tool to the
 * random sequence.
 */
#include "platform/system/font_files.h"
#include "tools/base/picture_edit.h"
#include "tools/test_moves.h"
#include "tools/text/text_lines.h"

namespace {

using namespace tools;

// Red, 20 pixels, always recorded.
struct Lettering : TextToolParams {
    // The block has one unit more than the text, because TextOf leaves out a block's last unit;
    // without it the last letter would be lost. record.text is the handle of this block, so the
    // Lettering must live while it is being applied.
    explicit Lettering(std::u16string_view text) : TextToolParams{}, block((text.size() + 1) * 2) {
        text.copy(block.As<char16_t>(), text.size());
        fonts.table[0] = {u"Sans", u"dejavusans.TTF", 0};
        fonts.table[1] = {u"Serif", u"DejaVuSerif.ttf", 0};
        // Listed so that a test can show that this face name is not looked up.
        fonts.table[2] = {u"Untitled", u"untitled.ttf", 0};
        SetFace(u"Sans");
        record.text = block.Handle();
        record.textLength = static_cast<int32_t>(text.size());
        record.color = RGB(255, 0, 0);
        record.size = 20;
        record.alignment = kTextLeft;
        undoMode = TextUndoMode::kAlways;
    }
    void SetFace(std::u16string_view name) {
        // At most 31 units are copied, which leaves room for the zero in the 32 of lfFaceName.
        record.font.lfFaceName[name.copy(record.font.lfFaceName, 31)] = 0;
    }
    // A softness of 0 or 1 keeps the shadow sharp, so that its pixels are pure blue and BoundsOf
    // can find them.
    void SetShadow(POINT offset, int32_t softness) {
        record.hasShadow = 1, record.shadowOpacity = 100, record.shadowColor = RGB(0, 0, 255);
        record.shadowX = offset.x, record.shadowY = offset.y, record.shadowSoftness = softness;
    }

    HeapBlock block;
};

TEST(TextLines, BreakAtWordsOrElseAtLetters) {
    // Ink that just touches 50 already breaks, so four letters of 10 fit on a line. "W" is wider
    // than a whole line: one break goes before it and one after.
    const std::pair<std::u32string, std::u32string> cases[] = {
        {U"ab cde", U"ab \rcde"},        {U"abcdefghij", U"abcd\refgh\rij"}, {U"aWb", U"a\rW\rb"},
        {U"abc\r\nabc", U"abc\r\nabc"},  {U"abcd ef", U"abcd \ref"},         {U"abcd \ref", U"abcd \ref"},
        {U"a b\rcdefg", U"a b\rcdef\rg"}};
    for (const auto& [text, wrapped] : cases)
        EXPECT_EQ(Wrapped(text, 50,
                          [](char32_t letter) {
                              const double width = letter == U'W' ? 70 : 10;
                              return LetterWidth{width, width};
                          }),
                  wrapped);
}

TEST(TextLines, TakeNoMoreThanTheBlockHolds) {
    // Four units and the spare one; the stated length of 1000 must be cut to 4.
    Lettering text(u"a\U0001F600b");
    text.record.textLength = 1000;
    EXPECT_EQ(TextOf(text.record), U"a\U0001F600b");
}

TEST(TextFonts, AreChosenByFaceScriptAndCharacterSet) {
    struct Case {
        std::u16string face, fallback;
        BYTE characterSet;
        std::u32string text;
        std::u16string file;
    };
    // U+00E4 is Latin and keeps its font. U+0416 goes to the fallback under character set 0 but
    // stays with "Sans" under 204, which is not in the western list. An unlisted fallback ends at
    // the plain file, not back at "Sans".
    const Case cases[] = {{u"Sans", u"DejaVuSerif.ttf", 0, U"\u00E4", u"dejavusans.TTF"},
                          {u"Sans", u"DejaVuSerif.ttf", 0, U"\u0416", u"DejaVuSerif.ttf"},
                          {u"Sans", u"DejaVuSerif.ttf", 204, U"\u0416", u"dejavusans.TTF"},
                          {u"Other", u"DejaVuSerif.ttf", 204, U"\u0416", u"DejaVuSerif.ttf"},
                          {u"Sans", u"unlisted.ttf", 0, U"\u0416", u"arial.ttf"},
                          {u"Untitled", u"", 0, U"a", u"arial.ttf"}};
    for (const Case& some : cases) {
        Lettering text(u"");
        text.SetFace(some.face);
        some.fallback.copy(text.fonts.fallbackFile, 259);
        text.record.font.lfCharSet = some.characterSet;
        EXPECT_EQ(ChooseFont(text.fonts, text.record.font, some.text).fileName, some.file);
    }
    // The name is found although its case differs from that of the file.
    EXPECT_TRUE(FindFontFile(u"dejavusans.TTF").ends_with("/DejaVuSans.ttf"));
    EXPECT_NE(FindFontFile(u"../../../../etc/passwd").find("fonts/"), std::string::npos);
}

class TextTool : public ToolsTest {
protected:
    TextTool() {
        OpenView(400, 300);
        Show(NewTestPicture(300, 200, Plain(0xFFFFFF)));
        tool = UseTool(kClassTextTool);
    }

    // Run takes an untyped pointer, so the cast makes sure that it points to the parameters.
    void Set(Lettering& text) {
        Run(kImageControlApply, kClassTextTool, static_cast<TextToolParams*>(&text));
    }
    bool Place(Lettering& text) {
        return Send(tool, kOperApply, control, static_cast<TextToolParams*>(&text));
    }

    // Of the pixels in a band of rows that have exactly this colour.
    RECT BoundsOf(uint32_t color, int top = 0, int bottom = 200) const {
        const std::vector<uint32_t> pixels = ComposedPixels(picture);
        RECT bounds = {};
        for (int i = top * 300; i < bottom * 300; i++)
            if (pixels[i] == color)
                bounds = Unite(bounds, RectAt({i % 300, i / 300}, {1, 1}));
        return bounds;
    }

    ZelObject tool = nullptr;
};

TEST_F(TextTool, PlacesATextWhereTheClickWas) {
    SelectRect(picture, {10, 10, 60, 60});
    // Leaves a floating layer over the selection. Setting the text must put that down and drop the
    // selection, and the one step must bring both back.
    PictureEdit lifting(Site::OfControl(control));
    lifting.LiftSelection(1);
    lifting.Leave();
    const PictureState before = State();
    Lettering text(u"HH");

    Click(100, 50);
    Set(text);

    EXPECT_TRUE(IsTextLayer(LayerAt(2)) && PropertyOf(LayerAt(2), kLayerCoverageLock));
    EXPECT_FALSE(Send(picture, kPictureGetSelection) || zelLayerGetFloat(LayerAt(1), nullptr));
    // The tool writes the width into the caller's record: 300 - 100, from the click to the
    // picture's edge.
    EXPECT_EQ(text.record.wrapWidth, 200);
    const RECT letters = BoundsOf(0xFF0000);
    EXPECT_NEAR(letters.left, 108, 1); // after a space
    EXPECT_NEAR(letters.right, 134, 1);
    // "H" stands on the baseline, which lies 19 rows below the click at this size.
    EXPECT_EQ(letters.bottom, 69);
    ExpectOneStepSince(before);
}

TEST_F(TextTool, KeepsTheLettersInPlaceWhenTheShadowChanges) {
    Lettering text(u"HH");
    Click(100, 50);
    Set(text);
    const RECT letters = BoundsOf(0xFF0000);
    SetPropertyOf(LayerAt(2), kLayerMergeMark, 1);
    // The first offset moves the layer's corner, the second does not; the letters must stay put in
    // both. At 40 pixels the shadow is clear of the letters, which are about 26 wide, so none of
    // it is hidden.
    for (POINT offset : {POINT{-40, -4}, POINT{40, 3}}) {
        const PictureState before = State();
        text.SetShadow(offset, 0);
        Set(text);
        EXPECT_TRUE(AreEqual(BoundsOf(0xFF0000), letters));
        EXPECT_TRUE(AreEqual(BoundsOf(0x0000FF), Moved(letters, offset.x, offset.y)));
        EXPECT_TRUE(PropertyOf(LayerAt(2), kLayerMergeMark) && !LayerAt(3));
        ExpectOneStepSince(before);
    }
    // No part of these letters fills a box of 8 by 8, so the blur leaves no pixel at full blue.
    text.SetShadow({40, 3}, 8);
    Set(text);
    EXPECT_TRUE(IsEmpty(BoundsOf(0x0000FF)));
}

TEST_F(TextTool, AlignsAndWrapsLines) {
    // The wrap width is 300 - 220 = 80, which holds five letters and leaves one for the second
    // line. Four letters of about 15 pixels make 60: the whole shift on the right, half of it when
    // centred.
    for (auto [alignment, shift] : {std::pair{kTextLeft, 0}, {kTextCentred, 30}, {kTextRight, 60}}) {
        Lettering text(u"HHHHHH");
        text.record.alignment = alignment;
        text.record.wraps = 1;
        text.origin = {220, 700}; // below the picture
        ASSERT_TRUE(Place(text));
        // Each band of 24 rows holds one line. Comparing the two lines makes the result
        // independent of where the layer lies.
        EXPECT_NEAR(BoundsOf(0xFF0000, 24, 48).left - BoundsOf(0xFF0000, 0, 24).left, shift, 1);
        Undo();
    }
}

TEST_F(TextTool, ShowsAllOfTheLettersAndTheirShadow) {
    const auto heightOf = [&](std::u16string_view letters) {
        Lettering text(letters);
        text.record.size = 60;
        text.record.font.lfWeight = FW_BOLD;
        text.origin = {0, 50};
        EXPECT_TRUE(Place(text));
        const int32_t height = HeightOf(BoundsOf(0xFF0000));
        Undo();
        return height;
    };
    // Fails if the upper accent is cut off at the top of the layer, the room that inkAbove
    // provides.
    EXPECT_GT(heightOf(u"\u1EA4"), heightOf(u"\u00C2") + 5) << "two accents, one above the other";

    // The lines break after spaces. Those must neither widen the layer past the picture's edge nor
    // push the letters away from it.
    Lettering wide(u"HHHH HHHHH HHHHHH HHHHHHH");
    wide.record.wraps = 1;
    wide.record.alignment = kTextRight;
    wide.origin = {150, 0};
    ASSERT_TRUE(Place(wide));
    EXPECT_LE(BoundsOf(0xFF0000).right, 300);
    EXPECT_LE(RectOf(LayerAt(2)).right, 300);
    Undo();

    Lettering soft(u"HH");
    soft.SetShadow({0, 0}, 41);
    soft.origin = {100, 100};
    ASSERT_TRUE(Place(soft));
    const RECT rect = RectOf(LayerAt(2));
    const std::vector<uint8_t> mask = PixelsOf(MaskOf(LayerAt(2)), rect);
    // The blur must fade out inside the layer; a bright first row would mean that it was cut off.
    EXPECT_LT(*std::max_element(mask.begin(), mask.begin() + WidthOf(rect)), 8) << "in the first row";
}

TEST_F(TextTool, RecordsAsTheModeSays) {
    Lettering text(u"a");
    text.undoMode = TextUndoMode::kNever;
    Place(text);
    // Without a step the picture must still count as modified.
    EXPECT_TRUE(LayerAt(2) && Send(picture, kPictureIsModified) && StepsDone() == 0);
    text.undoMode = TextUndoMode::kNewTextOnly;
    Place(text);
    const PictureState before = State();
    text.record.font.lfWeight = FW_BOLD;
    // The current layer is text by now, so this changes it, and in this mode a change adds no step
    // to the one of the new text.
    Set(text);
    EXPECT_NE(State(), before);
    EXPECT_EQ(StepsDone(), 1);
}

TEST_F(TextTool, ChangesNothingWhenThereIsNothingToSet) {
    const PictureState before = State();
    Lettering empty(u""), text(u"abc");
    // Through the control an empty text leaves the picture alone, while Place further down makes a
    // layer of it.
    Set(empty);
    // Load refuses all of these: not above 0, beyond 16384, or NaN, which fails every comparison.
    for (double size : {0.0, -3.0, 1e9, std::nan("")}) {
        text.record.size = size;
        EXPECT_FALSE(Place(text));
    }
    text.record.size = 20;
    // Clamped to 60000 each way, these offsets still ask for a layer larger than can be made.
    text.SetShadow({INT32_MIN, INT32_MAX}, 0);
    EXPECT_FALSE(Place(text));
    EXPECT_EQ(State(), before);
    EXPECT_TRUE(Place(empty));
    Send(picture, kPictureSetDepth, kPixel48);
    EXPECT_FALSE(Place(empty));
}

// Registered while the program starts, before any test runs. Moves() creates its list on first
// use, so the order in which test files are initialised does not matter.
const AddMoves moves({[](RandomSequence& test) {
    Lettering text(test.Between(0, 1) ? u"One two\rthree" : u"Four");
    text.record.wraps = test.Between(0, 1);
    if (test.Between(0, 1))
        text.SetShadow({test.Between(-5, 5), test.Between(-5, 5)}, test.Between(0, 6));
    test.UseTool(kClassTextTool);
    // The text takes its place from the mouse, so this comes before the apply. If an earlier move
    // left a text layer current, that one is set anew instead.
    test.DragSomewhere();
    test.Run(kImageControlApply, kClassTextTool, static_cast<TextToolParams*>(&text));
}});

} // namespace
