// Messages of windows and threads, and the queue that each thread has.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr UINT WM_CREATE = 0x0001; // lParam: CREATESTRUCTW; -1 refuses
constexpr UINT WM_DESTROY = 0x0002;
constexpr UINT WM_SIZE = 0x0005;      // wParam: SIZE_...; lParam: width, height of the client area
constexpr UINT WM_ACTIVATE = 0x0006;  // wParam: WA_...; lParam: the other window
constexpr UINT WM_SETFOCUS = 0x0007;  // wParam: the window that loses the focus
constexpr UINT WM_KILLFOCUS = 0x0008; // wParam: the window that gets it
constexpr UINT WM_ENABLE = 0x000A;    // wParam: 1 or 0
constexpr UINT WM_SETREDRAW = 0x000B; // wParam 0: nothing is shown until 1
constexpr UINT WM_SETTEXT = 0x000C;   // lParam: UTF-16
constexpr UINT WM_GETTEXT = 0x000D;   // wParam: capacity; lParam: buffer
constexpr UINT WM_GETTEXTLENGTH = 0x000E;
constexpr UINT WM_PAINT = 0x000F;
constexpr UINT WM_CLOSE = 0x0010;
constexpr UINT WM_QUERYENDSESSION = 0x0011; // the user may be asked; 0 calls the end off
constexpr UINT WM_QUIT = 0x0012;
constexpr UINT WM_ERASEBKGND = 0x0014;    // wParam: HDC; non-zero: erased
constexpr UINT WM_ENDSESSION = 0x0016;    // no other program has called it off
constexpr UINT WM_ACTIVATEAPP = 0x001C;   // wParam: 1 or 0
constexpr UINT WM_SETCURSOR = 0x0020;     // wParam: window; lParam: HT..., mouse message
constexpr UINT WM_GETMINMAXINFO = 0x0024; // lParam: MINMAXINFO
constexpr UINT WM_SETFONT = 0x0030;
constexpr UINT WM_GETFONT = 0x0031;
constexpr UINT WM_NOTIFY = 0x004E;
constexpr UINT WM_CONTEXTMENU = 0x007B;  // wParam: window; lParam: point of the screen, -1 by keyboard
constexpr UINT WM_STYLECHANGED = 0x007D; // wParam: GWL_STYLE
constexpr UINT WM_NCDESTROY = 0x0082;
constexpr UINT WM_NCCALCSIZE = 0x0083;
constexpr UINT WM_NCHITTEST = 0x0084; // lParam: point of the screen; answers HT...
constexpr UINT WM_NCACTIVATE = 0x0086;
constexpr UINT WM_GETDLGCODE = 0x0087;

// The mouse over a part that is not the client area. wParam: HT...; lParam: point of the screen.
constexpr UINT WM_NCMOUSEMOVE = 0x00A0;
constexpr UINT WM_NCLBUTTONDOWN = 0x00A1;
constexpr UINT WM_NCLBUTTONUP = 0x00A2;
constexpr UINT WM_NCLBUTTONDBLCLK = 0x00A3;
constexpr UINT WM_NCRBUTTONDOWN = 0x00A4;
constexpr UINT WM_NCRBUTTONUP = 0x00A5;
constexpr UINT WM_NCRBUTTONDBLCLK = 0x00A6;
constexpr UINT WM_NCMBUTTONDOWN = 0x00A7;
constexpr UINT WM_NCMBUTTONUP = 0x00A8;
constexpr UINT WM_NCMBUTTONDBLCLK = 0x00A9;

// wParam: virtual key. lParam: bits 0 to 15 repeats, 16 to 23 code of the key, 29 Alt, 30 was down, 31
// released.
constexpr UINT WM_KEYFIRST = 0x0100;
constexpr UINT WM_KEYDOWN = 0x0100;
constexpr UINT WM_KEYUP = 0x0101;
constexpr UINT WM_CHAR = 0x0102;       // wParam: one UTF-16 unit
constexpr UINT WM_SYSKEYDOWN = 0x0104; // with Alt held
constexpr UINT WM_SYSKEYUP = 0x0105;
constexpr UINT WM_SYSCHAR = 0x0106;
constexpr UINT WM_KEYLAST = 0x0109;

constexpr UINT WM_INITDIALOG = 0x0110;
constexpr UINT WM_COMMAND = 0x0111;    // wParam: number, notice in the high word; lParam: the control
constexpr UINT WM_SYSCOMMAND = 0x0112; // wParam: SC_...
constexpr UINT WM_TIMER = 0x0113;      // wParam: the timer's number; lParam: its procedure
constexpr UINT WM_HSCROLL = 0x0114;
constexpr UINT WM_VSCROLL = 0x0115;
constexpr UINT WM_CTLCOLOREDIT = 0x0133;
constexpr UINT WM_CTLCOLORSTATIC = 0x0138;

// wParam: MK_...; lParam: point of the client area as two signed words.
constexpr UINT WM_MOUSEFIRST = 0x0200;
constexpr UINT WM_MOUSEMOVE = 0x0200;
constexpr UINT WM_LBUTTONDOWN = 0x0201;
constexpr UINT WM_LBUTTONUP = 0x0202;
constexpr UINT WM_LBUTTONDBLCLK = 0x0203;
constexpr UINT WM_RBUTTONDOWN = 0x0204;
constexpr UINT WM_RBUTTONUP = 0x0205;
constexpr UINT WM_RBUTTONDBLCLK = 0x0206;
constexpr UINT WM_MBUTTONDOWN = 0x0207;
constexpr UINT WM_MBUTTONUP = 0x0208;
constexpr UINT WM_MBUTTONDBLCLK = 0x0209;
constexpr UINT WM_MOUSEWHEEL =
    0x020A; // high word of wParam: 120 a notch, up is positive; point of the screen
