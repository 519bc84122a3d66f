// Private: the windows that show a list by itself.
#pragma once

#include "skin/controls/plus/menus/menu_calls.h"

// A hidden window that belongs to `owner`, with the list laid out in it. Answers its surface, or null.
ObjectRef OpenHiddenPopup(ZelObject owner, uint32_t kind, ZelObject list);
// Its root element gets the size too.
void PlacePopupWindow(ZelObject surface, const RECT& onScreen);
RECT PopupBounds(ZelObject surface);
// Its root element is free for another window at once.
void ClosePopup(ZelObject surface);
