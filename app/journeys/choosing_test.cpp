// The first page: series and single pictures, the keyboard, pictures that will not do, and a large folder.
#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/steps.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/windows/application.h"
#include "platform/kernel/test_mount.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/messages.h"

#include <atomic>
#include <cstdarg>
#include <dirent.h>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace fs = std::filesystem;

// The picture or folder that its slow disk doesn't give yet.
static std::atomic<const char*> heldBack = nullptr;

// Only the end of the path is compared, so a file name such as "row-5.jpg" and a folder such as
// "/Desktop" both serve. The wait goes by the pointer, not the text: it lasts while heldBack still
// holds the pointer read here. Afterwards the caller goes on without looking at the name again.
static void WaitForDisk(std::string_view path) {
    if (const char* name = heldBack; name && path.ends_with(name))
        heldBack.wait(name);
}

// Calls that bind to this definition in place of the C library's pass through WaitForDisk first.
// The file is then opened by the bare system call, because calling open by name would come back
// here and never end.
EXPORTED_C int open(const char* path, int flags, ...) {
    va_list rest;
    va_start(rest, flags);
    const auto mode = va_arg(rest, mode_t);
    va_end(rest);
    WaitForDisk(path);
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

// This holds back the listing of a folder as open does the reading of a file. The descriptor
// belongs to the DIR that fdopendir makes, so closedir closes it too. A failed open answers null
// and leaves the errno of the system call.
EXPORTED_C DIR* opendir(const char* path) {
    WaitForDisk(path);
    // O_DIRECTORY refuses a plain file, as opendir does, and O_CLOEXEC keeps the descriptor out of
    // commands that are run meanwhile.
    const int folder = static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, O_DIRECTORY | O_CLOEXEC));
    return folder < 0 ? nullptr : fdopendir(folder);
}

