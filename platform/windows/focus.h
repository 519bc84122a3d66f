// Which window is active, which one gets the keys, and which ones take no input.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Key messages go to the window; 0: to none. Its top-level window becomes active. Answers the former holder.
EXPORTED_C HWND SetFocus(HWND window);
EXPORTED_C HWND GetFocus();

// These answer at once, also while the desktop still follows.
EXPORTED_C HWND SetActiveWindow(HWND window);
EXPORTED_C HWND GetActiveWindow();
EXPORTED_C BOOL SetForegroundWindow(HWND window);
// 0 while another program is active.
EXPORTED_C HWND GetForegroundWindow();
// The owned window that was active last, or the window itself.
EXPORTED_C HWND GetLastActivePopup(HWND window);

// A disabled window gets neither mouse nor keys; a disabled child leaves the mouse to its parent. Answers
// whether it was disabled before.
EXPORTED_C BOOL EnableWindow(HWND window, BOOL enable);
EXPORTED_C BOOL IsWindowEnabled(HWND window);
