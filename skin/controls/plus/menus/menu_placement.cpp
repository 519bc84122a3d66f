/*
 * Works out where a popup menu stands on its monitor and how much height it gets. Each placing
 * function tries the preferred side of a point, title or entry, then the opposite side. When
 * neither has the height, a context menu starts at the monitor's top, and the others fall back on
 * PlaceTall or on scrolling beside the title's edge. Only MonitorAt asks the system; the other
 * results depend on the arguments alone.
 */
#include "skin/controls/plus/menus/menu_placement.h"

#include "platform/rects.h"
#include "platform/windows/monitors.h"
#include "platform/windows/system_values.h"
#include "skin/controls/plus/menus.h"

namespace {

constexpr int32_t kOverlap = 2; // of a submenu with its entry
constexpr int32_t kMargin = 2;  // above and below a submenu that scrolls

// What an entry leaves of the monitor on each side.
RECT FreeAround(const RECT& entry, const RECT& monitor) {
    return {entry.left - monitor.left, entry.top - monitor.top, monitor.right - entry.right,
            monitor.bottom - entry.bottom};
}

MenuPlace Whole(const MenuRoom& room, int32_t x, int32_t y) {
    return {{x, y}, room.menu.cy, false};
}

// For a submenu that fits neither below its entry nor above it.
MenuPlace PlaceTall(const MenuRoom& room, const RECT& entry, int32_t x) {
    const RECT& monitor = room.monitor;
    // It may reach past the entry's row, as x already puts it to one side. A menu of 790 beside an
    // entry at 750, on a monitor 800 high, stands at 800 - 790 = 10.
    if (room.menu.cy <= HeightOf(monitor)) {
        const bool isLow = room.isMirrored || entry.top - monitor.top > HeightOf(monitor) / 2;
        return Whole(room, x, isLow ? monitor.bottom - room.menu.cy : monitor.top);
    }
    if (!room.canScroll)
        return Whole(room, x, monitor.top);
    return {{x, monitor.top + kMargin}, HeightOf(monitor) - 2 * kMargin, true};
}

MenuPlace PlaceBelowMirroredTitle(const MenuRoom& room, const RECT& title) {
    const RECT free = FreeAround(title, room.monitor);
    const auto [width, height] = room.menu;
    const bool fitsLeft = free.left >= width;
    const int32_t x = fitsLeft ? title.right - width : title.left;
    if (free.bottom >= height)
        return Whole(room, x, title.bottom);
    if (free.top >= height)
        return Whole(room, x, title.top - height);
    // A menu this tall reaches past the title's row, so it goes beside the title instead of under
    // it.
    return PlaceTall(room, title, fitsLeft ? title.left - width : title.right);
}

} // namespace

RECT MonitorAt(POINT point) {
    MONITORINFO information = {};
    information.cbSize = sizeof(information);
    // A point on no monitor gives null, and the main screen, whose corner is at 0, 0, is used
    // instead.
    const HMONITOR monitor = MonitorFromPoint(point, MONITOR_DEFAULTTONULL);
    if (monitor && GetMonitorInfoW(monitor, &information))
        return information.rcMonitor;
    return {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
}

MenuPlace PlaceContextMenu(const MenuRoom& room, POINT point, uint32_t flags) {
    const RECT& monitor = room.monitor;
    const auto [width, height] = room.menu;
    int32_t x = point.x - (flags & kMenuCenteredAcross ? width / 2 : flags & kMenuRightAligned ? width : 0);
    // The left edge is applied last, so a menu wider than the monitor keeps its left part in
    // sight. At 1990 with a width of 200, a monitor that ends at 2000 gives 1800.
    x = std::max(std::min(x, monitor.right - width), monitor.left);

    const bool fitsBelow = point.y + height <= monitor.bottom, fitsAbove = point.y - height >= monitor.top;
    if (!fitsBelow && !fitsAbove) {
        const bool isTooTall = height > HeightOf(monitor);
        return {{x, monitor.top}, std::min(height, HeightOf(monitor)), isTooTall && room.canScroll};
    }
    if (flags & kMenuCenteredDown)
        return Whole(room, x, std::max(std::min(point.y - height / 2, monitor.bottom - height), monitor.top));
    // One side fits by now, and the choice lands on it: kMenuAbove is a preference that gives way
    // when there is no room above.
    const bool goesUp = flags & kMenuAbove ? fitsAbove : !fitsBelow;
    return Whole(room, x, goesUp ? point.y - height : point.y);
}

MenuPlace PlaceBelowTitle(const MenuRoom& room, const RECT& title, bool wasOpenedByClick) {
    if (room.isMirrored)
        return PlaceBelowMirroredTitle(room, title);
    const RECT& monitor = room.monitor;
    const RECT free = FreeAround(title, monitor);
    const auto [width, height] = room.menu;
    // Left edges line up unless the menu would pass the monitor's right edge and has room on the
    // left. A menu of 200 under a title from 1900 to 1960, on a monitor ending at 2000, starts at
    // 1960 - 200 = 1760.
    const bool startsAtTitle = monitor.right - title.left >= width || free.left < width;
    const int32_t x =
        startsAtTitle ? std::max(title.left, monitor.left) : std::min(title.right, monitor.right) - width;

    const int32_t below = title.bottom - kOverlap;
    if (free.bottom >= height)
        return Whole(room, x, below);
    if (free.top >= height)
        return Whole(room, x, title.top + kOverlap - height);
    if (!room.canScroll || wasOpenedByClick)
        return PlaceTall(room, title,
                         startsAtTitle && free.right >= width ? title.right : title.left - width);
    if (free.bottom >= free.top)
        return {{x, below}, monitor.bottom - below, true};
    return {{x, monitor.top}, free.top, true};
}

MenuPlace PlaceBesideEntry(const MenuRoom& room, const RECT& entry) {
    const RECT free = FreeAround(entry, room.monitor);
    const auto [width, height] = room.menu;
    const int32_t overlap = room.isMirrored ? 0 : kOverlap;
    // Right is preferred, or left when mirrored. With too little room on both sides it goes right.
    const bool goesLeft = free.left >= width && (room.isMirrored || free.right < width);
    const int32_t x = goesLeft ? entry.left + overlap - width : entry.right - overlap;
    if (free.bottom >= height)
        return Whole(room, x, entry.top);
    if (free.top >= height)
        return Whole(room, x, (room.isMirrored ? entry.bottom : entry.top + kOverlap) - height);
    return PlaceTall(room, entry, x);
}
