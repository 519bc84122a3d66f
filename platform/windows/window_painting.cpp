/*
 * Keeps track of which parts of windows are to be painted and hands out contexts that draw on a
 * window's stored picture. OpenForPainting adds to a window's open region and lists its handle;
 * TakePaint turns the list into WM_PAINT messages, and BeginPaint closes the region and gives a
 * context clipped to it. UpdateWindow takes a shorter way and calls the procedure directly.
 * ScrollWindowEx moves pixels within the picture and opens what came free.
 */
#include "platform/windows/window_painting.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"
#include "platform/system/clock.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/update_regions.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"
#include "platform/windows/windows.h"

static QRect Inside(const Window& window) {
    return QRect(QPoint(0, 0), window.place.size());
}

static QRegion ToRegion(const Window& window, const RECT* rectangle) {
    // The right and bottom of a RECT lie just outside it, while this QRect constructor takes the
    // last pixel inside. From left 0 and right 10 come columns 0 to 9.
    return rectangle ? QRegion(QRect(QPoint(rectangle->left, rectangle->top),
                                     QPoint(rectangle->right - 1, rectangle->bottom - 1)))
                     : QRegion(Inside(window));
}

// Windows that may have an open area, in the order in which they were opened.
static std::vector<HWND>& Opened() {
    // Handles, not pointers, because a window may be gone by the time the list is read; TakePaint
    // then passes over it.
    static std::vector<HWND> handles;
    return handles;
}

void OpenForPainting(Window& window, const QRegion& area, bool erases) {
    if (!window.redraws) {
        return;
    }
    const QRegion added = area & Inside(window);
    if (added.isEmpty()) {
        return;
    }
    // The handle is added when the region stops being empty, so it stands in the list once however
    // often areas are added.
    if (window.open.isEmpty()) {
        Opened().push_back(window.handle);
    }
    window.open += added;
    // One flag serves the whole open region. A later call without erasing does not take back an
    // earlier one that asked for it.
    window.erases |= erases;
}

void OpenAll(Window& window) {
    OpenForPainting(window, Inside(window), true);
    for (Window* child : window.children) {
        OpenAll(*child);
    }
}

static void Close(Window& window, const QRegion& area) {
    window.open -= area;
    // Once nothing is open, the handle has to leave the list, or TakePaint would go on making
    // messages for it.
    if (window.open.isEmpty()) {
        window.erases = false;
        std::erase(Opened(), window.handle);
    }
}

void CloseAll(Window& window) {
    Close(window, window.open);
}

bool TakePaint(MSG& message, const MessageFilter& filter) {
    for (const HWND handle : Opened()) {
        const auto window = FindWindowRecord(handle);
        // A hidden or minimised window keeps its open region and its turn in the list until it can
        // be painted.
        if (!window || !IsShown(*window) || TopLevelOf(*window).Has(WS_MINIMIZE)) {
            continue;
        }
        const Window* first = window.get(); // parents paint before their parts
        // The search goes up to the root, so the outermost open ancestor wins. If a window and its
        // grandparent are open, the grandparent gets WM_PAINT first, and the window gets its own
        // once the grandparent has closed its region.
        for (const Window* parent = window->parent; parent; parent = parent->parent) {
            first = parent->open.isEmpty() ? first : parent;
        }
        if (filter.Passes(first->handle, WM_PAINT)) {
            message = {first->handle, WM_PAINT, 0, 0, GetTickCount(), LastMousePoint()};
            return true;
        }
    }
    return false;
}

// A record can outlast its widget when the window is destroyed while somebody still holds it. Such
// a window counts as missing here.
static std::shared_ptr<Window> FindShowable(HWND handle) {
    auto window = FindWindowRecord(handle);
    return window && window->widget ? window : nullptr;
}

BOOL InvalidateRect(HWND handle, const RECT* rectangle, BOOL erase) {
    const auto window = FindShowable(handle);
    if (window) {
        OpenForPainting(*window, ToRegion(*window, rectangle), erase);
    }
    return window != nullptr;
}

BOOL UpdateWindow(HWND handle) {
    const auto window = FindShowable(handle);
    if (!window) {
        return FALSE;
    }
    if (!window->open.isEmpty() && IsShown(*window)) {
        Call(*window, WM_PAINT, 0, 0);
    }
    if (window->widget) { // painting may destroy the window
        ShowDrawnPixelsNow(*window);
    }
    // The handles are copied first, because painting a child may create or destroy others and
    // change the list. A child that has gone meanwhile is simply not found.
    std::vector<HWND> children;
    for (const Window* child : window->children) {
        children.push_back(child->handle);
    }
    for (const HWND child : children) {
        UpdateWindow(child);
    }
    return TRUE;
}

// The caller owns the new context and has to see that it is deleted, unless it is kept as the
// window's own.
static HDC MakeContext(const Window& window) {
    const HDC context = new PlatformDeviceContext(window.surface);
    context->window = window.handle;
    return context;
}

