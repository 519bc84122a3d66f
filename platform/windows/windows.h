// Windows: making and ending them, their family, styles, words and texts. A handle is never used again, so a
// stale one is refused. Where a window lies and whether it shows: window_placement.h.
#pragma once

#include "platform/export.h"
#include "platform/types.h"
#include "platform/windows/window_classes.h"

constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_CHILD = 0x40000000;
constexpr DWORD WS_MINIMIZE = 0x20000000;
constexpr DWORD WS_VISIBLE = 0x10000000;
constexpr DWORD WS_DISABLED = 0x08000000;
constexpr DWORD WS_CLIPSIBLINGS = 0x04000000;
constexpr DWORD WS_CLIPCHILDREN = 0x02000000;
constexpr DWORD WS_MAXIMIZE = 0x01000000;
constexpr DWORD WS_BORDER = 0x00800000;
constexpr DWORD WS_DLGFRAME = 0x00400000;
constexpr DWORD WS_CAPTION = 0x00C00000;
constexpr DWORD WS_VSCROLL = 0x00200000;
constexpr DWORD WS_HSCROLL = 0x00100000;
constexpr DWORD WS_SYSMENU = 0x00080000;
constexpr DWORD WS_THICKFRAME = 0x00040000;
constexpr DWORD WS_MINIMIZEBOX = 0x00020000; // top-level windows
constexpr DWORD WS_MAXIMIZEBOX = 0x00010000;
constexpr DWORD WS_GROUP = 0x00020000; // children
constexpr DWORD WS_TABSTOP = 0x00010000;
constexpr DWORD WS_OVERLAPPED = 0;

constexpr DWORD WS_EX_TOPMOST = 0x00000008;
constexpr DWORD WS_EX_ACCEPTFILES = 0x00000010;
constexpr DWORD WS_EX_TRANSPARENT = 0x00000020;
constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080; // not in the task list
constexpr DWORD WS_EX_CLIENTEDGE = 0x00000200;
constexpr DWORD WS_EX_RTLREADING = 0x00002000;
constexpr DWORD WS_EX_LEFTSCROLLBAR = 0x00004000;
constexpr DWORD WS_EX_APPWINDOW = 0x00040000;
constexpr DWORD WS_EX_LAYERED = 0x00080000;
constexpr DWORD WS_EX_NOACTIVATE = 0x08000000;

// Words of a window. Those at 0 and above lie in the extra bytes that its class asked for.
constexpr int GWL_WNDPROC = -4;
constexpr int GWL_HINSTANCE = -6;
constexpr int GWL_HWNDPARENT = -8; // the owner of a top-level window
constexpr int GWL_ID = -12;
constexpr int GWL_STYLE = -16;
constexpr int GWL_EXSTYLE = -20;
constexpr int GWL_USERDATA = -21;
constexpr int GWLP_WNDPROC = GWL_WNDPROC;
constexpr int GWLP_HINSTANCE = GWL_HINSTANCE;
constexpr int GWLP_USERDATA = GWL_USERDATA;

// The parent of windows without display, which only get sent, posted and timer messages. They may live on any
// thread; all others live on the one that made the first of them.
inline const HWND HWND_MESSAGE = reinterpret_cast<HWND>(static_cast<intptr_t>(-3));

// lParam of WM_CREATE. Names are UTF-16, whichever form of CreateWindowEx was called.
struct CREATESTRUCTW {
    void* lpCreateParams;
    HINSTANCE hInstance;
    HMENU hMenu;
    HWND hwndParent;
    int cy, cx, y, x;
    LONG style;
    const WCHAR* lpszName;
    const WCHAR* lpszClass;
    DWORD dwExStyle;
};
using CREATESTRUCTA = CREATESTRUCTW;

// Null when the class is unknown, the parent is gone, or WM_CREATE answers -1. The parent of a child is its
// parent; that of every other window becomes its owner, above which it stays. `menu` is the number of a
// child.
EXPORTED_C HWND CreateWindowExW(DWORD extendedStyle, const WCHAR* className, const WCHAR* title, DWORD style,
                                int x, int y, int width, int height, HWND parent, HMENU menu,
                                HINSTANCE module, void* parameter);
EXPORTED_C HWND CreateWindowExA(DWORD extendedStyle, const char* className, const char* title, DWORD style,
                                int x, int y, int width, int height, HWND parent, HMENU menu,
                                HINSTANCE module, void* parameter);
// Sends WM_DESTROY, then to the children, and WM_NCDESTROY last; owned windows go first. Waiting messages of
// the window vanish.
EXPORTED_C BOOL DestroyWindow(HWND window);
EXPORTED_C BOOL IsWindow(HWND window);

// What a window does with a message that its procedure leaves alone.
EXPORTED_C LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
EXPORTED_C LRESULT DefWindowProcA(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
EXPORTED_C LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wParam,
                                   LPARAM lParam);
EXPORTED_C LRESULT CallWindowProcA(WNDPROC procedure, HWND window, UINT message, WPARAM wParam,
                                   LPARAM lParam);

// All words are pointer-sized. Setting answers the value before.
EXPORTED_C intptr_t GetWindowLongW(HWND window, int index);
EXPORTED_C intptr_t GetWindowLongA(HWND window, int index);
EXPORTED_C intptr_t SetWindowLongW(HWND window, int index, intptr_t value);
EXPORTED_C intptr_t SetWindowLongA(HWND window, int index, intptr_t value);
EXPORTED_C intptr_t GetWindowLongPtrW(HWND window, int index);
EXPORTED_C intptr_t SetWindowLongPtrW(HWND window, int index, intptr_t value);

// The whole screen as a window: the parent of all top-level ones.
EXPORTED_C HWND GetDesktopWindow();
// The parent of a child, the owner of a popup, else 0.
EXPORTED_C HWND GetParent(HWND window);
// Moves a living window with its children and its focus. Answers the parent before.
EXPORTED_C HWND SetParent(HWND window, HWND parent);
EXPORTED_C BOOL IsChild(HWND parent, HWND window);

// One value for each name and window.
EXPORTED_C BOOL SetPropW(HWND window, const WCHAR* name, HANDLE value);
EXPORTED_C HANDLE GetPropW(HWND window, const WCHAR* name);
EXPORTED_C HANDLE RemovePropW(HWND window, const WCHAR* name);

// The title, or the text of a control. A text that is cut is cut before a whole letter.
EXPORTED_C BOOL SetWindowTextW(HWND window, const WCHAR* text);
EXPORTED_C BOOL SetWindowTextA(HWND window, const char* text);
EXPORTED_C int GetWindowTextW(HWND window, WCHAR* text, int capacity);
EXPORTED_C int GetWindowTextA(HWND window, char* text, int capacity);
EXPORTED_C int GetWindowTextLengthW(HWND window);