namespace {

using Choosing = Journey;

// With no picture chosen the status line has no count but says "Ready", so 0 waits for that word.
void WaitForChosen(int count) {
    WaitForText("status_bar", count ? "Pictures chosen: " + std::to_string(count) : "Ready");
}

// The search stays within the cell of this one picture, so a mark on a neighbour doesn't count.
bool Shows(const std::string& thumbnail, const char* part) {
    return !FindAllShown(part, Thumbnail(thumbnail)).empty();
}

// The picture is twice as wide as it is high. If its shape is kept, it leaves a strip of the panel
// free above and below, which the two strict comparisons ask for.
TEST_F(Choosing, AFlatPanoramaFillsItsThumbnail) {
    DrawSphere(Pictures("flat.jpg"), {256, 128}, 10);
    Start({}, [&] {
        DismissSplash();
        const ZelObject cell = Thumbnail("flat.jpg");
        const RECT panel = PlaceOf(FindAllShown("PanelThumb", cell).at(0));
        const RECT picture = PlaceOf(FindAllShown("Imgc_View", cell).at(0));
        EXPECT_GT(picture.top, panel.top);
        EXPECT_LT(picture.bottom, panel.bottom);
    });
}

TEST_F(Choosing, NamesWithLineEndsFitOnOneLine) {
    // The picture is renamed while its folder is still called "row"; the other way round, this
    // path would no longer exist. Later the folder is chosen by its real name, with the line feed,
    // but looked for on the page with the sign that stands in for it.
    fs::rename(AddPictures(kRow)[0], Pictures("row/ro\nw.jpg"));
    fs::rename(Pictures("row"), Pictures("two\nlines"));
    Start({}, [&] {
        DismissSplash();
        ChooseFolder(Pictures("two\nlines"));
        WaitForText("text_folderpath", Pictures("two↵lines"));
        Thumbnail("ro↵w.jpg");
    });
}

TEST_F(Choosing, AClickTakesASeriesOrOnePicture) {
    AddPictures(kRow);
    // Now two series share one folder, so a click has to tell them apart: column-2 brings the four
    // of its column, and row-2 the five of its row.
    for (const fs::path picture : AddPictures(kColumn))
        fs::rename(picture, Pictures("row") / picture.filename());
    Start({}, [&] {
        ChooseSeries(Pictures("row/column-2.jpg"));
        WaitForChosen(4);
        ClickThumbnail("row-2.jpg");
        WaitForChosen(5);
        // A click on another series replaces the choice and doesn't add to it.
        EXPECT_FALSE(Shows("column-2.jpg", "Selected"));
        // Five pictures are too few for a circle and don't make a grid either. Each refusal leaves
        // the page as it is, so the next arrangement can be tried at once, first by key and then
        // by button.
        Click("rado_360");
        Press("Return");
        AnswerMessage(kStringCircleNeedsSix);
        Click("rado_tile");
        Click("butn_next");
        AnswerMessage(kStringGridWrongCount);

        // From here each click turns a single picture on or off. All five are chosen, so clicking
        // four of them leaves row-3 alone, which can be rotated but is not enough to go on with.
        Click("chck_CropMarquee");
        for (const char* name : {"row-1.jpg", "row-2.jpg", "row-4.jpg", "row-5.jpg"})
            ClickThumbnail(name);
        WaitForChosen(1);
        EXPECT_FALSE(IsEnabled("butn_next"));
        EXPECT_TRUE(IsEnabled("butn_rotateleft"));
        Click("chck_CropMarquee"); // brings the series of the last click back
        WaitForChosen(5);
    });
}

TEST_F(Choosing, AQuickMarqueeKeepsWhatItsFirstStepCovered) {
    AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(Pictures("row/row-1.jpg"));
        const RECT first = PlaceOf(Thumbnail("row-1.jpg"));
        const POINT second = MiddleOf(PlaceOf(Thumbnail("row-2.jpg")));
        // The drag starts 250 pixels below the bottom of row-1, level with the middle of row-3,
        // and jumps to the middle of row-2 in a single move. The marquee thus has just this one
        // step in which to take row-2 and row-3.
        PointAt({MiddleOf(PlaceOf(Thumbnail("row-3.jpg"))).x, first.bottom + 250});
        SetButton(Button::kLeft, true);
        Settle();
        PointAt(second);
        Settle();
        SetButton(Button::kLeft, false);
        WaitForChosen(2);
    });
}

TEST_F(Choosing, WorksWithTheKeyboardAlone) {
    desktop.hasXServer = true;
    AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(Pictures("row/row-1.jpg"));
        Press("Tab");
        // Right moves on to another arrangement and Left takes that back, so the stitch at the end
        // runs with the arrangement that was set at first.
        Press("Right");
        EXPECT_TRUE(IsChecked("rado_hori"));
        Press("Left");
        Press("Tab");
        EXPECT_EQ(Zel0GetGValue(kSlotFocus), Control("butn_next"));
        Press("Tab"); // to the folders
        // Up goes from "row" to the folder that holds it, which drops the choice. Down returns,
        // and finding row-5 shows that the thumbnails are there again before the keys move on.
        Press("Up");
        WaitForText("text_folderpath", Pictures());
        WaitForChosen(0);
        Press("Down");
        Thumbnail("row-5.jpg");
        for (int i = 0; i < 4; i++) // past the folder switch, the series switch and the sizes
            Press("Tab");
        // An arrow key in the thumbnails chooses as a click does: one press brings the whole
        // series of five.
        Press("Right");
        WaitForChosen(5);
        Press("Return");
        WaitForPanorama();
    });
}

