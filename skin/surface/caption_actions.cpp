// What a dialog's layout gets for free: elements that close, move and resize the window by their names.
#include "platform/windows/cursors.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/surface_windows.h"

namespace {

// State of one drag. `last` is the mouse position, in screen coordinates, up to which the window
// has already followed; client coordinates would shift along with the moving window.
struct Drag {
    bool isActive = false;
    POINT last = {};
};

intptr_t CloseWindow(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    const auto window = reinterpret_cast<HWND>(user);
    // The owner is released first, while the handle still names a window. Without a window a click
    // does nothing.
    if (code == kNotifyClick && window) {
        ReleaseModalOwner(window);
        DestroyWindow(window);
    }
    return 0;
}

// `change` gets the window's rectangle and how far the mouse has come.
template <class Change>
void FollowMouse(Drag& drag, ZelObject element, uint32_t code, HWND window, Change change) {
    // Input notifications are numbered upwards from kNotifyInput, so the difference is the Input
    // itself. Lower codes must leave here, because the unsigned subtraction would wrap.
    if (code <= kNotifyInput)
        return;
    switch (static_cast<Input>(code - kNotifyInput)) {
    case Input::kLeftDown:
        drag.isActive = window != nullptr;
        if (window) {
            GetCursorPos(&drag.last);
            // With the capture, moves keep coming to this element when the mouse outruns it or
            // leaves the window.
            Zel0SetGValue(kSlotCapture, element);
        }
        break;
    case Input::kMove: {
        POINT now;
        if (!drag.isActive || !GetCursorPos(&now) || (now.x == drag.last.x && now.y == drag.last.y))
            break;
        RECT place = {};
        GetWindowRect(window, &place);
        // For a window from 100 to 400 and a mouse going from 50 to 57, dx is 7: moving gives 107
        // to 407, resizing 100 to 407.
        change(place, now.x - drag.last.x, now.y - drag.last.y);
        MoveWindow(window, place.left, place.top, place.right - place.left, place.bottom - place.top, TRUE);
        drag.last = now;
        break;
    }
    case Input::kLeftUp:
    case Input::kDeactivated:
        // Release and deactivation may both come for one drag; the cleared flag makes the second
        // do nothing. A capture that another element holds by now is left alone.
        if (std::exchange(drag.isActive, false) && Zel0GetGValue(kSlotCapture) == element)
            Zel0SetGValue(kSlotCapture, nullptr);
        break;
    default:
        break;
    }
}

intptr_t MoveWithMouse(ZelObject element, uint32_t code, intptr_t, intptr_t user) {
    static Drag drag;
    FollowMouse(drag, element, code, reinterpret_cast<HWND>(user), [](RECT& place, int dx, int dy) {
        place = {place.left + dx, place.top + dy, place.right + dx, place.bottom + dy};
    });
    return 0;
}

intptr_t ResizeWithMouse(ZelObject element, uint32_t code, intptr_t, intptr_t user) {
    static Drag drag;
    FollowMouse(drag, element, code, reinterpret_cast<HWND>(user), [](RECT& place, int dx, int dy) {
        place.right += dx;
        place.bottom += dy;
    });
    return 0;
}

} // namespace

void BindCaptionActions(ZelObject root, HWND window) {
    // Handlers get the window back as their `user`. The five closing names share one handler, so
    // nothing records which of them was clicked.
    const auto user = reinterpret_cast<intptr_t>(window);
    const HandlerBinding bindings[] = {{"close", CloseWindow, user},     {"ok", CloseWindow, user},
                                       {"cancel", CloseWindow, user},    {"yes", CloseWindow, user},
                                       {"no", CloseWindow, user},        {"drag", MoveWithMouse, user},
                                       {"resize", ResizeWithMouse, user}};
    Send(root, kContainerBindHandlers, std::size(bindings), bindings);
}
