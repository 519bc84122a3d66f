// Private: what the messages of skinned windows set going.
#pragma once

#include "skin/surface/surface.h"

#include <utility>
#include <vector>

// Delivers a key to the elements of a window. True when one of them took it (key_routing.cpp).
bool RouteKey(const MSG& message, ZelObject surface);

// Draws what is open for painting (window_painting.cpp).
void PaintSurfaceWindow(ZelObject surface);

// Sends every surface window its pending paint at once.
void UpdateAllSurfaceWindows();

// The procedure of the engine's timer window while this library is started.
LRESULT TimerMessageHook(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// What the engine tells when an element gets or loses the mouse or the keys.
int FollowElementSlots(int slot, ZelObject element, int phase);

// What the pump shares with the manager of the surfaces.
struct SurfaceManagerInsides {
    // Copies: handlers may close any window.
    static std::vector<std::pair<HWND, ObjectRef>> Surfaces();
    static ZelObject Timer();
    static ZelObject TimerWindow();
    static void Clear();
};
