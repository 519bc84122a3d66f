// Private: where a popup menu stands. Everything is in pixels of the screen.
#pragma once

#include "platform/types.h"

struct MenuRoom {
    RECT monitor;
    SIZE menu;
    bool canScroll;
    bool isMirrored;
};

struct MenuPlace {
    POINT corner;
    int32_t height; // less than the menu's when it scrolls
    bool scrolls;
};

// The monitor with the point on it, else the main one.
RECT MonitorAt(POINT point);

// `flags`: kMenuCenteredAcross and the like.
MenuPlace PlaceContextMenu(const MenuRoom& room, POINT point, uint32_t flags);
// A menu that a click opens must not scroll below its title: the button is still down.
MenuPlace PlaceBelowTitle(const MenuRoom& room, const RECT& title, bool wasOpenedByClick);
MenuPlace PlaceBesideEntry(const MenuRoom& room, const RECT& entry);
