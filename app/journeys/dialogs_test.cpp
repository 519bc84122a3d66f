// The shell's own dialogs, and how they hold the main window.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/script.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/skin_window.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"

#include <QCoreApplication>

namespace {

using Dialogs = Journey;

// The answer is there once the dialog has closed.
std::shared_ptr<std::optional<int>> OpenMessage(StringId text, uint32_t flags) {
    // Shared rather than local, because the call into the program still holds it while the dialog
    // is open, after this function has returned, and some callers drop the result. It stays an
    // empty optional until ShowMessageById returns.
    const auto answer = std::make_shared<std::optional<int>>();
    LetProgramCall([=] { *answer = ShowMessageById(text, flags); });
    WaitForMessage(text);
    return answer;
}

// Work that goes on until it is cancelled or told to end.
struct LongWork {
    // The work runs on this object's own flags through the captured pointer, so the object must
    // not leave its scope before the loop has ended. Each test therefore waits for the page or for
    // the program's end first.
    explicit LongWork(bool cancelAllowed) {
        LetProgramCall([=, this] {
            ProgressShow(GetSkinString(kStringStitching), MainFrameWindow(), cancelAllowed);
            // ProgressSetPercent reports a cancel through its result, so the first true ends the
            // loop. Ending it by shouldEnd leaves wasCancelled false, which is how the tests tell
            // the two apart.
            while (!shouldEnd && !wasCancelled)
                wasCancelled = ProgressSetPercent(nullptr, 42);
            ProgressClose();
        });
        // Returns only when the dialog shows the loop's 42 percent, so a test can press keys at
        // once.
        WaitForText("view", "42%");
    }
    // Both are set before the constructor's body runs, so the loop never reads them uninitialised.
    bool shouldEnd = false, wasCancelled = false;
};

TEST_F(Dialogs, ATipGoesWhenOneOpens) {
    Start({}, [] {
        DismissSplash();
        PointAt(MiddleOf(PlaceOf(Control("chck_CropMarquee"))));
        WaitFor("the tip", IsTipShown);
        OpenMessage(kStringNoMemory, kIconError);
        EXPECT_FALSE(IsTipShown());
        Click("butn_ok");
    });
}

// Return takes the first answer, Yes or OK. Esc gives Cancel where there is one, No for a plain
// yes or no, and kAnswerNone where OK is the only button.
TEST_F(Dialogs, AMessageIsAnsweredByKeyOrButton) {
    const struct {
        uint32_t flags;
        const char* keyOrButton;
        int answer;
    } cases[] = {{kButtonsYesNoCancel | kIconQuestion, "Return", kAnswerYes},
                 {kButtonsYesNoCancel, "Esc", kAnswerCancel},
                 {kButtonsYesNoCancel, "butn_no", kAnswerNo},
                 {kButtonsYesNo, "Esc", kAnswerNo},
                 {kButtonsOkCancel, "butn_cancel", kAnswerCancel},
                 {kIconError, "Esc", kAnswerNone},
                 {kIconError, "Return", kAnswerOk},
                 {kIconError, "butn_ok", kAnswerOk}};
    Start({}, [&] {
        DismissSplash();
        for (const auto& [flags, keyOrButton, wanted] : cases) {
            const auto answer = OpenMessage(kStringSaveChanges, flags);
            EXPECT_TRUE(IsShown("hcata_disable"));
            // Compares the whole value, not a bit: the error rows carry no button flags, and no
            // other row has the error icon.
            EXPECT_EQ(IsShown("cata_error"), flags == kIconError);
            // The column mixes control names and keys. A name on show is clicked and anything else
            // is pressed, so a misspelt button would be sent as a key.
            IsShown(keyOrButton) ? Click(keyOrButton) : Press(keyOrButton);
            WaitForPage(kPageStep1);
            EXPECT_EQ(*answer, wanted) << flags << ' ' << keyOrButton;
            EXPECT_FALSE(IsShown("hcata_disable"));
        }
    });
}

// Zero tabs answer Yes, then come Cancel and No, and the third tab is back at Yes. Four tabs are
// one round and one more, so Cancel again.
TEST_F(Dialogs, TabLeadsToEveryAnswer) {
    const struct {
        int tabs;
        const char* key;
        int answer;
    } cases[] = {{1, "Return", kAnswerCancel}, {2, "Return", kAnswerNo}, {2, "Space", kAnswerNo},
                 {0, "Return", kAnswerYes},    {3, "Space", kAnswerYes}, {4, "Space", kAnswerCancel}};
    Start({}, [&] {
        DismissSplash();
        for (const auto& [tabs, key, wanted] : cases) {
            const auto answer = OpenMessage(kStringSaveChanges, kButtonsYesNoCancel);
            for (int i = 0; i < tabs; i++)
                Press("Tab");
            Press(key);
            WaitForPage(kPageStep1);
            EXPECT_EQ(*answer, wanted) << tabs << ' ' << key;
        }
    });
}

TEST_F(Dialogs, ProgressStopsOnlyWhereThatIsAllowed) {
    Start({}, [&] {
        DismissSplash();
        // With no progress dialog open the answer must be false, or work running without one would
        // take itself for cancelled.
        EXPECT_FALSE(ProgressSetPercent(nullptr, 1));
        for (const std::string how : {"Esc", "butn_Cancel"}) {
            LongWork work(true);
            how == "Esc" ? Press(how) : Click(how.c_str());
            WaitForPage(kPageStep1);
            EXPECT_TRUE(work.wasCancelled);
        }
        LongWork work(false);
        EXPECT_FALSE(IsShown("view_notes"));
        // Esc must neither close this dialog nor reach the work, so only shouldEnd can finish it.
        Press("Esc");
        EXPECT_TRUE(ProgressIsOpen());
        work.shouldEnd = true;
        WaitForPage(kPageStep1);
        EXPECT_FALSE(work.wasCancelled);
    });
}

// A close request during work, whether sent to the dialog or to the main window, is kept for
// later: the title says so, the work runs to its end uncancelled, and then the program goes.
TEST_F(Dialogs, TheProgramClosesWhenItsWorkIsDone) {
    for (const bool asksMainWindow : {false, true}) {
        Start({}, [&] {
            DismissSplash();
            LongWork work(true);
            PostMessageW(asksMainWindow ? MainFrameWindow() : GetActiveWindow(), WM_CLOSE, 0, 0);
            Settle();
            EXPECT_TRUE(ProgressIsOpen());
            EXPECT_EQ(TextOf("view_title"), "Seamweave closes when this is done");
            work.shouldEnd = true;
            WaitForEnd();
            EXPECT_FALSE(work.wasCancelled);
        });
    }
}

// The close is asked for during the progress, but a message follows within the same call. The
// program has to stay until that is answered; were it to end with ProgressClose, AnswerMessage
// would find nothing.
TEST_F(Dialogs, TheProgramClosesAfterTheMessageThatFollowsItsWork) {
    Start({}, [] {
        DismissSplash();
        LetProgramCall([] {
            ProgressShow(GetSkinString(kStringSaving), MainFrameWindow(), true);
            PostMessageW(GetActiveWindow(), WM_CLOSE, 0, 0);
            ProgressSetPercent(nullptr, 42);
            ProgressClose();
            ShowMessageById(kStringNoMemory, kIconError);
        });
        AnswerMessage(kStringNoMemory);
        WaitForEnd();
    });
}

// The splash goes while the progress is open, and the message opens later but closes first.
// Neither may enable the main window, as the progress still holds it.
TEST_F(Dialogs, TheMainWindowWakesWithTheLastOfThemInAnyOrder) {
    Start({}, [&] {
        LongWork work(true); // over the splash
        DismissSplash();
        EXPECT_FALSE(IsWindowEnabled(MainFrameWindow()));
        OpenMessage(kStringNoMemory, kIconError);
        Press("Return");
        WaitFor("the progress alone", [] { return !IsShown("cata_drag"); });
        EXPECT_FALSE(IsWindowEnabled(MainFrameWindow()));
        Press("Esc");
        WaitForPage(kPageStep1);
    });
}

TEST_F(Dialogs, ToChooseFilesSpeakAsTheProgramDoes) {
    for (const auto& [language, cancel] : {std::pair("de_DE", "Abbrechen"), std::pair("fr_FR", "Cancel")}) {
        desktop.language = language;
        Start({}, [&] {
            DismissSplash();
            // Qt returns the source text where it has no translation, so French expects the
            // English word.
            EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "Cancel"), cancel);
        });
    }
}

TEST_F(Dialogs, SpeakGermanAtTwiceTheSize) {
    desktop.screen = {2560, 1440};
    desktop.percent = 200;
    desktop.language = "de_DE";
    Start({}, [&] {
        Screenshot("splash");
        DismissSplash();
        EXPECT_EQ(DisplayScale(), 2);
        EXPECT_EQ(StatusText(), "Bereit");
        // The title bar is 36 high at normal size, doubled here.
        EXPECT_EQ(HeightOf(PlaceOf(Control("cata_titlebar"))), 72);
        Click("menu_file");
        Screenshot("menu");
        Click("menu_file");
        OpenMessage(kStringSaveChanges, kButtonsYesNoCancel | kIconQuestion);
        EXPECT_EQ(TextOf("butn_no"), "Nein");
        Screenshot("message");
        Press("Esc");
        WaitForPage(kPageStep1);
        LongWork work(true);
        Screenshot("progress");
        Press("Esc");
        WaitForPage(kPageStep1);
        Press("F1");
        WaitFor("help", [&] { return !OpenedDocuments().empty(); });
        EXPECT_TRUE(OpenedDocuments()[0].ends_with("/Help/de/tutorial.html"));
    });
}

} // namespace
