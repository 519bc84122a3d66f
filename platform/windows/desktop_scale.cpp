#include "platform/windows/desktop_scale.h"

#include "platform/drawing/desktop.h"

#include <QGuiApplication>

#include <X11/Xlib.h>
#include <cstdlib>

// Qt is told 96 at its start, so it can't be asked.
static const char* FontResolution() {
    if (const char* asked = std::getenv("QT_FONT_DPI"))
        return asked;
    const auto* x11 =
        StartDesktop() ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 && x11->display() ? XGetDefault(x11->display(), "Xft", "dpi") : nullptr;
}

BOOL HasDisplay() {
    if (std::getenv("QT_QPA_PLATFORM"))
        return TRUE;
    Display* display = XOpenDisplay(nullptr);
    if (display)
        XCloseDisplay(display);
    return display != nullptr;
}

double GetDesktopScale() {
    constexpr double kPlainResolution = 96;
    const char* text = FontResolution();
    const double resolution = text ? std::atof(text) : 0;
    return resolution > 0 ? resolution / kPlainResolution : 1;
}
