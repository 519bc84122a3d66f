// What the two pages for corrections have in common.
#pragma once

#include "app/shell/frame/page.h"
#include "app/shell/windows/elements.h"
#include "platform/windows/messages.h"

// Until they are left, the menu only zooms and ends the program.
inline void LimitMenuForCorrections(MenuState& menu) {
    menu.Hide({kCommandExportImages, kCommandOpenVideo, kCommandNew, kCommandOpen, kCommandSave,
               kCommandExport, kCommandPrintSetup, kCommandPrint, kCommandFullScreen, kCommandFileProperties,
               kCommandReserved});
}

// Where a mouse message happened, in the client area of the window.
inline POINT PointOfMessage(LPARAM lParam) {
    return {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
}

inline POINT ClientToElement(ZelObject element, POINT client) {
    const RECT place = GetElementRect(element);
    return {client.x - place.left, client.y - place.top};
}
