// Putting the pictures in order by hand: a row, a full circle, a column and a grid.
#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/script.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/controls/plus/fields.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;

namespace {

using Albums = Journey;

// Indexes count from 0 and picture names from 1, so place 0 of a fresh row holds row-1. In the
// grid the free places count too: place 5 is the second in the second row. An index beyond the
// shown places makes at() throw.
POINT PlaceInAlbum(int index, const char* album = "albumtable") {
    return MiddleOf(AlbumPlaces(album).at(index));
}

// Just inside the picture's lower right corner.
POINT Behind(int index, const char* album = "albumtable") {
    // A drop near this corner puts the picture after the one that is there, where the middle would
    // not say on which side. Row 1234 with picture 1 dropped behind index 2 becomes 2314.
    constexpr int kInside = 5;
    const RECT place = AlbumPlaces(album).at(index);
    return {place.right - kInside, place.bottom - kInside};
}

// "row-1" and so on for the digits; a dot is a free place.
std::vector<std::string> Named(const std::string& series, std::string_view digits) {
    // Spaces are skipped and only group the digits into grid rows for the reader. A dot becomes an
    // empty name, so "52.. 416." gives tile-5, tile-2, two empty names, tile-4, tile-1, tile-6 and
    // one more empty name.
    std::vector<std::string> names;
    for (const char digit : digits)
        if (digit != ' ')
            names.push_back(digit == '.' ? "" : series + "-" + digit);
    return names;
}

void Add(const std::vector<std::string>& paths) {
    // The answer for the file dialog has to be ready before the click that asks for it.
    WillChooseFiles(paths);
    Click("butn_add");
}

void StitchAlbum() {
    // Only for an album that can be stitched. Where a message is expected instead, the tests press
    // Return themselves and answer it, since the wait for a panorama would not end well.
    Press("Return");
    WaitForPanorama();
}

// Takes the picture and holds it at the point.
void Hold(POINT from, POINT to) {
    // The button is still down on return, so the caller can look at the state in mid-drag and has
    // to release it. The stop halfway gives the drag a movement before it arrives: from x 100 to x
    // 300 it passes x 200.
    PointAt(from);
    SetButton(Button::kLeft, true);
    Settle();
    PointAt({(from.x + to.x) / 2, (from.y + to.y) / 2});
    PointAt(to);
}

TEST_F(Albums, ARowIsPutInOrderByHand) {
    // The paths come in the order of the names, so row[0] is row-1.jpg and row[4] is row-5.jpg.
    const std::vector<std::string> row = AddPictures(kRow);
    const std::string other = AddPictures(kRing).front();
    // The name is that of a JPEG but the content is plain text, so opening it has to fail later in
    // the script.
    std::ofstream(Pictures("bad.jpg")) << "no picture";
    Start({}, [&] {
        DismissSplash();
        ChooseFolder(Pictures("row"));
        Click("chck_CropMarquee");
        // Only four of the five pictures are chosen; row-5 stays out so that it can be added by
        // hand below.
        for (const char* name : {"row-1.jpg", "row-2.jpg", "row-3.jpg", "row-4.jpg"})
            ClickThumbnail(name);
        Click("rado_hori");
        Click("butn_next");
        WaitForOrder(Named("row", "1234"));
        EXPECT_EQ(AlbumNames("album_L").at(1), "row-2");
        // All four fit into the strip, so there is nothing to scroll to.
        EXPECT_FALSE(IsShown("butn_nextpic"));
        Screenshot("row");

        // Esc during the drag calls it off, and the order must be the same as before.
        Drag(PlaceInAlbum(0), Behind(2), "Esc");
        WaitForOrder(Named("row", "1234"));
        Drag(PlaceInAlbum(0), Behind(2));
        WaitForOrder(Named("row", "2314"));
        // The dropped picture becomes the current one, in the strip and among the large pictures
        // alike.
        EXPECT_EQ(CurrentInAlbum(), "row-1");
        EXPECT_EQ(CurrentInAlbum("album_L"), "row-1");
        // The picture goes back to where it was, but taking it has made row-4 the current one,
        // which is what the check after the reordering relies on.
        Drag(PlaceInAlbum(3), MiddleOf(PlaceOf(Control("butn_back")))); // no place for it
        WaitForOrder(Named("row", "2314"));
        Click("butn_order");
        WaitForOrder(Named("row", "1234"));
        EXPECT_EQ(CurrentInAlbum(), "row-4");

        // This is row-4, the last one. With no picture after it, the one before it becomes current
        // when it is removed.
        Click(PlaceInAlbum(3));
        Press("Del");
        WaitForText("status_bar", "Pictures in the panorama: 3");
        EXPECT_EQ(CurrentInAlbum(), "row-3");
        // row[2] is in the album already and is reported, yet the other two of the same choice are
        // still taken in: the order below ends with 4 and 5.
        Add({row[2], row[3], row[4]});
        AnswerMessage(kStringAlreadyInAlbum);
        Add({other});
        AnswerMessage(kStringSizesDiffer);
        // Here the message is only awaited and not answered at once, because its text has to be
        // read before the click on OK closes it.
        Add({Pictures("bad.jpg")});
        WaitForMessage(kStringCannotOpen);
        EXPECT_THAT(TextOf("view_text"), testing::EndsWith("\nbad.jpg"));
        Click("butn_ok");
        WaitForOrder(Named("row", "12345"));

        // Ordering an album that is in order already must change nothing.
        Click("butn_order");
        WaitForOrder(Named("row", "12345"));
        StitchAlbum();
        EXPECT_GT(ShownSize().cx, 3 * kRow.size.cx);
        EXPECT_EQ(ToUtf8(ThePanorama().SourcePath()), row[2]);
        // The way back must bring the same order, the same current picture and the same status
        // text, and leave no cache files behind.
        GoBackToAlbum();
        WaitForOrder(Named("row", "12345"));
        EXPECT_EQ(CurrentInAlbum(), "row-3");
        EXPECT_EQ(StatusText(), "Pictures in the panorama: 5");
        EXPECT_TRUE(CacheFiles().empty());

        // Bit 30 of a WM_KEYDOWN parameter says that the key was down before. The message is sent
        // directly to set that bit, and the album must not remove a picture for it, or a key held
        // too long would empty the row.
        constexpr LPARAM kIsRepeat = 1 << 30; // Delete is held down
        SendMessageW(MainFrameWindow(), WM_KEYDOWN, VK_DELETE, kIsRepeat);
        WaitForOrder(Named("row", "12345"));
        // Four of five pictures go, and a single one can be neither ordered nor stitched. Return
        // then has no effect, while Del takes the last picture and so leads back to the first
        // page.
        for (int i = 0; i < 4; i++)
            Click("butn_remove");
        EXPECT_FALSE(IsEnabled("butn_order"));
        EXPECT_FALSE(IsEnabled("butn_stitch"));
        Press("Return");
        Press("Del");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Albums, TheFilePropertiesOfAPictureThatIsGoneAreAWarning) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        WaitForOrder(Named("row", "12345"));
        Click(PlaceInAlbum(1));
        // The file goes only after the album has loaded it and the click has made it current, so
        // the command meets a picture that it can show but no longer find.
        fs::remove(row[1]);
        // The menu has no entry for it here.
        LetProgramCall([] { MainView().OnCommand(kCommandFileProperties); });
        AnswerMessage(kStringFileGone);
    });
}

