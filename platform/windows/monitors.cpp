/*
 * Answers which monitor a point or a window is on, and how large it is, from the screens that Qt
 * lists at the moment of the call. A handle is the QScreen pointer under another type, and is
 * compared with that list, not followed. Both lookups end in one search for the nearest screen;
 * the flag then decides what a point outside all screens gets.
 */
#include "platform/windows/monitors.h"
#include "platform/drawing/desktop.h"
#include "platform/windows/window_private.h"

#include <QGuiApplication>
#include <QScreen>

static QList<QScreen*> Screens() {
    return StartDesktop() ? QGuiApplication::screens() : QList<QScreen*>();
}

static HMONITOR ToHandle(QScreen* screen) {
    return reinterpret_cast<HMONITOR>(screen);
}

static int Distance(const QRect& area, const QPoint& point) {
    // The last pixel of a QRect is inside it: a screen 1920 wide from 0 ends at 1919, so 1919 has
    // distance 0 and 1920 has distance 1.
    const QPoint nearest(std::clamp(point.x(), area.left(), area.right()),
                         std::clamp(point.y(), area.top(), area.bottom()));
    return (nearest - point).manhattanLength();
}

static HMONITOR Find(const QPoint& point, DWORD otherwise) {
    const QList<QScreen*> screens = Screens();
    const auto nearest =
        std::min_element(screens.begin(), screens.end(), [&](const QScreen* a, const QScreen* b) {
            return Distance(a->geometry(), point) < Distance(b->geometry(), point);
        });
    if (nearest == screens.end()) {
        return nullptr;
    }
    if (otherwise == MONITOR_DEFAULTTONEAREST || (*nearest)->geometry().contains(point)) {
        return ToHandle(*nearest);
    }
    return otherwise == MONITOR_DEFAULTTOPRIMARY ? ToHandle(QGuiApplication::primaryScreen()) : nullptr;
}

HMONITOR MonitorFromPoint(POINT point, DWORD otherwise) {
    return Find(QPoint(point.x, point.y), otherwise);
}

HMONITOR MonitorFromWindow(HWND handle, DWORD otherwise) {
    const auto window = FindWindowRecord(handle);
    if (!window) {
        // An unknown window has no place to search from, so even MONITOR_DEFAULTTONEAREST gets the
        // monitor at the origin, or else the main one.
        return otherwise == MONITOR_DEFAULTTONULL ? nullptr : Find({0, 0}, MONITOR_DEFAULTTOPRIMARY);
    }
    return Find(QRect(OriginOnScreen(*window), window->place.size()).center(), otherwise);
}

BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* information) {
    for (const QScreen* screen : Screens()) {
        // The handle of a screen that is gone matches nothing and ends in FALSE, as null
        // information does.
        if (information && reinterpret_cast<HMONITOR>(const_cast<QScreen*>(screen)) == monitor) {
            information->rcMonitor = ToRecord(screen->geometry());
            information->rcWork = ToRecord(screen->availableGeometry());
            information->dwFlags = screen == QGuiApplication::primaryScreen() ? MONITORINFOF_PRIMARY : 0;
            return TRUE;
        }
    }
    return FALSE;
}

BOOL GetMonitorInfoA(HMONITOR monitor, MONITORINFO* information) {
    return GetMonitorInfoW(monitor, information);
}
