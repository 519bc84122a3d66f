#include "skin/controls/plus/menus/popup_windows.h"

#include "platform/windows/window_placement.h"

// The list can't be measured before it has a surface, so the window comes first and gets its size later.
ObjectRef OpenHiddenPopup(ZelObject owner, uint32_t kind, ZelObject list) {
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kind;
    record.root = list;
    record.width = record.height = 1;
    ObjectRef surface = ObjectRef::Take(Send(owner, kSurfaceOpen, 0, &record));
    Send(list, kMenuLayOut);
    return surface;
}

void PlacePopupWindow(ZelObject surface, const RECT& onScreen) {
    const SIZE size = {std::max(WidthOf(onScreen), 1), std::max(HeightOf(onScreen), 1)};
    SetWindowPos(Send(surface, kSurfaceGetWindow), nullptr, onScreen.left, onScreen.top, size.cx, size.cy,
                 SWP_NOZORDER | SWP_NOACTIVATE);
    const ZelObject element = Send(Send(surface, kSurfaceGetRoot), kRootGetElement);
    Send(element, kSetSize, 0, &size);
    Send(element, kElementRedraw);
}

RECT PopupBounds(ZelObject surface) {
    RECT bounds = {};
    GetWindowRect(Send(surface, kSurfaceGetWindow), &bounds);
    return bounds;
}

// The surface root may outlive the window for as long as an event is on its way.
void ClosePopup(ZelObject surface) {
    Send(Send(surface, kSurfaceGetRoot), kRootSetElement, 0, nullptr);
    Send(surface, kSurfaceClose);
}
