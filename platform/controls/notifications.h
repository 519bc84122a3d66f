// What a control tells its parent with WM_NOTIFY: lParam is a record that begins with NMHDR.
#pragma once

#include "platform/types.h"

struct NMHDR {
    HWND hwndFrom;
    uintptr_t idFrom;
    UINT code;
};

constexpr UINT NM_CLICK = static_cast<UINT>(-2); // of the left button, after what it has changed
constexpr UINT NM_SETFOCUS = static_cast<UINT>(-7);
constexpr UINT NM_KILLFOCUS = static_cast<UINT>(-8);
constexpr UINT NM_CUSTOMDRAW = static_cast<UINT>(-12); // the control looks different now

// Controls speak UTF-16 only, whatever they are told.
constexpr UINT CCM_SETUNICODEFORMAT = 0x2005;
constexpr UINT CCM_GETUNICODEFORMAT = 0x2006;
