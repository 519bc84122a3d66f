/*
 * Answers measures and settings of the desktop from what Qt reports about the screens and the
 * application. Nothing is kept between calls, so a changed monitor shows in the next answer. Both
 * functions start the desktop first and answer 0 or FALSE when that fails.
 */
#include "platform/windows/system_values.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/drawing_object_private.h"

#include <QApplication>
#include <QScreen>

int GetSystemMetrics(int index) {
    if (!StartDesktop()) {
        return 0;
    }
    const QScreen* screen = QGuiApplication::primaryScreen();
    if (!screen) {
        return 0;
    }
    const QRect main = screen->geometry(), work = screen->availableGeometry(),
                all = screen->virtualGeometry();
    switch (index) {
    case SM_CXSCREEN:
        return main.width();
    case SM_CYSCREEN:
        return main.height();
    case SM_CXDOUBLECLK:
    case SM_CYDOUBLECLK:
        return 5;
    case SM_CXMAXTRACK:
        return all.width();
    case SM_CYMAXTRACK:
        return all.height();
    case SM_CXMAXIMIZED:
        return work.width();
    case SM_CYMAXIMIZED:
        return work.height();
    // The origin is negative when a monitor lies to the left of the main one or above it, so 0 is
    // not always the left edge of the desktop.
    case SM_XVIRTUALSCREEN:
        return all.x();
    case SM_YVIRTUALSCREEN:
        return all.y();
    case SM_CXVIRTUALSCREEN:
        return all.width();
    case SM_CYVIRTUALSCREEN:
        return all.height();
    case SM_CMONITORS:
        return static_cast<int>(QGuiApplication::screens().size());
    default:
        return 0;
    }
}

// The action decides what `value` has to point to: a UINT for the wheel, a RECT for the work area.
// Other actions answer FALSE and leave it untouched.
BOOL SystemParametersInfoW(UINT action, UINT, void* value, UINT) {
    if (!value || !StartDesktop()) {
        return FALSE;
    }
    if (action == SPI_GETWHEELSCROLLLINES) {
        *static_cast<UINT*>(value) = static_cast<UINT>(QApplication::wheelScrollLines());
        return TRUE;
    }
    if (action == SPI_GETWORKAREA) {
        *static_cast<RECT*>(value) = ToRecord(QGuiApplication::primaryScreen()->availableGeometry());
        return TRUE;
    }
    return FALSE;
}

BOOL SystemParametersInfoA(UINT action, UINT word, void* value, UINT change) {
    return SystemParametersInfoW(action, word, value, change);
}