TEST_F(Choosing, PicturesThatWillNotDoLeaveThePageUsable) {
    AddPictures(kRow);
    const std::string other = AddPictures(kRing).front();
    std::ofstream(Pictures("row/bad.jpg")) << "no picture";
    ASSERT_TRUE(RunCommand("convert -size 150x300 xc:red " + Pictures("narrow.jpg")));
    Start({}, [&] {
        // A click on a file that is no picture raises no message. Its thumbnail shows the error
        // and nothing is chosen, whereas opening the same file through the dialog is answered with
        // a message.
        ChooseSeries(Pictures("row/bad.jpg"));
        EXPECT_TRUE(Shows("bad.jpg", "Error"));
        EXPECT_EQ(StatusText(), "Ready");
        // The answer is laid ready before the key that opens the dialog.
        WillChooseFiles({Pictures("row/bad.jpg")});
        Press("Ctrl+O");
        AnswerMessage(kStringCannotOpen);
        WillChooseFiles({Pictures("narrow.jpg")});
        Press("Ctrl+O");
        AnswerMessage(kStringPictureTooSmall);

        Click("chck_CropMarquee");
        ClickThumbnail("row-1.jpg");
        fs::copy_file(other, Pictures("row/ring-01.jpg"));
        ClickThumbnail("ring-01.jpg"); // it appears by itself, and the choice stays
        WaitForChosen(2);
        // A plain file at this path keeps the folder of that name from being made, and that
        // message comes before the one about sizes. Once the file is gone, the same key gets as
        // far as comparing the pictures, so the choice has outlasted the first refusal.
        const std::string inTheWay = Home("tmp/QNT_Tmp"); // of the engine's folder
        std::ofstream{inTheWay};
        Press("Return");
        AnswerMessage(kStringCacheNotWritten);
        fs::remove(inTheWay);
        Press("Return");
        AnswerMessage(kStringSizesDiffer);

        // The choice is now row-1 and row-5, the two ends of the row, for which no arrangement is
        // found. With an arrangement set by hand they are stitched all the same, and the status
        // line warns that they don't seem to fit.
        ClickThumbnail("ring-01.jpg");
        ClickThumbnail("row-5.jpg");
        Press("Return");
        AnswerMessage(kStringNoArrangement);
        Click("rado_hori"); // as the message says
        Press("Return");
        // The first Return only leads on to this count; the second one starts the stitch.
        WaitForText("status_bar", "Pictures in the panorama: 2");
        Press("Return");
        WaitForPanorama();
        EXPECT_THAT(StatusText(), testing::EndsWith(" do not seem to fit together."));
        GoBackToAlbum();
        Click("butn_back");
        Click("rado_auto");

        // Row-5 goes out and row-2 comes in. These are neighbours, so the automatic arrangement
        // works again after all the refusals.
        ClickThumbnail("row-5.jpg");
        ClickThumbnail("row-2.jpg");
        Press("Return");
        WaitForPanorama();
    });
}

TEST_F(Choosing, APictureThatIsCutOffIsNamedAndNeitherStitchedNorOpened) {
    const std::vector<std::string> row = AddPictures(kRow);
    // A negative change wraps round when it is added to the unsigned size, and the sum still comes
    // out right: 1000 bytes and -2 give 998.
    const auto resize = [](const std::string& path, int64_t by) {
        fs::resize_file(path, fs::file_size(path) + by);
    };
    resize(row[0], -2);     // all its pixels are there
    resize(row[1], 100000); // cameras put things behind the picture
    // A third of the file is cut from its end: of 3000 bytes 2000 stay.
    resize(row[4], -static_cast<int64_t>(fs::file_size(row[4]) / 3));
    Start({}, [&] {
        ChooseSeries(row[0]);
        // The damage isn't noticed on choosing, so all five count. It comes to light when the
        // stitch is asked for, and only row-5 may be named then, since the changes to row-1 and
        // row-2 do no harm.
        WaitForChosen(5);
        Press("Return");
        WaitForMessage(kStringUnreadablePicture);
        EXPECT_THAT(TextOf("view_text"), testing::EndsWith("\nrow-5.jpg"));
        Click("butn_ok");
        WillChooseFiles({row[4]});
        Press("Ctrl+O");
        AnswerMessage(kStringCannotOpen);
        Click("chck_CropMarquee");
        ClickThumbnail("row-5.jpg");
        WaitForChosen(4);
        Press("Return");
        WaitForPanorama();
    });
}

