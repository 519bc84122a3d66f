// Private: what stands behind a window handle. The handle is a number in a table; it is never
// given out twice. Except for what says otherwise, a record belongs to the thread that made the window.
#pragma once

#include "platform/drawing/device_context_private.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_classes.h"

#include <atomic>
#include <chrono>
#include <map>
#include <string>

class MessageQueue;
class QWidget;

struct WindowClass {
    std::u16string name;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    int extraBytes = 0;
    HINSTANCE module = nullptr;
    HICON icon = nullptr;
    HCURSOR cursor = nullptr;
    HBRUSH background = nullptr;
    std::atomic<int> windows = 0;
};

std::shared_ptr<WindowClass> FindWindowClass(std::u16string_view name);

struct Window {
    HWND handle = nullptr;
    std::shared_ptr<WindowClass> windowClass;
    std::shared_ptr<MessageQueue> queue; // none for the desktop itself
    std::atomic<WNDPROC> procedure = nullptr;
    bool ending = false; // DestroyWindow has begun

    DWORD style = 0; // also says whether the window is shown, disabled, minimised or maximised
    DWORD extendedStyle = 0;
    intptr_t number = 0;
    intptr_t userData = 0;
    HINSTANCE module = nullptr;
    std::vector<std::byte> extra;
    std::u16string text;
    std::map<std::u16string, HANDLE> properties;

    Window* parent = nullptr; // the desktop for a top-level window; none for one without display
    Window* owner = nullptr;
    std::vector<Window*> children; // the topmost first
    HWND lastActivePopup = nullptr;

    QRect place;    // in the parent; on the screen for a top-level window
    QRect restored; // the place when neither minimised nor maximised
    bool restoresMaximised = false;
    std::chrono::steady_clock::time_point placedAt; // when the desktop was last asked to follow
    bool checksPlaceLater = false;
    std::optional<QRegion> shape;
    COLORREF colourKey = 0;
    BYTE opacity = 255;
    DWORD layerFlags = 0;

    QWidget* widget = nullptr;
    std::shared_ptr<DrawingSurface> surface; // the window's picture
    HDC ownContext = nullptr;                // of classes with CS_OWNDC
    QRegion open;                            // to be painted
    bool erases = false;                     // the background of the open area as well
    bool redraws = true;                     // WM_SETREDRAW

    bool reportsLeave = false; // TrackMouseEvent

    bool IsTopLevel() const { return parent && !parent->parent; }
    bool Has(DWORD styles) const { return (style & styles) == styles; }
    // One that can be neither sized nor restored by the user covers the desktop's panels too when it is
    // maximised.
    bool MaximisesToFullScreen() const;
};

// Null for a stale handle. Any thread may ask.
std::shared_ptr<Window> FindWindowRecord(HWND handle);
// The screen, parent of all top-level windows.
Window& Desktop();
// All windows of a thread that has ended are forgotten without messages.
void ForgetWindows(const MessageQueue& queue);

// The window itself when it is a top-level one.
Window& TopLevelOf(Window& window);
bool IsInside(const Window& window, const Window& ancestor); // or the same
bool IsShown(const Window& window);                          // with all its parents
QPoint OriginOnScreen(const Window& window);
// The topmost one at a point of the screen; none outside the program's windows.
Window* TopLevelAt(const QPoint& screen);
// The deepest part of a top-level window there that takes input, at least the window itself.
Window& DeepestAt(Window& topLevel, const QPoint& screen);
void RaiseWindow(Window& window);
QSize SmallestSize(const Window& window); // that the program allows

// The desktop itself moved, resized, minimised, maximised or restored a window.
void FollowDesktopPlace(HWND handle);
// From now on, windows of which the monitor goes or becomes smaller come back to where one is. Called once.
void FollowMonitors();

// Calls the procedure on this thread.
LRESULT Call(const Window& window, UINT message, WPARAM wParam, LPARAM lParam);
