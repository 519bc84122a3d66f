// The mouse pointer: its shape and its place. Cursors live as long as the program.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// The desktop's own cursors.
constexpr int IDC_ARROW = 32512;
constexpr int IDC_IBEAM = 32513;
constexpr int IDC_WAIT = 32514;
constexpr int IDC_CROSS = 32515;
constexpr int IDC_SIZENWSE = 32642;
constexpr int IDC_SIZENESW = 32643;
constexpr int IDC_SIZEWE = 32644;
constexpr int IDC_SIZENS = 32645;
constexpr int IDC_SIZEALL = 32646;
constexpr int IDC_NO = 32648;
constexpr int IDC_HAND = 32649;

// Without a module: one of the desktop's, 0 for an unknown number. With any module: the program's own, from
// UI/Cursors/<number>.png in the program folder, whose text "HotSpot" holds "x,y". A desktop with a large
// scale gets <number>-large.png.
EXPORTED_C HCURSOR LoadCursorW(HMODULE module, int number);
EXPORTED_C HCURSOR LoadCursorA(HMODULE module, int number);
// The program's own icons, from UI/Icons/<number>.png.
EXPORTED_C HICON LoadIconW(HMODULE module, int number);

// The shape until the mouse moves over a window that sets another; 0 hides the pointer. Answers the one
// before.
EXPORTED_C HCURSOR SetCursor(HCURSOR cursor);

// On the screen, now.
EXPORTED_C BOOL GetCursorPos(POINT* point);
