#include "skin/surface/popup_placement.h"

#include "platform/rects.h"
#include "platform/windows/cursors.h"
#include "platform/windows/monitors.h"
#include "platform/windows/system_values.h"
#include "platform/windows/window_placement.h"

#include <algorithm>

RECT OnScreen(HWND parent, ZelObject element) {
    POINT at = {};
    SIZE size = {};
    Send(element, kElementGetSurfacePosition, 0, &at);
    Send(element, kGetSize, 0, &size);
    MapWindowPoints(parent, nullptr, &at, 1);
    return {at.x, at.y, at.x + size.cx, at.y + size.cy};
}

namespace {

// Moves a popup back by its size when it reaches over the end, or else as far as there is room.
LONG Fitted(LONG start, LONG length, LONG first, LONG end, LONG turned) {
    if (start + length <= end)
        return start;
    return turned >= first ? turned : std::max(end - length, first);
}

// The bar that the element stands in with others above and below it, or an empty rectangle.
RECT UprightBarAround(HWND parent, ZelObject element, int windowWidth) {
    while ((element = Send(element, kElementGetParent))) {
        const RECT bar = OnScreen(parent, element);
        if (!Send(element, kContainerIsHorizontal) &&
            2 * WidthOf(bar) < std::min<int>(HeightOf(bar), windowWidth))
            return bar;
    }
    return {};
}

MONITORINFO MonitorUnderCursor() {
    POINT cursor = {};
    GetCursorPos(&cursor);
    MONITORINFO information = {};
    information.cbSize = sizeof(information);
    const HMONITOR monitor = MonitorFromPoint(cursor, MONITOR_DEFAULTTONULL);
    if (!monitor || !GetMonitorInfoW(monitor, &information))
        information.cbSize = 0;
    return information;
}

} // namespace

RECT WorkAreaAround(const RECT& anchor) {
    MONITORINFO information = {};
    information.cbSize = sizeof(information);
    const POINT middle = {(anchor.left + anchor.right) / 2, (anchor.top + anchor.bottom) / 2};
    GetMonitorInfoW(MonitorFromPoint(middle, MONITOR_DEFAULTTONEAREST), &information);
    return information.rcWork;
}

void PlacePopup(const RECT& at, const RECT& area, uint32_t placement, WindowPlace* place) {
    const bool isOver = placement & kPlaceOver;
    place->x = placement & kPlaceRight ? at.right : at.left;
    place->y = isOver ? at.top : at.bottom;
    if (placement & kPlaceCutToScreen) {
        place->width = std::min<int>(place->width, area.right - area.left);
        place->height = std::min<int>(place->height, area.bottom - area.top);
    }
    if (placement & kPlaceInWidth)
        place->x = std::max<LONG>(std::min<LONG>(place->x, area.right - place->width), area.left);
    if (placement & kPlaceInHeight)
        place->y = Fitted(place->y, place->height, area.top, area.bottom,
                          (isOver ? at.bottom : at.top) - place->height);
}

WindowPlace PlaceNearCursor(HWND parent, ZelObject anchor, const RECT& bounds, SIZE size) {
    constexpr int kBelowCursor = 20;
    POINT cursor = {};
    GetCursorPos(&cursor);
    const RECT at = OnScreen(parent, anchor);
    RECT client = {};
    GetClientRect(parent, &client);
    MapWindowPoints(parent, nullptr, reinterpret_cast<POINT*>(&client), 2);

    const RECT bar = UprightBarAround(parent, anchor, WidthOf(client));
    const bool fitsLeft = bar.left - size.cx >= bounds.left;
    if (WidthOf(bar) > 0 && (fitsLeft || bar.right + size.cx <= bounds.right)) {
        const int32_t y = std::min((at.top + at.bottom - size.cy) / 2, bounds.bottom - size.cy);
        return {fitsLeft ? bar.left - size.cx : bar.right, std::max(y, bounds.top), size.cx, size.cy};
    }

    int32_t x = cursor.x;
    if (x + size.cx > bounds.right)
        x = std::max(bounds.right - size.cx, bounds.left);
    int32_t y = std::max(std::min(at.bottom, client.bottom), cursor.y + kBelowCursor);
    if (y + size.cy > bounds.bottom)
        y = std::max(at.top, client.top) - size.cy;
    return {x, y, size.cx, size.cy};
}

RECT MonitorBounds() {
    const MONITORINFO monitor = MonitorUnderCursor();
    return monitor.cbSize ? monitor.rcMonitor
                          : RECT{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
}

RECT MonitorWorkArea() {
    return MonitorUnderCursor().rcWork;
}