TEST_F(Albums, AFullCircleStaysOneAfterARow) {
    const std::vector<std::string> row = AddPictures(kRow), ring = AddPictures(kRing);
    Start({}, [&] {
        // Five pictures are one too few for a circle, so the first page keeps them back with a
        // message. The same five pass as a row, and this leaves the row arrangement behind for the
        // circle to replace.
        ChooseSeries(row[0]);
        Click("rado_360");
        Press("Return");
        AnswerMessage(kStringCircleNeedsSix);
        Click("rado_hori");
        Press("Return");
        WaitForPage(kPageAlbum);
        Click("butn_back");

        OpenAlbum(ring[0], "rado_360");
        Screenshot("circle");
        Click("butn_stitch");
        WaitForPanorama();
        // The width of the first stitch is the measure for the second one. If the mode were lost
        // on the way through the full screen and the album, the panorama would no longer be a
        // circle of this width.
        const SIZE size = ShownSize();
        Press("Return");
        // Asking for the control is the check that the view all around has opened; the result is
        // not needed.
        Control("imgc_imagcontrol360");
        Press("Esc");
        GoBackToAlbum();
        StitchAlbum();
        EXPECT_EQ(ThePanorama().GetStitchMode(), StitchMode::k360);
        EXPECT_EQ(ShownSize().cx, size.cx);

        GoBackToAlbum();
        // After seven removals fewer than six pictures are left. Both the stitch and the ordering
        // then refuse with the same message.
        for (int i = 0; i < 7; i++)
            Press("Del");
        Press("Return");
        AnswerMessage(kStringCircleNeedsSix);
        Click("butn_order");
        AnswerMessage(kStringCircleNeedsSix);
    });
}

