// Windows that disable all others while they are open, and dialogs with a message loop of their own.
#pragma once

#include "app/shell/windows/skin_window.h"

#include <vector>

// Whoever replaces OnCreated or OnClosed calls these too.
class CSkinModalWindow : public CSkinWindow {
public:
    ~CSkinModalWindow() override;

protected:
    // Without a parent it gets the main window.
    void PreCreateWindow(CREATESTRUCTW* record) override;
    void OnCreated() override { DisableOtherWindows(); }
    void OnClosed() override { RestoreOtherWindows(); }
    void OnDestroyed() override { RestoreOtherWindows(); }

    void DisableOtherWindows();
    void RestoreOtherWindows();

private:
    std::vector<HWND> held_;
};

// The style of a dialog: it can be neither sized nor minimised.
constexpr DWORD kDialogStyle = WS_POPUP | WS_CLIPCHILDREN;

constexpr int kDialogClosed = -1; // without a choice
constexpr int kDialogOk = 0;
constexpr int kDialogCancel = 1;

// "butn_Ok" and "butn_Cancel" of its layout are bound to OnOK and OnCancel.
class CSkinDialog : public CSkinModalWindow {
public:
    void BindByRole(ControlName name, ControlRole role) override;

    // Shows the window that CreateFromLayout made, handles messages until EndModal, closes it, and answers
    // the result.
    int DoModal();
    void EndModal(int result);

protected:
    void BindDefaults() override;
    virtual void OnOK() { EndModal(kDialogOk); }
    virtual void OnCancel() { EndModal(kDialogCancel); }

private:
    int result_ = kDialogClosed;
    bool hasEnded_ = false;
};
