// Timers of windows. For callbacks on a thread of their own: the clocks.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using TIMERPROC = void (*)(HWND window, UINT message, uintptr_t timer, DWORD time);

// Posts WM_TIMER every so many milliseconds: only when nothing else waits, and never more than one at a time.
// With a procedure, DispatchMessage calls that instead of the window's. Setting a timer again restarts it.
// Without a window a new number is made. Answers the number.
EXPORTED_C uintptr_t SetTimer(HWND window, uintptr_t timer, UINT milliseconds, TIMERPROC procedure);
EXPORTED_C BOOL KillTimer(HWND window, uintptr_t timer);
