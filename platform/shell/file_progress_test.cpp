/*
 * Plays the user while FileProgress does its work. Run and Look hold the test's thread until they
 * are through, so each move of the user is arranged before the call: UseNextDialogForTests answers
 * a question of the work, and timers close the progress dialog. The cases are a cancel in the
 * middle of long work, a question where no further thread is to be had, and a look that is
 * cancelled before its disk answers.
 */
#include "platform/shell/file_progress.h"

#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_mount.h"
#include "platform/kernel/test_no_threads.h"
#include "platform/shell/common_dialogs.h"
#include "platform/shell/dialog_run.h"
#include "platform/windows/focus.h"
#include "platform/windows/timers.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QLabel>
#include <QProgressBar>
#include <QTimer>

#include <gtest/gtest.h>

#include <thread>

namespace {

// Our own timers go on under the dialog: this one closes it when it shows what the work has reported.
void CancelWhenHalfDone(HWND owner, UINT, uintptr_t, DWORD) {
    QWidget* dialog = QApplication::activeModalWidget();
    const auto* bar = dialog ? dialog->findChild<QProgressBar*>() : nullptr;
    // The scale of the bar doesn't matter: 5 of 10 bytes is half of any maximum. A value of 0 has
    // to go first, since a bar that is merely busy has 0 as its maximum too.
    if (!bar || bar->value() <= 0 || 2 * bar->value() != bar->maximum())
        return;
    EXPECT_TRUE(dialog->findChild<QLabel*>()->text().contains(QStringLiteral("b.jpg")));
    dialog->close();
    // Closing is just a wish to cancel. The dialog stays, and the owner disabled, until the work
    // has ended.
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(IsWindowEnabled(owner));
}

TEST(FileProgress, LongWorkAsksShowsItsProgressAndIsCancelled) {
    const HWND owner = CreateWindowExW(0, u"STATIC", u"", WS_POPUP | WS_VISIBLE, 0, 0, 700, 700, nullptr,
                                       nullptr, nullptr, nullptr);
    SetTimer(owner, 1, 10, CancelWhenHalfDone);
    UseNextDialogForTests([](ShownDialog& dialog) {
        EXPECT_NE(dialog.Text().find(u"a.jpg"), std::u16string::npos);
        dialog.Press(IDYES);
    });
    const auto progress = std::make_shared<FileProgress>(owner, ShellText::kCopying);
    const auto work = [&] {
        progress->Expect(10);
        EXPECT_EQ(progress->Ask(ShellText::kAskReplace, "/a.jpg", MB_YESNOCANCEL), IDYES);
        // Reports 5 bytes once and then 0 again and again, so the bar rests at half until the
        // timer has seen it.
        for (uint64_t bytes = 5; progress->GoOn("/b.jpg", bytes); bytes = 0)
            std::this_thread::yield();
        EXPECT_EQ(progress->Ask(ShellText::kAskReplace, "/c.jpg", MB_YESNOCANCEL), IDCANCEL);
        // ECANCELED is a plain int, the type that EXPECT_THROW wants to see come out of Run.
        throw ECANCELED;
    };
    EXPECT_THROW(progress->Run(u"", work), int);
    EXPECT_TRUE(IsWindowEnabled(owner));
    DestroyWindow(owner);
}

TEST(FileProgress, AsksWithoutAFurtherThread) {
    const NoMoreThreads none;
    UseNextDialogForTests([](ShownDialog& dialog) { dialog.Press(IDYES); });
    const auto progress = std::make_shared<FileProgress>(nullptr, ShellText::kCopying);
    EXPECT_TRUE(progress->Run(
        u"", [&] { EXPECT_EQ(progress->Ask(ShellText::kAskReplace, "/a.jpg", MB_YESNOCANCEL), IDYES); }));
}

// The disk answers at last, but too late.
TEST(FileProgress, ACancelledLookHasSeenNothing) {
    const TestFolder folder;
    const std::filesystem::path disk = folder.Path() / "far away";
    std::filesystem::create_directory(disk);
    TestMount mount(disk, TestMount::kSilent);
    if (!mount.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    // Once it is moved into the look, only the look and its copies own it. So isRunning expires
    // when the last of them is gone.
    auto used = std::make_shared<bool>();
    const std::weak_ptr<bool> isRunning = used;
    ASSERT_TRUE(PrepareDialogs());
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        if (QWidget* dialog = QApplication::activeModalWidget()) {
            timer.stop();
            dialog->close();
            mount.GiveUp();
            while (!isRunning.expired())
                std::this_thread::yield();
        }
    });
    timer.start(10);
    EXPECT_FALSE(FileProgress::Look(nullptr, FromHostPath(disk), [disk, used = std::move(used)] {
        std::error_code error;
        EXPECT_FALSE(is_directory(disk, error));
    }));
}

} // namespace
