// The dialog for files to open.
#include "platform/drawing/text_layout.h"
#include "platform/errand.h"
#include "platform/shell/dialog_run.h"
#include "platform/shell/path_dialog.h"
#include "platform/system/text.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

#include <QAbstractItemView>
#include <QFileSystemModel>
#include <QLineEdit>

#include <algorithm>

namespace {

// How the last GetOpenFileNameW ended. It is 0 after a cancel too, so that a caller who got FALSE
// can tell this from a buffer that was too small.
DWORD lastError = 0;

// Reads names and patterns in turn until an empty text: "Photos", "*.jpg;*.png" becomes "Photos
// (*.jpg *.png)". A name without patterns ends the list.
QStringList ToFilters(const WCHAR* pairs) {
    QStringList filters;
    while (pairs && *pairs) {
        const WCHAR* patterns = pairs + lstrlenW(pairs) + 1;
        if (!*patterns) {
            break;
        }
        // The toolkit takes the dot in *.* literally and would hide files that have none.
        const QString list =
            ToText(patterns, -1).replace(QLatin1String("*.*"), QLatin1String("*")).replace(u';', u' ');
        filters.push_back(ToText(pairs, -1) + QLatin1String(" (") + list.simplified() + u')');
        pairs = patterns + lstrlenW(patterns) + 1;
    }
    return filters;
}

// What a typed name lacks at its end. Nothing when it is whole, and when no file is found by it.
QString MissingEnding(const QString& path, const QStringList& endings) {
    const auto ends = [&](const QString& ending) {
        return !IsGivenUp() && QFileInfo::exists(path + u'.' + ending);
    };
    // The first ending that leads to a file wins, so the caller's order of them matters.
    const auto found = QFileInfo::exists(path) ? endings.end() : std::ranges::find_if(endings, ends);
    return found == endings.end() ? QString() : *found;
}

// Accepting leads through PathDialog::done to IsAcceptable, which writes the choice into the
// request and then lets the caller's hook object. Choose reads from fits_ whether that choice had
// room.
class OpenDialog : public PathDialog {
public:
    OpenDialog(OPENFILENAMEW& request, const QString& folder)
        : PathDialog(request.lpstrTitle, request.Flags & OFN_ALLOWMULTISELECT ? ExistingFiles : ExistingFile,
                     folder),
          request_(request), filters_(ToFilters(request.lpstrFilter)) {
        setOption(ReadOnly);
        setOption(HideNameFilterDetails);
        if (!filters_.isEmpty()) {
            setNameFilters(filters_);
            // nFilterIndex counts from 1. Both 0, which gives -1 here, and a number beyond the end
            // fall back to the first filter.
            selectNameFilter(filters_.value(qsizetype{request.nFilterIndex} - 1, filters_.front()));
        }
        if (request.lpstrDefExt) {
            connect(findChild<QLineEdit*>(QStringLiteral("fileNameEdit")), &QLineEdit::textChanged, this,
                    &OpenDialog::FollowTypedName);
        }
    }

    bool Choose() {
        DialogRun run(*this, request_.hwndOwner);
        hookWindow_ = CreateWindowExW(0, u"STATIC", u"", WS_CHILD, 0, 0, 0, 0, run.StandIn(), nullptr,
                                      nullptr, nullptr);
        TellHook(CDN_INITDONE);
        const bool isChosen = run.Run() == Accepted;
        lastError = isChosen && !fits_ ? FNERR_BUFFERTOOSMALL : 0;
        // The buffer may still hold a choice that the hook refused before the user cancelled, so
        // it is emptied then as well.
        if (!isChosen || !fits_) {
            request_.lpstrFile[0] = 0;
        }
        return isChosen && fits_;
    }

private:
    // The toolkit adds one suffix to all typed names that have none, also to that of a folder.
    void FollowTypedName() {
        auto* name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        const QStringList names = name->text().split(u'"', Qt::SkipEmptyParts); // and what is between several
        const auto lacksEnding = [](const QString& one) {
            return !one.trimmed().isEmpty() && QFileInfo(one).suffix().isEmpty();
        };
        // Typing "a.jpg" "b" in quotes gives a.jpg, a blank and b. The blank is passed over and b
        // decides the suffix. When no name lacks an ending, the first one is looked up.
        const auto first = std::ranges::find_if(names, lacksEnding);
        QString typed = first == names.end() ? names.value(0) : *first;
        // QDir takes ~ for an ordinary name. Only that one character is replaced, and the slash
        // stays.
        if (typed.startsWith(QLatin1String("~/"))) {
            typed.replace(0, 1, QDir::homePath());
        }
        QStringList endings;
        // The caller's extension comes before those of the current filter. Each is also tried in
        // capitals, since names may differ by case: *.jpg gives jpg and JPG.
        for (const QString& pattern :
             QStringList(ToText(request_.lpstrDefExt, -1)) + findChild<QFileSystemModel*>()->nameFilters()) {
            const QString ending = pattern.section(u'.', -1);
            endings << ending << ending.toUpper();
        }
        endings.removeDuplicates();
        const QString path = directory().absoluteFilePath(typed), before = defaultSuffix();
        // When no answer comes in time the suffix is empty, and the name stays as it was typed.
        setDefaultSuffix(
            RunErrand(Inside(path), {kGlance}, MissingEnding, path, endings).value_or(QString()));
        if (defaultSuffix() != before) {
            // What it selects now isn't to be written over what is being typed.
            findChild<QAbstractItemView*>(QStringLiteral("listView"))->selectionModel()->blockSignals(true);
            // The toolkit's slot runs while the selection is blocked, and PathDialog's slot
            // unblocks it afterwards. This method is then called once more, finds the same suffix
            // and stops there.
            Q_EMIT name->textChanged(name->text()); // has the Open button judged anew
        }
    }

