// The program's name and version: for a moment at the start, and on request.
#pragma once

#include "app/shell/dialogs/centered_dialog.h"

class CSplashWindow : public CenteredDialog<CSkinModalWindow> {
public:
    // When it goes, by itself or at a click, it posts `endMessage` to its parent.
    bool Open(HWND parent, UINT endMessage);

private:
    void OnClosed() override;

    UINT endMessage_ = 0;
};

void ShowAboutDialog(HWND parent);
