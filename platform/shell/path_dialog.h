// Private to the platform: what the dialogs for files and for a folder have in common. Neither can delete
// anything: the toolkit would do that for good, past the trash.
#pragma once

#include "platform/types.h"

#include <QFileDialog>
#include <QSet>
#include <QVariant>

// The place to name to an errand: a link may lead to another disk.
std::u16string Inside(const QString& path);
// False while its disk is silent.
bool IsFolder(const QString& path);

// The user's own places beside the files and the folder of the last time, which the dialogs of all programs
// share. The toolkit writes down what a dialog showed when it goes, which is more or less than that. So this
// is written after it.
class SharedPlaces {
protected:
    SharedPlaces();
    ~SharedPlaces() { Write(); }
    void Write() const;

    QList<QUrl> usersPlaces_;

private:
    const QVariant lastFolder_;
};

class PathDialog : SharedPlaces, public QFileDialog {
public:
    // Not empty when this one has closed because it can't list that folder, and a new one can.
    const QString& GoesOnIn() const { return goesOnIn_; }

protected:
    // Begins in the home folder when there is no folder of that name.
    PathDialog(const WCHAR* title, FileMode mode, const QString& folder);
    ~PathDialog() override;

    // Without a folder of that name the dialog stays where it is.
    void GoTo(const WCHAR* folder);
    // Asked before the dialog closes with a choice.
    virtual bool IsAcceptable() = 0;

    void done(int result) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    bool KeepsBack(const QWidget& widget, const QKeyEvent* key, const QMouseEvent* mouse);
    void WatchLists();
    void ReplaceWhenHeldUp(const QString& folder);
    void ShowPlaces();
    void FollowPlaces();

    QList<QUrl> shownPlaces_;
    QSet<QString> listed_, unlisted_; // the folders that were opened
    QString goesOnIn_;
};