    void accept() override {
        if (request_.lpstrDefExt) {
            FollowTypedName(); // the folder may be another one by now
        }
        PathDialog::accept();
    }

    // The hook reads the choice from the request, so that is written first. Any answer but 0 keeps
    // the dialog open.
    bool IsAcceptable() override {
        WriteChoice();
        return TellHook(CDN_FILEOK) == 0;
    }

    void WriteChoice() {
        const QStringList paths = selectedFiles();
        const QDir folder = QFileInfo(paths.value(0)).absoluteDir();
        QString choice = paths.size() > 1 ? folder.absolutePath() : paths.value(0);
        // Where the first file name begins. In /pics/a.jpg the last slash is at 5, so it is 6;
        // with several files the folder /pics has 5 units and a zero, which gives 6 again.
        request_.nFileOffset =
            static_cast<WORD>(1 + (paths.size() > 1 ? choice.size() : choice.lastIndexOf(u'/')));
        for (qsizetype i = 0; paths.size() > 1 && i < paths.size(); ++i) {
            choice += QChar(0) + folder.relativeFilePath(paths[i]);
        }
        if (request_.Flags & OFN_ALLOWMULTISELECT) {
            // Together with the end of the text itself this makes the empty text that closes the
            // list, also after a single file.
            choice += QChar(0);
        }
        fits_ = CopyText(request_.lpstrFile, request_.nMaxFile, choice.toStdU16String());
        // Counts from 1 again; a filter that isn't in the list gives -1 + 1, thus 0.
        request_.nFilterIndex = static_cast<DWORD>(filters_.indexOf(selectedNameFilter()) + 1);
    }

    // Without a hook the answer is 0, which counts as consent. The notice lives only as long as
    // the call.
    uintptr_t TellHook(UINT code) {
        OFNOTIFYW notice = {{GetParent(hookWindow_), 0, code}, &request_};
        const bool hasHook = request_.Flags & OFN_ENABLEHOOK && request_.lpfnHook;
        return hasHook ? request_.lpfnHook(hookWindow_, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&notice)) : 0;
    }

    OPENFILENAMEW& request_;
    const QStringList filters_;
    HWND hookWindow_ = nullptr;
    bool fits_ = false;
};

} // namespace

BOOL GetOpenFileNameW(OPENFILENAMEW* request) {
    lastError = 0;
    // Choose empties the first unit of the buffer even after a cancel, so there has to be room for
    // one.
    if (!request || !request->lpstrFile || request->nMaxFile <= 0 || !PrepareDialogs()) {
        return FALSE;
    }
    bool isChosen = false;
    QString folder = request->lpstrInitialDir ? ToText(request->lpstrInitialDir, -1) : QString();
    // Goes round again only when a dialog has given way to another; `folder` then replaces the
    // caller's initial one, and the last dialog's answer counts.
    do {
        OpenDialog dialog(*request, folder);
        isChosen = dialog.Choose();
        folder = dialog.GoesOnIn();
    } while (!folder.isEmpty());
    return isChosen;
}

DWORD CommDlgExtendedError() {
    return lastError;
}
