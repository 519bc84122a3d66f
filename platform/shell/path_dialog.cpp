#include "platform/shell/path_dialog.h"
#include "platform/controls/dialog_icons.h"
#include "platform/controls/native_look.h"
#include "platform/drawing/text_layout.h"
#include "platform/errand.h"
#include "platform/shell/file_progress.h"
#include "platform/shell/shell_item.h"

#include <QAbstractFileIconProvider>
#include <QApplication>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeDatabase>
#include <QPushButton>
#include <QSettings>
#include <QSplitter>
#include <QStandardPaths>
#include <QTimer>
#include <QTreeView>
#include <QValidator>

#include <algorithm>

namespace {

// The toolkit looks at files on the thread of the window, at each letter and click. So an errand looks there
// first, at all that it could ask: some disks know permissions while their server is silent.
bool IsSilent(const QString& path) {
    const auto look = [](const QString& path) { QFileInfo(path).stat(); };
    return !RunErrand(Inside(path), {kGlance}, look, path);
}

// Whether it is a folder, once it can be listed. Some disks still know their names while their server is
// silent, and hold up the toolkit's lists.
bool OpenFolder(const QString& path) {
    std::error_code error;
    const std::filesystem::directory_iterator first(QFile::encodeName(path).toStdString(), error);
    return !error;
}

// As the toolkit does.
void ListFolder(const QString& path) {
    for (QFileInfo file : QDir(path).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System)) {
        file.stat();
    }
}

// Somebody wants to see what is there, and the disk may have to wake up.
bool IsSilentWhenWanted(const QString& path, const std::function<void(const QString&)>& look = OpenFolder) {
    bool isCancelled = false;
    const bool isSeen = FileProgress::Look(
        nullptr, path.toStdU16String(), [=] { look(path); }, &isCancelled);
    if (!isSeen && !isCancelled) {
        ShowDiskIsSilent(nullptr);
    }
    return !isSeen;
}

// Of an item in a list of files or places; empty for others.
QString PathOf(const QModelIndex& item) {
    const QVariant place = item.data(QFileSystemModel::FilePathRole);
    return place.userType() == QMetaType::QUrl ? place.toUrl().toLocalFile() : place.toString();
}

// The list of files waits for its thread when it goes, which may hang on a disk. So it goes only when the
// thread has done one more little thing.
void DeleteWhenIdle(QFileSystemModel* files) {
    const QString last = QStringLiteral("/proc/self/ns"); // nobody has looked there
    files->setParent(nullptr);
    QObject::connect(files, &QFileSystemModel::directoryLoaded, files, [=](const QString& folder) {
        if (folder == last) { // our loop never gets to what is to be deleted later
            QMetaObject::invokeMethod(
                qApp, [=] { delete files; }, Qt::QueuedConnection);
        }
    });
    files->fetchMore(files->index(last));
}

constexpr const char *kPlaces = "FileDialog/shortcuts", *kLastFolder = "FileDialog/lastVisited";

// What the dialogs of all programs that use the toolkit remember together.
QSettings SharedMemory() {
    return QSettings(QSettings::UserScope, QStringLiteral("QtProject"));
}

// The toolkit looks at all places that it remembers. And it begins in the folder of the last time, whatever
// is wanted: as soon as it has to list a folder in which a silent disk is mounted, it lists no other any
// more.
QString FirstFolder(const QString& wanted) {
    QSettings memory = SharedMemory();
    const auto isSilent = [](const QString& url) {
        const QString path = QUrl(url).toLocalFile();
        return !RunErrand(Inside(path), {kGlance}, OpenFolder, path);
    };
    for (const char* list : {kPlaces, "FileDialog/history"}) {
        QStringList places = memory.value(QLatin1String(list)).toStringList();
        if (places.removeIf(isSilent) > 0) {
            memory.setValue(QLatin1String(list), places);
        }
    }
    memory.setValue(QLatin1String(kLastFolder), QUrl::fromLocalFile(QDir::rootPath()).toString());
    return !wanted.isEmpty() && IsFolder(wanted) ? wanted : QDir::homePath();
}

class ReachablePath : public QValidator {
public:
    explicit ReachablePath(QFileDialog& dialog) : QValidator(&dialog), dialog_(dialog) {}
    State validate(QString& text, int&) const override {
        return IsSilent(dialog_.directory().absoluteFilePath(text)) ? Invalid : Acceptable;
    }

private:
    const QFileDialog& dialog_;
};

