#include "app/journeys/harness/window_manager.h"

#include <X11/Xlib.h>

// It works through its events in order, and answers a question about a window's frame by setting a property.
void WaitForWindowManager() {
    static Display* const display = XOpenDisplay(nullptr);
    const Window root = DefaultRootWindow(display);
    const Window window = XCreateSimpleWindow(display, root, 0, 0, 1, 1, 0, 0, 0);
    XSelectInput(display, window, PropertyChangeMask);
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "_NET_REQUEST_FRAME_EXTENTS", False);
    event.xclient.format = 32;
    XSendEvent(display, root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XWindowEvent(display, window, PropertyChangeMask, &event);
    XDestroyWindow(display, window);
    XSync(display, True);
}
