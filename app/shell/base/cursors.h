// The shape of the pointer.
#pragma once

#include "platform/windows/cursors.h"

// The program's own, beside the desktop's IDC_... Their pictures: resources/pictures.
constexpr int kCursorClosedHand = 131;
constexpr int kCursorOpenHand = 132;
constexpr int kCursorTurnReady = 136;
constexpr int kCursorTurnHeld = 137;
constexpr int kCursorTurnRight = 138;
constexpr int kCursorTurnRightUp = 139;
constexpr int kCursorTurnRightDown = 140;
constexpr int kCursorTurnLeft = 141;
constexpr int kCursorTurnLeftUp = 142;
constexpr int kCursorTurnLeftDown = 143;
constexpr int kCursorTurnDown = 144;
constexpr int kCursorTurnUp = 145;
constexpr int kCursorSwap = 146;
constexpr int kCursorOpenPair = 147;
constexpr int kCursorAddPoint = 148;
constexpr int kCursorNoPointHere = 149;
constexpr int kCursorPointCannotGo = 150;
constexpr int kCursorMovePoint = 151;

// The desktop's cursor of that number, else the program's.
HCURSOR LoadAppCursor(int id);
// With a window it also becomes the cursor of that window's class, and so stays when the pointer moves.
void SetAppCursor(int id, HWND window = nullptr);

// Shows the wait cursor for a scope, and the arrow after it.
class WaitCursor {
public:
    WaitCursor() { SetAppCursor(IDC_WAIT); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
    ~WaitCursor() { SetAppCursor(IDC_ARROW); }
};
