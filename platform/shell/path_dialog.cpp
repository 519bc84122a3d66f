#include "platform/shell/path_dialog.h"
#include "platform/controls/dialog_icons.h"
#include "platform/controls/native_look.h"
#include "platform/drawing/text_layout.h"
#include "platform/kernel/mounts.h"

#include <QAbstractFileIconProvider>
#include <QDialogButtonBox>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QIdentityProxyModel>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QSettings>
#include <QSplitter>
#include <QStandardPaths>
#include <QTreeView>
#include <QValidator>

#include <algorithm>

namespace {

// The toolkit looks at files on the thread of the window, at each letter and click. So nobody gets to a disk
// that doesn't answer.
bool IsSilent(const QString& path) {
    return AnswersAt(QFile::encodeName(path).toStdString()) == DiskAnswers::kNotNow;
}

constexpr const char* kPlaces = "FileDialog/shortcuts";

// What the dialogs of all programs that use the toolkit remember together.
QSettings SharedMemory() {
    return QSettings(QSettings::UserScope, QStringLiteral("QtProject"));
}

// The toolkit would begin in the folder of the last time, and looks at all places that it remembers.
QString FirstFolder() {
    QSettings memory = SharedMemory();
    for (const char* list : {"FileDialog/lastVisited", kPlaces, "FileDialog/history"}) {
        QStringList places = memory.value(QLatin1String(list)).toStringList();
        if (places.removeIf([](const QString& place) { return IsSilent(QUrl(place).toLocalFile()); }) > 0) {
            memory.setValue(QLatin1String(list), places);
        }
    }
    return QDir::homePath();
}

class ReachableFiles : public QIdentityProxyModel {
public:
    using QIdentityProxyModel::QIdentityProxyModel;
    Qt::ItemFlags flags(const QModelIndex& index) const override {
        const bool isSilent = IsSilent(index.data(QFileSystemModel::FilePathRole).toString());
        return isSilent ? Qt::ItemFlags(Qt::NoItemFlags) : QIdentityProxyModel::flags(index);
    }
};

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
        return icon(IsSilent(file.filePath()) || file.isDir() ? Folder : File);
    }
};

} // namespace

SharedPlaces::SharedPlaces()
    : usersPlaces_(QUrl::fromStringList(SharedMemory().value(kPlaces).toStringList())) {}

void SharedPlaces::Write() const {
    SharedMemory().setValue(kPlaces, QUrl::toStringList(usersPlaces_));
}

PathDialog::PathDialog(const WCHAR* title, FileMode mode) : QFileDialog(nullptr, QString(), FirstFolder()) {
    constexpr int kWidth = 820, kHeight = 520, kPlacesWidth = 160, kColumnWidth = 96;
    setOption(DontUseNativeDialog);
    ShowPlaces();
    static auto* icons = new PlainIcons; // the dialog asks it from a thread of its own, until its very end
    setIconProvider(icons);
    setFileMode(mode);
    setProxyModel(new ReachableFiles(this));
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
    findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setValidator(new ReachablePath(*this));
    for (QWidget* child : findChildren<QWidget*>()) {
        child->installEventFilter(this);
    }
}

// The list of files waits for its thread before it goes. When that may hang on a disk, it stays instead.
PathDialog::~PathDialog() {
    FollowPlaces();
    setDirectory(QDir::homePath()); // or the next dialog would look at the last folder before it can be asked
    const auto isSilent = [](const Mount& mount) {
        return mount.type != "autofs" && AnswersAt(mount.folder) == DiskAnswers::kNotNow;
    };
    if (std::ranges::any_of(Mounts(), isSilent)) {
        for (QFileSystemModel* files : findChildren<QFileSystemModel*>()) {
            files->setParent(nullptr);
        }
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
        if (!shownPlaces_.contains(place) && !IsSilent(folder) && QDir(folder).exists()) {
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
    if (folder && *folder && !IsSilent(ToText(folder, -1)) && QDir(ToText(folder, -1)).exists()) {
        setDirectory(ToText(folder, -1));
    }
}

// When the disk that is shown has fallen silent, only the ways out of it are left.
bool PathDialog::eventFilter(QObject* target, QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress;
    const bool isInput =
        isKey || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!isInput || !IsSilent(directory().path())) {
        return QFileDialog::eventFilter(target, event);
    }
    const auto* widget = qobject_cast<QWidget*>(target);
    const bool leaves = isKey ? dynamic_cast<QKeyEvent&>(*event).key() == Qt::Key_Escape
                              : widget == findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel) ||
                                    findChild<QWidget*>(QStringLiteral("sidebar"))->isAncestorOf(widget);
    return !leaves;
}

void PathDialog::done(int result) {
    if (result != Accepted || IsAcceptable()) {
        QFileDialog::done(result);
    }
}
