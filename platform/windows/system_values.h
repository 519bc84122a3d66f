// Measures and settings of the desktop.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr int SM_CXSCREEN = 0; // main monitor
constexpr int SM_CYSCREEN = 1;
constexpr int SM_CXDOUBLECLK = 36; // how far from the first click a second one counts
constexpr int SM_CYDOUBLECLK = 37;
constexpr int SM_CXMAXTRACK = 59; // largest size of a window
constexpr int SM_CYMAXTRACK = 60;
constexpr int SM_CXMAXIMIZED = 61; // size of a maximised window on the main monitor
constexpr int SM_CYMAXIMIZED = 62;
constexpr int SM_XVIRTUALSCREEN = 76; // all monitors together
constexpr int SM_YVIRTUALSCREEN = 77;
constexpr int SM_CXVIRTUALSCREEN = 78;
constexpr int SM_CYVIRTUALSCREEN = 79;
constexpr int SM_CMONITORS = 80;

// 0 for an unknown index.
EXPORTED_C int GetSystemMetrics(int index);

constexpr UINT SPI_GETWORKAREA = 0x0030;         // RECT of the main monitor without the desktop's bars
constexpr UINT SPI_GETWHEELSCROLLLINES = 0x0068; // UINT: lines a notch, 0xFFFFFFFF for one page

EXPORTED_C BOOL SystemParametersInfoW(UINT action, UINT word, void* value, UINT change);
EXPORTED_C BOOL SystemParametersInfoA(UINT action, UINT word, void* value, UINT change);
