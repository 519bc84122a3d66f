// Pictures on the command line, a second start, closing, and what a killed program leaves behind.
#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/devices.h"
#include "app/journeys/harness/frame_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/script.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/journeys/harness/window_manager.h"
#include "app/shell/base/settings.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_frame.h"
#include "platform/background_threads.h"
#include "platform/kernel/test_full_disk.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/windows/focus.h"

namespace fs = std::filesystem;

namespace {

using SecondStart = Journey;

// Starts the program a second time while it runs, and checks how the running one takes over the
// pictures: at once, after a question about unsaved work, or once an open dialog has closed.
// SaveHandOver stores the paths and kMessageHandOver tells the main window about them, and some
// tests do these two steps by hand to control their timing. Other tests kill the program and start
// it anew, to see that waiting pictures, cache files and lists of unfinished files do not survive.
// Checks that nothing appears come after Settle, which gives a late reaction time to show.
TEST_F(SecondStart, StitchesTheCommandLineAndAsksBeforeItCloses) {
    std::vector<std::string> row = AddPictures(kRow);
    // Takes one picture from another folder and names another by a relative path with "..", so the
    // five files reach the program in different forms.
    fs::rename(row[1], Home("Documents/row-2.jpg"));
    row[1] = Home("Documents/row-2.jpg");
    row[3] = "Documents/../Pictures/row/row-4.jpg";
    Start(row, [&] {
        WaitForPanorama();
        EXPECT_EQ(ThePanorama().GetPictureList().size(), 5u);
        Press("Ctrl+Q");
        WaitForMessage(kStringSaveChanges);
        // Esc counts as cancel: the program stays open and the panorama is still there.
        Press("Esc");
        WaitForPanorama();

        Click("butn_close");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Control("cedt_text");
        Press("Esc");
        WaitForPanorama();

        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Control("cedt_text");
        Press("Return");
        WaitForEnd();
    });
    // Wider than two of the pictures, so the file holds a stitched row and not a single shot.
    EXPECT_GT(ReadJpeg(Pictures("Panorama 1.JPG")).width, 2 * kRow.size.cx);
    EXPECT_TRUE(CacheFiles().empty());
}

TEST_F(SecondStart, HandsItsPicturesOverUnlessTheUserDeclines) {
    desktop.hasXServer = true;
    const std::vector<std::string> column = AddPictures(kColumn);
    Start(AddPictures(kRow), [&] {
        WaitForPage(kPageResult);
        EXPECT_EQ(StartAgain(column), 0);
        AnswerMessage(kStringSaveChanges, "butn_cancel");
        WaitForPage(kPageResult);
        // A start without pictures makes the program look again, and must not bring back the ones
        // just declined.
        EXPECT_EQ(StartAgain({}), 0); // the declined pictures are forgotten
        // Neither argument is a picture, so there is nothing to take over and no question to ask.
        EXPECT_EQ(StartAgain({"notes.txt", "--help"}), 0);
        Settle();
        EXPECT_FALSE(IsShown("butn_cancel"));

        EXPECT_EQ(StartAgain(column), 0);
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageResultVertical);
    });
}

TEST_F(SecondStart, LetsTheFrameBeSavedBeforeItTakesItAway) {
    const std::vector<std::string> column = AddPictures(kColumn);
    Start(AddPictures(kRow), [&] {
        WaitForPage(kPageResult);
        OpenFramePage();
        // Taken with the frame on, to show below that the frame was saved before the new pictures
        // replaced it.
        const int height = ShownSize().cy;
        EXPECT_EQ(StartAgain(column), 0);
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Click("butn_Ok");
        WaitForPage(kPageResultVertical);
        EXPECT_EQ(ReadJpeg(Pictures("Panorama 1.JPG")).height, height);
    });
}

TEST_F(SecondStart, AloneTakesTheKeyboardFromOtherPrograms) {
    desktop.hasXServer = true;
    Start({}, [&] {
        DismissSplash();
        ForeignWindow other;
        WaitFor("the other program", [&] { return other.HasKeyboard() && !GetForegroundWindow(); });
        // The program setting its own focus must not take the keyboard from another one. The
        // second start further down may, because the user asked for it.
        SetFocus(MainFrameWindow()); // as at the end of a stitch
        CatchUp();
        EXPECT_TRUE(other.HasKeyboard());
        other.LeaveWorkspace();
        other.TypeKey();
        EXPECT_EQ(StartAgain({}), 0);
        WaitFor("the keyboard", [&] { return HasKeyboard(MainFrameWindow()) && !other.HasKeyboard(); });
        EXPECT_TRUE(other.IsLeftByRules());
    });
}

TEST_F(SecondStart, LosesNoPicturesInSilenceWhenTheSettingsCannotBeWritten) {
    // A folder in the place of the settings file makes every attempt to write it fail.
    fs::create_directories(SettingsFile());
    const std::vector<std::string> row = AddPictures(kRow);
    Start(row, [&] {
        WaitForPanorama();
        EXPECT_EQ(StartAgain(row), 0);
        AnswerMessage(kStringHandOverFailed);
        WaitForPanorama();
    });
}

TEST_F(SecondStart, ShowsNothingThatCannotBeRemovedFromTheSettings) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start(row, [&] {
        WaitForPanorama();
        // Stored while the disk still has room. After that the second start can neither replace
        // these pictures nor remove them, and they must not be shown in place of its own.
        SaveHandOver({ToUtf16(row[0]), ToUtf16(row[1])});
        const FullDisk disk(0);
        EXPECT_EQ(StartAgain({row[2], row[3]}), 0);
        AnswerMessage(kStringHandOverFailed);
        WaitForPanorama();
        Settle();
        EXPECT_FALSE(IsShown("butn_cancel"));
    });
}

