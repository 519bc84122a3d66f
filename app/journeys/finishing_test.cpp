// Looking at a panorama and finishing it: zoom, crop, straightening, brightness, and the full screen.
#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/frame_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/steps.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/sample/camera_file.h"
#include "platform/printing/printer_table.h"
#include "platform/rects.h"
#include "skin/controls/plus/fields.h"

namespace {

class Finishing : public Journey {
protected:
    // The pictures are added before the program starts, and the script runs in the same session,
    // with the stitched panorama already on the page.
    void WithPanorama(const Series& series, const std::function<void()>& script) {
        const std::string picture = AddPictures(series).front();
        Start({}, [&] {
            Stitch(picture);
            script();
        });
    }
};

POINT MiddleOfControl(const char* name) {
    return MiddleOf(PlaceOf(Control(name)));
}

POINT Beside(POINT point, int dx, int dy) {
    return {point.x + dx, point.y + dy};
}

// Averages over all bytes, whatever their channel. The cast matters where char is signed: a byte
// of 200 would otherwise count as -56. Empty input gives NaN, and a comparison with that fails.
double MeanOf(const std::string& pixels) {
    double sum = 0;
    for (const char value : pixels)
        sum += static_cast<uint8_t>(value);
    return sum / static_cast<double>(pixels.size());
}

TEST_F(Finishing, PictureAndNavigatorMoveTogether) {
    desktop.screen = {1024, 600};
    WithPanorama(kRow, [] {
        const std::string fitted = TextOf("view2");
        EXPECT_FALSE(IsShown("cata_browser"));
        Click("butn_zoom");
        WaitForText("view2", "100%");
        // Key, wheel and button share one ladder of steps. The readings fit steps of 12.5 with the
        // fraction dropped: 100, 112.5, 125, 137.5, and back to 125.
        Press("Ctrl++");
        WaitForText("view2", "112%");
        const POINT middle = MiddleOfControl("imgc_imagcontrol");
        Wheel(middle, 1);
        WaitForText("view2", "125%");
        Click("butn_zoomin");
        WaitForText("view2", "137%");
        Press("Ctrl+-");
        WaitForText("view2", "125%");
        Screenshot("zoomed");

        const RECT part = PartInView(), frame = FrameOver("imgc_imagcontrolsm"), crop = FrameOver();
        Drag(middle, Beside(middle, 100, 0));
        // At 125% a drag of 100 screen pixels is 100 / 1.25 = 80 pixels of the picture. Dragging
        // to the right brings in what lies on the left, so the left edge of the view falls by 80,
        // give or take one for rounding.
        WaitFor("the picture to follow", [&] { return std::abs(part.left - 80 - PartInView().left) <= 1; });
        EXPECT_LT(FrameOver("imgc_imagcontrolsm").left, frame.left);
        EXPECT_EQ(FrameOver().top, crop.top);

        const RECT small = PlaceOf(Control("imgc_imagcontrolsm"));
        // Aims just inside the navigator's right edge, further than the frame's middle can go, so
        // the view has to stop at the picture's end. Its width must stay as it was: moving may not
        // change the zoom.
        Drag(MiddleOf(FrameOver("imgc_imagcontrolsm")), {small.right - 2, MiddleOf(small).y});
        WaitFor("the right end", [&] { return PartInView().right >= ShownSize().cx - 1; });
        EXPECT_NEAR(WidthOf(PartInView()), WidthOf(part), 1);

        Click("butn_fitin");
        WaitForText("view2", fitted);
        EXPECT_FALSE(IsShown("cata_browser"));
        EXPECT_EQ(WidthOf(PartInView()), ShownSize().cx);
    });
}

TEST_F(Finishing, TheCropFrameDecidesWhatIsSaved) {
    WithPanorama(kRow, [] {
        const SIZE first = SizeToSave();
        const RECT frame = FrameOver();
        // Pixels of the picture for each pixel on the screen. With a picture of 3000 in a frame of
        // 750 this is 4, and pulling the side in by 200 would take 800 off the saved width. It
        // serves for the height too, as both directions are reduced alike.
        const double scale = double{1} * first.cx / WidthOf(frame);
        // A RECT's right and bottom lie just outside it, so the corner is gripped one pixel
        // further in. Esc during the drag has to put the frame back, and the same drag without it
        // then counts.
        Drag({frame.right - 1, frame.bottom - 1}, {frame.right - 200, frame.bottom - 50}, "Esc");
        EXPECT_TRUE(AreEqual(FrameOver(), frame));
        EXPECT_EQ(SizeToSave().cx, first.cx);
        Drag({frame.right - 1, frame.bottom - 1}, {frame.right - 200, frame.bottom - 50});
        const SIZE smaller = SizeToSave();
        EXPECT_NEAR(smaller.cx, first.cx - 200 * scale, 3);
        EXPECT_NEAR(smaller.cy, first.cy - 50 * scale, 3);
        Screenshot("cropped");

        // Without the frame the whole height is saved and no frame is drawn. Switching it on again
        // must bring back the smaller crop, not a fresh one.
        Click("chck_CropMarquee");
        EXPECT_EQ(SizeToSave().cy, ShownSize().cy);
        EXPECT_TRUE(IsEmpty(FrameOver()));
        Click("chck_CropMarquee");
        EXPECT_EQ(SizeToSave().cx, smaller.cx);

        const RECT now = FrameOver();
        // The left side is pulled 50 past the right one. The frame must stop at 20 screen pixels
        // instead of turning inside out, and its height must not change.
        Drag({now.left, MiddleOf(now).y}, {now.right + 50, MiddleOf(now).y});
        WaitFor("the narrowest frame", [] { return std::abs(WidthOf(FrameOver()) - 20) <= 1; });
        EXPECT_EQ(SizeToSave().cy, smaller.cy);
    });
}

TEST_F(Finishing, AMovedCropFrameIsAChange) {
    DrawSphere(Pictures("sphere.jpg"));
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        const RECT frame = FrameOver();
        Drag({frame.right - 1, frame.bottom - 1}, {frame.right - 200, frame.bottom - 50});
        // Nothing but the frame has changed, and still the program has to ask. Once the frame is
        // restored, the same keys lead to the first page without a question.
        Press("Ctrl+N");
        AnswerMessage(kStringSaveChanges, "butn_cancel");
        Click("butn_restore");
        WaitFor("the first frame", [&] { return AreEqual(FrameOver(), frame); });
        EXPECT_FALSE(IsEnabled("butn_restore"));
        Press("Ctrl+N");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Finishing, StraighteningTurnsClockwiseAndCanBeUndone) {
    WithPanorama(kRow, [] {
        const std::string stitched = ShownPixels();
        const SIZE size = ShownSize();
        const RECT frame = FrameOver();
        // Esc comes first, so the checks at the top of the second round prove that it left the
        // picture alone. Return comes last and leaves the turned picture for the comparison below.
        for (const std::string key : {"Esc", "Return"}) {
            EXPECT_TRUE(ShownPixels() == stitched);
            EXPECT_FALSE(IsEnabled("butn_restore"));
            const auto tip = [] { return TextOf(ZelObject(Send(Control("chck"), kElementGetTooltip))); };
            EXPECT_NE(tip(), "");
            Click("chck");
            WaitForText("view_angle", "0.0");
            EXPECT_EQ(tip(), ""); // it would cover the slider
            EXPECT_FALSE(IsEnabled("butn_save"));
            // Each click is a tenth of a degree, so five make 0.5.
            for (int i = 0; i < 5; i++)
                Click("butn_right");
            WaitForText("view_angle", "0.5");
            Screenshot("straighten");
            Press(key);
            WaitFor("the panel to go", [] { return IsEnabled("butn_save"); });
        }
        const std::string turned = ShownPixels();
        ASSERT_EQ(turned.size(), stitched.size());
        // A third of the width to the right of the middle, it has gone down by the sine of half a degree.
        const auto piece = [&](const std::string& pixels, int down) {
            return pixels.substr(3 * (size.cx * (size.cy / 2 + down) + size.cx * 5 / 6 - 40), 3 * 80);
        };
        const auto distance = [&](int down) {
            const std::string before = piece(stitched, 0), after = piece(turned, down);
            int sum = 0;
            for (size_t i = 0; i < before.size(); i++)
                sum += std::abs(static_cast<uint8_t>(before[i]) - static_cast<uint8_t>(after[i]));
            return sum;
        };
        // 0.00873 is the sine of half a degree, and adding 0.5 rounds to the nearest row. For a
        // width of 2400 that is 800 * 0.00873 + 0.5 = 7.48, so 7 rows.
        const int expected = static_cast<int>(size.cx / 3 * 0.00873 + 0.5);
        EXPECT_LT(distance(expected), distance(0) / 2);
        // The same distance upwards must fit badly, or a turn the wrong way would pass as well.
        EXPECT_LT(distance(expected), distance(-expected) / 2);

        const RECT now = FrameOver();
        // Moves the crop on top of the turn, so that one restore has to take back both.
        Drag({now.left, now.top}, {now.left + 100, now.top + 40});
        Click("butn_restore");
        WaitFor("the first picture", [] { return !IsEnabled("butn_restore") && IsEnabled("butn_save"); });
        EXPECT_TRUE(ShownPixels() == stitched);
        EXPECT_TRUE(AreEqual(FrameOver(), frame));
    });
}

TEST_F(Finishing, StraighteningShowsNoSteps) {
    // Rows of one pixel, black and white in turn, the hardest case for reducing a picture: leaving
    // out rows gives black or white where an average gives grey.
    ASSERT_TRUE(RunCommand("convert -size 4096x1 xc:black xc:white -append -write mpr:lines +delete "
                           "-size 4096x2048 tile:mpr:lines " +
                           Pictures("lines.bmp")));
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("lines.bmp"));
        Click("chck");
        WaitForText("view_angle", "0.0");
        const std::string pixels = ShownPixels();
        // Counts the bytes from 89 to 167. More than half of them must be in that range while the
        // panel is open at 0.0 degrees.
        const auto grey = std::ranges::count_if(
            pixels, [](char value) { return std::abs(static_cast<uint8_t>(value) - 128) < 40; });
        EXPECT_GT(grey, std::ssize(pixels) / 2);
        Press("Esc");
    });
}

