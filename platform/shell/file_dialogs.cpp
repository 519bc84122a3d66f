// The dialogs for files to open and for a folder. Neither can delete anything: the toolkit would do that for
// good, past the trash.
#include "platform/controls/native_look.h"
#include "platform/drawing/text_layout.h"
#include "platform/shell/dialog_run.h"
#include "platform/system/text.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

#include <QAction>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QSplitter>
#include <QStandardPaths>

namespace {

// Kept after GetOpenFileNameW returns, for CommDlgExtendedError. Cancelling leaves 0, which tells
// it from a buffer that was too small.
DWORD lastError = 0;

class PathDialog : public QFileDialog {
public:
    PathDialog(const WCHAR* title, FileMode mode) {
        constexpr int kWidth = 820, kHeight = 520, kPlacesWidth = 160;
        // The code below and the tests look up the dialog's inner widgets, which a native dialog
        // wouldn't have.
        setOption(DontUseNativeDialog);
        setFileMode(mode);
        if (title) {
            setWindowTitle(ToText(title, -1));
        }
        QList<QUrl> places = {QUrl::fromLocalFile(QDir::rootPath()), QUrl::fromLocalFile(QDir::homePath())};
        for (const auto kind : {QStandardPaths::PicturesLocation, QStandardPaths::DesktopLocation}) {
            if (const QString folder = QStandardPaths::writableLocation(kind); QDir(folder).exists()) {
                places.push_back(QUrl::fromLocalFile(folder));
            }
        }
        setSidebarUrls(places);
        setDirectory(QDir::homePath());
        resize(ScaledForNative(kWidth), ScaledForNative(kHeight));
        if (auto* splitter = findChild<QSplitter*>()) {
            splitter->setSizes({ScaledForNative(kPlacesWidth), ScaledForNative(kWidth - kPlacesWidth)});
        }
    }

    // Without a folder of that name the dialog stays where it is.
    void GoTo(const WCHAR* folder) {
        if (folder && *folder && QDir(ToText(folder, -1)).exists()) {
            setDirectory(ToText(folder, -1));
        }
    }

protected:
    virtual bool IsAcceptable() = 0;

    // An accepted choice that IsAcceptable refuses doesn't reach the base, so the dialog stays
    // open. Cancelling always gets through.
    void done(int result) override {
        if (result != Accepted || IsAcceptable()) {
            QFileDialog::done(result);
        }
    }
};

// ---- Files

QStringList ToFilters(const WCHAR* pairs) {
    // The pairs are zero-terminated strings in a row, closed by an empty one: "Pictures" and
    // "*.jpg;*.png" become "Pictures (*.jpg *.png)". A name without patterns ends the list too.
    QStringList filters;
    while (pairs && *pairs) {
        const WCHAR* patterns = pairs + lstrlenW(pairs) + 1;
        if (!*patterns) {
            break;
        }
        // To the toolkit "*.*" would match only names with a dot in them.
        const QString list = ToText(patterns, -1).replace(QLatin1String("*.*"), QLatin1String("*")).replace(u';', u' ');
        filters.push_back(ToText(pairs, -1) + QLatin1String(" (") + list.simplified() + u')');
        pairs = patterns + lstrlenW(patterns) + 1;
    }
    return filters;
}

// Writes its answer into the caller's request, which must outlive it. That happens at each
// acceptance, before the hook is asked, so that the hook can look at the choice and refuse it.
class OpenDialog : public PathDialog {
public:
    explicit OpenDialog(OPENFILENAMEW& request)
        : PathDialog(request.lpstrTitle, request.Flags & OFN_ALLOWMULTISELECT ? ExistingFiles : ExistingFile),
          request_(request), filters_(ToFilters(request.lpstrFilter)) {
        setOption(ReadOnly);
        setOption(HideNameFilterDetails);
        if (!filters_.isEmpty()) {
            setNameFilters(filters_);
            // nFilterIndex counts from 1. With three filters, 2 selects the second, while 0 or 4
            // falls back to the first.
            selectNameFilter(filters_.value(qsizetype{request.nFilterIndex} - 1, filters_.front()));
        }
        if (request.lpstrDefExt) {
            setDefaultSuffix(ToText(request.lpstrDefExt, -1));
        }
        GoTo(request.lpstrInitialDir);
    }

    bool Choose() {
        DialogRun run(*this, request_.hwndOwner);
        hookWindow_ =
            CreateWindowExW(0, u"STATIC", u"", WS_CHILD, 0, 0, 0, 0, run.StandIn(), nullptr, nullptr, nullptr);
        TellHook(CDN_INITDONE);
        const bool isChosen = run.Run() == Accepted;
        lastError = isChosen && !fits_ ? FNERR_BUFFERTOOSMALL : 0;
        // The buffer may hold a choice that the hook refused before the user cancelled, so it is
        // emptied.
        if (!isChosen || !fits_) {
            request_.lpstrFile[0] = 0;
        }
        return isChosen && fits_;
    }

private:
    bool IsAcceptable() override {
        WriteChoice();
        return TellHook(CDN_FILEOK) == 0;
    }