TEST_F(SecondStart, WaitsUntilADialogHasClosed) {
    const std::vector<std::string> row = AddPictures(kRow), column = AddPictures(kColumn);
    Start({}, [&] {
        DismissSplash();
        ChooseMenu("menu_help", "mece_about1");
        Control("cata_about");
        // Two starts wait behind the dialog and are taken in order: the column is stitched first,
        // and the row then asks whether to save it.
        EXPECT_EQ(StartAgain(column), 0);
        EXPECT_EQ(StartAgain(row), 0);
        Settle();
        EXPECT_FALSE(ProgressIsOpen());
        EXPECT_EQ(MainView().CurrentPage(), kPageStep1);
        Press("Esc");
        WaitForMessage(kStringSaveChanges);
        EXPECT_EQ(MainView().CurrentPage(), kPageResultVertical);
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageResult);

        OpenFramePage();
        Press("Ctrl+Q");
        WaitForMessage(kStringSaveChanges);
        EXPECT_EQ(StartAgain(column), 0);
        // The answer belongs to Ctrl+Q, but pictures have arrived meanwhile, so the program shows
        // them instead of ending.
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageResultVertical);
    });
}

TEST_F(SecondStart, LeavesTheOrderOfThePicturesBeforeToTheUser) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        Click("rado_hori");
        // Leaving the second set by either button must lead back to the first set with its order.
        for (const char* way : {"butn_back", "butn_close"}) {
            OpenTwoSets(row);
            Settle();
            Click(way);
            WaitForOrder({"row-3", "row-4"});
            Click("butn_back");
            WaitForPage(kPageStep1);
        }
    });
}

TEST_F(SecondStart, ShowsThePicturesOfAnImpatientUserOnce) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        // The three hand-overs run within one call, before the stitch of the first can finish. The
        // same pictures must not be stitched again or raise a question about saving.
        LetProgramCall([&] {
            for (int starts = 0; starts < 3; starts++) {
                SaveHandOver({ToUtf16(row[0]), ToUtf16(row[1])});
                SendMessageW(MainFrameWindow(), kMessageHandOver, 0, 0);
            }
        });
        WaitForPanorama();
        Settle();
        EXPECT_FALSE(IsShown("butn_cancel"));
    });
}

TEST_F(SecondStart, ShowsItsPicturesThoughTheWindowIsClosedInThatMoment) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        SaveHandOver({ToUtf16(row[0]), ToUtf16(row[1])});
        // Both messages are posted in this order, so the close is already waiting when the
        // pictures are taken over. It must not end the program.
        PostMessageW(MainFrameWindow(), kMessageHandOver, 0, 0);
        PostMessageW(MainFrameWindow(), WM_CLOSE, 0, 0);
        WaitForPanorama();
    });
}

TEST_F(SecondStart, AfterAKillStitchesNothingAndClearsTheCache) {
    const std::vector<std::string> row = AddPictures(kRow);
    for (const bool isStitched : {false, true}) {
        Start(row, [&] {
            // The first round kills the program during the stitch. A quick stitch may be over
            // before its progress is seen, so a modified panorama ends the wait too.
            isStitched ? WaitForPanorama()
                       : WaitFor("the stitch", [] { return ProgressIsOpen() || ThePanorama().IsModified(); });
            KillProgram();
        });
        // Cache files are certain just after a finished stitch, so the round that is cut short is
        // not checked.
        EXPECT_TRUE(!isStitched || !CacheFiles().empty());
        Start({}, [&] {
            DismissSplash();
            EXPECT_FALSE(ProgressIsOpen());
            EXPECT_EQ(MainView().CurrentPage(), kPageStep1);
            EXPECT_TRUE(CacheFiles().empty());
        });
    }
    EXPECT_TRUE(fs::is_empty(Home("tmp"))); // the engine's files too
}

TEST_F(SecondStart, AfterAKillForgetsWhatWaitedBehindADialog) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        ChooseMenu("menu_help", "mece_about1");
        Control("cata_about");
        EXPECT_EQ(StartAgain(row), 0);
        KillProgram();
    });
    Start({}, [&] {
        DismissSplash();
        EXPECT_FALSE(ProgressIsOpen());
        // The row lies in a folder of its own, so this path would differ if the waiting pictures
        // had been taken up.
        EXPECT_EQ(TextOf("text_folderpath"), Pictures());
    });
}

TEST_F(SecondStart, ForgetsUnfinishedFilesWhoseFolderIsGone) {
    const fs::path lists = Home("cache/seamweave");
    // Works in a process of its own, so the changed cache folder does not reach the rest of the
    // test. Background threads get up to 60 seconds, because work still running would be lost when
    // the process ends.
    const auto enter = [&](const std::function<void()>& work) {
        InOwnProcess([&] {
            setenv("XDG_CACHE_HOME", Home("cache").c_str(), 1);
            work();
            EXPECT_TRUE(WaitForBackgroundThreads(std::chrono::seconds(60)));
        });
    };
    // The folder of this file does not exist, so there is nothing to delete and just the note
    // itself has to go.
    enter([&] { NoteUnfinishedFile(Home("deleted/.half")); });
    EXPECT_FALSE(fs::is_empty(lists));
    // One pass may leave the note in place, so up to 20 are tried, and the loop stops once the
    // folder is empty.
    for (int starts = 0; starts < 20 && !fs::is_empty(lists); starts++) // a busy disk may seem silent
        enter(RemoveUnfinishedFiles);
    EXPECT_TRUE(fs::is_empty(lists));
}

} // namespace