TEST_F(Albums, AColumnBeginsAtTheTop) {
    const std::vector<std::string> column = AddPictures(kColumn);
    Start({}, [&] {
        OpenAlbum(column[0], "rado_vert");
        WaitForOrder(Named("column", "1234"));
        Screenshot("column");
        // The two views show one order, so a picture taken from one can be dropped in the other.
        // Picture 1 goes behind the last one: 1234 becomes 2341.
        Drag(PlaceInAlbum(0, "album_L"), Behind(3)); // from the large ones into the strip
        WaitForOrder(Named("column", "2341"));
        Click("butn_order");
        WaitForOrder(Named("column", "1234"));

        Press("Return");
        WaitForPage(kPageResultVertical);
        OpenSaveDialog();
        EXPECT_EQ(Send(Control<kClassComboBox>("comb_size1"), kComboCount), 4);
        EXPECT_GT(std::stoi(TextOf("cedt_text3")), 2 * kColumn.size.cy);
        // Leaving the dialog with Esc must not write the file.
        Press("Esc");
        WaitForPage(kPageResultVertical);
        EXPECT_FALSE(fs::exists(Pictures("Panorama 1.JPG")));
        Press("Return");
        Control("hcata_tools");
        // A column has no view all around, so the full screen does not offer it.
        EXPECT_FALSE(IsShown("chck_360"));
        Press("Esc");
        GoBackToAlbum();
        WaitForOrder(Named("column", "1234"));
    });
}

TEST_F(Albums, AGridMustBeAFullRectangle) {
    const std::vector<std::string> tiles = AddPictures(kTile);
    Start({}, [&] {
        OpenAlbum(tiles[0], "rado_tile");
        // The grid has four rows of four places, and six tiles begin as two rows of three in its
        // upper left corner.
        WaitForOrder(Named("tile", "123. 456. .... ...."));
        Screenshot("grid");
        // There is no wait after the drag that is called off, as the next order proves it too: had
        // tiles 3 and 5 changed places, the result would be 325. 416. and not 523. 416.
        Drag(PlaceInAlbum(2), PlaceInAlbum(5), "Esc");
        Drag(PlaceInAlbum(0), PlaceInAlbum(5));
        WaitForOrder(Named("tile", "523. 416. .... ...."));
        // A drop on a picture swaps the two, but place 15 is free, so tile 3 just moves there and
        // leaves a gap.
        Drag(PlaceInAlbum(2), PlaceInAlbum(15));
        WaitForOrder(Named("tile", "52.. 416. .... ...3"));
        Press("Return");
        AnswerMessage(kStringGridHasGaps);

        // The tile dropped last is current and is removed. The free places before it are passed
        // over, and the nearest picture, tile-6, becomes current.
        Press("Del");
        WaitForOrder(Named("tile", "52.. 416. .... ...."));
        EXPECT_EQ(CurrentInAlbum(), "tile-6");
        // Five tiles cannot fill a rectangle that fits into the grid, so the message is about
        // their number, although there is a gap as well.
        Press("Return");
        AnswerMessage(kStringGridWrongCount);
        // A free place can be clicked, but there is nothing in it to remove.
        Click(PlaceInAlbum(10));
        EXPECT_FALSE(IsEnabled("butn_remove"));

        // An added picture goes into the first free place, which is place 2.
        Add({tiles[2]});
        WaitForOrder(Named("tile", "523. 416. .... ...."));
        Click("butn_order");
        WaitForOrder(Named("tile", "123. 456. .... ...."));
        // This gives 12.3 45.6, where the number of tiles is right but an empty column divides
        // them.
        for (const int place : {2, 6})
            Drag(PlaceInAlbum(place), PlaceInAlbum(place + 1));
        Press("Return");
        AnswerMessage(kStringGridHasGaps);
        // The right neighbour has to move first. With place 0 before place 1, tile 1 would land on
        // tile 2 and swap with it instead of moving on.
        for (const int place : {1, 5, 0, 4}) // it need not begin in the corner
            Drag(PlaceInAlbum(place), PlaceInAlbum(place + 1));
        StitchAlbum();
        // Neighbouring tiles overlap, so the limits lie well below three widths and two heights.
        EXPECT_GT(ShownSize().cx, 2 * kTile.size.cx * 9 / 10);
        EXPECT_GT(ShownSize().cy, kTile.size.cy * 5 / 4);
        EXPECT_EQ(ThePanorama().tileColumns, 3);
        GoBackToAlbum();
        WaitForOrder(Named("tile", ".123 .456 .... ...."));
    });
}

