// Private: where popups and tips come up. Rectangles are on the screen.
#pragma once

#include "skin/surface/surface_windows.h"

// Bits of a popup's placement. Below the anchor when none of the first two is set.
constexpr uint32_t kPlaceRight = 0x2;   // at its right edge
constexpr uint32_t kPlaceOver = 0x4;    // from its top on
constexpr uint32_t kPlaceInWidth = 0x8; // moved to where the screen has room
constexpr uint32_t kPlaceInHeight = 0x10;
constexpr uint32_t kPlaceCutToScreen = 0x20;

RECT OnScreen(HWND parent, ZelObject element);
// Of the monitor that the anchor is on, or nearest to.
RECT WorkAreaAround(const RECT& anchor);
void PlacePopup(const RECT& anchor, const RECT& area, uint32_t placement, WindowPlace* place);

// Below the mouse and the anchor, else above them. Beside an upright bar, where it would cover the next
// button.
WindowPlace PlaceNearCursor(HWND parent, ZelObject anchor, const RECT& bounds, SIZE size);

// Of the monitor under the mouse; the main one when the mouse is on none.
RECT MonitorBounds();
RECT MonitorWorkArea();
