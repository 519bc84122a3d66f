// Painting windows. A window keeps its picture: what is drawn at any time stays until it is drawn over. The
// open area of a window is what WM_PAINT is asked to draw.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

struct PAINTSTRUCT {
    HDC hdc;
    BOOL fErase; // the background is still to be drawn
    RECT rcPaint;
    BOOL fRestore, fIncUpdate;
    BYTE rgbReserved[32];
};

// Opens a rectangle, or all, for painting; areas add up.
EXPORTED_C BOOL InvalidateRect(HWND window, const RECT* rectangle, BOOL erase);
EXPORTED_C BOOL InvalidateRgn(HWND window, HRGN region, BOOL erase);
EXPORTED_C BOOL ValidateRect(HWND window, const RECT* rectangle);
EXPORTED_C BOOL ValidateRgn(HWND window, HRGN region);
// Sends WM_PAINT at once when an area is open, and shows it.
EXPORTED_C BOOL UpdateWindow(HWND window);

constexpr UINT RDW_INVALIDATE = 0x0001;
constexpr UINT RDW_ERASE = 0x0004;
constexpr UINT RDW_VALIDATE = 0x0008;
constexpr UINT RDW_ALLCHILDREN = 0x0080;
constexpr UINT RDW_UPDATENOW = 0x0100;
EXPORTED_C BOOL RedrawWindow(HWND window, const RECT* rectangle, HRGN region, UINT flags);

// Bounds or copy of the open area, in client coordinates. FALSE or NULLREGION when none is open.
EXPORTED_C BOOL GetUpdateRect(HWND window, RECT* rectangle, BOOL erase);
EXPORTED_C int GetUpdateRgn(HWND window, HRGN region, BOOL erase);

// Erases the background and answers a context clipped to the open area, which is closed from then on.
EXPORTED_C HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
EXPORTED_C BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// Contexts on the window's picture, without its children. 0: the screen, to read from and to measure with.
EXPORTED_C HDC GetDC(HWND window);
EXPORTED_C HDC GetWindowDC(HWND window);
EXPORTED_C int ReleaseDC(HWND window, HDC context);
EXPORTED_C HWND WindowFromDC(HDC context);

constexpr UINT SW_SCROLLCHILDREN = 0x0001;
constexpr UINT SW_INVALIDATE = 0x0002;
constexpr UINT SW_ERASE = 0x0004;

// Moves the pixels of a rectangle (0: all) within the clip; what comes free is answered, and opened for
// painting on request. Answers the kind of the region that came free.
EXPORTED_C int ScrollWindowEx(HWND window, int x, int y, const RECT* scrolled, const RECT* clip, HRGN freed,
                              RECT* freedBounds, UINT flags);
