#include "platform/windows/desktop_scale.h"

#include "platform/drawing/x_server.h"

#include <X11/Xlib.h>
#include <cstdlib>

BOOL HasDisplay() {
    if (std::getenv("QT_QPA_PLATFORM"))
        return TRUE;
    Display* display = XOpenDisplay(nullptr);
    if (display)
        XCloseDisplay(display);
    return display != nullptr;
}

// Qt is told 96 at its start, so it can't be asked.
double GetDesktopScale() {
    constexpr double kPlainResolution = 96;
    const char* asked = std::getenv("QT_FONT_DPI");
    const char* text = asked ? asked : x11::Resource("Xft", "dpi");
    const double resolution = text ? std::atof(text) : 0;
    return (resolution > 0 ? resolution / kPlainResolution : 1) * (asked ? 1 : x11::ScaleIn(x11::Settings()));
}
