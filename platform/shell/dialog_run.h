// Private to the platform: one showing of a dialog of the toolkit, over a window of ours.
#pragma once

#include "platform/shell/common_dialogs.h"

class QDialog;

// To be asked before such a dialog is made. False off the thread of the desktop.
bool PrepareDialogs();

class DialogRun {
public:
    // Puts the dialog, which has no parent widget, over the middle of its owner.
    DialogRun(QDialog& dialog, HWND owner);
    DialogRun(const DialogRun&) = delete;
    ~DialogRun();

    // A hidden window as large as the dialog, for hooks. The dialog opens where it has been moved to.
    HWND StandIn() const { return standIn_; }
    // Answers the dialog's result.
    int Run();
    // The same for a dialog that asks nothing and ends by itself: it is never a test's next dialog.
    int RunUnasked();

private:
    QDialog& dialog_;
    HWND owner_;
    HWND standIn_;
};
