// Words, handles and plain records that the services of the platform share.
#pragma once

#include <cstddef>
#include <cstdint>

using BOOL = int32_t;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using WCHAR = char16_t;

// Values that can carry an address or a handle.
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

using HANDLE = void*;
using HMODULE = void*;
using HWND = struct PlatformWindow*;
using HDC = struct PlatformDeviceContext*;
using HGDIOBJ = struct PlatformDrawingObject*;
using HBITMAP = HGDIOBJ;
using HBRUSH = HGDIOBJ;
using HPEN = HGDIOBJ;
using HFONT = HGDIOBJ;
using HRGN = HGDIOBJ;
using HPALETTE = HGDIOBJ;
using HCURSOR = struct PlatformCursor*;
using HICON = HCURSOR;
using HMENU = struct PlatformMenu*;

// A counted reference to the path of a file or folder, made by the portability layer.
struct ZelFSRef;

// Red in the low byte.
using COLORREF = uint32_t;

constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;
constexpr int MAX_PATH = 260;

struct POINT {
    LONG x, y;
};

struct SIZE {
    LONG cx, cy;
};

// Right and bottom lie outside.
struct RECT {
    LONG left, top, right, bottom;
};
