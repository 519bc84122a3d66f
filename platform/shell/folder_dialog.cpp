// The dialog for a folder.
#include "platform/drawing/text_layout.h"
#include "platform/shell/dialog_run.h"
#include "platform/shell/path_dialog.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

#include <QAbstractItemView>
#include <QAction>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QStyledItemDelegate>

namespace {

// The list reads a folder anew when the caller tries to write there, and would put the old name back into the
// field where another is being typed.
class TypedNames : public QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    // A view fills a new editor before showing it, so the first filling gets through and later
    // ones don't.
    void setEditorData(QWidget* field, const QModelIndex& folder) const override {
        if (!field->isVisible()) {
            QStyledItemDelegate::setEditorData(field, folder);
        }
    }
};

// Lets the user pick a folder while the caller's callback follows. Tell takes news to the
// callback; what it sends back to window_ arrives in Procedure, which changes this dialog.
class FolderDialog : public PathDialog {
public:
    explicit FolderDialog(const BROWSEINFOW& request)
        : PathDialog(request.lpszTitle, Directory, QDir::rootPath()), request_(request) {
        setOption(ShowDirsOnly);
        // Not read-only, so that a folder can be made.
        for (QShortcut* shortcut : findChildren<QShortcut*>()) {
            shortcut->setEnabled(shortcut->key() != QKeySequence(QKeySequence::Delete));
        }
        if (auto* deleting = findChild<QAction*>(QStringLiteral("qt_delete_action"))) {
            deleting->setVisible(false);
        }
        // Or a slip of the mouse would move a folder of photographs into its neighbour.
        for (const char* name : {"listView", "treeView"}) {
            auto* list = findChild<QAbstractItemView*>(QLatin1String(name));
            list->setDragDropMode(QAbstractItemView::DragOnly);
            // The list is given as the parent because setItemDelegate doesn't take ownership.
            list->setItemDelegate(new TypedNames(list));
        }
        status_->setWordWrap(true);
        auto& rows = dynamic_cast<QGridLayout&>(*layout());
        rows.addWidget(status_, rows.rowCount(), 0, 1, -1);
    }

    // Begins in `folder`, or where the caller wants to.
    ITEMIDLIST* Choose(const QString& folder) {
        DialogRun run(*this, request_.hwndOwner);
        window_ = run.StandIn();
        // Before the procedure is set, since Procedure takes the dialog from here at every
        // message.
        SetWindowLongW(window_, GWL_USERDATA, reinterpret_cast<intptr_t>(this));
        SetWindowLongW(window_, GWL_WNDPROC, reinterpret_cast<intptr_t>(Procedure));
        Tell(BFFM_INITIALIZED, 0);
        // The folder in which an earlier dialog left off wins over the callback's choice, which
        // came during BFFM_INITIALIZED. With neither, it is the home folder.
        if (!folder.isEmpty() || !hasFolder_) {
            setDirectory(folder.isEmpty() ? QDir::homePath() : folder);
        }
        // Each after the toolkit has had its say about the button.
        const auto follow = [this] { IsAcceptable(); };
        // The connections end with it when Choose returns. Signals sent while the dialog is being
        // destroyed then can't reach IsAcceptable, whose members are gone by that time.
        const QObject listener;
        connect(this, &QFileDialog::directoryEntered, &listener, follow, Qt::QueuedConnection);
        connect(this, &QFileDialog::currentChanged, &listener, follow, Qt::QueuedConnection);
        connect(findChild<QLineEdit*>(QStringLiteral("fileNameEdit")), &QLineEdit::textChanged, &listener,
                follow);
        follow();
        return run.Run() == Accepted ? SHSimpleIDListFromPath(Chosen().c_str()) : nullptr;
    }

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto& dialog = *reinterpret_cast<FolderDialog*>(GetWindowLongW(window, GWL_USERDATA));
        // When wParam is 0, lParam is an id list and not a text, so it must not be read as one
        // here.
        if (message == BFFM_SETSELECTIONW && wParam) {
            dialog.GoTo(reinterpret_cast<const WCHAR*>(lParam));
            // The dialog was built at the root, and GoTo stays put when it can't open the folder.
            // So the root counts as no choice, and Choose goes to the home folder.
            dialog.hasFolder_ = !dialog.directory().isRoot();
        } else if (message == BFFM_ENABLEOK) {
            dialog.isAllowed_ = lParam;
        } else if (message == BFFM_SETSTATUSTEXTW) {
            dialog.status_->setText(ToText(reinterpret_cast<const WCHAR*>(lParam), -1));
        }
        return DefWindowProcW(window, message, wParam, lParam);
    }

    // The current directory stands in when nothing is selected. Cleaning turns /a/b/../c into
    // /a/c.
    std::u16string Chosen() const {
        return QDir::cleanPath(selectedFiles().value(0, directory().absolutePath())).toStdU16String();
    }

    // Judges for the button and for PathDialog::done alike. The callback is told first, because it
    // may send BFFM_ENABLEOK from within that call; isAllowed_ is read after it and keeps the last
    // answer until another comes.
    bool IsAcceptable() override {
        ITEMIDLIST* folder = SHSimpleIDListFromPath(Chosen().c_str());
        Tell(BFFM_SELCHANGED, reinterpret_cast<LPARAM>(folder));
        // The callback may use the list during its call, but not keep it.
        ILFree(folder);
        const bool isAcceptable = isAllowed_ && IsFolder(QString::fromStdU16String(Chosen()));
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
    bool isAllowed_ = true, hasFolder_ = false;
    QLabel* status_ = new QLabel(this);
};

} // namespace

ITEMIDLIST* SHBrowseForFolderW(BROWSEINFOW* request) {
    if (!request || !PrepareDialogs()) {
        return nullptr;
    }
    ITEMIDLIST* chosen = nullptr;
    QString folder;
    // A dialog whose list is held up closes as rejected and names the folder where the next one
    // begins. Its result was null, so no list is lost when `chosen` is overwritten.
    do {
        FolderDialog dialog(*request);
        chosen = dialog.Choose(folder);
        folder = dialog.GoesOnIn();
    } while (!folder.isEmpty());
    return chosen;
}