// In place of the coloured pictures of the desktop's theme.
class PlainIcons : public QAbstractFileIconProvider {
public:
    QIcon icon(IconType type) const override {
        return DialogIcon(type == File ? QStyle::SP_FileIcon : QStyle::SP_DirIcon);
    }
    QIcon icon(const QFileInfo& file) const override {
        return icon(areAllFolders || file.isDir() ? Folder : File);
    }
    // By its name: the toolkit would read it on the thread of the window.
    QString type(const QFileInfo& file) const override {
        return file.isFile()
                   ? QMimeDatabase().mimeTypeForFile(file.fileName(), QMimeDatabase::MatchExtension).comment()
                   : QAbstractFileIconProvider::type(file);
    }

    bool areAllFolders = false;
};

} // namespace

std::u16string Inside(const QString& path) {
    return (path + QStringLiteral("/.")).toStdU16String();
}

bool IsFolder(const QString& path) {
    return RunErrand(Inside(path), {kGlance}, OpenFolder, path).value_or(false);
}

SharedPlaces::SharedPlaces()
    : usersPlaces_(QUrl::fromStringList(SharedMemory().value(kPlaces).toStringList())),
      lastFolder_(SharedMemory().value(kLastFolder)) {}

void SharedPlaces::Write() const {
    QSettings memory = SharedMemory();
    memory.setValue(kPlaces, QUrl::toStringList(usersPlaces_));
    if (lastFolder_.isValid()) {
        memory.setValue(kLastFolder, lastFolder_);
    } else {
        memory.remove(kLastFolder);
    }
}

PathDialog::PathDialog(const WCHAR* title, FileMode mode, const QString& folder)
    : QFileDialog(nullptr, QString(), FirstFolder(folder)) {
    constexpr int kWidth = 820, kHeight = 520, kPlacesWidth = 160, kColumnWidth = 96;
    setOption(DontUseNativeDialog);
    ShowPlaces();
    static auto* icons = new PlainIcons; // the dialog asks it until its very end
    icons->areAllFolders = true;         // on the way to the first one; nobody has to look
    setIconProvider(icons);
    icons->areAllFolders = false;
    setFileMode(mode);
    if (title) {
        setWindowTitle(ToText(title, -1));
    }
    resize(ScaledForNative(kWidth), ScaledForNative(kHeight));
    if (auto* sidebar = findChild<QAbstractItemView*>(QStringLiteral("sidebar"))) {
        sidebar->setIconSize(QSize(1, 1) * style()->pixelMetric(QStyle::PM_SmallIconSize));
    }
    if (const auto* details = findChild<QTreeView*>(QStringLiteral("treeView"))) {
        details->header()->setStretchLastSection(false);
        details->header()->setMinimumSectionSize(ScaledForNative(kColumnWidth));
        details->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        details->header()->setSectionResizeMode(0, QHeaderView::Stretch); // the names
    }
    if (auto* splitter = findChild<QSplitter*>()) {
        splitter->setSizes({ScaledForNative(kPlacesWidth), ScaledForNative(kWidth - kPlacesWidth)});
    }
    auto* name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    name->setValidator(new ReachablePath(*this));
    // The list of completions takes the keyboard along for a moment when it closes. The toolkit would then
    // add what is typed to what was chosen before, and write the names of both over the path.
    auto* list = findChild<QAbstractItemView*>(QStringLiteral("listView"));
    connect(name, &QLineEdit::textEdited, this, [list] {
        list->clearSelection();
        list->selectionModel()->blockSignals(true);
    });
    connect(name, &QLineEdit::textChanged, this, [this, list] {
        list->selectionModel()->blockSignals(false);
        for (const auto* view : findChildren<QAbstractItemView*>()) {
            view->viewport()->update();
        }
    });
    for (QWidget* child : findChildren<QWidget*>()) {
        child->installEventFilter(this);
    }
    WatchLists();
}

PathDialog::~PathDialog() {
    FollowPlaces();
    setDirectory(QDir::rootPath()); // where the next dialog begins
    for (QFileSystemModel* files : findChildren<QFileSystemModel*>()) {
        DeleteWhenIdle(files);
    }
}

// The toolkit lists one folder after the other. A silent disk that lies in one of them holds up all that are
// opened after it.
void PathDialog::WatchLists() {
    unlisted_.insert(directory().path());
    for (const QFileSystemModel* files : findChildren<QFileSystemModel*>()) {
        connect(files, &QFileSystemModel::directoryLoaded, this, [this](const QString& folder) {
            unlisted_.remove(folder);
            listed_.insert(folder);
        });
        connect(files, &QFileSystemModel::rootPathChanged, this, [this](const QString& folder) {
            if (!listed_.contains(folder)) {
                unlisted_.insert(folder);
                QTimer::singleShot(kGlance, this, [=, this] { ReplaceWhenHeldUp(folder); });
            }
        });
    }
}

