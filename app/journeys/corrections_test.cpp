// Correcting a panorama: matching the details of two pictures, and moving the seams.
#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/script.h"
#include "app/journeys/harness/seam_steps.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/shell/base/cursors.h"
#include "app/shell/frame/main_view.h"
#include "platform/rects.h"
#include "platform/system/text.h"

#include <cmath>
#include <filesystem>

namespace {

// The colour looked for on the screen, both at the outline of an overlap and at a mark.
constexpr uint32_t kSeamColor = 0xFE6720;

class Corrections : public Journey {
protected:
    // The files are sharpened before the program starts, so it stitches the same pictures that
    // ExpectPair reads later. The script begins on the corrections page with the stitch done. If
    // the sharpening fails, the assertion returns from here and the script doesn't run.
    void WithOverlapsOf(const Series& series, const std::function<void()>& script) {
        const std::vector<std::string> paths = AddPictures(series);
        // A mark is only found again on a crisp detail.
        ASSERT_TRUE(RunCommand("mogrify -unsharp 0x2+4+0 " + Pictures(series.name) + "/*"));
        Start(paths, [&] {
            DismissSplash();
            WaitForPanorama();
            OpenCorrections();
            script();
        });
    }

    // The two pictures are these files. Decoders of JPEG differ a little.
    void ExpectPair(const std::string& first, const std::string& second) const {
        for (const auto& [name, control] :
             {std::pair{first, "imgc_imagcontrol1"}, {second, "imgc_imagcontrol2"}}) {
            // The folder is the part of the name before the hyphen, so "row-1" is read from
            // row/row-1.jpg.
            const DecodedPicture file =
                ReadJpeg(Pictures(name.substr(0, name.find('-')) + "/" + name + ".jpg"));
            const std::string shown = ShownPixels(control);
            ASSERT_EQ(shown.size(), file.rgb.size());
            size_t distance = 0;
            // Only the green byte of each pixel is compared, a third of all bytes. A sum below the
            // number of bytes thus means less than 3 levels of difference on average: for 100
            // pixels, 100 greens and a sum under 300.
            for (size_t green = 1; green < shown.size(); green += 3)
                distance += std::abs(uint8_t(shown[green]) - file.rgb[green]);
            EXPECT_LT(distance, shown.size()) << name;
        }
    }
};

int CursorShown() {
    // SetCursor answers the cursor it replaces, so taking the cursor away and putting it back
    // reads which one was shown.
    const HCURSOR cursor = SetCursor(nullptr);
    SetCursor(cursor);
    for (const int id :
         {kCursorOpenPair, kCursorAddPoint, kCursorNoPointHere, kCursorMovePoint, kCursorOpenHand})
        if (LoadAppCursor(id) == cursor)
            return id;
    // Zero stands for a cursor that is none of these, so it matches no id that a test waits for.
    return cursor == LoadAppCursor(IDC_ARROW) ? IDC_ARROW : 0;
}

// The cursor changes only when the program has handled the move, so it is waited for and not read
// at once.
void ExpectCursorAt(POINT screen, int id) {
    PointAt(screen);
    WaitFor("the cursor " + std::to_string(id), [&] { return CursorShown() == id; });
}

bool IsOutlined(size_t overlap) {
    const RECT area = SeamLines()[overlap].Overlap();
    // The outline is looked for halfway down the left edge of the overlap. The next pixel counts
    // too, as the edge may land on either when it is converted to the screen.
    const POINT edge = OnScreen({area.left, MiddleOf(area).y});
    return ScreenColorAt(edge) == kSeamColor || ScreenColorAt({edge.x + 1, edge.y}) == kSeamColor;
}

// Of the pixels of the panorama that are no longer these.
RECT ChangedSince(const std::string& before) {
    const std::string now = ShownPixels();
    const int32_t width = ShownSize().cx;
    RECT changed = {};
    for (size_t i = 0; i < std::min(now.size(), before.size()); i++) {
        if (now[i] != before[i])
            changed = Unite(changed, RectAt({int32_t(i / 3 % width), int32_t(i / 3 / width)}, {1, 1}));
    }
    return changed;
}

// What changed must be unaltered when it is cut to the overlap, which means that it lies inside.
// An empty area would pass that as well, so it is ruled out first.
void ExpectOnlyOverlapChanged(size_t overlap, const std::string& before) {
    const RECT changed = ChangedSince(before);
    EXPECT_FALSE(IsEmpty(changed)) << overlap;
    EXPECT_TRUE(AreEqual(Intersect(changed, SeamLines()[overlap].Overlap()), changed)) << overlap;
}

// The points are counted from 0, and at() throws if the seam has no such point.
POINT SeamPoint(size_t overlap, size_t index = 0) {
    return OnScreen(SeamLines()[overlap].Edits().points.at(index));
}

// On the result page. Answers its pixels.
std::string Brighten() {
    // The pixels are kept before the slider moves, as a changed picture can only be told by
    // comparison.
    const std::string before = ShownPixels();
    Click("chck1");
    DragSlider("Srcl_Thumb1", 60);
    Click("butn_text");
    WaitFor("a brighter picture", [&] { return IsEnabled("butn_save") && ShownPixels() != before; });
    return ShownPixels();
}

void StitchAgain() {
    Click("butn_startover");
    WaitForPage(MainView().FineTunePage());
}

TEST_F(Corrections, MarksOnTheSameDetailsStitchAPairAgain) {
    WithOverlapsOf(kRow, [&] {
        ASSERT_EQ(SeamLines().size(), 4u);
        Screenshot("overlaps");
        const SIZE stitched = ShownSize();
        // The outlines are on at first, so the first click hides them and the second brings them
        // back. Hidden, they also take away the cursor that offers to open an overlap.
        for (const bool shown : {false, true}) {
            Click("chck_showline");
            WaitFor("the outlines", [&] { return IsOutlined(0) == shown && IsOutlined(3) == shown; });
            ExpectCursorAt(OnScreen(MiddleOf(SeamLines()[0].Overlap())), shown ? kCursorOpenPair : IDC_ARROW);
        }
        ExpectCursorAt(MiddleOf(PlaceOf(Control("butn_done"))), IDC_ARROW);

        OpenOverlap(0);
        ExpectPair("row-1", "row-2");
        Screenshot("marks");
        // The marks as the program found them, kept to measure later how far one has strayed from
        // its detail.
        const Marks found = ShownMarks()[0].marks;
        PointAt(MiddleOf(PlaceOf(Control("butn_startover"))));
        // The button must be lit before the pointer goes to a mark, or the check that the light is
        // gone would prove nothing.
        WaitFor("the button's light", [] { return Zel0GetGValue(kSlotHover) == Control("butn_startover"); });
        ExpectCursorAt(HandleOfMark(1, 2), kCursorMovePoint);
        EXPECT_FALSE(Zel0GetGValue(kSlotHover));
        // One mark is laid on another of the same picture, so the marks no longer span an area and
        // the stitch is refused.
        Drag(HandleOfMark(0, 1), HandleOfMark(0, 0));
        EXPECT_TRUE(IsShown("butn_automatch2"));
        Click("butn_startover");
        AnswerMessage(kStringMarksOnOneLine);
        // The target is at the left edge of the screen, outside the picture. The mark stops at
        // column 0, which may be set but doesn't fit the pair.
        Drag(HandleOfMark(0, 1), {0, HandleOfMark(0, 1).y});
        EXPECT_EQ(ShownMarks()[0].marks[1].x, 0);
        Click("butn_startover");
        AnswerMessage(kStringPositionDoesNotFit);
        Click("butn_back");
        WaitForPage(kPageFineTune);

        // Going back dropped the misplaced marks. The distance of 0 after the drag that Esc ends
        // shows both that they are as found again and that Esc undid the move.
        OpenOverlap(0);
        const auto distance = [&] {
            const POINT mark = ShownMarks()[0].marks[0];
            return std::hypot(mark.x - found[0].x, mark.y - found[0].y);
        };
        const POINT handle = HandleOfMark(0, 0);
        Drag(handle, {handle.x - 9, handle.y + 7}, "Esc");
        EXPECT_EQ(distance(), 0);
        // The drag is about 11 pixels long on the screen, as 9 and 7 give 11.4. It has to take the
        // mark more than 5 from its detail, so that coming back within 3 means something.
        Drag(handle, {handle.x - 9, handle.y + 7});
        EXPECT_GT(distance(), 5);
        Click("butn_automatch1");
        WaitFor("the mark on its detail", [&] { return distance() < 3; });
        // The mark already sits on its detail, so a second search ends with a note in the status
        // line.
        Click("butn_automatch1");
        WaitForText("status_bar", ToUtf8(GetSkinString(kStringNoDetail)));
        Click("butn_zoomin");
        Screenshot("marks-zoomed");
        StitchAgain();
        // The new stitch may differ in width by a twentieth: 100 pixels for one that is 2000 wide.
        EXPECT_NEAR(ShownSize().cx, stitched.cx, stitched.cx / 20);
        WaitFor("the outlines", [&] { return IsOutlined(0) && IsOutlined(3); });
        const std::string corrected = ShownPixels();
        Click("butn_done");
        WaitForPanorama();
        EXPECT_TRUE(ShownPixels() == corrected);
    });
}

TEST_F(Corrections, APairThatCannotBeShownLeavesThePanoramaAndLocksItsSeams) {
    WithOverlapsOf(kRow, [&] {
        // The script works on the stitch session directly, because it needs a pair that is
        // stitched with success and then rejected, which the page gives no means to ask for here.
        CStitchBridge& bridge = ThePanorama().StitchSession();
        const RECT crop = bridge.GetCropRect(), overlap = SeamLines()[3].Overlap();
        OpenOverlap(0);
        MatchPointSet points = {};
        ASSERT_TRUE(bridge.GetBestPoints(0, 0, true, &points));
        // The values at 0, 4 and 8 are the columns of the marks in the first picture. Moving all
        // of them by 30 shifts the picture as a whole.
        for (const int xOfFirstPicture : {0, 4, 8})
            points.values[xOfFirstPicture] -= 30;
        // Each attempt has to change the crop, or finding it unchanged at the end would prove
        // nothing. The second one shows that a rejected attempt leaves a session that can be tuned
        // again.
        for (int attempt = 0; attempt < 2; attempt++) {
            ASSERT_TRUE(bridge.FineTune(points, 0, 0, true));
            ASSERT_FALSE(AreEqual(bridge.GetCropRect(), crop));
            bridge.RejectFineTune();
        }
        Click("butn_back");
        WaitForPage(kPageFineTune);
        EXPECT_FALSE(IsEnabled("rado_rado_text1"));
        EXPECT_TRUE(AreEqual(bridge.GetCropRect(), crop));

        Click("butn_done");
        WaitForPanorama();
        // The lock on the seams lasts when the page is left and opened again. Only a pair that is
        // stitched successfully lifts it.
        OpenCorrections();
        EXPECT_FALSE(IsEnabled("rado_rado_text1"));
        EXPECT_TRUE(AreEqual(SeamLines().at(3).Overlap(), overlap));
        OpenOverlap(0);
        StitchAgain();
        EXPECT_TRUE(IsEnabled("rado_rado_text1"));
    });
}

TEST_F(Corrections, ASeamFollowsItsPointsAndKeepsThem) {
    WithOverlapsOf(kRow, [&] {
        // The pixels with no seam moved. Later they have to come back exactly whenever the last
        // point is gone.
        const std::string stitched = ShownPixels();
        Click("rado_rado_text1");
        EXPECT_FALSE(IsEnabled("butn_restore"));
        ExpectCursorAt(BesideSeam(1), kCursorAddPoint);
        Click(BesideSeam(1));
        WaitForSeamPoints(1, 1);
        ExpectOnlyOverlapChanged(1, stitched);
        ExpectCursorAt(SeamPoint(1), kCursorMovePoint);

        const POINT first = SeamPoint(1);
        // A second point 14 pixels beside the first and almost level with it would bend the seam
        // too sharply, so it is refused. A drag to the top edge of the view is refused too, with
        // another text.
        Click({first.x + 14, first.y + 2});
        WaitForText("status_bar", ToUtf8(GetSkinString(kStringPointRefused)));
        Drag(first, {first.x, PlaceOf(Control("imgc_imagcontrol")).top + 1});
        WaitForText("status_bar", ToUtf8(GetSkinString(kStringPositionDoesNotFit)));
        // The same drag is first given up with Esc, which has to leave the point where it was, and
        // then carried out.
        Drag(first, BesideSeam(1, 0.4), "Esc");
        EXPECT_EQ(SeamPoint(1).x, first.x);
        EXPECT_EQ(SeamPoint(1).y, first.y);
        std::string before = ShownPixels();
        Drag(first, BesideSeam(1, 0.4));
        WaitForSeamPoints(1, 1);
        ExpectOnlyOverlapChanged(1, before);
        // With the points at 0.8 and 0.1 of the way, the one at 0.4 lies in the middle, whichever
        // end the seam is counted from.
        Click(BesideSeam(1, 0.8));
        WaitForSeamPoints(1, 2);
        Click(BesideSeam(1, 0.1));
        WaitForSeamPoints(1, 3);
        Screenshot("seams");
        // The values are the points left after each click. Of three points the middle one goes
        // first, then the second of the two that remain, and at last the only one, at index 0.
        for (const size_t left : {2, 1, 0}) {
            Click(SeamPoint(1, left > 0), Button::kRight);
            WaitForSeamPoints(1, left);
        }
        EXPECT_TRUE(ShownPixels() == stitched);
        Click(BesideSeam(2));
        WaitForSeamPoints(2, 1);
        Click("butn_restore");
        WaitForSeamPoints(2, 0);
        EXPECT_TRUE(ShownPixels() == stitched);

        Click(BesideSeam(0));
        WaitForSeamPoints(0, 1);
        before = ShownPixels();
        {
            // The disk is full only within this block. Leaving the page fails there but loses
            // neither the point nor the pixels, and the same button works once the block has
            // ended.
            const FullDisk full;
            Click("butn_done");
            AnswerMessage(kStringCacheNotWritten);
            WaitForSeamPoints(0, 1);
            EXPECT_TRUE(ShownPixels() == before);
        }
        Click("butn_done");
        WaitForPanorama();
        EXPECT_TRUE(ShownPixels() == before);
        EXPECT_EQ(CacheFiles().size(), 1u);

        OpenCorrections();
        // The page opens for matching pairs again, not for the seams it was left with, but the
        // point is still there.
        EXPECT_TRUE(IsChecked("rado_rado_text"));
        Click("rado_rado_text1");
        WaitForSeamPoints(0, 1);
        Click("butn_zoom");
        Click("butn_zoomin");
        Screenshot("zoomed");
        Click("butn_fitin");
        const std::string files = Home("tmp/QNT_Tmp"), elsewhere = Home("elsewhere");
        // With the engine's files moved away no seam can be redrawn. Taking out one point and
        // restoring all of them both have to fail with the message and keep the point.
        std::filesystem::rename(files, elsewhere);
        for (const bool all : {false, true}) {
            all ? Click("butn_restore") : Click(SeamPoint(0), Button::kRight);
            AnswerMessage(kStringSeamNotMoved);
            WaitForSeamPoints(0, 1);
        }
        std::filesystem::rename(elsewhere, files);
        // With the files back in place the same click succeeds and gives the first stitch again.
        Click(SeamPoint(0), Button::kRight);
        WaitForSeamPoints(0, 0);
        EXPECT_TRUE(ShownPixels() == stitched);
    });
}

TEST_F(Corrections, StitchingAPairAgainKeepsTheSeamsThatWereLed) {
    WithOverlapsOf(kRow, [&] {
        Click("rado_rado_text1");
        // Seam 0 belongs to the pair that is stitched again below and seam 2 does not. Both have
        // to keep their points.
        for (const double share : {0.3, 0.7})
            Click(BesideSeam(0, share));
        Click(BesideSeam(2));
        WaitForSeamPoints(0, 2);
        WaitForSeamPoints(2, 1);
        Click("rado_rado_text");
        OpenOverlap(0);
        const POINT handle = HandleOfMark(0, 0);
        Drag(handle, {handle.x + 12, handle.y});
        StitchAgain();
        WaitForSeamPoints(0, 2);
        WaitForSeamPoints(2, 1);
        Click("rado_rado_text1");
        EXPECT_TRUE(IsEnabled("butn_restore"));
        Screenshot("led-again");
    });
}

TEST_F(Corrections, TheHintOnSeamsFitsANarrowGermanScreen) {
    // The settings of the desktop are made before WithOverlapsOf, which starts the program.
    desktop = {.screen = {1024, 768}, .language = "de_DE"};
    WithOverlapsOf(kRow, [] {
        Click("rado_rado_text1");
        const ZelObject hint = Control("view1221");
        const int room = WidthOf(PlaceOf(hint));
        SIZE whole{};
        // Without the ellipsis the hint reports the size of its whole text and not of a shortened
        // one.
        Send(hint, kTextSetEllipsis, false);
        Send(hint, kGetPreferredSize, true, &whole);
        EXPECT_LE(whole.cx, room);
        // A missing or nearly empty text would fit as well, so the hint has to take up more than
        // half of the room.
        EXPECT_GT(whole.cx, room / 2);
    });
}

TEST_F(Corrections, LinesAndMarksFollowTheViewAndTheWindow) {
    desktop = {.language = "de_DE", .hasXServer = true};
    WithOverlapsOf(kRow, [&] {
        const POINT inOverlap = OnScreen(MiddleOf(SeamLines()[1].Overlap()));
        ChooseMenu("View", "mece_zoomin");
        WaitFor("a step of the zoom", [] { return IsEnabled("butn_fitin"); });
        // The wheel turns over the middle of overlap 1, so that this overlap stays in view while
        // the picture grows. All places on the screen are worked out again after it.
        Wheel(inOverlap, 12);
        const RECT area = SeamLines()[1].Overlap(), before = PartInView();
        // Ten pixels to the right of the overlap there is nothing to open, so the hand appears and
        // a drag moves the view. Pulling to the right uncovers what lies further left.
        const POINT between = OnScreen({area.right + 10, MiddleOf(area).y});
        ExpectCursorAt(between, kCursorOpenHand);
        Drag(between, {between.x + 150, between.y});
        EXPECT_LT(PartInView().left, before.left);
        WaitFor("the outline", [] { return IsOutlined(1); });
        Screenshot("moved");

        Click("butn_fitin");
        Click("chck_maxwindows");
        // The view narrows only after the window has changed. Without this wait the outline could
        // still be found at its old place.
        WaitFor("a smaller view", [] { return WidthOf(PlaceOf(Control("imgc_imagcontrol"))) < 1300; });
        WaitFor("the outline", [] { return IsOutlined(3); });
        Screenshot("small");
        Click("rado_rado_text1");
        Screenshot("small-seams");
        Click("rado_rado_text");
        OpenOverlap(2);
        Click("chck_maxwindows");
        WaitFor("a larger view", [] { return PlaceOf(Control("imgc_point2")).right > 1300; });
        // HandleOfMark is asked again on each try, so the colour is looked for where the mark
        // belongs at that moment.
        const auto isMarked = [] { return ScreenColorAt(HandleOfMark(1, 1)) == kSeamColor; };
        WaitFor("the mark", isMarked);
        Press("Ctrl++");
        const POINT middle = MiddleOf(PlaceOf(Control("imgc_imagcontrol2"))), mark = HandleOfMark(1, 1);
        // The drag goes 50 pixels to the right, and the mark has to move with its picture.
        Drag({middle.x + 100, middle.y}, {middle.x + 150, middle.y});
        EXPECT_GT(HandleOfMark(1, 1).x, mark.x);
        WaitFor("the mark", isMarked);
        Press("Tab");
        Screenshot("marks");
    });
}

TEST_F(Corrections, AMereLookCostsNoEdit) {
    Start(AddPictures(kRow), [&] {
        DismissSplash();
        WaitForPanorama();
        // The declarations run from left to right, so the first pixels are taken before Brighten
        // changes them.
        const std::string stitched = ShownPixels(), brighter = Brighten();
        const SIZE cropped = SizeToSave();
        OpenCorrections();
        // The corrections page shows the stitch without its edits. Leaving it with nothing
        // corrected has to bring the brighter picture back.
        EXPECT_TRUE(ShownPixels() == stitched);
        Click("butn_done");
        WaitForPanorama();
        EXPECT_TRUE(ShownPixels() == brighter);

        OpenCorrections();
        // The last pair of the row needs this file. The click is made directly, since here a
        // message appears in place of the page that OpenOverlap would wait for.
        std::filesystem::remove(Pictures("row/row-5.jpg"));
        Click(OnScreen(MiddleOf(SeamLines()[3].Overlap())));
        WaitForMessage(kStringPictureMissing);
        EXPECT_NE(TextOf("view_text").find("row-5.jpg"), std::string::npos);
        Press("Return");
        OpenOverlap(1);
        // Quitting from a pair leads through the question to the page for saving, which offers the
        // height of the cropped picture. Esc there returns to the pair, and only the second try
        // goes through to the end.
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        WaitForText("cedt_text3", std::to_string(cropped.cy));
        Press("Esc");
        WaitForPage(kPageAdjust); // where he was

        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Click("butn_Ok");
        WaitForEnd();
    });
}

TEST_F(Corrections, TheFirstOneAsksBeforeItTakesAnEditAndLeavesTheCropFrame) {
    WithOverlapsOf(kRow, [&] {
        Click("butn_done");
        WaitForPanorama();
        const std::string brighter = Brighten();
        const RECT frame = FrameOver();
        // The corner of the frame moves in by 100 and 40, so a crop of the user's own is at stake
        // and not just the one the program chose.
        Drag({frame.left, frame.top}, {frame.left + 100, frame.top + 40});
        const SIZE cropped = SizeToSave();

        OpenCorrections();
        Click("rado_rado_text1");
        Click(BesideSeam(1));
        // Saying no refuses the one step only: the seam gets no point, and the pair below isn't
        // stitched again. The edits are still there on the result page.
        AnswerMessage(kStringSeamsTakeEdits, "butn_no");
        EXPECT_TRUE(SeamLines()[1].Edits().points.empty());
        Click("rado_rado_text");
        OpenOverlap(0);
        Click("butn_startover");
        AnswerMessage(kStringSeamsTakeEdits, "butn_no");
        Click("butn_back");
        Click("butn_done");
        WaitForPanorama();
        EXPECT_TRUE(ShownPixels() == brighter);

        OpenCorrections();
        Click("rado_rado_text1");
        Click(BesideSeam(1));
        AnswerMessage(kStringSeamsTakeEdits, "butn_yes");
        WaitForSeamPoints(1, 1);
        // The question was answered with yes at the first point, so this one is taken without
        // asking.
        Click(BesideSeam(2));
        WaitForSeamPoints(2, 1);
        Click("butn_done");
        WaitForPanorama();
        EXPECT_TRUE(ShownPixels() != brighter);
        // The brightness is gone, as the pixels have shown, but the size to save is still that of
        // the frame drawn before.
        EXPECT_EQ(SizeToSave().cx, cropped.cx);
        EXPECT_EQ(SizeToSave().cy, cropped.cy);
    });
}

TEST_F(Corrections, SavingThemAtTheEndLeavesOutTheBlackEdges) {
    Start(AddPictures(kRow), [&] {
        DismissSplash();
        WaitForPanorama();
        // The size is taken before any correction. Saving straight from the corrections page must
        // give a file of this size and not the whole stitch with its black edges.
        const SIZE cropped = SizeToSave();
        OpenCorrections();
        Click("rado_rado_text1");
        Click(BesideSeam(1));
        WaitForSeamPoints(1, 1);
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Click("butn_Ok");
        WaitForEnd();
        const DecodedPicture saved = ReadJpeg(Pictures("Panorama 1.JPG"));
        EXPECT_EQ(saved.width, cropped.cx);
        EXPECT_EQ(saved.height, cropped.cy);
    });
}

TEST_F(Corrections, ASeamTakesNoMoreThanItsMostPoints) {
    desktop.screen = {1920, 1080};
    // Two pictures give a single overlap, whose seam has to take all the points.
    WithOverlapsOf({"pair", 2, 1, kRow.size, 25, 0, 9}, [&] {
        Click("rado_rado_text1");
        const RECT area = SeamLines().at(0).Overlap();
        // On one line, for the seam can't turn sharply. Where it runs already, it takes no point.
        const POINT top = OnScreen({area.left + WidthOf(area) / 3, area.top + HeightOf(area) / 8});
        const auto count = [] { return SeamLines()[0].Edits().points.size(); };
        POINT at = top;
        // A point that is taken moves the next try 14 down and 9 to the side: left after an even
        // try, right after an odd one, so the points zigzag around one line. A refused try goes
        // only 2 further down. The limit of 100 tries keeps the loop from running on at the
        // bottom.
        for (int tries = 0; count() < kMostEditPoints; tries++) {
            ASSERT_LT(tries, 100) << count();
            const size_t before = count();
            Click(at);
            WaitForPage(kPageFineTune);
            at = count() > before ? POINT{at.x + (tries % 2 ? 9 : -9), at.y + 14} : POINT{at.x, at.y + 2};
        }
        const std::string pixels = ShownPixels();
        // The place has already moved on from the last point, so it is the number of points that
        // is refused here and not the spot. The 31 points and the pixels must stay.
        Click(at);
        AnswerMessage(kStringTooManyPoints);
        EXPECT_EQ(count(), 31u);
        EXPECT_TRUE(ShownPixels() == pixels);
    });
}

TEST_F(Corrections, AreDiscardedOnlyWithThePanorama) {
    const std::vector<std::string> column = AddPictures(kColumn);
    WithOverlapsOf(kRow, [&] {
        Click("rado_rado_text1");
        Click(BesideSeam(3));
        WaitForSeamPoints(3, 1);
        const std::string corrected = ShownPixels();
        // The step back is called in the program itself, since the script has no button for it
        // here.
        const auto goBack = [] {
            LetProgramCall([] { MainView().GetPage(kPageFineTune)->StepTowardsStart(); });
        };
        goBack();
        AnswerMessage(kStringDiscardCorrections, "butn_no");
        WaitForSeamPoints(3, 1);
        goBack();
        // Yes to the first question isn't final: a second one follows, and cancelling that one
        // keeps the page, the point and the pixels.
        AnswerMessage(kStringDiscardCorrections, "butn_yes");
        AnswerMessage(kStringSaveChanges, "butn_cancel");
        WaitForPage(kPageFineTune);
        WaitForSeamPoints(3, 1);
        EXPECT_TRUE(ShownPixels() == corrected);
        // Pictures from a second start replace the panorama. Here only the question about saving
        // comes, and no lets the column be stitched.
        StartAgain(column);
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageResultVertical);
    });
}

