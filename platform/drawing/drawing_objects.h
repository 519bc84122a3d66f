// Pens, brushes, the stock objects, and the colours of the desktop.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>((red & 255) | (green & 255) << 8 | (blue & 255) << 16);
}
constexpr BYTE GetRValue(COLORREF colour) {
    return static_cast<BYTE>(colour);
}
constexpr BYTE GetGValue(COLORREF colour) {
    return static_cast<BYTE>(colour >> 8);
}
constexpr BYTE GetBValue(COLORREF colour) {
    return static_cast<BYTE>(colour >> 16);
}
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;

constexpr int WHITE_BRUSH = 0;
constexpr int LTGRAY_BRUSH = 1;
constexpr int GRAY_BRUSH = 2;
constexpr int DKGRAY_BRUSH = 3;
constexpr int BLACK_BRUSH = 4;
constexpr int NULL_BRUSH = 5;
constexpr int WHITE_PEN = 6;
constexpr int BLACK_PEN = 7;
constexpr int NULL_PEN = 8;
constexpr int OEM_FIXED_FONT = 10;
constexpr int ANSI_FIXED_FONT = 11;
constexpr int ANSI_VAR_FONT = 12;
constexpr int SYSTEM_FONT = 13;
constexpr int DEVICE_DEFAULT_FONT = 14;
constexpr int DEFAULT_PALETTE = 15;
constexpr int SYSTEM_FIXED_FONT = 16;
constexpr int DEFAULT_GUI_FONT = 17;

constexpr int PS_SOLID = 0;
constexpr int PS_DASH = 1;
constexpr int PS_DOT = 2;
constexpr int PS_DASHDOT = 3;
constexpr int PS_DASHDOTDOT = 4;
constexpr int PS_NULL = 5;
constexpr int PS_INSIDEFRAME = 6;

constexpr int COLOR_BACKGROUND = 1;
constexpr int COLOR_WINDOW = 5;
constexpr int COLOR_WINDOWTEXT = 8;
constexpr int COLOR_INACTIVEBORDER = 11;
constexpr int COLOR_HIGHLIGHT = 13;
constexpr int COLOR_HIGHLIGHTTEXT = 14;
constexpr int COLOR_BTNFACE = 15;
constexpr int COLOR_GRAYTEXT = 17;

// Stock objects are never freed; DeleteObject leaves them alone.
EXPORTED_C HGDIOBJ GetStockObject(int index);
// Frees a pen, brush, font, bitmap, region or palette. What a context still holds keeps serving that context.
EXPORTED_C BOOL DeleteObject(HGDIOBJ object);
// The record of a bitmap (BITMAP) or font (LOGFONTW). Answers its size, also without a buffer; 0 for others.
EXPORTED_C int GetObjectW(HGDIOBJ object, int size, void* record);
EXPORTED_C int GetObjectA(HGDIOBJ object, int size, void* record);

// A dotted or dashed pen is one pixel wide; a wider one is solid.
EXPORTED_C HPEN CreatePen(int style, int width, COLORREF colour);
EXPORTED_C HBRUSH CreateSolidBrush(COLORREF colour);
EXPORTED_C HBRUSH CreatePatternBrush(HBITMAP pattern);

EXPORTED_C COLORREF GetSysColor(int index);
// Belongs to the system: not to be freed. Every call that takes a brush also takes a colour's index plus 1.
EXPORTED_C HBRUSH GetSysColorBrush(int index);