constexpr UINT WM_XBUTTONDOWN = 0x020B;
constexpr UINT WM_XBUTTONUP = 0x020C;
constexpr UINT WM_XBUTTONDBLCLK = 0x020D;
constexpr UINT WM_MOUSELAST = 0x020D;

constexpr UINT WM_CAPTURECHANGED = 0x0215; // lParam: the window that took the capture, or 0
constexpr UINT WM_ENTERSIZEMOVE = 0x0231;
constexpr UINT WM_EXITSIZEMOVE = 0x0232;
constexpr UINT WM_DROPFILES = 0x0233;
constexpr UINT WM_MOUSELEAVE = 0x02A3;
constexpr UINT WM_CUT = 0x0300;
constexpr UINT WM_COPY = 0x0301;
constexpr UINT WM_PASTE = 0x0302;
constexpr UINT WM_USER = 0x0400;
constexpr UINT WM_APP = 0x8000;

constexpr int SIZE_RESTORED = 0;
constexpr int SIZE_MINIMIZED = 1;
constexpr int SIZE_MAXIMIZED = 2;

constexpr int WA_INACTIVE = 0;
constexpr int WA_ACTIVE = 1;
constexpr int WA_CLICKACTIVE = 2;

constexpr int HTNOWHERE = 0;
constexpr int HTCLIENT = 1;
constexpr int HTCAPTION = 2;
constexpr int HTLEFT = 10;
constexpr int HTRIGHT = 11;
constexpr int HTTOP = 12;
constexpr int HTTOPLEFT = 13;
constexpr int HTTOPRIGHT = 14;
constexpr int HTBOTTOM = 15;
constexpr int HTBOTTOMLEFT = 16;
constexpr int HTBOTTOMRIGHT = 17;

constexpr LRESULT WVR_VALIDRECTS = 0x400; // an answer to WM_NCCALCSIZE

constexpr int SC_SIZE = 0xF000;
constexpr int SC_MOVE = 0xF010;
constexpr int SC_MINIMIZE = 0xF020;
constexpr int SC_MAXIMIZE = 0xF030;
constexpr int SC_CLOSE = 0xF060;
constexpr int SC_RESTORE = 0xF120;

constexpr WORD LOWORD(uintptr_t value) {
    return static_cast<WORD>(value);
}
constexpr WORD HIWORD(uintptr_t value) {
    return static_cast<WORD>(value >> 16);
}
constexpr LPARAM MAKELPARAM(int low, int high) {
    return static_cast<LPARAM>((static_cast<DWORD>(high) & 0xFFFF) << 16 |
                               (static_cast<DWORD>(low) & 0xFFFF));
}
constexpr int GET_X_LPARAM(LPARAM value) {
    return static_cast<int16_t>(value);
}
constexpr int GET_Y_LPARAM(LPARAM value) {
    return static_cast<int16_t>(value >> 16);
}

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time; // GetTickCount
    POINT pt;   // the mouse on the screen
};

constexpr UINT PM_NOREMOVE = 0;
constexpr UINT PM_REMOVE = 1;

// Waits, without using the processor, for a message of the thread. `window` 0: of every window; -1: those of
// the thread itself. `first` and `last` 0: every number. FALSE for WM_QUIT, which every filter lets through.
// Posted messages come first, then input, WM_PAINT and WM_TIMER; a flood of posted ones lets the others
// through.
EXPORTED_C BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last);
EXPORTED_C BOOL GetMessageA(MSG* message, HWND window, UINT first, UINT last);
EXPORTED_C BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
EXPORTED_C BOOL PeekMessageA(MSG* message, HWND window, UINT first, UINT last, UINT remove);

// Puts WM_CHAR right behind the key message that it belongs to.
EXPORTED_C BOOL TranslateMessage(const MSG* message);
EXPORTED_C LRESULT DispatchMessageW(const MSG* message);
EXPORTED_C LRESULT DispatchMessageA(const MSG* message);

// From any thread. Without a window: to the calling thread itself.
EXPORTED_C BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
EXPORTED_C BOOL PostMessageA(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// FALSE for a thread that never looked into its queue.
EXPORTED_C BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);
EXPORTED_C BOOL PostThreadMessageA(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);
EXPORTED_C void PostQuitMessage(int code);

// Calls the window's procedure and answers its result; from another thread, when that thread next looks into
// its queue.
EXPORTED_C LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Texts of WM_SETTEXT and WM_GETTEXT are UTF-8 here.
EXPORTED_C LRESULT SendMessageA(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// Time and mouse position of the message last taken from the queue. The position is two signed words.
EXPORTED_C LONG GetMessageTime();
EXPORTED_C DWORD GetMessagePos();

using HACCEL = struct PlatformAccelerators*;

// No program here has a table of accelerators, so the answer is 0: the message is still to be dispatched.
EXPORTED_C int TranslateAcceleratorW(HWND window, HACCEL table, const MSG* message);