TEST_F(Albums, AFullGridTakesNoMore) {
    const std::vector<std::string> tiles = AddPictures(kTile);
    std::vector<std::string> copies;
    // Six tiles and eleven copies make 17, one more than the 16 places. The last copy is refused,
    // and those that fitted stay.
    for (int i = 0; i < 11; i++)
        fs::copy_file(tiles[0], copies.emplace_back(Pictures("copy" + std::to_string(i) + ".jpg")));
    Start({}, [&] {
        OpenAlbum(tiles[0], "rado_tile");
        Add(copies);
        AnswerMessage(kStringGridFull);
        EXPECT_EQ(StatusText(), "Pictures in the panorama: 16");
    });
}

TEST_F(Albums, ALongRowScrollsByButtonsKeysAndAtItsEdges) {
    // On a screen this small the 17 pictures do not fit side by side, and the buttons for
    // scrolling get something to do.
    desktop.screen = {1024, 600};
    const std::vector<std::string> row = AddPictures(kRow);
    std::vector<std::string> copies;
    // Numbering from 10 keeps each number at two digits, so the order of the names is that of the
    // numbers.
    for (int i = 10; i < 22; i++)
        fs::copy_file(row[0], copies.emplace_back(Pictures("copy" + std::to_string(i) + ".jpg")));
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        Add(copies);
        WaitForText("status_bar", "Pictures in the panorama: 17");
        Click("butn_nextpic");
        // The names begin with the first picture in view, so one step to the right puts row-2 in
        // front.
        WaitFor("one step", [] { return AlbumNames().front() == "row-2"; });
        PointAt(MiddleOf(PlaceOf(Control("butn_nextpic"))));
        // A button that is held down goes on scrolling. It is disabled at the end of the strip,
        // where the last picture must be in view with its full width.
        SetButton(Button::kLeft, true);
        WaitFor("the end of the strip", [] { return !IsEnabled("butn_nextpic"); });
        SetButton(Button::kLeft, false);
        EXPECT_EQ(AlbumNames().back(), "copy21");
        EXPECT_LE(AlbumPlaces().back().right, PlaceOf(Control("albumtable")).right);

        const RECT strip = PlaceOf(Control("cata_small"));
        // Two pixels inside the left edge, a held picture makes the strip scroll by itself until
        // its start is reached. The picture is still in the hand then and is dropped in front of
        // the others.
        Hold(MiddleOf(AlbumPlaces().back()), {strip.left + 2, MiddleOf(strip).y});
        WaitFor("the start of the strip", [] { return !IsEnabled("butn_prevpic"); });
        EXPECT_TRUE(IsShown("cata_DD"));
        Screenshot("dragging");
        SetButton(Button::kLeft, false);
        WaitFor("the dropped picture", [] { return AlbumNames().front() == "copy21"; });
        EXPECT_FALSE(IsShown("cata_DD"));

        const RECT large = PlaceOf(Control("cata_large"));
        // The same at the right edge of the large pictures, with a picture that was taken from the
        // strip.
        Hold(PlaceInAlbum(2), {large.right - 2, MiddleOf(large).y});
        WaitFor("the large pictures to move",
                [] { return AlbumNames("album_L").back().starts_with("copy"); });
        PointAt(MiddleOf(large));
        Screenshot("dragging-large");
        // The picture is let go just above the large ones and not on one of them. The last picture
        // is copy20 now, because copy21 was moved to the front before.
        PointAt({large.right - 2, large.top - 2});
        SetButton(Button::kLeft, false);
        Settle();
        Press("End");
        WaitFor("the last picture", [] { return CurrentInAlbum("album_L") == "copy20"; });
    });
}

