// Private: windows without a display, which only get messages.
#pragma once

#include "platform/windows/windows.h"

HWND NewMessageWindow(const char16_t* className, WNDPROC procedure);
