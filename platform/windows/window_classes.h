// Window classes: what the windows of one name have in common. The forms ending in A take names in UTF-8.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
using ATOM = WORD;
using HINSTANCE = HMODULE;

constexpr UINT CS_VREDRAW = 0x0001; // a new height opens the whole window for painting
constexpr UINT CS_HREDRAW = 0x0002;
constexpr UINT CS_DBLCLKS = 0x0008; // a second click arrives as a double click
constexpr UINT CS_OWNDC = 0x0020;   // GetDC answers the same context for the window's whole life

// The background brush may be the index of a system colour plus 1; without one nothing is erased.
struct WNDCLASSW {
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra, cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;
    const WCHAR* lpszMenuName;
    const WCHAR* lpszClassName;
};

struct WNDCLASSA {
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra, cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;
    const char* lpszMenuName;
    const char* lpszClassName;
};

struct WNDCLASSEXW {
    UINT cbSize;
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra, cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;
    const WCHAR* lpszMenuName;
    const WCHAR* lpszClassName;
    HICON hIconSm;
};

struct WNDCLASSEXA {
    UINT cbSize;
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra, cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;
    const char* lpszMenuName;
    const char* lpszClassName;
    HICON hIconSm;
};

constexpr int GCL_HBRBACKGROUND = -10;
constexpr int GCL_HCURSOR = -12;
constexpr int GCL_HICON = -14;
constexpr int GCL_STYLE = -26;

// 0 when the name is taken. Names do not depend on the case of ASCII letters.
EXPORTED_C ATOM RegisterClassW(const WNDCLASSW* record);
EXPORTED_C ATOM RegisterClassA(const WNDCLASSA* record);
EXPORTED_C ATOM RegisterClassExW(const WNDCLASSEXW* record);
EXPORTED_C ATOM RegisterClassExA(const WNDCLASSEXA* record);
// FALSE for an unknown name, and while a window of the class lives.
EXPORTED_C BOOL UnregisterClassW(const WCHAR* name, HINSTANCE module);
EXPORTED_C BOOL UnregisterClassA(const char* name, HINSTANCE module);
EXPORTED_C BOOL GetClassInfoW(HINSTANCE module, const WCHAR* name, WNDCLASSW* record);
EXPORTED_C BOOL GetClassInfoA(HINSTANCE module, const char* name, WNDCLASSA* record);

// Changes the class of the window, and so all its windows. Answers the value before.
EXPORTED_C intptr_t SetClassLongW(HWND window, int index, intptr_t value);
EXPORTED_C intptr_t SetClassLongA(HWND window, int index, intptr_t value);
EXPORTED_C intptr_t GetClassLongW(HWND window, int index);
EXPORTED_C intptr_t GetClassLongA(HWND window, int index);