    // One file is written as its path, several as folder and names with zeros between. For
    // /home/a.jpg the offset is 6, just after the last slash; for a.jpg and b.jpg in /home it is 6
    // as well, after the folder's five characters and their zero.
    void WriteChoice() {
        const QStringList paths = selectedFiles();
        const QDir folder = QFileInfo(paths.value(0)).absoluteDir();
        QString choice = paths.size() > 1 ? folder.absolutePath() : paths.value(0);
        request_.nFileOffset = static_cast<WORD>(1 + (paths.size() > 1 ? choice.size() : choice.lastIndexOf(u'/')));
        for (qsizetype i = 0; paths.size() > 1 && i < paths.size(); ++i) {
            choice += QChar(0) + folder.relativeFilePath(paths[i]);
        }
        // One zero more, even after a single file, since readers of a multiple choice go on to an
        // empty name.
        if (request_.Flags & OFN_ALLOWMULTISELECT) {
            choice += QChar(0);
        }
        fits_ = CopyText(request_.lpstrFile, request_.nMaxFile, choice.toStdU16String());
        // Counts from 1 again; 0 when there are no filters.
        request_.nFilterIndex = static_cast<DWORD>(filters_.indexOf(selectedNameFilter()) + 1);
    }

    uintptr_t TellHook(UINT code) {
        OFNOTIFYW notice = {{GetParent(hookWindow_), 0, code}, &request_};
        // Without a hook the answer is 0, which lets the choice pass.
        const bool hasHook = request_.Flags & OFN_ENABLEHOOK && request_.lpfnHook;
        return hasHook ? request_.lpfnHook(hookWindow_, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&notice)) : 0;
    }

    OPENFILENAMEW& request_;
    const QStringList filters_;
    HWND hookWindow_ = nullptr;
    bool fits_ = false;
};

// ---- Folders

class FolderDialog : public PathDialog {
public:
    explicit FolderDialog(const BROWSEINFOW& request) : PathDialog(request.lpszTitle, Directory), request_(request) {
        setOption(ShowDirsOnly);
        // Not read-only, so that a folder can be made.
        for (QShortcut* shortcut : findChildren<QShortcut*>()) {
            // Only the Delete key is turned off; the menu entry for it goes below.
            shortcut->setEnabled(shortcut->key() != QKeySequence(QKeySequence::Delete));
        }
        if (auto* deleting = findChild<QAction*>(QStringLiteral("qt_delete_action"))) {
            deleting->setVisible(false);
        }
    }

    ITEMIDLIST* Choose() {
        DialogRun run(*this, request_.hwndOwner);
        window_ = run.StandIn();
        // Set before the procedure, which reads it at each message. Both precede BFFM_INITIALIZED,
        // in which the callback may already send messages to the window.
        SetWindowLongW(window_, GWL_USERDATA, reinterpret_cast<intptr_t>(this));
        SetWindowLongW(window_, GWL_WNDPROC, reinterpret_cast<intptr_t>(Procedure));
        Tell(BFFM_INITIALIZED, 0);
        // Each after the toolkit has had its say about the button.
        const auto follow = [this] { IsAcceptable(); };
        // Ends the connections when Choose returns, before `run` destroys the window that the
        // callback is given.
        const QObject listener;
        connect(this, &QFileDialog::directoryEntered, &listener, follow, Qt::QueuedConnection);
        connect(this, &QFileDialog::currentChanged, &listener, follow, Qt::QueuedConnection);
        connect(findChild<QLineEdit*>(QStringLiteral("fileNameEdit")), &QLineEdit::textChanged, &listener, follow);
        follow();
        return run.Run() == Accepted ? SHSimpleIDListFromPath(Chosen().c_str()) : nullptr;
    }

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto& dialog = *reinterpret_cast<FolderDialog*>(GetWindowLongW(window, GWL_USERDATA));
        // With a zero wParam, lParam would be an id list and not a path; that is ignored.
        if (message == BFFM_SETSELECTIONW && wParam) {
            dialog.GoTo(reinterpret_cast<const WCHAR*>(lParam));
        } else if (message == BFFM_ENABLEOK) {
            dialog.isAllowed_ = lParam;
        }
        return DefWindowProcW(window, message, wParam, lParam);
    }

    std::u16string Chosen() const {
        return QDir::cleanPath(selectedFiles().value(0, directory().absolutePath())).toStdU16String();
    }

    bool IsAcceptable() override {
        ITEMIDLIST* folder = SHSimpleIDListFromPath(Chosen().c_str());
        // The callback goes first, as it may send BFFM_ENABLEOK or move to another folder; hence
        // isAllowed_ and Chosen are read after it. The list is only lent to it.
        Tell(BFFM_SELCHANGED, reinterpret_cast<LPARAM>(folder));
        ILFree(folder);
        const bool isAcceptable = isAllowed_ && QDir(QString::fromStdU16String(Chosen())).exists();
        findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->setEnabled(isAcceptable);
        return isAcceptable;
    }

    void Tell(UINT message, LPARAM lParam) const {
        if (request_.lpfn) {
            request_.lpfn(window_, message, lParam, request_.lParam);
        }
    }

    const BROWSEINFOW& request_;
    HWND window_ = nullptr;
    bool isAllowed_ = true;
};

} // namespace

BOOL GetOpenFileNameW(OPENFILENAMEW* request) {
    lastError = 0;
    return request && request->lpstrFile && request->nMaxFile > 0 && PrepareDialogs() && OpenDialog(*request).Choose();
}

DWORD CommDlgExtendedError() {
    return lastError;
}

// The caller owns the list and frees it with ILFree; null when cancelled or not shown.
ITEMIDLIST* SHBrowseForFolderW(BROWSEINFOW* request) {
    return request && PrepareDialogs() ? FolderDialog(*request).Choose() : nullptr;
}