TEST_F(Choosing, TheCommandLineMayNameHiddenAndUnreadableFiles) {
    AddPictures(kRow);
    fs::rename(Pictures("row"), Pictures(".row"));
    // A JPEG under the name of a raw format is refused, so it shares the second message with
    // bad.jpg. The file that doesn't exist gets a message of its own, which comes first.
    fs::copy_file(Pictures(".row/row-3.jpg"), Pictures("x.dng"));
    std::ofstream(Pictures("bad.jpg")) << "no picture";
    Start({Pictures(".row/row-2.jpg"), Pictures("bad.jpg"), Pictures("x.dng"), Pictures("gone.jpg"),
           Pictures(".row/row-1.jpg")},
          [&] {
              WaitForMessage(kStringFileGone);
              EXPECT_THAT(TextOf("view_text"), testing::EndsWith("\ngone.jpg"));
              Click("butn_ok");
              WaitForMessage(kStringCannotOpen);
              EXPECT_THAT(TextOf("view_text"), testing::EndsWith("\nx.dng, bad.jpg"));
              Click("butn_ok");
              WaitForPanorama();
              // The good pictures are stitched in spite of the two messages. Row-2 was named
              // before row-1, but the panorama has them in their own order.
              EXPECT_THAT(ThePanorama().GetPictureList(),
                          testing::ElementsAre(ToUtf16(Pictures(".row/row-1.jpg")),
                                               ToUtf16(Pictures(".row/row-2.jpg"))));
          });
}

TEST_F(Choosing, APhotographThatIsOpenedAloneBringsItsSeriesIntoView) {
    const std::vector<std::string> row = AddPictures(kRow);
    // Sixty tiny pictures dated one second after 1970, for cp -p keeps the time of the first, go
    // before the photographs in the order of time. The page has to scroll to bring the series into
    // view.
    ASSERT_TRUE(RunCommand("cd " + Pictures("row") +
                           " && convert -size 16x16 xc:red 1.png && touch -d @1 1.png && "
                           "for i in $(seq 2 60); do cp -p 1.png $i.png; done"));
    fs::rename(row[2], Pictures("row/.hidden.jpg"));
    Start({Pictures("row/.hidden.jpg")}, [&] {
        // The hidden picture counts as part of its series, since it was opened by name: all five
        // are chosen.
        WaitForText("status_bar", "Pictures chosen: " + std::to_string(row.size()));
        Thumbnail(".hidden.jpg");
        EXPECT_TRUE(IsEnabled("butn_next"));
    });
}

// The new value is stored before the waiting threads are woken, or they would find the old one and
// sleep on. Null lets everything through. Only the pointer is kept, so the text must live as long
// as it is held; string literals do.
void HoldBack(const char* name) {
    heldBack = name;
    heldBack.notify_all();
}

// The picture is row-5.jpg, and the folder is shown.
void ReplaceAndHoldBack(const std::string& picture, const std::string& by) {
    const auto isWaiting = [] { return !FindAllShown("Waiting").empty(); };
    // Every thumbnail has to be finished first. Only then does a "Waiting" that turns up later
    // prove that the folder was read again.
    WaitFor("all thumbnails", std::not_fn(isWaiting));
    // Held back before the rename, since the program may look at the new file as soon as it is
    // there. The rename itself swaps the whole file in one step, so no half-written picture is
    // seen.
    HoldBack("row-5.jpg");
    fs::rename(by, picture);
    WaitFor("the folder to be read again", isWaiting);
}

// The pixels stay the same; to the program it is still a new file that has to be looked into. The
// copy is made outside the shown folder, or it would appear there as a picture of its own.
void WriteAgainAndHoldBack(const std::string& picture, const std::string& copy) {
    fs::copy_file(picture, copy);
    ReplaceAndHoldBack(picture, copy);
}

