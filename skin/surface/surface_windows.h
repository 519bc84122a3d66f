// Private: the native windows of surfaces.
#pragma once

#include "skin/surface/surface.h"

struct WindowPlace {
    int32_t x, y, width, height;
};

// What a window of each kind is made of. `tipText` is the string of a plain tip. Null on failure.
HWND CreateSurfaceWindow(HWND parent, const WindowPlace& place, uint32_t kind, ZelObject tipText,
                         bool isShown, bool hasWideNames);

// Enables the window that a modal one had disabled. False when the window is not modal.
bool ReleaseModalOwner(HWND window);

// Forgets the window classes.
void UnregisterSurfaceWindows();

// The window procedure of plain tips (tip_window.cpp), and the font that they are written in.
LRESULT TipWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// Elements named "close", "ok", "cancel", "yes" and "no" close the window, "drag" moves it and "resize"
// changes its size (caption_actions.cpp).
void BindCaptionActions(ZelObject root, HWND window);