TEST_F(Finishing, TheNextPictureTakesNothingFromTheLast) {
    DrawSphere(Pictures("sphere.jpg"));
    WithPanorama(kRow, [&] {
        const RECT frame = FrameOver();
        // Leaves behind a moved crop, a turn and a crop frame switched off, each of which could
        // leak into the next picture.
        Drag({frame.left, frame.top}, {frame.left + 100, frame.top + 40});
        Click("chck");
        Click("butn_right");
        Press("Return");
        WaitFor("the panel to go", [] { return IsEnabled("butn_save"); });
        Click("chck_CropMarquee");
        WillChooseFiles({Pictures("sphere.jpg")});
        Press("Ctrl+O");
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitFor("the picture", [] { return !IsEnabled("butn_finetune"); });
        EXPECT_FALSE(IsEnabled("butn_restore"));
        EXPECT_FALSE(IsEmpty(FrameOver()));
        // The whole height is to be saved, so the old crop is gone, and the line above shows that
        // the frame is on again. One cache file means that the last picture's has been removed.
        EXPECT_EQ(SizeToSave().cy, ShownSize().cy);
        EXPECT_EQ(CacheFiles().size(), 1u);
        Press("Ctrl+N");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Finishing, StraighteningLeavesNoBlackCornerInTheCrop) {
    ASSERT_TRUE(RunCommand("convert -size 1501x500 xc:white " + Pictures("white.bmp")));
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("white.bmp"));
        // Two separate turns, 0.9 degrees to the right and 0.3 back, so the crop has to be right
        // for the sum of them and not just for the last.
        for (const auto& [button, clicks] : {std::pair{"butn_right", 9}, {"butn_left", 3}}) {
            Click("chck");
            for (int i = 0; i < clicks; i++)
                Click(button);
            Press("Return");
            WaitFor("the panel to go", [] { return IsEnabled("butn_save"); });
        }
        const SIZE size = SizeToSave();
        // The crop may cost less than a tenth of the area: more than 675450 of the 750500 pixels
        // must remain. Otherwise a tiny crop would avoid the corners too.
        EXPECT_GT(size.cx * size.cy, 1501 * 500 * 9 / 10);
        OpenSaveDialog();
        Press("Return");
        WaitForPage(kPageResult);
    });
    // The expression prints 1 if the darkest value in the saved file is above 95% of white. The
    // remainder is room for JPEG's losses; a black corner would be far below it.
    EXPECT_TRUE(
        RunCommand("test $(identify -format '%[fx:minima>0.95]' '" + Pictures("Panorama 1.JPG") + "') = 1"));
}