// The last is held back, and the series is still open.
void ChooseAllButTheLast(const std::vector<std::string>& row, const std::string& copy) {
    ChooseSeries(row[0]);
    WaitForChosen(5);
    // Row-5 belonged to the choice, but its new file can't be read yet. The click on row-3 gathers
    // the series afresh and gets only the four that are known.
    WriteAgainAndHoldBack(row[4], copy);
    ClickThumbnail("row-3.jpg");
    WaitForChosen(4);
}

// The picture that is clicked must not be row-5, which is held back before its folder is even
// opened. The choice first shows fewer than five and then has to grow by itself, without another
// click, once the disk answers.
void ChooseWhileTheLastIsLookedInto(const std::string& picture) {
    HoldBack("row-5.jpg");
    ChooseSeries(picture);
    WaitFor("the choice", [] { return StatusText().starts_with("Pictures chosen"); });
    EXPECT_NE(StatusText(), "Pictures chosen: 5");
    HoldBack(nullptr);
    WaitForChosen(5);
}

TEST_F(Choosing, ASeriesIsWholeAlsoOnASlowDisk) {
    const std::string last = AddPictures(kRow).back();
    Start({}, [&] {
        ChooseWhileTheLastIsLookedInto(Pictures("row/row-3.jpg"));

        WriteAgainAndHoldBack(last, Home("new.jpg"));
        ClickThumbnail("row-3.jpg");
        WaitForChosen(4);
        // Four are chosen, but a fifth may still belong to them. The stitch waits for it and
        // doesn't begin with four, so the panorama ends up with five pictures.
        Press("Return");
        WaitFor("the wait for the disk", ProgressIsOpen);
        HoldBack(nullptr);
        WaitForPanorama();
        EXPECT_EQ(ThePanorama().GetPictureList().size(), 5u);
    });
}

TEST_F(Choosing, TheWindowStaysWhileASlowDiskIsWaitedForOverTheSplash) {
    const std::vector<std::string> row = AddPictures(kRow);
    HoldBack("row-5.jpg");
    Start(row, [] {
        WaitFor("the wait for the disk", ProgressIsOpen);
        // The request to close arrives while the program waits for the disk. It must not end the
        // program there and then, but is answered by the usual question after the wait.
        PostMessageW(MainFrameWindow(), WM_CLOSE, 0, 0);
        Settle();
        HoldBack(nullptr);
        AnswerMessage(kStringSaveChanges, "butn_cancel"); // it would close now
        WaitForPanorama();
    });
    // heldBack outlives the test. If the script ends early, this still lets go of the threads that
    // wait and keeps later tests from being held up.
    HoldBack(nullptr);
}

TEST_F(Choosing, PicturesOfASecondStartWaitForTheFoldersOfASlowDisk) {
    const std::vector<std::string> row = AddPictures(kRow);
    fs::create_directory(Home("Desktop"));
    Start({}, [&] {
        DismissSplash();
        // Here the folder is slow and not a picture: opendir waits for the path that ends so. The
        // second start returns 0 at once, and its pictures have to be kept until the folder
        // answers.
        HoldBack("/Desktop");
        EXPECT_EQ(StartAgain(row), 0);
        WaitFor("the wait for the disk", [] { return !IsWindowEnabled(MainFrameWindow()); });
        Settle();
        HoldBack(nullptr);
        WaitForPanorama();
    });
}

