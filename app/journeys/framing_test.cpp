// A frame, texts and a caption, from the first visit of the frame page to the saved file.
#include "app/journeys/harness/frame_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/shell/base/settings.h"
#include "app/shell/windows/elements.h"
#include "platform/rects.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "skin/controls/plus/fields.h"

#include <QColorDialog>

namespace {

constexpr SIZE kSphere = {2048, 1024};
constexpr int kMargin = 78, kLowerMargin = 157;
// 2048 + 2 · 78 = 2204 wide and 1024 + 78 + 157 = 1259 high; the lower margin is the broader one.
constexpr SIZE kFramed = {kSphere.cx + 2 * kMargin, kSphere.cy + kMargin + kLowerMargin};
// Halfway across the left margin, at x = 39, where neither the picture nor a text in the lower
// margin gets in the way.
constexpr POINT kOnFrame = {kMargin / 2, 500};
constexpr int kBlack = 3, kSand = 5;
// Red is in the highest byte, as ScreenColorAt returns it; the colour dialog below counts the
// other way round.
constexpr uint32_t kSandColor = 0xB4A783, kRed = 0xFF0000;

CResultDoc& Document() {
    return ThePanorama().ResultDoc();
}

// The pixels are taken before the change runs, or a quick redraw would be missed. Fit only for
// changes that can be seen: one that leaves the pixels alike never ends the wait.
void ExpectTextToFollow(const char* what, const std::function<void()>& change) {
    const std::string before = ShownPixels("imgc_text");
    change();
    WaitFor(what, [&] { return ShownPixels("imgc_text") != before; });
}

// The share of a part of the file that has about that colour.
double ShareOf(const DecodedPicture& file, const RECT& part, uint32_t color) {
    constexpr int kTolerance = 24;
    int count = 0;
    for (int y = part.top; y < part.bottom; y++) {
        for (int x = part.left; x < part.right; x++) {
            // Rows follow each other without padding, three bytes to a pixel. The part has to lie
            // inside the file, as nothing here checks it.
            const uint8_t* pixel = &file.rgb[(size_t{1} * y * file.width + x) * 3];
            count += std::ranges::all_of(std::array{0, 1, 2}, [&](int i) {
                // The shifts are 16, 8 and 0, so 0xB4A783 is compared as 180, 167 and 131. Each
                // channel may be off by up to 23, which leaves room for the losses of JPEG.
                return std::abs(pixel[i] - static_cast<uint8_t>(color >> (16 - 8 * i))) < kTolerance;
            });
        }
    }
    // If all pixels match, the product of both sides is divided by each in turn, which gives
    // exactly 1, so tests may compare with 1. An empty part would divide zero by zero.
    return 1.0 * count / WidthOf(part) / HeightOf(part);
}

class Framing : public Journey {
protected:
    // Leads from the start to the frame page and runs the script there. The sphere is drawn 1024
    // wide and stretched by 2 to the width of kSphere, before the program starts and looks for it.
    void OnFramePage(const std::function<void()>& script) {
        InOwnProcess([&] { DrawSphere(Pictures("sphere.jpg"), {kSphere.cx / 2, kSphere.cy}, 2); });
        Start({}, [&] {
            DismissSplash();
            OpenPicture(Pictures("sphere.jpg"));
            // A picture opened from a file was not stitched here, so there is no album to go back
            // to and nothing to tune.
            EXPECT_FALSE(IsEnabled("butn_back") || IsEnabled("butn_finetune"));
            // Taken before the frame page is opened, since opening it already puts a frame around
            // the picture.
            bare = ShownPixels();
            OpenFramePage();
            script();
        });
    }