TEST_F(Finishing, BrightnessAndSharpnessAreKeptOrTakenBack) {
    WithPanorama(kRow, [] {
        const std::string stitched = ShownPixels();
        const POINT spot = MiddleOfControl("imgc_imagcontrol");
        // The shift binds before the mask, so this is the second byte of the colour.
        const auto green = [&] { return ScreenColorAt(spot) >> 8 & 0xFF; };
        // The first button drops the change, which the check at the top of the second round
        // proves; the second keeps it.
        for (const std::string button : {"butn_text1", "butn_text"}) {
            EXPECT_TRUE(ShownPixels() == stitched);
            Click("chck1");
            Control("Srcl_Thumb1");
            Settle();
            // Read after the panel has opened and settled, to compare with a still picture. The
            // spot must not be at 255 already, or it could never get brighter.
            const uint32_t before = green();
            DragSlider("Srcl_Thumb1", 80);
            WaitFor("a brighter preview", [&] { return green() > before; });
            DragSlider("Srcl_Thumb11", 20);
            Screenshot("brightness");
            Click(button.c_str());
            WaitFor("the panel to go", [] { return IsEnabled("butn_save"); });
        }
        EXPECT_GT(MeanOf(ShownPixels()), MeanOf(stitched) + 10);
        Click("butn_restore");
        WaitFor("the first picture", [&] { return ShownPixels() == stitched; });

        // P alone sharpens, so with Ctrl held it must leave the picture as it is.
        Press("Ctrl+P");
        EXPECT_TRUE(ShownPixels() == stitched);
        Press("P");
        WaitFor("a sharper picture", [&] { return ShownPixels() != stitched; });
        Click("butn_restore");
        WaitFor("the first picture", [&] { return ShownPixels() == stitched; });
    });
}

