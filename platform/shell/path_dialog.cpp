#include "platform/shell/path_dialog.h"
#include "platform/controls/native_look.h"
#include "platform/drawing/text_layout.h"

#include <QSplitter>
#include <QStandardPaths>

PathDialog::PathDialog(const WCHAR* title, FileMode mode) {
    constexpr int kWidth = 820, kHeight = 520, kPlacesWidth = 160;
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

void PathDialog::GoTo(const WCHAR* folder) {
    if (folder && *folder && QDir(ToText(folder, -1)).exists()) {
        setDirectory(ToText(folder, -1));
    }
}

void PathDialog::done(int result) {
    if (result != Accepted || IsAcceptable()) {
        QFileDialog::done(result);
    }
}
