/*
 * Opens the toolkit's real dialogs through the Win32-like calls and works them as a person would.
 * Since those calls return only when the dialog has closed, each test first leaves a function with
 * UseNextDialogForTests, then makes the call and checks its answer. A dialog that the function
 * leaves open is cancelled, which many tests use on purpose. The program's own statx and open64
 * stand before those of the C library, so tests can stall a path with "/sshfs" in it and count how
 * often the main thread went there.
 */
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_mount.h"
#include "platform/shell/common_dialogs.h"
#include "platform/windows/focus.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QSettings>
#include <QTest>
#include <QUrl>
#include <QWidget>
#include <gmock/gmock.h>

#include <atomic>
#include <cstdarg>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

using namespace std::string_literals;

// Like an sshfs without its server: it knows who may read a folder there, and nothing else.
static std::atomic<bool> isSilent = false;
// Counts visits by the main thread, which would have frozen the window on a disk that doesn't
// answer. It is never set back.
static std::atomic<int> heldUpWindow = 0; // times

// On Linux the main thread is the one whose thread id equals the process id. It is only counted
// and goes on, so a mistake fails the test instead of hanging it. Other threads wait here until
// isSilent is false again.
static void GoToSshfs(const char* path) {
    if (std::strstr(path, "/sshfs")) {
        heldUpWindow += gettid() == getpid() && isSilent;
        while (isSilent && gettid() != getpid())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

// Calls the kernel directly, since calling statx by name would lead back here. syscall reports
// failure in the same way, with -1 and errno.
EXPORTED_C int statx(int folder, const char* path, int flags, unsigned wanted, struct statx* status) {
    GoToSshfs(path);
    return static_cast<int>(syscall(SYS_statx, folder, path, flags, wanted, status));
}

// By which the toolkit tells what a file without an ending is.
EXPORTED_C int open64(const char* path, int flags, ...) {
    // Counts whether or not isSilent is set, and only for what lies below the folder.
    heldUpWindow += std::strstr(path, "/sshfs/") && gettid() == getpid();
    va_list rest;
    va_start(rest, flags);
    const mode_t mode = flags & O_CREAT ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

namespace {

class CommonDialogs : public testing::Test {
protected:
    // The fields are ready before this body runs, so `files` can point into `path` and `choice`,
    // which live as long as it does. The filter's second closing zero is the one that the compiler
    // adds to the literal.
    CommonDialogs() {
        for (const char* name : {"a.jpg", "b.JPG", "refused.jpg"}) {
            folder.Write(name, "");
        }
        files.hwndOwner = owner;
        files.lpstrFilter = u"Pictures\0*.jpg;*.tif\0";
        files.lpstrFile = choice;
        files.nMaxFile = MAX_PATH;
        files.lpstrInitialDir = path.c_str();
    }
    ~CommonDialogs() override { DestroyWindow(owner); }

    static void Choose(std::vector<std::u16string> paths) {
        // The paths are captured by value, because the function runs after Choose has returned.
        UseNextDialogForTests([paths](ShownDialog& dialog) {
            dialog.ChoosePaths(paths);
            EXPECT_TRUE(dialog.Press(IDOK));
        });
    }

    const TestFolder folder;
    const std::u16string path = FromHostPath(folder.Path());
    const HWND owner = CreateWindowExW(0, u"STATIC", u"", WS_POPUP | WS_VISIBLE, 0, 0, 700, 700, nullptr,
                                       nullptr, nullptr, nullptr);
    WCHAR choice[MAX_PATH] = {};
    OPENFILENAMEW files;
};

TEST_F(CommonDialogs, AMessageAnswersItsButtonAndHoldsItsOwnerMeanwhile) {
    const struct {
        // Where `pressed` is 0 the box is left open and so gets closed without a button. That
        // answers Cancel if there is one, else No, else OK.
        UINT type;
        int pressed, answer;
    } cases[] = {
        {MB_OK, 0, IDOK}, {MB_YESNO, 0, IDNO}, {MB_YESNOCANCEL, 0, IDCANCEL}, {MB_YESNOCANCEL, IDYES, IDYES}};
    for (const auto& each : cases) {
        UseNextDialogForTests([&](ShownDialog& dialog) {
            EXPECT_FALSE(IsWindowEnabled(owner));
            // The text has to arrive as it was given, not read as markup.
            EXPECT_EQ(dialog.Text(), u"<b>.jpg");
            EXPECT_TRUE(!each.pressed || dialog.Press(each.pressed));
        });
        EXPECT_EQ(MessageBoxW(owner, u"<b>.jpg", u"Title", each.type | MB_ICONWARNING), each.answer);
        EXPECT_EQ(GetFocus(), owner);
    }
}

TEST_F(CommonDialogs, SeveralFilesComeAsFolderAndNamesOrNotAtAll) {
    files.Flags = OFN_ALLOWMULTISELECT;
    Choose({folder / "a.jpg"});
    ASSERT_TRUE(GetOpenFileNameW(&files));
    EXPECT_EQ(choice, folder / "a.jpg");

    // The suffix keeps the zeros inside the literal. The length is that of the folder plus 14: one
    // zero, two names of 5 with a zero each, and the last zero. The buffer is then declared
    // exactly that long.
    const std::u16string both = path + u"\0a.jpg\0b.JPG\0\0"s;
    files.nMaxFile = static_cast<DWORD>(both.size());
    Choose({folder / "a.jpg", folder / "b.JPG"});
    ASSERT_TRUE(GetOpenFileNameW(&files));
    EXPECT_EQ(std::u16string(choice, both.size()), both);
    EXPECT_EQ(files.nFileOffset, path.size() + 1);

    // One character too few must give no path at all, rather than a shortened one.
    --files.nMaxFile;
    Choose({folder / "a.jpg", folder / "b.JPG"});
    EXPECT_FALSE(GetOpenFileNameW(&files));
    EXPECT_EQ(CommDlgExtendedError(), FNERR_BUFFERTOOSMALL);
}

TEST_F(CommonDialogs, ATypedFolderIsEnteredAndGetsNoSuffix) {
    std::filesystem::create_directory(folder.Path() / "below");
    files.lpstrDefExt = u".JPG";
    UseNextDialogForTests([&](ShownDialog& dialog) {
        dialog.ChoosePaths({u"below"});
        // OK on a folder enters it and leaves the dialog open. With the default ending added,
        // "below" would have been looked for as a file.
        EXPECT_FALSE(dialog.Press(IDOK));
        EXPECT_EQ(dialog.Text(), folder / "below");
        // Relative to the folder just entered, so this leads back up to b.JPG.
        dialog.ChoosePaths({u"../b"});
        EXPECT_TRUE(dialog.Press(IDOK));
    });
    ASSERT_TRUE(GetOpenFileNameW(&files));
    EXPECT_TRUE(std::u16string_view(choice).ends_with(u"/b.JPG"));
}

TEST_F(CommonDialogs, ATypedNameIsFoundWithoutItsEnding) {
    folder.Write("c.TIF", "");
    files.lpstrDefExt = u".JPG";
    // The default ending is .JPG, yet "a" must find a.jpg, in the other case, and "c" must find
    // c.TIF, whose ending only the filter names.
    for (const auto& [typed, found] : {std::pair{u"a", "a.jpg"}, {u"b", "b.JPG"}, {u"c", "c.TIF"}}) {
        Choose({typed});
        EXPECT_TRUE(GetOpenFileNameW(&files));
        EXPECT_EQ(choice, folder / found);
    }
    files.Flags = OFN_ALLOWMULTISELECT;
    Choose({u"a.jpg", u"b"});
    EXPECT_TRUE(GetOpenFileNameW(&files));
    // Twelve characters are both names of 5 with their zeros. The typed "b" comes back with its
    // ending.
    EXPECT_EQ(std::u16string_view(choice + files.nFileOffset, 12), u"a.jpg\0b.JPG\0"s);
}

TEST_F(CommonDialogs, ThePlacesOfAllProgramsStayTheUsersOwn) {
    static const TestFolder settings; // until the process ends, for the toolkit can't be sent back
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, settings.Path().c_str());
    const auto memory = [] { return QSettings(QSettings::UserScope, QStringLiteral("QtProject")); };
    const QString name = QStringLiteral("FileDialog/shortcuts");
    const QString ownFolder = QUrl::fromLocalFile(folder.Path().c_str()).toString();
    // The last place doesn't exist. It has to survive too, like a disk that is merely unplugged.
    const QStringList places = {QStringLiteral("file:"), ownFolder, ownFolder + "/unplugged"};
    memory().setValue(name, places);
    // Doing nothing cancels the dialog, so its closing is also covered by the comparison below.
    UseNextDialogForTests([](ShownDialog&) {});
    EXPECT_FALSE(GetOpenFileNameW(&files));
    EXPECT_EQ(memory().value(name).toStringList(), places);
}

TEST_F(CommonDialogs, ASilentDiskHoldsUpNoDialog) {
    std::filesystem::create_directory(folder.Path() / "far");
    const TestMount disk(folder.Path() / "far", TestMount::kSilent);
    if (!disk.Works()) {
        GTEST_SKIP() << "Nothing can be mounted here";
    }
    const std::u16string far = folder / "far";
    files.lpstrInitialDir = far.c_str();
    const auto start = std::chrono::steady_clock::now();
    UseNextDialogForTests([&](ShownDialog& dialog) {
        // The dialog has to open somewhere else than in the folder it was asked for.
        EXPECT_NE(dialog.Text(), far);
        dialog.ChoosePaths({folder / "a.jpg"});
        EXPECT_TRUE(dialog.Press(IDOK));
    });
    EXPECT_TRUE(GetOpenFileNameW(&files));
    // Covers opening, choosing and closing together.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(15));
}

TEST_F(CommonDialogs, APathOnASilentDiskCanBeTyped) {
    std::filesystem::create_directory(folder.Path() / "sshfs");
    folder.Write("sshfs/a.jpg", "");
    folder.Write("sshfs/notes", "some");
    UseNextDialogForTests([&](ShownDialog&) {
        const QWidget* dialog = QApplication::activeModalWidget();
        auto* name = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        // The first typing happens while other threads get stuck on the folder. The second, after
        // they are let go, has to lead to a listing; without that, a count of 0 would prove
        // little.
        isSilent = true;
        QTest::keyClicks(name, "sshfs/");
        isSilent = false;
        name->clear();
        QTest::keyClicks(name, "sshfs/");
        const auto* files = dialog->findChild<QFileSystemModel*>();
        const QModelIndex listed = files->index(QString::fromStdU16String(folder / "sshfs"));
        // Rows appear only once the folder has been read in the background, so events are
        // processed while waiting.
        EXPECT_TRUE(QTest::qWaitFor([&] { return files->rowCount(listed) > 0; }, 60000));
    });
    EXPECT_FALSE(GetOpenFileNameW(&files));
    EXPECT_EQ(heldUpWindow, 0);
}

TEST_F(CommonDialogs, FoldersAreListedAfterOneWithASilentDisk) {
    std::filesystem::create_directories(folder.Path() / "disks/far");
    const TestMount disk(folder.Path() / "disks/far", TestMount::kSilent);
    if (!disk.Works()) {
        GTEST_SKIP() << "Nothing can be mounted here";
    }
    std::filesystem::create_directory(folder.Path() / "near");
    UseNextDialogForTests([&](ShownDialog& dialog) {
        // Entering "disks" sets off a listing that meets the silent mount. "near" comes after it
        // and should be listed all the same.
        for (const char* name : {"disks", "near"}) {
            dialog.ChoosePaths({folder / name});
            EXPECT_FALSE(dialog.Press(IDOK));
        }
        const QDeadlineTimer end(std::chrono::seconds(60));
        const QWidget* shown = QApplication::activeModalWidget();
        // The first dialog is expected to vanish by itself, with another taking its place. Events
        // have to run for that, and the deadline ends the wait if it doesn't happen.
        while (shown->isVisible() && !end.hasExpired()) {
            QApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
        }
        // Left only now, so that it goes to the successor, which must show the folder where the
        // first one was.
        UseNextDialogForTests([&](ShownDialog& next) { EXPECT_EQ(next.Text(), folder / "near"); });
    });
    EXPECT_FALSE(GetOpenFileNameW(&files));
    bool isNext = false;
    // Functions that were left are used up in turn. Had no successor opened, the one above would
    // still be waiting and this dialog would get it, so isNext would stay false.
    UseNextDialogForTests([&](ShownDialog&) { isNext = true; });
    EXPECT_FALSE(GetOpenFileNameW(&files));
    EXPECT_TRUE(isNext) << "No dialog took the place of the first";
}

TEST_F(CommonDialogs, AHookCanRefuseAFileWithAMessage) {
    files.Flags = OFN_ENABLEHOOK;
    files.lpfnHook = [](HWND, UINT, WPARAM, LPARAM lParam) -> uintptr_t {
        const auto& notice = *reinterpret_cast<OFNOTIFYW*>(lParam);
        const bool refuses = notice.hdr.code == CDN_FILEOK &&
                             std::u16string_view(notice.lpOFN->lpstrFile).ends_with(u"refused.jpg");
        // Only a refused choice gets as far as the message box. Its IDOK makes the result 1, and
        // any answer but 0 keeps the file dialog open.
        return refuses && MessageBoxW(notice.lpOFN->hwndOwner, u"No", u"", MB_OK);
    };
    UseNextDialogForTests([&](ShownDialog& dialog) {
        EXPECT_EQ(dialog.Text(), path);
        dialog.ChoosePaths({u"refused.jpg"});
        // Left while the file dialog is already open, so it goes to the message box that the hook
        // shows during Press.
        UseNextDialogForTests([](ShownDialog& message) { message.Press(IDOK); });
        EXPECT_FALSE(dialog.Press(IDOK));
        // The message box had the same owner. Its closing must not enable the owner while the file
        // dialog is still open.
        EXPECT_FALSE(IsWindowEnabled(owner));
    });
    EXPECT_FALSE(GetOpenFileNameW(&files));
    // Refusing and then cancelling is no error.
    EXPECT_EQ(CommDlgExtendedError(), 0u);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(CommonDialogs, AColourComesBackFromWhereTheHookPutTheDialog) {
    COLORREF own[kCustomColors] = {0x010203};
    CHOOSECOLORW request = {sizeof request, owner, 0x112233, own, CC_RGBINIT | CC_ENABLEHOOK};
    request.lpfnHook = [](HWND dialog, UINT, WPARAM, LPARAM) -> uintptr_t {
        // The hook moves the window it is given; the second dialog below is asked whether its left
        // edge is at 12.
        return SetWindowPos(dialog, nullptr, 12, 34, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    };
    UseNextDialogForTests([](ShownDialog& dialog) { dialog.Press(IDOK); });
    EXPECT_TRUE(ChooseColorW(&request));
    EXPECT_EQ(request.rgbResult, 0x112233u);
    UseNextDialogForTests([](ShownDialog& dialog) {
        EXPECT_EQ(dialog.Place().left, 12);
        // A COLORREF has red in its lowest byte, so this is pure red.
        dialog.ChooseColor(0x0000FF);
        dialog.Press(IDOK);
    });
    EXPECT_TRUE(ChooseColorW(&request));
    EXPECT_EQ(request.rgbResult, 0x0000FFu);
    EXPECT_EQ(own[0], 0x010203u);
}

TEST_F(CommonDialogs, AClickIntoTheFieldOfHuesTakesAColourAlsoFromBlack) {
    CHOOSECOLORW request = {sizeof request, owner, 0, nullptr, CC_RGBINIT};
    const auto click = [](ShownDialog& dialog) {
        for (QWidget* part : QApplication::activeModalWidget()->findChildren<QWidget*>()) {
            // Looked up by the name of its class, because the toolkit keeps that class private.
            if (part->inherits("QColorPicker")) {
                QTest::mouseClick(part, Qt::LeftButton, {}, {part->width() / 2, 10});
            }
        }
        dialog.Press(IDOK);
    };
    UseNextDialogForTests(click);
    EXPECT_TRUE(ChooseColorW(&request));
    // Shifted by 8, the value is blue above green, so blue must be at least 0xE0. Had the
    // brightness of black been kept, the result would be black for every hue.
    EXPECT_GT(request.rgbResult >> 8, 0xE000u); // the middle is cyan
    request.rgbResult = 0x000030;
    UseNextDialogForTests(click);
    EXPECT_TRUE(ChooseColorW(&request));
    // The start is a dark red of 0x30. The click changes the hue, so the 0x30 must now be found in
    // blue, the top byte.
    EXPECT_EQ(request.rgbResult >> 16, 0x30u); // as dark as before
}

TEST_F(CommonDialogs, AFolderIsChosenOnlyWhenTheCallbackAllowsIt) {
    std::filesystem::create_directory(folder.Path() / "good");
    BROWSEINFOW request = {owner, u"Folder", BIF_RETURNONLYFSDIRS, nullptr,
                           reinterpret_cast<LPARAM>(path.c_str())};
    // The start folder travels through the request's lParam and comes back as the last argument.
    // Later calls carry an item list, and OK is allowed only for a path that ends in "good".
    request.lpfn = [](HWND dialog, UINT message, LPARAM lParam, LPARAM start) {
        WCHAR shown[MAX_PATH];
        if (message == BFFM_INITIALIZED) {
            SendMessageW(dialog, BFFM_SETSELECTIONW, TRUE, start);
        } else if (SHGetPathFromIDListW(reinterpret_cast<ITEMIDLIST*>(lParam), shown)) {
            SendMessageW(dialog, BFFM_ENABLEOK, 0, std::u16string_view(shown).ends_with(u"good"));
        }
        return 0;
    };
    UseNextDialogForTests([&](ShownDialog& dialog) {
        EXPECT_EQ(dialog.Text(), path);
        // What is dropped on the list would be moved.
        for (const QWidget* widget : QApplication::allWidgets()) {
            EXPECT_FALSE(widget->acceptDrops() && widget->objectName() == QStringLiteral("listView"));
        }
        // The start folder doesn't end in "good", so OK must do nothing yet.
        EXPECT_FALSE(dialog.Press(IDOK));
        dialog.ChoosePaths({u"good"});
        EXPECT_TRUE(dialog.Press(IDOK));
    });
    ITEMIDLIST* chosen = SHBrowseForFolderW(&request);
    EXPECT_TRUE(chosen && SHGetPathFromIDListW(chosen, choice));
    EXPECT_EQ(choice, folder / "good");
    ILFree(chosen);
}

TEST_F(CommonDialogs, ANewFolderGetsItsNameWhileTheListIsReadAnew) {
    BROWSEINFOW request = {owner, u"Folder"};
    UseNextDialogForTests([&](ShownDialog&) {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        dialog->setDirectory(folder.Path().c_str());
        QTest::mouseClick(dialog->findChild<QWidget*>(QStringLiteral("newFolderButton")), Qt::LeftButton);
        QTest::keyClicks(QApplication::focusWidget(), "Zo");
        auto* files = dialog->findChild<QFileSystemModel*>();
        const QModelIndex made = files->index(QString::fromStdU16String(folder / "New Folder"));
        // Pretends that the model has read the entry again while its name is being edited. The
        // editor has to keep "Zo" and the keyboard, or the last letter would not complete "Zoo".
        emit files->dataChanged(made, made);
        QTest::keyClicks(QApplication::focusWidget(), "o\r");
    });
    // Null because the dialog was cancelled; the folder was made and named nevertheless.
    EXPECT_FALSE(SHBrowseForFolderW(&request));
    EXPECT_TRUE(std::filesystem::exists(folder.Path() / "Zoo"));
}

TEST_F(CommonDialogs, ATypedFolderIsChosenWhileTheListOfCompletionsCloses) {
    std::filesystem::create_directories(folder.Path() / "above" / "d");
    BROWSEINFOW request = {owner, u"Folder"};
    UseNextDialogForTests([&](ShownDialog& dialog) {
        auto* name = QApplication::activeModalWidget()->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        QApplication::setActiveWindow(nullptr); // it takes the keyboard along
        name->clear();
        QTest::keyClicks(name, (folder.Path() / "above" / "d").c_str());
        // A single press has to close the dialog, even if the list of completions is still open
        // from the typing.
        EXPECT_TRUE(dialog.Press(IDOK));
    });
    ITEMIDLIST* chosen = SHBrowseForFolderW(&request);
    EXPECT_TRUE(chosen && SHGetPathFromIDListW(chosen, choice));
    EXPECT_EQ(choice, folder / "above/d");
    ILFree(chosen);
}

} // namespace
