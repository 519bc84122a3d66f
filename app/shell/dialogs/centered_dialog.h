// What the shell's own small windows have in common.
#pragma once

#include "app/shell/base/strings.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/skin_dialog.h"
#include "platform/windows/veil.h"

// A window of a fixed size in the middle of the screen, with the program's name for its title. `Base` is
// CSkinModalWindow or CSkinDialog.
template <class Base>
class CenteredDialog : public Base {
protected:
    void PreCreateWindow(CREATESTRUCTW* record) override {
        Base::PreCreateWindow(record);
        record->style = static_cast<LONG>(kDialogStyle);
    }

    void OnCreated() override {
        Base::OnCreated();
        const std::u16string title = GetSkinString(kStringProductName);
        SetWindowTextW(this->Window(), title.c_str());
        SetElementText(this->FindControl("view_title"), title);
        this->CenterOnScreen();
    }

    // Or a message over it would look like a part of it.
    void OnHeld(bool isHeld) override { VeilWindow(this->Window(), isHeld ? kWindowVeilOpacity : 0); }
};

// For the dialogs of the desktop.
void CenterOverOwner(HWND dialog, HWND owner);