TEST_F(Choosing, ALinkToASilentDiskSpoilsNoSeries) {
    AddPictures(kRow);
    fs::create_directory(Home("net"));
    // The link lies among the photographs, but its target is on a mount that gives no answer. The
    // series must come to exactly five without it, and the stitch must not wait for it.
    fs::create_symlink(Home("net/far.jpg"), Pictures("row/far.jpg"));
    const TestMount disk(Home("net"), TestMount::kSilent);
    if (!disk.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    Start({}, [&] {
        ChooseWhileTheLastIsLookedInto(Pictures("row/row-3.jpg"));
        Press("Return");
        WaitForPanorama();
    });
}

TEST_F(Choosing, ASeriesIsNotStitchedWithoutThePicturesOfASilentDisk) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        ChooseAllButTheLast(row, Home("new.jpg"));
        Press("Return");
        // Unlike a disk that answers late, this one stays silent for the whole wait. The stitch is
        // refused and not made from four pictures; when the disk answers after all, the fifth
        // joins the choice.
        AnswerMessage(kStringDiskIsSilent);
        HoldBack(nullptr);
        WaitForChosen(5);
    });
}

TEST_F(Choosing, APictureThatProvesUnreadableIsNamed) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(row[0]);
        WaitForChosen(5);
        Click("chck_CropMarquee"); // it stays as it is
        std::ofstream(Home("new.jpg")) << "no picture";
        // The file that replaces row-5 is no picture, which can't be known while it is held back.
        // So the stitch waits first, then names it, and the choice falls from five to four.
        ReplaceAndHoldBack(row[4], Home("new.jpg"));
        Press("Return");
        WaitFor("the wait for the disk", ProgressIsOpen);
        HoldBack(nullptr);
        AnswerMessage(kStringUnreadablePicture);
        WaitForChosen(4);
    });
}

TEST_F(Choosing, ASeriesStaysWhenThePictureThatWasClickedIsDamaged) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        ChooseAllButTheLast(row, Home("new.jpg"));
        // Row-3 is the picture whose click made this choice. Its replacement is cut to 20,000
        // bytes, so it drops out and three remain. They must neither be lost with it nor change
        // when row-5 can be read at last.
        ASSERT_TRUE(RunCommand("convert " + row[2] + " png:" + Home("new.jpg")));
        fs::resize_file(Home("new.jpg"), 20'000); // it still tells its time
        fs::rename(Home("new.jpg"), row[2]);
        WaitForChosen(3);
        HoldBack(nullptr);
        WaitFor("the last picture", [] { return FindAllShown("Waiting").empty(); });
        WaitForChosen(3);
    });
}

TEST_F(Choosing, AStitchCanBeStoppedAndBegunAgain) {
    AddPictures(kRow, 3);
    Start({}, [&] {
        ChooseSeries(Pictures("row/row-1.jpg"));
        // The first stitch is stopped by key and the second by button. Neither may leave a cache
        // file behind, and the third runs to its end.
        for (const bool byKey : {true, false}) {
            PressKey("Return");
            WaitForStitch();
            byKey ? Press("Esc") : Click("butn_Cancel");
            WaitForPage(kPageStep1);
            EXPECT_TRUE(CacheFiles().empty());
        }
        Press("Return");
        WaitForPanorama();
    });
}

