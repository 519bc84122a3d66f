// What windows do by themselves.
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/system/text.h"
#include "platform/windows/activation.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/messages.h"
#include "platform/windows/system_moves.h"
#include "platform/windows/update_regions.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"
#include "platform/windows/windows.h"

#include <QWidget>

// Draws nothing of its own, but BeginPaint erases the background and closes the open area. Without
// that the same area would stay open and be asked for again.
static LRESULT Paint(HWND handle) {
    PAINTSTRUCT paint;
    BeginPaint(handle, &paint);
    EndPaint(handle, &paint);
    return 0;
}

// Answers 1 when the background was drawn, and 0 when the class has no brush, which leaves the
// erasing to whoever paints.
static LRESULT EraseBackground(const Window& window, HDC context) {
    if (!window.windowClass->background) {
        return 0;
    }
    const RECT all = {0, 0, window.place.width(), window.place.height()};
    FillRect(context, &all, window.windowClass->background);
    return 1;
}

// The parent decides first; then the class does, or the edge that the mouse is on.
static LRESULT ChooseCursor(const Window& window, WPARAM wParam, LPARAM lParam) {
    // Each parent that ends up here asks its own parent first, so the request climbs to the
    // top-level window before anyone decides. The first to answer TRUE ends it.
    if (!window.IsTopLevel() && window.parent && Call(*window.parent, WM_SETCURSOR, wParam, lParam)) {
        return TRUE;
    }
    // The low word holds the hit code that WM_NCHITTEST gave.
    const int part = GET_X_LPARAM(lParam);
    int shape = 0;
    switch (part) {
    case HTLEFT:
    case HTRIGHT:
        shape = IDC_SIZEWE;
        break;
    case HTTOP:
    case HTBOTTOM:
        shape = IDC_SIZENS;
        break;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT:
        shape = IDC_SIZENWSE;
        break;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT:
        shape = IDC_SIZENESW;
        break;
    case HTCLIENT: {
        // wParam names the window under the mouse. A parent asked on behalf of its child finds
        // that it isn't that window and answers FALSE, so the child's class cursor is used and not
        // the parent's.
        const auto under = FindWindowRecord(reinterpret_cast<HWND>(wParam));
        if (under.get() != &window || !window.windowClass->cursor) {
            return FALSE;
        }
        SetCursor(window.windowClass->cursor);
        return TRUE;
    }
    default:
        shape = IDC_ARROW;
    }
    SetCursor(LoadCursorW(nullptr, shape));
    return TRUE;
}

// Knows only inside and outside; a window with a caption or edges has to answer those codes
// itself. An origin of 100 and a width of 100 take in x from 100 to 199.
static LRESULT HitTest(const Window& window, LPARAM point) {
    const QRect area(OriginOnScreen(window), window.place.size());
    return area.contains(GET_X_LPARAM(point), GET_Y_LPARAM(point)) ? HTCLIENT : HTNOWHERE;
}

static LRESULT SystemCommand(const Window& window, WPARAM command) {
    // The low four bits are not part of the command, so 0xF032 counts as 0xF030.
    switch (command & 0xFFF0) {
    case SC_MINIMIZE:
        ShowWindow(window.handle, SW_MINIMIZE);
        break;
    case SC_MAXIMIZE:
        ShowWindow(window.handle, SW_MAXIMIZE);
        break;
    case SC_RESTORE:
        ShowWindow(window.handle, SW_RESTORE);
        break;
    case SC_CLOSE:
        // Sent as a message, so that the window's own procedure can ask the user or refuse before
        // anything is destroyed.
        Call(window, WM_CLOSE, 0, 0);
        break;
    }
    return 0;
}

static LRESULT GetText(const Window& window, size_t capacity, WCHAR* text) {
    if (!text || !capacity) {
        return 0;
    }
    CopyText(text, capacity, window.text);
    // Counted in the buffer after copying, so a text that had to be shortened answers its
    // shortened length.
    return lstrlenW(text);
}

LRESULT DefWindowProcW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto window = FindWindowRecord(handle);
    // A handle without a record or a class gets 0 for every message.
    if (!window || !window->windowClass) {
        return 0;
    }
    switch (message) {
    case WM_CLOSE:
        DestroyWindow(handle);
        return 0;
    case WM_PAINT:
        return Paint(handle);
    case WM_ERASEBKGND:
        return EraseBackground(*window, reinterpret_cast<HDC>(wParam));
    case WM_SETREDRAW:
        window->redraws = wParam != 0;
        if (window->widget) {
            // While updates are off, Qt holds back painting of the widget; turning them on again
            // brings a repaint.
            window->widget->setUpdatesEnabled(window->redraws);
        }
        return 0;
    case WM_ACTIVATE:
        // A minimized window becomes active without taking the keyboard focus.
        if (LOWORD(wParam) != WA_INACTIVE && !window->Has(WS_MINIMIZE)) {
            SetFocus(handle);
        }
        return 0;
    case WM_NCACTIVATE:
    case WM_QUERYENDSESSION:
        // TRUE lets the caption change, or the session end.
        return TRUE;
    case WM_SETCURSOR:
        return ChooseCursor(*window, wParam, lParam);
    case WM_MOUSEWHEEL:
        // An unused wheel turn climbs from parent to parent until one handles it or a top-level
        // window is reached.
        return window->parent && !window->IsTopLevel() ? Call(*window->parent, message, wParam, lParam) : 0;
    case WM_NCHITTEST:
        return HitTest(*window, lParam);
    case WM_NCLBUTTONDOWN:
        // A press in a child moves or sizes the whole top-level window; wParam says which edge or
        // caption was hit.
        StartSystemMove(TopLevelOf(*window), static_cast<int>(wParam),
                        {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
        return 0;
    case WM_NCLBUTTONDBLCLK:
        if (wParam == HTCAPTION) {
            // Goes through WM_SYSCOMMAND, so a window that handles that message also hears of a
            // double click on its caption.
            Call(*window, WM_SYSCOMMAND, window->Has(WS_MAXIMIZE) ? SC_RESTORE : SC_MAXIMIZE, lParam);
        }
        return 0;
    case WM_SYSCOMMAND:
        return SystemCommand(*window, wParam);
    case WM_RBUTTONUP: {
        POINT point = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
        // The button message counts from the client area, but WM_CONTEXTMENU carries a point of
        // the screen.
        ClientToScreen(handle, &point);
        return Call(*window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(handle), MAKELPARAM(point.x, point.y));
    }
    case WM_CONTEXTMENU:
        // wParam is passed on unchanged, so a parent still learns which window was clicked.
        return window->parent && !window->IsTopLevel() ? Call(*window->parent, message, wParam, lParam) : 0;
    case WM_SETTEXT:
        // Null clears the text. The record is changed before FollowTitle, which is handed nothing
        // but the window.
        window->text = lParam ? reinterpret_cast<const WCHAR*>(lParam) : u"";
        if (window->widget && window->IsTopLevel()) {
            FollowTitle(*window);
        }
        return TRUE;
    case WM_GETTEXT:
        return GetText(*window, wParam, reinterpret_cast<WCHAR*>(lParam));
    case WM_GETTEXTLENGTH:
        // Without the terminator: "abc" answers 3, and WM_GETTEXT then needs a capacity of 4.
        return static_cast<LRESULT>(window->text.size());
    default:
        return 0;
    }
}

// Nothing is converted: texts behind lParam are 16-bit characters here too.
LRESULT DefWindowProcA(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return DefWindowProcW(window, message, wParam, lParam);
}
