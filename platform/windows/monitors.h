// The monitors of the desktop, in device pixels from the top left corner of the main one.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using HMONITOR = struct PlatformMonitor*;

constexpr DWORD MONITOR_DEFAULTTONULL = 0;
constexpr DWORD MONITOR_DEFAULTTOPRIMARY = 1;
constexpr DWORD MONITOR_DEFAULTTONEAREST = 2;
constexpr DWORD MONITORINFOF_PRIMARY = 1;

struct MONITORINFO {
    DWORD cbSize;
    RECT rcMonitor;
    RECT rcWork; // without the desktop's bars
    DWORD dwFlags;
};

EXPORTED_C HMONITOR MonitorFromPoint(POINT point, DWORD otherwise);
EXPORTED_C HMONITOR MonitorFromWindow(HWND window, DWORD otherwise);
EXPORTED_C BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* information);
EXPORTED_C BOOL GetMonitorInfoA(HMONITOR monitor, MONITORINFO* information);
