// Private to the platform: what the dialogs for files and for a folder have in common. Neither can delete
// anything: the toolkit would do that for good, past the trash.
#pragma once

#include "platform/types.h"

#include <QFileDialog>

class PathDialog : public QFileDialog {
protected:
    PathDialog(const WCHAR* title, FileMode mode);
    ~PathDialog() override;

    // Without a folder of that name the dialog stays where it is.
    void GoTo(const WCHAR* folder);
    // Asked before the dialog closes with a choice.
    virtual bool IsAcceptable() = 0;

    void done(int result) override;
    bool eventFilter(QObject* target, QEvent* event) override;
};
