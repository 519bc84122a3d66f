// Private: which window the mouse talks to.
#pragma once

#include "platform/windows/messages.h"

#include <optional>

struct Window;

struct MouseRecord {
    UINT message; // as for a client area; a second click arrives as a press with `second` set
    POINT point;  // on the screen
    WPARAM held;  // MK_...
    bool alt = false;
    bool second = false;
    int wheel = 0;
    HWND topLevel = nullptr; // where Qt saw it
    DWORD time = 0;
};

// The message that the record becomes now. None when no window takes it.
std::optional<MSG> ResolveMouse(const MouseRecord& record);
// Notes that the mouse is over the window. A message when the one before asked to be told that it left;
// going from the client area to the caption or a border is leaving too.
std::optional<MSG> MovePointerTo(HWND window, bool isInClientArea);
// What comes before a mouse message: the click activates its window, the window sets the cursor.
void PrepareMouseMessage(const MSG& message);

HWND WindowUnderPointer();
POINT LastMousePoint();
void SetLastMousePoint(POINT point);

// Also when the window is hidden, destroyed or loses the desktop's attention.
void GiveUpCapture(const Window& window);
// Asks the desktop again for a capture that it could not grant before the window had appeared.
void EnsureCapture();
