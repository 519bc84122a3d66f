/*
 * Centres a dialog on its owner: an owner 800 wide at 100 puts a dialog 400 wide at 100 + 400 / 2
 * = 300.
 */
#include "app/shell/dialogs/centered_dialog.h"

#include "platform/rects.h"
#include "platform/windows/window_placement.h"

void CenterOverOwner(HWND dialog, HWND owner) {
    RECT own = {}, area = {};
    GetWindowRect(dialog, &own);
    GetWindowRect(owner, &area);
    SetWindowPos(dialog, nullptr, area.left + (WidthOf(area) - WidthOf(own)) / 2,
                 area.top + (HeightOf(area) - HeightOf(own)) / 2, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}