    // Adds a text and changes one trait after another, waiting each time until the picture
    // follows, so that no change can hide behind the next. The caller must have chosen the sand
    // frame, as the corner is compared with it. Ends on the frame page with the text as item 1,
    // after the placeholder.
    static void StyleNewText() {
        Click("butn_text");
        WaitForTextDialog();
        ExpectTextToFollow("the words", [] { Type("Hügel 山"); });
        // The picture may already change at the first letter, so the whole text is waited for
        // apart.
        WaitFor("all letters", [] { return TextAt(1).text == u"Hügel 山"; });
        ExpectTextToFollow("the font", [] {
            // The box is asked for the line by the font's name, as its number depends on which
            // fonts are listed.
            ChooseLine("comb_fontx",
                       Send(Control<kClassComboBox>("comb_fontx"), kComboFind, 0, u"DejaVu Serif"));
        });
        ExpectTextToFollow("the size", [] { DragSlider("hscrl_fontsize", 90); });
        ExpectTextToFollow("bold", [] { Click("chck_bold"); });
        const POINT corner = ScreenPointOf({2, 2});
        // Has to be set before the click on the button, since that click opens the dialog this
        // answers.
        UseNextDialogForTests([corner](ShownDialog& dialog) {
            EXPECT_EQ(ScreenColorAt(corner), kSandColor); // and not darkened, so that it can be taken
            QColorDialog::setCustomColor(0, QColor(1, 2, 3));
            // Here red is the lowest byte, so 0x0000FF is the red that kRed writes as 0xFF0000.
            // Likewise the custom colour 1, 2, 3 is read back below as 0x030201.
            dialog.ChooseColor(0x0000FF);
            dialog.Press(IDOK);
        });
        ExpectTextToFollow("the colour", [] { Click("butn_color"); });
        // With the colour dialog gone, the page behind the text dialog is darkened again.
        EXPECT_NE(ScreenColorAt(corner), kSandColor);
        EXPECT_EQ(LoadCustomColors().back(), 0x030201u); // where the next one won't take its place
        Click("rado_alignright");
        // Asked of the document, as a single line need not look different when it is aligned.
        EXPECT_EQ(TextAt(1).alignment, kTextRight);
        Screenshot("text-dialog");
        Press("Return");
        WaitForPage(kPageFrame);
    }

