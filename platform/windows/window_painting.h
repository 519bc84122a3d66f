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
// Sends WM_PAINT at once to the window and its children, where an area is open, and shows what was drawn.
EXPORTED_C BOOL UpdateWindow(HWND window);

// A copy of the open area, in client coordinates; answers its kind. `erase` also erases its background.
EXPORTED_C int GetUpdateRgn(HWND window, HRGN region, BOOL erase);

// Erases the background and answers a context clipped to the open area, which is closed from then on.
EXPORTED_C HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
EXPORTED_C BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// Contexts on the window's picture, without its children. 0: one without pixels, to measure with.
EXPORTED_C HDC GetDC(HWND window);
EXPORTED_C HDC GetWindowDC(HWND window);
EXPORTED_C int ReleaseDC(HWND window, HDC context);

constexpr UINT SW_INVALIDATE = 0x0002;
constexpr UINT SW_ERASE = 0x0004;

// Moves the pixels of a rectangle (0: all) within the clip; what comes free is answered, and opened for
// painting on request. Answers the kind of the region that came free.
EXPORTED_C int ScrollWindowEx(HWND window, int x, int y, const RECT* scrolled, const RECT* clip, HRGN freed,
                              RECT* freedBounds, UINT flags);