TEST_F(Albums, ADoubleClickOnNextDoesNotStitch) {
    desktop.hasXServer = true;
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(row[0]);
        Click("rado_hori");
        // The second click arrives when the album page may already be there. It must not count for
        // the button that has taken the place of the first, or a stitch would begin.
        DoubleClick(MiddleOf(PlaceOf(Control("butn_next"))));
        WaitForPage(kPageAlbum);
        Click("butn_back");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Albums, TheClickThatClosesAMenuReachesNext) {
    desktop.hasXServer = true;
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(row[0]);
        Click("rado_hori");
        // The place is worked out before the menu opens, so that nothing but the click itself
        // comes between the open menu and the button.
        const POINT next = MiddleOf(PlaceOf(Control("butn_next")));
        Press("Alt+F");
        // An open menu holds the mouse capture, which shows that it is ready. The one click that
        // follows has to close it and also press the button.
        WaitFor("the menu", [] { return GetCapture() != nullptr; });
        Click(next);
        WaitForPage(kPageAlbum);
    });
}

TEST_F(Albums, KeepTheirPlaceWhenTheWindowIsSized) {
    const std::vector<std::string> ring = AddPictures(kRing);
    Start({}, [&] {
        OpenAlbum(ring[0], "rado_360");
        Click(MiddleOf(AlbumPlaces().at(6)));
        // The places change with the window, so the height is read anew at each call.
        const auto height = [] { return HeightOf(AlbumPlaces("album_L").at(0)); };
        WaitFor("the large picture", [] { return CurrentInAlbum("album_L") == "ring-07"; });
        const int maximized = height();
        Click("chck_maxwindows");
        WaitFor("smaller pictures", [&] { return height() < maximized; });
        EXPECT_EQ(CurrentInAlbum("album_L"), "ring-07");
    });
}

TEST_F(Albums, FollowTheWindowAndTheKeyboardInGermanAtTwiceTheSize) {
    desktop = {.screen = {2732, 1536}, .percent = 200, .language = "de_DE", .hasXServer = true};
    // Each arrangement is a different page with its own layout, so all three go through the same
    // steps.
    const std::pair<std::string, const char*> albums[] = {{AddPictures(kRow)[0], "rado_hori"},
                                                          {AddPictures(kColumn)[0], "rado_vert"},
                                                          {AddPictures(kTile)[0], "rado_tile"}};
    Start({}, [&] {
        for (const auto& [picture, arrangement] : albums) {
            OpenAlbum(picture, arrangement);
            // Where there are no large pictures, the sizes are taken from the album table itself.
            const char* largest = IsShown("album_L") ? "album_L" : "albumtable";
            const auto width = [&] { return WidthOf(AlbumPlaces(largest).at(0)); };
            const int maximized = width();
            Screenshot(arrangement);
            Click("chck_maxwindows");
            WaitFor("smaller pictures", [&] { return width() < maximized; });
            Screenshot(arrangement + std::string("-small"));
            Click("chck_maxwindows");
            // The size must return exactly, without a pixel lost by making the window small and
            // large again.
            WaitFor("the size of before", [&] { return width() == maximized; });

            Press(MainView().CurrentPage() == kPageAlbumVertical ? "Down" : "Right");
            EXPECT_THAT(CurrentInAlbum(largest), testing::EndsWith("-2"));
            // The back button has to be within two steps of the keyboard focus. If it is not,
            // Space goes elsewhere and the wait for the first page fails.
            for (int i = 0; i < 2 && Zel0GetGValue(kSlotFocus) != Control("butn_back"); i++)
                Press("Tab");
            Press("Space");
            // The next turn opens another album and needs the first page for it.
            WaitForPage(kPageStep1);
        }
    });
}

