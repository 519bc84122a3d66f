// Logging out, turning the machine off, or killing the program, with a panorama that isn't saved.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/script.h"
#include "app/shell/dialogs/progress_dialog.h"

#include <QApplication>
#include <QSessionManager>

#include <csignal>

// Windows in memory have no session. These two stand in for Qt's.
static bool isCalledOff = false;
// Grants the permission to ask the user, so a logout in these tests may open the save message.
bool QSessionManager::allowsInteraction() {
    return true;
}
// Keeps the refusal in a flag instead of passing it to a session, so a test can read it
// afterwards.
void QSessionManager::cancel() {
    isCalledOff = true;
}

namespace {

void LogOut() {
    // Cleared for each logout, so that a refusal left from an earlier one in the same test cannot
    // be taken for an answer to this one.
    isCalledOff = false;
    LetProgramCall([] { emit qApp->commitDataRequest(*qApp->findChild<QSessionManager*>()); });
}

// All programs have agreed.
void EndSession() {
    LetProgramCall([] {
        QEvent quit(QEvent::Quit);
        // Sent, not posted: the event has been handled by the time this returns.
        QCoreApplication::sendEvent(qApp, &quit);
    });
}

} // namespace

TEST_F(Journey, TheSplashHoldsUpNoLogout) {
    Start({}, [] {
        // Nothing has dismissed the splash yet, so the logout meets the program while it still
        // starts.
        LogOut();
        EXPECT_FALSE(isCalledOff);
        EndSession();
        WaitForEnd();
    });
}

TEST_F(Journey, PicturesThatOnlyWaitHoldUpNoLogout) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        DismissSplash();
        Click("rado_hori");
        // Two sets are open but none was stitched, so there is no result that a logout could lose.
        OpenTwoSets(row);
        LogOut();
        EXPECT_FALSE(isCalledOff);
        EndSession();
        WaitForEnd();
    });
}

TEST_F(Journey, NoPanoramaIsLostByLoggingOut) {
    Start(AddPictures(kRow), [] {
        WaitFor("the stitch", ProgressIsOpen);
        LogOut();
        // A running stitch refuses the logout at once, without a message, and then goes on to its
        // result page.
        EXPECT_TRUE(isCalledOff);
        WaitForPage(kPageResult);
        LogOut();
        AnswerMessage(kStringSaveChanges, "butn_cancel");
        // Polled, as the program may handle the click some time after it was made.
        WaitFor("the answer", [] { return isCalledOff; });

        LogOut();
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageResult); // another program may still call it off
        EXPECT_FALSE(isCalledOff);
        // The answer No only lets the logout proceed; it is the quit event that ends the program.
        EndSession();
        WaitForEnd();
    });
}

TEST_F(Journey, OneAnswerEndsAProgramThatWasKilledWhileItStitched) {
    Start(AddPictures(kRow), [] {
        WaitFor("the stitch", ProgressIsOpen);
        std::raise(SIGTERM);
        AnswerMessage(kStringSaveChanges, "butn_no");
        // Only one message is answered, so a second question after the stitch would keep the
        // program from ending.
        WaitForEnd();
    });
}

TEST_F(Journey, OneAnswerEndsAKilledProgramThoughOtherPicturesHaveCome) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start(row, [&] {
        WaitForPanorama();
        std::raise(SIGTERM);
        WaitForMessage(kStringSaveChanges);
        // The second start comes while the question is open and has to succeed, yet its pictures
        // must neither bring a new question nor keep the program running.
        EXPECT_EQ(StartAgain({row[0], row[1]}), 0);
        Click("butn_no");
        WaitForEnd();
    });
}

TEST_F(Journey, OtherPicturesComeWhenAnotherProgramCallsTheLogoutOff) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start(row, [&] {
        WaitForPanorama();
        LogOut();
        WaitForMessage(kStringSaveChanges);
        EXPECT_EQ(StartAgain({row[0], row[1]}), 0);
        // No EndSession() follows, which is how a logout looks that another program called off.
        // The program then turns to the pictures that came meanwhile.
        Click("butn_no");
        WaitForPage(kPageResult);
        // The earlier No was meant for the logout alone, so the panorama still counts as unsaved
        // and the new pictures make the program ask again.
        AnswerMessage(kStringSaveChanges, "butn_cancel");
    });
}

TEST_F(Journey, OneAnswerEndsAProgramThatHadToFinishAStitch) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start(row, [&] {
        WaitFor("the stitch", ProgressIsOpen);
        std::raise(SIGTERM);
        // Unlike in the test with a finished panorama, the pictures arrive while the killed
        // program still stitches and before it has asked anything.
        EXPECT_EQ(StartAgain({row[0], row[1]}), 0);
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForEnd();
    });
}

TEST_F(Journey, NoPanoramaIsLostByKillingTheProgram) {
    // Under nohup the signal is ignored, and a raise would then do nothing. The default is set
    // before Start() and the former handling is put back at the end.
    const auto before = std::signal(SIGHUP, SIG_DFL); // the tests may run under nohup
    Start(AddPictures(kRow), [] {
        WaitFor("the stitch", ProgressIsOpen);
        std::raise(SIGTERM); // it is finished first
        AnswerMessage(kStringSaveChanges, "butn_cancel");
        // Cancel takes back the end that SIGTERM asked for, and the next signal has to ask anew.
        WaitForPage(kPageResult);
        std::raise(SIGHUP);
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForEnd();
    });
    std::signal(SIGHUP, before);
    EXPECT_TRUE(CacheFiles().empty());
}