static bool Erase(const Window& window, HDC context) {
    return Call(window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(context), 0) != 0;
}

int GetUpdateRgn(HWND handle, HRGN region, BOOL erase) {
    const auto window = FindShowable(handle);
    const auto target = Find<RegionObject>(region);
    if (!window || !target) {
        return ERROR;
    }
    target->pixels = window->open;
    // The flag is cleared before the procedure is called, so the background is erased once: a
    // BeginPaint that follows does not erase it again. The region itself stays open.
    if (erase && std::exchange(window->erases, false)) {
        const HDC context = MakeContext(*window);
        context->visible = window->open;
        Erase(*window, context);
        delete context;
    }
    return RegionKind(target->pixels);
}

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
    const auto window = FindShowable(handle);
    if (!window || !paint) {
        return nullptr;
    }
    const QRegion area = window->open & Inside(*window); // it may have shrunk
    const bool erases = window->erases;
    // The area and the flag are read before this, because closing clears both. Closing comes
    // before the erasing and painting, so that whatever is invalidated meanwhile opens anew and
    // leads to another WM_PAINT.
    CloseAll(*window);
    const HDC context = MakeContext(*window);
    context->visible = area;
    *paint = {context, FALSE, ToRecord(area.boundingRect()), FALSE, FALSE, {}};
    // Tells the program to draw the background itself when erasing was asked for and the procedure
    // answered 0 to WM_ERASEBKGND.
    paint->fErase = erases && !Erase(*window, context);
    return context;
}

BOOL EndPaint(HWND, const PAINTSTRUCT* paint) {
    if (paint) {
        // The context ends here, so the same PAINTSTRUCT must not be ended twice.
        delete paint->hdc;
    }
    return TRUE;
}

HDC GetDC(HWND handle) {
    if (!handle) {
        StartDesktop();
        return CreateCompatibleDC(nullptr);
    }
    const auto window = FindShowable(handle);
    if (!window) {
        return nullptr;
    }
    if (!(window->windowClass->style & CS_OWNDC)) {
        return MakeContext(*window);
    }
    // Made at the first request and then kept, so settings made on it last from one GetDC to the
    // next.
    if (!window->ownContext) {
        window->ownContext = MakeContext(*window);
    }
    return window->ownContext;
}

HDC GetWindowDC(HWND handle) {
    return GetDC(handle);
}

int ReleaseDC(HWND handle, HDC context) {
    const auto window = FindWindowRecord(handle);
    // The window's own context stays alive and is reported as released. A null context answers 0.
    if (!context || (window && window->ownContext == context)) {
        return context != nullptr;
    }
    return DeleteDC(context);
}

// Moves the pixels under `target` there from `target - distance`, in the same picture.
static void MovePixels(QImage& picture, const QRect& target, const QPoint& distance) {
    const size_t bytes = static_cast<size_t>(target.width()) * sizeof(QRgb);
    for (int i = 0; i < target.height(); ++i) {
        // Rows are copied in an order that reads each one before it is overwritten. Moving down by
        // 1 starts at the bottom: row 3 takes row 2, then row 2 takes row 1. Within a row, memmove
        // copes with the overlap.
        const int y = distance.y() > 0 ? target.bottom() - i : target.top() + i;
        auto* to = reinterpret_cast<QRgb*>(picture.scanLine(y)) + target.left();
        const auto* from =
            reinterpret_cast<QRgb*>(picture.scanLine(y - distance.y())) + target.left() - distance.x();
        std::memmove(to, from, bytes);
    }
}

int ScrollWindowEx(HWND handle, int x, int y, const RECT* scrolled, const RECT* clip, HRGN freed,
                   RECT* freedBounds, UINT flags) {
    const auto window = FindShowable(handle);
    if (!window) {
        return ERROR;
    }
    const QPoint distance(x, y);
    const QRect limits = ToRegion(*window, clip).boundingRect() & Inside(*window);
    const QRect area = ToRegion(*window, scrolled).boundingRect() & Inside(*window);
    // Each target pixel has its source inside `area`, so nothing outside the picture is read. With
    // an area 100 rows high and y = -10, rows 0 to 89 are filled from rows 10 to 99, and rows 90
    // to 99 come free.
    const QRect moved = area.translated(distance) & limits;
    if (!moved.isEmpty()) {
        {
            const Guard guard(window->surface->lock);
            MovePixels(window->surface->image, moved, distance);
        }
        window->surface->drawn(moved);
    }
    const QRegion free = QRegion(area & limits) - moved;
    OpenForPainting(*window, (window->open & area).translated(distance) & limits, false); // it moved along
    if (flags & SW_INVALIDATE) {
        OpenForPainting(*window, free, flags & SW_ERASE);
    }
    if (const auto target = Find<RegionObject>(freed)) {
        target->pixels = free;
    }
    if (freedBounds) {
        *freedBounds = ToRecord(free.boundingRect());
    }
    return RegionKind(free);
}
