#include "app/shell/windows/skin_dialog.h"

#include "app/shell/windows/application.h"
#include "platform/windows/window_placement.h"

CSkinModalWindow::~CSkinModalWindow() {
    RestoreOtherWindows();
}

void CSkinModalWindow::PreCreateWindow(CREATESTRUCTW* record) {
    if (!record->hwndParent)
        record->hwndParent = MainFrameWindow();
}

void CSkinModalWindow::DisableOtherWindows() {
    for (CSkinWindow* other : std::vector(App().Windows())) {
        if (other == this)
            continue;
        held_.push_back(other->Window());
        other->Hold();
    }
}

// Some of them may have gone meanwhile.
void CSkinModalWindow::RestoreOtherWindows() {
    for (const HWND window : std::exchange(held_, {}))
        if (CSkinWindow* other = GetSkinWindowObject(window))
            other->Release();
}

void CSkinDialog::BindDefaults() {
    CSkinModalWindow::BindDefaults();
    BindByRole("butn_Ok", ControlRole::kOk);
    BindByRole("butn_Cancel", ControlRole::kCancel);
}

void CSkinDialog::BindByRole(ControlName name, ControlRole role) {
    if (role == ControlRole::kOk)
        BindClick(name, [this] { OnOK(); });
    else if (role == ControlRole::kCancel)
        BindClick(name, [this] { OnCancel(); });
    else
        CSkinModalWindow::BindByRole(name, role);
}

int CSkinDialog::DoModal() {
    Show(SW_SHOW);
    while (Window() && !hasEnded_) {
        if (!HandleNextMessage()) { // the program ends: so do the loops further out
            PostQuitMessage(0);
            break;
        }
    }
    SendClose();
    hasEnded_ = false;
    return std::exchange(result_, kDialogClosed);
}

void CSkinDialog::EndModal(int result) {
    result_ = result;
    hasEnded_ = true;
    constexpr UINT kWakesTheLoop = 0;
    PostMessageW(Window(), kWakesTheLoop, 0, 0);
}
