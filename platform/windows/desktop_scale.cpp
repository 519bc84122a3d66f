/*
 * Answers two questions about the desktop, from the environment first and otherwise from the X
 * server: whether a display can be opened, and by what factor to enlarge things.
 */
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

// Missing text, text that isn't a number, zero and negative values all give `other`, because atof
// answers 0 for what it can't read.
static double PositiveOr(double other, const char* text) {
    const double number = text ? std::atof(text) : 0;
    return number > 0 ? number : other;
}

// Qt is told 96 at its start, so it can't be asked.
double GetDesktopScale() {
    constexpr double kPlainResolution = 96;
    if (const char* asked = std::getenv("QT_FONT_DPI"))
        return PositiveOr(kPlainResolution, asked) / kPlainResolution *
               PositiveOr(1, std::getenv("QT_SCALE_FACTOR"));
    return PositiveOr(kPlainResolution, x11::Resource("Xft", "dpi")) / kPlainResolution *
           x11::ScaleIn(x11::Settings());
}