TEST_F(Albums, EnterOnBackGoesBack) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        Drag(MiddleOf(PlaceOf(Control("butn_back"))), PlaceInAlbum(1)); // a click that is called off
        // A press that is let go elsewhere neither clicks the button nor leaves the focus on it.
        EXPECT_NE(Zel0GetGValue(kSlotFocus), Control("butn_back"));
        for (int i = 0; i < 20 && Zel0GetGValue(kSlotFocus) != Control("butn_back"); i++)
            Press("Tab");
        // Elsewhere on this page Return stitches; on the focused button it must press that button
        // instead.
        Press("Return");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Albums, TheMenuOpensAPictureOrBeginsAnew) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        // Nothing was changed by hand, so no question comes. The choice of pictures and
        // arrangement is kept, and Return leads to the same album again.
        Press("Ctrl+N");
        WaitForPage(kPageStep1);
        Press("Return");
        WaitForOrder(Named("row", "12345"));
        OpenPicture(row[1]);
        // A picture opened on its own has no album to go back to.
        EXPECT_FALSE(IsEnabled("butn_back"));
    });
}

TEST_F(Albums, AnOrderMadeByHandIsGivenUpOnlyAfterAQuestion) {
    const std::vector<std::string> row = AddPictures(kRow), column = AddPictures(kColumn);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        Drag(PlaceInAlbum(0), Behind(2));
        WaitForOrder(Named("row", "23145"));
        // New, open and quit must each ask first, and No has to leave the order as it is.
        for (const char* key : {"Ctrl+N", "Ctrl+O", "Ctrl+Q"}) {
            Press(key);
            AnswerMessage(kStringDiscardCorrections, "butn_no");
            WaitForOrder(Named("row", "23145"));
        }
        // A second start of the program with other pictures has to ask just as the keys do.
        StartAgain(column);
        AnswerMessage(kStringDiscardCorrections, "butn_no");
        WaitForOrder(Named("row", "23145"));

        Click("butn_order");
        WaitForOrder(Named("row", "12345"));
        Click("butn_back"); // nothing would be lost
        WaitForPage(kPageStep1);
        Press("Return");
        WaitForOrder(Named("row", "12345"));
        // A removed picture counts as a change by hand too, which is why the question comes again
        // at the end.
        Press("Del");
        WaitForOrder(Named("row", "2345"));
        {
            // The disk is full only inside this block. The stitch fails with a message, and the
            // shortened row must still be there.
            const FullDisk full;
            Press("Return");
            AnswerMessage(kStringCacheNotWritten);
            WaitForOrder(Named("row", "2345"));
        }
        StartAgain(column);
        AnswerMessage(kStringDiscardCorrections, "butn_yes");
        WaitForOrder(Named("column", "1234"));
    });
}

TEST_F(Albums, AStoppedStitchLeavesTheAlbumAsItWas) {
    // The pictures are enlarged so that the stitch takes long enough to be stopped.
    const std::vector<std::string> row = AddPictures(kRow, 3);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        PressKey("Return");
        // Esc may come only when the stitch has begun; before that it would reach the album page.
        WaitForStitch();
        Press("Esc");
        WaitForOrder(Named("row", "12345"));
        EXPECT_EQ(StatusText(), "Pictures in the panorama: 5");
        StitchAlbum();
    });
}

TEST_F(Albums, PicturesThatDoNotOverlapLeaveAWayBack) {
    const std::vector<std::string> row = AddPictures(kRow);
    // Only row-1 and row-5 are left, the two ends of the row, which have nothing in common.
    for (const int i : {1, 2, 3})
        fs::remove(row[i]);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        StitchAlbum();
        Press("Ctrl+N");
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Albums, ThePanoramaStaysWhenOneOfItsPicturesHasGone) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        OpenAlbum(row[0], "rado_hori");
        StitchAlbum();
        // The file is moved away after the stitch, so the album can no longer be shown in full.
        // The way back is refused, and the panorama must stay and still be possible to save.
        fs::rename(row[1], Home("row-2.jpg"));
        Click("butn_back");
        AnswerMessage(kStringSaveChanges, "butn_no");
        AnswerMessage(kStringPictureMissing);
        WaitForPage(kPageResult);
        OpenSaveDialog();
        Press("Return");
        // A file that merely exists may be half written; a width above zero shows that it can be
        // read.
        WaitFor("the file", [&] { return ReadJpeg(Pictures("Panorama 1.JPG")).width > 0; });
        WaitForPage(kPageResult);
    });
}

} // namespace
