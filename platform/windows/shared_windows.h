// Windows that other processes of the same user can find.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// From now on, and as long as it lives, others find the window by its class and its present title.
EXPORTED_C BOOL ShareWindow(HWND window);

// A window that was shared, or null. Two calls take its handle: SetForegroundWindow, which also restores it
// when it is minimised, and PostMessageW, for messages from WM_USER on whose parameters are plain numbers.
EXPORTED_C HWND FindWindowW(const WCHAR* className, const WCHAR* title);