// Another dialog takes its place, since the toolkit offers no other list. The user reads it when the silent
// disk lies in this very folder.
void PathDialog::ReplaceWhenHeldUp(const QString& folder) {
    const auto isMissing = [=, this] {
        return isVisible() && directory().path() == folder && unlisted_.contains(folder);
    };
    if (isMissing() && !IsSilentWhenWanted(folder, ListFolder) && isMissing() && unlisted_.size() > 1) {
        goesOnIn_ = folder;
        QFileDialog::done(Rejected);
    }
}

// The user's places, as far as they answer, and after them those where pictures are.
void PathDialog::ShowPlaces() {
    shownPlaces_ = sidebarUrls();
    if (usersPlaces_.isEmpty()) {
        usersPlaces_ = shownPlaces_; // the toolkit's own, for somebody who has chosen none
    }
    Write(); // those on silent disks are back, whatever becomes of this program
    for (const auto kind : {QStandardPaths::PicturesLocation, QStandardPaths::DesktopLocation}) {
        const QString folder = QStandardPaths::writableLocation(kind);
        const QUrl place = QUrl::fromLocalFile(folder);
        if (!shownPlaces_.contains(place) && IsFolder(folder)) {
            shownPlaces_.push_back(place);
        }
    }
    setSidebarUrls(shownPlaces_);
    shownPlaces_ = sidebarUrls(); // without what isn't there
}

// Places that the user has put there or removed in this dialog.
void PathDialog::FollowPlaces() {
    const QList<QUrl> places = sidebarUrls();
    usersPlaces_.removeIf(
        [&](const QUrl& place) { return shownPlaces_.contains(place) && !places.contains(place); });
    std::ranges::copy_if(places, std::back_inserter(usersPlaces_),
                         [&](const QUrl& place) { return !shownPlaces_.contains(place); });
}

void PathDialog::GoTo(const WCHAR* folder) {
    if (folder && *folder && IsFolder(ToText(folder, -1))) {
        setDirectory(ToText(folder, -1));
    }
}

// When the disk that is shown has fallen silent, only the ways out of it are left.
bool PathDialog::eventFilter(QObject* target, QEvent* event) {
    const auto* widget = qobject_cast<QWidget*>(target);
    const auto* key = event->type() == QEvent::KeyPress ? dynamic_cast<QKeyEvent*>(event) : nullptr;
    const auto* mouse =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick
            ? dynamic_cast<QMouseEvent*>(event)
            : nullptr;
    const bool leaves = (key && key->key() == Qt::Key_Escape) ||
                        widget == findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel);
    return ((key || mouse) && !leaves && KeepsBack(*widget, key, mouse)) ||
           QFileDialog::eventFilter(target, event);
}

// Whether the toolkit is not to get this, since it would wait for a disk.
bool PathDialog::KeepsBack(const QWidget& widget, const QKeyEvent* key, const QMouseEvent* mouse) {
    const auto* sidebar = findChild<QAbstractItemView*>(QStringLiteral("sidebar"));
    const bool isInSidebar = sidebar->isAncestorOf(&widget) || &widget == sidebar;
    const auto* list = qobject_cast<const QAbstractItemView*>(key ? &widget : widget.parentWidget());
    const QString item = list ? PathOf(key ? list->currentIndex() : list->indexAt(mouse->pos())) : QString();
    const bool opens = key ? key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter
                           : isInSidebar || mouse->type() == QEvent::MouseButtonDblClick;
    QElapsedTimer time;
    time.start();
    if (!item.isEmpty() && (opens ? IsSilentWhenWanted(item) : IsSilent(item))) {
        return true;
    }
    if (constexpr int kWithDialog = 200; time.elapsed() >= kWithDialog && IsFolder(item)) {
        setDirectory(item); // the list has forgotten the click meanwhile
        return true;
    }
    QStringList places;
    if (!isInSidebar) {
        const auto* name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        places = {directory().path(), directory().absoluteFilePath(name->text())};
    }
    for (const char* way : {"backButton", "forwardButton", "toParentButton", "lookInCombo"}) {
        if (widget.objectName() == QLatin1String(way)) {
            places += history() + QStringList(QFileInfo(directory().path()).path());
        }
    }
    return std::ranges::any_of(places, IsSilent);
}

void PathDialog::done(int result) {
    if (result != Accepted || IsAcceptable()) {
        QFileDialog::done(result);
    }
}