TEST_F(Corrections, ASecondStartDuringTheLastQuestionAsksNoOther) {
    const std::vector<std::string> column = AddPictures(kColumn);
    WithOverlapsOf(kRow, [&] {
        Click("rado_rado_text1");
        Click(BesideSeam(1));
        WaitForSeamPoints(1, 1);
        Press("Ctrl+Q");
        WaitForMessage(kStringSaveChanges);
        // The second start arrives while the question of quitting is open. One answer has to serve
        // for both: the panorama is saved, and then the column is stitched without asking again.
        StartAgain(column);
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Click("butn_Ok");
        WaitForPage(kPageResultVertical);
    });
}

TEST_F(Corrections, AColumnHasItsUpperPictureOnTop) {
    WithOverlapsOf(kColumn, [&] {
        ASSERT_EQ(SeamLines().size(), 3u);
        Screenshot("overlaps");
        const std::string stitched = ShownPixels();
        // The overlaps of a column count the other way: the last of the three joins column-1 and
        // column-2, the upper two of four.
        OpenOverlap(2, kPageAdjustVertical);
        ExpectPair("column-1", "column-2");
        EXPECT_LT(PlaceOf(Control("imgc_imagcontrol1")).top, PlaceOf(Control("imgc_imagcontrol2")).top);
        Screenshot("marks");
        Click("butn_back");
        Click("butn_done");
        WaitForPage(kPageResultVertical);
        EXPECT_TRUE(ShownPixels() == stitched);

        OpenCorrections();
        OpenOverlap(0, kPageAdjustVertical);
        // The third mark of the second picture is the one that butn_automatch3 looks after.
        const POINT found = ShownMarks()[1].marks[2], handle = HandleOfMark(1, 2);
        Drag(handle, {handle.x + 6, handle.y + 5});
        Click("butn_automatch3");
        WaitForPage(kPageAdjustVertical);
        EXPECT_LT(std::hypot(ShownMarks()[1].marks[2].x - found.x, ShownMarks()[1].marks[2].y - found.y), 3);
        // The search reads the files anew, so it fails while their folder is away and the page
        // stays open.
        std::filesystem::rename(Pictures("column"), Pictures("elsewhere"));
        Click("butn_automatch3");
        AnswerMessage(kStringPictureMissing);
        // Another program makes it smaller.
        std::filesystem::copy(Pictures("elsewhere"), Pictures("column"));
        // Column-1 isn't part of the pair that is open, as its only neighbour is column-2. Its new
        // size is still enough to refuse the stitch.
        ASSERT_TRUE(RunCommand("mogrify -resize 50% " + Pictures("column/column-1.jpg")));
        Click("butn_startover");
        AnswerMessage(kStringPictureChanged);
        WaitForPage(kPageAdjustVertical);
        // The changed copies go before the true files return to their old path. The stitch then
        // works from the same page, without opening the pair again.
        std::filesystem::remove_all(Pictures("column"));
        std::filesystem::rename(Pictures("elsewhere"), Pictures("column"));
        StitchAgain();
        const std::string before = ShownPixels();
        Click("rado_rado_text1");
        Click(BesideSeam(1, 0.3));
        Click(BesideSeam(1, 0.7));
        WaitForSeamPoints(1, 2);
        ExpectOnlyOverlapChanged(1, before);
        Screenshot("seams");
    });
}