TEST_F(Finishing, EnterOnCancelCancels) {
    const auto enterOn = [](ControlName cancel) {
        // Tabs until the focus is on the wanted button, twenty times at most. If it never gets
        // there, Return goes to whatever has the focus, and the checks after the call have to
        // notice.
        for (int i = 0; i < 20 && Zel0GetGValue(kSlotFocus) != Control(cancel.Text()); i++)
            Press("Tab");
        Press("Return");
    };
    DrawSphere(Pictures("sphere.jpg"));
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        const std::string opened = ShownPixels();
        OpenSaveDialog();
        enterOn("butn_Cancel");
        WaitForPage(kPageResult);
        Click("chck");
        Click("butn_right");
        enterOn("butn_text1");
        WaitFor("the panel to go", [] { return IsEnabled("butn_save"); });
        EXPECT_TRUE(ShownPixels() == opened);

        OpenFramePage();
        Click("butn_text");
        WaitForTextDialog();
        Type("A");
        enterOn("Button_cancel");
        WaitForPage(kPageFrame);
        // One item in all, so the cancelled text has not been added.
        EXPECT_EQ(ThePanorama().ResultDoc().Items().size(), 1u);
        const PrintersForTests printers({PdfPrinter(u"Office", Home("job.pdf"))});
        Click("butn_print");
        WaitForPage(kPagePrint);
        enterOn("butn_cancel");
        WaitForPage(kPageFrame);
    });
    // Checked after the program's run, as the cancelled save dialog must not have written its
    // file.
    EXPECT_FALSE(std::filesystem::exists(Pictures("Panorama 1.JPG")));
}

TEST_F(Finishing, AnUprightPictureFitsTheSmallestGermanWindowAtTwiceTheSize) {
    // At 200 percent this is the room of a 1024 by 600 screen.
    desktop = {.screen = {2048, 1200}, .percent = 200, .language = "de_DE"};
    DrawSphere(Pictures("tall.jpg"), {600, 1800});
    DrawSphere(Pictures("wide.jpg"), {3000, 1200});
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("tall.jpg"), kPageResultVertical);
        EXPECT_LT(PlaceOf(Control("butn_save")).bottom, PlaceOf(Control("imgc_imagcontrol")).bottom);
        Click("butn_zoom");
        // At full zoom one pixel of the picture is one of the screen, whatever the display scale,
        // so the frame is 600 wide and not 1200.
        EXPECT_EQ(WidthOf(FrameOver()), 600);
        Screenshot("upright");
        OpenSaveDialog();
        EXPECT_EQ(Send(Control<kClassComboBox>("comb_size1"), kComboCount), 4);
        Screenshot("save");
        Press("Esc");
        WaitForPage(kPageResultVertical);
        Press("Return");
        Control("hcata_tools");
        // An upright picture is no full circle, so the full screen must not offer to turn it.
        EXPECT_FALSE(IsShown("chck_360"));
        Click("butn_cancel");
        WaitForPage(kPageResultVertical);

        OpenPicture(Pictures("wide.jpg"));
        EXPECT_EQ(CacheFiles().size(), 1u);
        Click("chck");
        Screenshot("wide");
    });
}