    // The pixels of the result page before there was a frame, to tell whether leaving the frame
    // page brings back just that.
    std::string bare;
};

TEST_F(Framing, FrameTextAndCaptionAreSavedAsShown) {
    OnFramePage([&] {
        WaitFor("the white frame", [] { return ScreenColorAt(ScreenPointOf(kOnFrame)) == 0xFFFFFF; });
        EXPECT_EQ(TextAt(0).text, GetSkinString(kStringPlaceholderText));
        Screenshot("frame");
        ChooseFrameColor(kSand);
        WaitFor("the colour", [] { return ScreenColorAt(ScreenPointOf(kOnFrame)) == kSandColor; });
        EXPECT_NE(TextAt(0).color, 0u); // the placeholder can be read on every frame

        StyleNewText();
        // Item 0 is the placeholder, so the text just added is item 1. The first drag is broken
        // off with Esc and must leave it in its place; the second one counts.
        const POINT target = ScreenPointOf({600, 300}), place = MiddleOfText(1);
        Drag(place, target, "Esc");
        EXPECT_EQ(MiddleOfText(1).x, place.x);
        Drag(place, target);
        EXPECT_NEAR(MiddleOfText(1).x, target.x, 2);
        EXPECT_NEAR(MiddleOfText(1).y, target.y, 2);
        WaitFor("the text at its place", [&] { return Contains(FrameOver(), target); });

        // Kept to show that Esc in the dialog takes back words that the picture had already
        // followed.
        const std::string shown = ShownPixels("imgc_text");
        DoubleClick(target);
        WaitForTextDialog();
        // The dialog opens below the text being changed, so that it doesn't cover it.
        EXPECT_GT(PlaceOf(Control("titlebar")).top, target.y);
        ExpectTextToFollow("other words", [] { Type("Other"); });
        Press("Esc");
        WaitForPage(kPageFrame);
        // EXPECT_EQ would print both strings of pixels on a failure.
        EXPECT_TRUE(ShownPixels("imgc_text") == shown);
        AddText("Second");
        EXPECT_EQ(TextAt(2).text, u"Second");
        Press("Del");
        // The new text was still chosen, so Del took that one; the placeholder and the first text
        // are left.
        EXPECT_EQ(Document().ItemCount(), 2);

        AddCaption("Ada");
        SYSTEMTIME now = {};
        GetSystemTime(&now);
        EXPECT_EQ(ToUtf8(TextAt(2).text), "© " + std::to_string(now.wYear) + " Ada" +
                                              ToUtf8(GetSkinString(kStringCaptionRights)) + ".");
        // 2204 - 78 = 2126: the caption ends flush with the right edge of the picture, not with
        // that of the frame.
        EXPECT_EQ(BoxOfText(2).right, kFramed.cx - kMargin);
        Screenshot("caption");

        Click("butn_save1");
        Click("butn_Ok");
        // The mark of a changed picture goes when the saving is done; reading earlier could meet
        // an unfinished file.
        WaitFor("the file", [] { return !ThePanorama().IsModified(); });
        WaitForPage(kPageFrame);
        const DecodedPicture file = ReadJpeg(Pictures("Panorama 1.JPG"));
        // An ASSERT, because the shares below index into the file by these sizes and would read
        // past the end of a smaller one.
        ASSERT_EQ(std::pair(file.width, file.height), std::pair(kFramed.cx, kFramed.cy));
        // Two columns next to the picture are left out, where JPEG mixes the colours of both
        // sides.
        EXPECT_EQ(ShareOf(file, {0, 0, kMargin - 2, kFramed.cy}, kSandColor), 1);
        // Nothing but sand in its box: the placeholder is shown on the page but not saved.
        EXPECT_EQ(ShareOf(file, BoxOfText(0), kSandColor), 1);
        EXPECT_GT(ShareOf(file, BoxOfText(1), kRed), 0.1);
        // Letters have to take at least a twentieth of the caption's box, else it was not written.
        EXPECT_LT(ShareOf(file, BoxOfText(2), kSandColor), 0.95);

        TypeText("Ada L."); // the picture has it a moment later
        // Sent without waiting for the picture: letters just typed have to count as a change even
        // before they are drawn, or quitting would lose them unasked.
        PressKey("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_cancel");
        WaitForPage(kPageFrame);

        Click("butn_done");
        AnswerMessage(kStringLeaveFrame, "butn_no");
        WaitForPage(kPageFrame);
        // After "no" everything is still there, so the same question comes again. "Yes" drops
        // frame and texts, and the result is neither different from before nor marked as changed.
        Click("butn_done");
        AnswerMessage(kStringLeaveFrame, "butn_yes");
        WaitForPage(kPageResult);
        EXPECT_TRUE(ShownPixels() == bare);
        EXPECT_FALSE(ThePanorama().IsModified());

        // A new visit brings back frame, colour and caption, but not the two free texts, so the
        // caption is now item 1.
        OpenFramePage();
        EXPECT_TRUE(IsChecked("chck_border1"));
        EXPECT_NE(TextAt(1).text.find(u"Ada"), std::u16string::npos);
        WaitFor("the last colour", [] { return ScreenColorAt(ScreenPointOf(kOnFrame)) == kSandColor; });
        Click("butn_done"); // of what came by itself, nothing can be lost
        WaitForPage(kPageResult);
    });
}

TEST_F(Framing, ThePlaceholderGivesWayToATextOverIt) {
    OnFramePage([] {
        // Looks along the middle line of the box for a pixel that isn't the white of the frame.
        // Only the first quarter is searched, so that the letters of a short text put over the
        // middle don't pass for the placeholder. Each look takes a picture of the whole screen, so
        // the search stops at the first hit.
        const auto showsItsBeginning = [] {
            const RECT box = BoxOfText(0);
            const POINT first = ScreenPointOf({box.left, box.top}),
                        last = ScreenPointOf({box.left + WidthOf(box) / 4, box.bottom});
            for (int32_t x = first.x; x < last.x; x++) {
                if (ScreenColorAt({x, (first.y + last.y) / 2}) != 0xFFFFFF)
                    return true;
            }
            return false;
        };
        WaitFor("the placeholder", showsItsBeginning);
        AddText("Sea");
        WaitFor("the placeholder to go", [&] { return !showsItsBeginning(); });
        // Once the text is on the picture, nothing covers the placeholder's place any more and it
        // has to return.
        Drag(MiddleOfText(1), ScreenPointOf({600, 300}));
        WaitFor("the placeholder again", showsItsBeginning);
        Press("Del");
        Click("chck_border");
        // Only the placeholder is left, and it doesn't count as work of the user's.
        ASSERT_EQ(Document().ItemCount(), 1);
        Click("butn_done"); // nothing is left that could be lost
        WaitForPage(kPageResult);
    });
}

TEST_F(Framing, AClickIntoTheFieldOfTheCaptionChoosesIt) {
    OnFramePage([] {
        AddText("Lake");
        // The first round makes the caption, the second comes back to it while the other text is
        // chosen. Both times the typing has to reach the caption, which is the last item.
        for (const std::string name : {"Ada", "Bea"}) {
            Click(MiddleOf(PlaceOf(Control("cedt1"))));
            Type(name);
            WaitFor("the name in the caption",
                    [&] { return ToUtf8(Document().Items().back().text).find(name) != name.npos; });
            Press("Del");
            // Del belongs to the field here, not to the chosen item. Settling gives a wrong
            // removal time to happen; the placeholder, the text and the caption still make 3.
            Settle();
            ASSERT_EQ(Document().ItemCount(), 3);
            Click(MiddleOfText(1));
            EXPECT_EQ(Document().CurrentItem(), 1);
        }
        ChooseFrameColor(kBlack);
        // On black both texts turn white, as both stand on the frame. After the first has been
        // dragged onto the picture, a new frame colour changes only the caption.
        EXPECT_EQ(TextAt(2).color, 0xFFFFFFu);
        EXPECT_EQ(TextAt(1).color, 0xFFFFFFu);
        Drag(MiddleOfText(1), ScreenPointOf({600, 300}));
        ChooseFrameColor(kSand);
        EXPECT_EQ(TextAt(1).color, 0xFFFFFFu); // on the picture it stays
        EXPECT_NE(TextAt(2).color, 0xFFFFFFu);
    });
}

TEST_F(Framing, ColoursAreChosenByKeysAndLeftAlone) {
    OnFramePage([] {
        const auto waitUntilClosed = [] {
            WaitFor("the colours to go", [] { return !IsShown("Thumbnail"); });
        };
        Click("vcata4");
        Control("Current");
        // From the white that the frame starts with, one step down and one to the right lead to
        // sand.
        Press("Down");
        Press("Right");
        Screenshot("colours");
        Press("Return");
        waitUntilClosed();
        WaitFor("the colour", [] { return ScreenColorAt(ScreenPointOf(kOnFrame)) == kSandColor; });
        // Sand is kept both times: moving the mark to the right chooses nothing until Return,
        // whether the list is left by Esc or by a click on the picture.
        for (const bool byKey : {true, false}) {
            Click("vcata4");
            Control("Current");
            Press("Right");
            byKey ? Press("Esc") : Click(ScreenPointOf({1500, 500}));
            waitUntilClosed();
            // The page takes input again only a little after the list is gone; the zoom button
            // shows when.
            WaitFor("the zoom", [] { return IsEnabled("butn_zoomin"); });
            EXPECT_EQ(ScreenColorAt(ScreenPointOf(kOnFrame)), kSandColor);
        }
    });
}

TEST_F(Framing, TextsStayOnThePictureWithoutFrameAndWhenZoomed) {
    OnFramePage([] {
        AddText("Lake");
        const RECT below = BoxOfText(0), added = BoxOfText(1);
        DoubleClick(MiddleOfText(1));
        WaitForTextDialog();
        DragSlider("hscrl_fontsize", 150);
        // A larger text grows upwards, and the same way back on the slider has to give the very
        // same place, with no remainder from rounding.
        EXPECT_LT(BoxOfText(1).top, added.top);
        DragSlider("hscrl_fontsize", -150);
        EXPECT_EQ(BoxOfText(1).top, added.top);
        Press("Esc");
        WaitForPage(kPageFrame);
        Drag(MiddleOfText(1), ScreenPointOf({1100, 600}));
        const RECT framed = BoxOfText(1);
        Click("chck_border");
        EXPECT_EQ(ShownSize().cx, kSphere.cx);
        // Places count from the corner of what is shown. Without the frame that corner moves by 78
        // each way, so the text keeps its place on the picture only if its numbers shrink by as
        // much.
        EXPECT_TRUE(AreEqual(BoxOfText(1), Moved(framed, -kMargin, -kMargin)));
        // With no margin to stand in, the placeholder moves up to the lower edge of the picture.
        EXPECT_EQ(BoxOfText(0).bottom, kSphere.cy);
        EXPECT_FALSE(IsEnabled("vcata4"));
        EXPECT_TRUE(Contains(FrameOver(), MiddleOfText(1)));
        // A drag that was broken off must not count as a place chosen by hand, or the placeholder
        // would not return below the picture with the frame.
        Drag(MiddleOfText(0), ScreenPointOf({1100, 600}), "Esc");
        Click("chck_border");
        EXPECT_TRUE(AreEqual(BoxOfText(0), below) && AreEqual(BoxOfText(1), framed));

        Click("butn_zoom");
        const RECT inView = PartInView();
        // Begun on a text, a drag moves the text and leaves the view alone; begun beside the
        // texts, as the next one is, it moves the view and leaves the texts alone.
        Drag(MiddleOfText(1), ScreenPointOf({1000, 500}));
        EXPECT_TRUE(AreEqual(PartInView(), inView));
        const RECT moved = BoxOfText(1);
        Drag(ScreenPointOf({700, 400}), ScreenPointOf({1200, 800}));
        EXPECT_EQ(PartInView().left, 0);
        EXPECT_TRUE(AreEqual(BoxOfText(1), moved));
        EXPECT_FALSE(IsEnabled("butn_text1"));
        // The view has reached the left edge, so the left margin can be seen again.
        WaitFor("the frame", [] { return ScreenColorAt(ScreenPointOf(kOnFrame)) == 0xFFFFFF; });
        Screenshot("zoomed");
    });
}

TEST_F(Framing, TextsGiveWayToEachOtherAndComeBack) {
    OnFramePage([] {
        const auto places = [] { return std::array{BoxOfText(1), BoxOfText(2), BoxOfText(3)}; };
        // Three comparisons cover each pair of the three texts.
        const auto areClear = [&] {
            const auto [title, subtitle, caption] = places();
            return IsEmpty(Intersect(title, subtitle)) && IsEmpty(Intersect(subtitle, caption)) &&
                   IsEmpty(Intersect(caption, title));
        };
        AddText("Title");
        AddText("Subtitle");
        // Fifty wide letters make the caption so long that it would run into the texts beside it
        // if they didn't give way.
        AddCaption(std::string(50, 'W'));
        const auto framed = places();
        EXPECT_TRUE(areClear());
        // 1259 - 157 = 1102 is where the picture ends and the lower margin begins.
        EXPECT_GT(framed[2].top, kFramed.cy - kLowerMargin); // still on the frame
        Click("chck_border");
        EXPECT_TRUE(areClear());
        EXPECT_EQ(BoxOfText(1).bottom, kSphere.cy);
        Screenshot("texts-without-frame");
        DoubleClick(MiddleOfText(2));
        WaitForTextDialog();
        Type("Other");
        WaitFor("other words", [] { return TextAt(2).text == u"Other"; });
        EXPECT_TRUE(areClear());
        Press("Esc");
        WaitForPage(kPageFrame);
        Click("chck_border");
        // The places have to be the same to the pixel: giving way without the frame must leave no
        // trace once there is room again.
        EXPECT_TRUE(std::ranges::equal(places(), framed, AreEqual));

        Drag(MiddleOfText(1), MiddleOfText(2)); // who puts one on another wants it there
        const RECT moved = BoxOfText(1);
        // A place chosen by hand outlasts the frame's going and coming, even though the texts now
        // overlap.
        Click("chck_border");
        Click("chck_border");
        EXPECT_TRUE(AreEqual(BoxOfText(1), moved));
        EXPECT_FALSE(areClear());
    });
}

TEST_F(Framing, TheDialogKeepsToItsLimits) {
    OnFramePage([] {
        Click("butn_text");
        WaitForTextDialog();
        Press("Del");
        WaitFor("OK to go out", [] { return !IsEnabled("Button_OK"); });
        Type(" ");
        WaitFor("the blank", [] { return Document().Items().back().text == u" "; });
        // A blank alone is text for the document but not enough for OK, and Return must not get
        // round that: the dialog has to stay open for the keys that follow.
        EXPECT_FALSE(IsEnabled("Button_OK"));
        Press("Return");
        Press("Backspace");
        // Letters count at once, though the picture follows a moment later.
        TypeText(std::string(kLongestItemText, 'i'));
        const RECT slider = PlaceOf(Control("hscrl_fontsize"));
        // Near the right end of the slider such a long text no longer fits, so the size is refused
        // and the slider has to go back.
        Click(POINT{slider.right - 20, MiddleOf(slider).y});
        AnswerMessage(kStringTextTooLarge);
        EXPECT_LE(Send(Control<kClassScrollBar>("hscrl_fontsize"), kScrollGetPosition), 46);
        // The text has exactly its greatest length, so one letter more is refused.
        Type("i");
        AnswerMessage(kStringTextTooLong);
        Press("Backspace");
        // Had the refused letter been kept, Backspace would only have brought the text back to the
        // limit.
        WaitFor("one letter less", [] { return TextOf("cedt_text").size() == kLongestItemText - 1; });
        DragSlider("hscrl_fontsize", 250);
        AnswerMessage(kStringTextTooLarge);
        EXPECT_LE(Send(Control<kClassScrollBar>("hscrl_fontsize"), kScrollGetPosition), 46);
        Click("butn_close");
        WaitForPage(kPageFrame);
        // Closing the dialog drops the new text, and only the placeholder is left.
        EXPECT_EQ(Document().ItemCount(), 1);

        AddCaption("Ada");
        const std::string line = TextOf("cedt1");
        DoubleClick(MiddleOfText(1));
        WaitForTextDialog();
        EXPECT_EQ(TextOf("cedt_text"), line);
        EXPECT_EQ(TextOf("comb_fontx"), "Inter");
        EXPECT_FALSE(IsShown("radg"));
        Type("Bea");
        // The dialog and the field on the page edit the same caption, so the field follows while
        // the dialog is open, and Esc has to restore both.
        WaitFor("the page's field", [] { return TextOf("cedt1").find("Bea · ") != std::string::npos; });
        Screenshot("caption-dialog");
        Press("Esc");
        WaitForPage(kPageFrame);
        EXPECT_EQ(TextOf("cedt1"), line);
        Press("Del");
        // Del leaves the caption where it is: it and the placeholder make 2.
        EXPECT_EQ(Document().ItemCount(), 2);

        // Ten items, the placeholder and the caption among them, are the most; then the button for
        // a new text goes out. Even the last two have to find places apart.
        while (Document().ItemCount() < 10)
            AddText("More");
        EXPECT_TRUE(IsEmpty(Intersect(BoxOfText(8), BoxOfText(9))));
        EXPECT_FALSE(IsEnabled("butn_text"));
    });
}

TEST_F(Journey, AColumnIsFramedUpright) {
    const std::vector<std::string> column = AddPictures(kColumn);
    Start({}, [&] {
        Stitch(column[0]);
        Click("butn_frame");
        WaitForPage(kPageFrameVertical);
        ChooseFrameColor(kSand);
        AddCaption(std::string(50, 'W'));
        const RECT caption = BoxOfText(1), margins = Document().FrameMargins();
        // On the narrow picture the long caption has to stay between the side margins; one pixel
        // is allowed for rounding.
        EXPECT_GE(caption.left, margins.left - 1);
        EXPECT_LE(caption.right, ShownSize().cx - margins.right + 1);
        Click("vcata4");
        Control("Current");
        Screenshot("frame-upright");
        Press("Esc");
        const std::string line = TextOf("cedt1");
        // Leaving the field without typing must not rewrite the caption.
        Press("Tab");
        Settle();
        EXPECT_EQ(TextOf("cedt1"), line);
        Click("butn_fullscreen");
        Control("butn_cancel");
        EXPECT_FALSE(IsShown("chck_360"));
        Screenshot("frame-full-screen");
        Press("Esc");
        WaitForPage(kPageFrameVertical);
    });
}

TEST_F(Framing, AFrameThatCouldNotBeSavedIsRefusedAtOnce) {
    // 59990 is 70 · 857, so the drawing is stretched to just this width. The picture can be shown
    // as it is, but with margins added it would be too large.
    constexpr SIZE kNearlyTooWide = {59990, 130};
    InOwnProcess([&] { DrawSphere(Pictures("wide.jpg"), {kNearlyTooWide.cx / 70, kNearlyTooWide.cy}, 70); });
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("wide.jpg"));
        // The first click asks for the frame by opening the page, the second by the box on it.
        // Both have to be refused, with the picture left at its own width.
        for (const char* control : {"butn_frame", "chck_border"}) {
            Click(control);
            AnswerMessage(kStringPanoramaTooLarge);
            WaitForPage(kPageFrame);
            EXPECT_FALSE(IsChecked("chck_border"));
            EXPECT_EQ(ShownSize().cx, kNearlyTooWide.cx);
        }
    });
}

} // namespace
