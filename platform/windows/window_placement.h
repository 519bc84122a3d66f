// Where windows lie, in what order, how large, whether they show, and their shape. Lengths are device pixels;
// the origin is the top left corner of the main monitor.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr UINT SWP_NOSIZE = 0x0001;
constexpr UINT SWP_NOMOVE = 0x0002;
constexpr UINT SWP_NOZORDER = 0x0004;
constexpr UINT SWP_NOREDRAW = 0x0008;
constexpr UINT SWP_NOACTIVATE = 0x0010;
constexpr UINT SWP_FRAMECHANGED = 0x0020; // no effect
constexpr UINT SWP_SHOWWINDOW = 0x0040;
constexpr UINT SWP_HIDEWINDOW = 0x0080;
constexpr UINT SWP_NOCOPYBITS = 0x0100;
constexpr UINT SWP_NOOWNERZORDER = 0x0200;
constexpr UINT SWP_NOSENDCHANGING = 0x0400;

constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWMINIMIZED = 2;
constexpr int SW_MAXIMIZE = 3;
constexpr int SW_SHOWNOACTIVATE = 4;
constexpr int SW_SHOW = 5;
constexpr int SW_MINIMIZE = 6;
constexpr int SW_SHOWNA = 8;
constexpr int SW_RESTORE = 9;

// Where SetWindowPos puts a window among its siblings; any other value is the window above it.
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(static_cast<intptr_t>(1));
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(static_cast<intptr_t>(-1));
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(static_cast<intptr_t>(-2));

// lParam of WM_GETMINMAXINFO.
struct MINMAXINFO {
    POINT ptReserved;
    POINT ptMaxSize, ptMaxPosition;       // when maximised
    POINT ptMinTrackSize, ptMaxTrackSize; // limits of every size
};

// lParam of WM_NCCALCSIZE, which is never sent: the client area always is the whole window.
struct NCCALCSIZE_PARAMS {
    RECT rgrc[3]; // new window, old window, old client area
};

// A child's place is in its parent's client area, a top-level window's on the screen. WM_SIZE is sent when
// the size changed.
EXPORTED_C BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
EXPORTED_C BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
EXPORTED_C BOOL BringWindowToTop(HWND window);

// Whether the window was visible before.
EXPORTED_C BOOL ShowWindow(HWND window, int how);
// Whether it and all its parents are shown, covered or not.
EXPORTED_C BOOL IsWindowVisible(HWND window);
EXPORTED_C BOOL IsIconic(HWND window);
EXPORTED_C BOOL IsZoomed(HWND window);

EXPORTED_C BOOL GetWindowRect(HWND window, RECT* rectangle);
// Starts at 0, 0.
EXPORTED_C BOOL GetClientRect(HWND window, RECT* rectangle);
EXPORTED_C BOOL ClientToScreen(HWND window, POINT* point);
EXPORTED_C BOOL ScreenToClient(HWND window, POINT* point);
// From one client area to another; 0 is the screen. Answers the shift, y in the high word.
EXPORTED_C int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);
// The deepest visible window at a point of the screen; a disabled child counts as its parent.
EXPORTED_C HWND WindowFromPoint(POINT point);

// The region, in pixels of the window, belongs to the window from then on. An empty one hides all, 0 removes
// the shape.
EXPORTED_C int SetWindowRgn(HWND window, HRGN region, BOOL redraw);
// Fills the region with a copy; ERROR (0) when the window has no shape.
EXPORTED_C int GetWindowRgn(HWND window, HRGN region);

constexpr DWORD LWA_COLORKEY = 1;
constexpr DWORD LWA_ALPHA = 2;

// The whole window's opacity, 0 to 255, for windows with WS_EX_LAYERED. Only LWA_ALPHA has an effect.
EXPORTED_C BOOL SetLayeredWindowAttributes(HWND window, COLORREF key, BYTE alpha, DWORD flags);
EXPORTED_C BOOL GetLayeredWindowAttributes(HWND window, COLORREF* key, BYTE* alpha, DWORD* flags);