TEST_F(Finishing, AllButtonsFitANarrowGermanScreen) {
    desktop = {.screen = {900, 700}, .language = "de_DE"};
    const std::string picture = AddPictures(kRow).front();
    Start({}, [&] {
        OpenAlbum(picture, "rado_hori");
        Press("Return");
        WaitForPanorama();
        Control("butn_back");
        // The button's right edge has to lie within the 900 pixels of the screen, or it would be
        // cut off.
        EXPECT_LT(PlaceOf(Control("butn_save")).right, desktop.screen.cx);
        Screenshot("narrow");
    });
}

TEST_F(Finishing, FineLinesDontBreakInAReducedPicture) {
    InOwnProcess([&] {
        constexpr SIZE kSize = {2000, 500};
        std::vector<uint8_t> stripes(size_t{3} * kSize.cx * kSize.cy);
        // i / 3 is the pixel's number, so bytes 0 to 2 are black, 3 to 5 white, and so on. The
        // even width starts every row with black, which makes upright stripes; an odd one would
        // make a chequerboard.
        for (size_t i = 0; i < stripes.size(); i++)
            stripes[i] = i / 3 % 2 * 255;
        WriteCameraFile(Pictures("stripes.jpg"), kSize, stripes, 0, 0);
    });
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("stripes.jpg"));
        const POINT middle = MiddleOfControl("imgc_imagcontrol");
        // Looks at two neighbours and takes the one closer to the middle, so a single dark or
        // bright pixel does no harm. Grey here is anything from 39 to 217.
        const auto isGrey = [&] {
            const uint8_t shown = ScreenColorAt(middle) & 0xFF,
                          next = ScreenColorAt(Beside(middle, 1, 0)) & 0xFF;
            return std::min(std::abs(shown - 128), std::abs(next - 128)) < 90;
        };
        WaitFor("grey, and not some of the lines alone", isGrey);
        Click("chck1");
        DragSlider("Srcl_Thumb1", 60);
        Settle(); // the preview
        EXPECT_TRUE(isGrey());
        Press("Escape");
        WaitFor("the panel to go", [] { return IsEnabled("butn_save"); });
        Click("butn_zoom");
        Press("Ctrl++");
        WaitForText("view2", "112%");
        // Enlarged, the stripes must stay black and white: below 38 or above 218 at every spot.
        // Nine screen pixels show about eight of the picture at this zoom, so a blur that comes
        // and goes along the row is found too.
        for (int x = 0; x < 9; x++)
            EXPECT_GT(std::abs(static_cast<int>(ScreenColorAt(Beside(middle, x, 0)) & 0xFF) - 128), 90) << x;
    });
}

TEST_F(Finishing, AFullCircleTurnsOnTheFullScreen) {
    WithPanorama(kRing, [this] {
        Press("Return");
        const RECT screen = PlaceOf(Control("imgc_imagcontrol360"));
        EXPECT_TRUE(AreEqual(screen, RectAt({}, desktop.screen)));
        EXPECT_TRUE(IsChecked("chck_360"));
        EXPECT_FALSE(IsShown("chck_left"));
        const std::string ahead = ShownPixels("imgc_imagcontrol360");
        PointAt(MiddleOf(screen));
        // The button is held by hand instead of using Drag, so the turning is seen while it is
        // still down.
        SetButton(Button::kLeft, true);
        PointAt(Beside(MiddleOf(screen), 100, 0));
        WaitFor("it to turn", [&] { return ShownPixels("imgc_imagcontrol360") != ahead; });
        SetButton(Button::kLeft, false);
        Screenshot("around");

        Click("chck_360");
        Click("chck_left");
        Control("cata_browser");
        // As many pixels of the picture are in view as the screen is wide, so the flat view opens
        // at full size and not fitted.
        EXPECT_NEAR(WidthOf(PartInView()), desktop.screen.cx, 1);
        Screenshot("full-screen");
        // The tools leave once the pointer rests on the picture, and a move of ten pixels has to
        // bring them back.
        PointAt(MiddleOf(screen));
        WaitFor("the tools to go", [] { return !IsShown("hcata_tools"); });
        PointAt(Beside(MiddleOf(screen), 10, 10));
        Control("hcata_tools");
        Press("Esc");
        WaitForPage(kPageResult);
    });
}

} // namespace