TEST_F(Corrections, AFullCircleHasASeamBetweenItsLastAndFirstPicture) {
    const std::vector<std::string> ring = AddPictures(kRing);
    Start({}, [&] {
        OpenAlbum(ring[0], "rado_360");
        Click("butn_stitch");
        WaitForPanorama();
        OpenCorrections();
        // The circle closes, so there are as many overlaps as pictures; a row has one fewer.
        ASSERT_EQ(SeamLines().size(), ring.size());
        Screenshot("overlaps");
        OpenOverlap(ring.size() - 1);
        // The names come from the panorama and not from the list of files, so the test doesn't
        // presume at which picture the circle begins.
        const auto nameOf = [](const std::u16string& path) {
            return std::filesystem::path(path).stem().string();
        };
        ExpectPair(nameOf(ThePanorama().GetPictureList().back()),
                   nameOf(ThePanorama().GetPictureList().front()));
        StitchAgain();
        Click("rado_rado_text1");
        // Tried first is the seam where the circle closes, then an ordinary one. Each may change
        // pixels in its own overlap only.
        for (const size_t overlap : {ring.size() - 1, size_t{4}}) {
            const std::string before = ShownPixels();
            Click(BesideSeam(overlap));
            WaitForSeamPoints(overlap, 1);
            ExpectOnlyOverlapChanged(overlap, before);
        }
        Screenshot("seams");
    });
}

TEST_F(Corrections, AGridHasPairsOfBothKindsAndFixedSeams) {
    const std::vector<std::string> tile = AddPictures(kTile);
    Start({}, [&] {
        OpenAlbum(tile[0], "rado_tile");
        Click("butn_stitch");
        WaitForPanorama();
        OpenCorrections();
        // In a grid only pairs can be matched; moving the seams is not offered.
        EXPECT_FALSE(IsEnabled("rado_rado_text1"));
        ASSERT_EQ(SeamLines().size(), 5u);
        Screenshot("overlaps");
        OpenOverlap(4, kPageAdjustVertical);
        // This pair lies one above the other and the next one, tile-5 and tile-6, side by side,
        // which is why they open on different pages. Tile-4 below tile-1 means three pictures to a
        // line.
        ExpectPair("tile-1", "tile-4");
        StitchAgain();
        OpenOverlap(1);
        ExpectPair("tile-5", "tile-6");
        StitchAgain();
        Screenshot("again");
        Click("butn_done");
        WaitForPanorama();
        GoBackToAlbum();
        EXPECT_EQ(AlbumNames().at(4), "tile-4");
    });
}

} // namespace
