/*
 * Talks to the window manager over X connections of its own, apart from the program's. Requests go
 * out as client messages to the root window, and answers come back as property changes.
 * WaitForWindowManager uses such an answer as proof that earlier events are done, while
 * ForeignWindow plays another program and compares the times of user input.
 */
#include "app/journeys/harness/window_manager.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <cstring>

static void Ask(Display* display, Window window, const char* what, long value = 0) {
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, what, False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = value;
    // With these masks on the root window, the event reaches the client that manages windows. Data
    // fields beyond the first stay 0.
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureRedirectMask | SubstructureNotifyMask,
               &event);
}

// It works through its events in order, and answers a question about a window's frame by setting a property.
void WaitForWindowManager() {
    static Display* const display = XOpenDisplay(nullptr);
    const Window root = DefaultRootWindow(display);
    const Window window = XCreateSimpleWindow(display, root, 0, 0, 1, 1, 0, 0, 0);
    // Must come before the question, or the answer could arrive unnoticed and the wait below would
    // not end.
    XSelectInput(display, window, PropertyChangeMask);
    Ask(display, window, "_NET_REQUEST_FRAME_EXTENTS");
    XEvent event = {};
    XWindowEvent(display, window, PropertyChangeMask, &event);
    XDestroyWindow(display, window);
    XSync(display, True);
}

static Window WindowWithKeyboard(Display* display) {
    Window window = None;
    int revertsTo = 0;
    XGetInputFocus(display, &window, &revertsTo);
    return window;
}

static unsigned long ReadNumber(Display* display, Window window, const char* name) {
    Atom type = None;
    int bits = 0;
    unsigned long count = 0, rest = 0, number = 0;
    unsigned char* found = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, name, False), 0, 1, False, AnyPropertyType,
                       &type, &bits, &count, &rest, &found);
    // Xlib hands out 32-bit items as longs, so a whole unsigned long is copied. A missing property
    // leaves the number 0.
    if (count == 1 && bits == 32)
        std::memcpy(&number, found, sizeof number);
    XFree(found);
    return number;
}

ForeignWindow::ForeignWindow()
    : display_(XOpenDisplay(nullptr)),
      window_(XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 200, 100, 0, 0, 0)) {
    // Xlib may hold the request back until a call that needs a reply, such as the one in
    // HasKeyboard.
    XMapWindow(display_, window_);
}

ForeignWindow::~ForeignWindow() {
    // Closing the connection also destroys the window.
    XCloseDisplay(display_);
}

bool ForeignWindow::HasKeyboard() const {
    return WindowWithKeyboard(display_) == window_;
}

void ForeignWindow::LeaveWorkspace() {
    // Workspaces count from 0, so 1 is the second. The window goes first, then the user follows.
    Ask(display_, window_, "_NET_WM_DESKTOP", 1);
    Ask(display_, DefaultRootWindow(display_), "_NET_CURRENT_DESKTOP", 1);
    XSync(display_, False);
}

void ForeignWindow::TypeKey() {
    XSelectInput(display_, window_, PropertyChangeMask);
    // Appending nothing leaves the name as it is but still raises a property event, which carries
    // the server's time. That time stands for the key.
    XChangeProperty(display_, window_, XA_WM_NAME, XA_STRING, 8, PropModeAppend, nullptr, 0);
    XEvent event = {};
    XWindowEvent(display_, window_, PropertyChangeMask, &event);
    keyTime_ = event.xproperty.time;
}

bool ForeignWindow::IsLeftByRules() const {
    // Needs TypeKey before it. A window without the property reads as 0 and so does not count as
    // later.
    return ReadNumber(display_, WindowWithKeyboard(display_), "_NET_WM_USER_TIME") > keyTime_;
}