TEST_F(Choosing, AStitchCanBeStoppedWhileItsFirstPictureIsWaitedFor) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(row[0]);
        WaitForChosen(5);
        // The thumbnails read the pictures too. Once they are done, it is the stitch that gets
        // held up at row-1, and Esc has to end that wait although the disk still hasn't answered.
        WaitFor("all thumbnails", [] { return FindAllShown("Waiting").empty(); });
        HoldBack("row-1.jpg");
        Press("Return");
        WaitFor("the wait for the disk", ProgressIsOpen);
        Press("Esc");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Choosing, TheThumbnailsKeepTheirPlace) {
    const std::vector<std::string> row = AddPictures(kRow);
    // Hard links give 200 more pictures without copying a pixel, all with the time of row-5.
    // Counting from 1000 gives every name four digits, so x1000 to x1199 sort as their numbers do.
    for (int i = 0; i < 200; i++)
        fs::create_hard_link(row[4], Pictures("row/x" + std::to_string(1000 + i) + ".jpg"));
    Start({}, [&] {
        DismissSplash();
        ChooseFolder(Pictures("row"));
        const RECT bar = PlaceOf(Control("splt_splt"));
        Drag(MiddleOf(bar), {bar.right + 50, bar.top + 50}, "Esc"); // while the folders have the keys
        EXPECT_TRUE(AreEqual(PlaceOf(Control("splt_splt")), bar));
        for (int i = 0; i < 10; i++)
            Wheel(MiddleOf(PlaceOf(Control("albm_standard"))), -1);
        const std::vector<std::string> before = ThumbnailNames();
        const std::string middle = before.at(before.size() / 2);
        const RECT place = PlaceOf(Thumbnail(middle));

        // The last thumbnail in view gets a name that sorts behind x1199. Only what comes after it
        // moves up, so the one in the middle must keep its place.
        fs::rename(Pictures("row/" + before.back()), Pictures("row/zz.jpg"));
        WaitFor("the folder to be read again", [&] { return ThumbnailNames() != before; });
        EXPECT_EQ(PlaceOf(Thumbnail(middle)).top, place.top);

        Click("chck_maxwindows");
        WaitFor("fewer thumbnails", [&] { return ThumbnailNames().size() < before.size(); });
        Settle();
        // The smaller window shows fewer thumbnails, and the one that was first in view has to be
        // among them.
        EXPECT_THAT(ThumbnailNames(), testing::Contains(before.front()));
    });
}

void ChooseTwoAndScrollTo(const std::string& last, const std::string& folder) {
    DismissSplash();
    ChooseFolder(folder);
    Click("chck_CropMarquee");
    ClickThumbnail("row-1.jpg");
    ClickThumbnail("row-2.jpg");
    // The loop ends only if the name given is the last of the whole folder: x1199 with 200 links,
    // x1599 with 600. By then row-1 and row-2 are far out of sight and still have to count as
    // chosen.
    while (ThumbnailNames().back() != last) {
        Wheel(MiddleOf(PlaceOf(Control("albm_standard"))), -15);
        Thumbnail(ThumbnailNames().back());
    }
    WaitForChosen(2);
}

TEST_F(Choosing, ChosenPicturesOutlastALongScroll) {
    const std::vector<std::string> row = AddPictures(kRow);
    for (int i = 0; i < 600; i++)
        fs::create_hard_link(row[4], Pictures("row/x" + std::to_string(1000 + i) + ".jpg"));
    Start({}, [&] {
        ChooseTwoAndScrollTo("x1599.jpg", Pictures("row"));
        Press("Return");
        WaitForPanorama();
        EXPECT_EQ(ThePanorama().GetPictureList().size(), 2u);
    });
}

TEST_F(Choosing, APictureOutOfSightThatProvesUnreadableIsNoLongerChosen) {
    const std::vector<std::string> row = AddPictures(kRow);
    for (int i = 0; i < 200; i++)
        fs::create_hard_link(row[4], Pictures("row/x" + std::to_string(1000 + i) + ".jpg"));
    Start({}, [&] {
        ChooseTwoAndScrollTo("x1199.jpg", Pictures("row"));
        std::ofstream(Home("new.jpg")) << "no picture";
        RunCommand("touch -d @1000 " + Home("new.jpg")); // or it would come last, into view
        fs::rename(Home("new.jpg"), row[1]);
        // The change to row-2 can't be seen from here. Renaming a picture in view as well gives a
        // sign on the page that the folder was read again.
        fs::rename(Pictures("row/x1199.jpg"), Pictures("row/zz.jpg"));
        WaitFor("the folder to be read again",
                [] { return std::ranges::count(ThumbnailNames(), "zz.jpg") == 1; });
        Press("Return");
        AnswerMessage(kStringUnreadablePicture);
        // Only the unreadable picture leaves the choice; row-1 stays.
        WaitForChosen(1);
    });
}

} // namespace
