/*
 * Keeps one child window per ViewWindow and draws the view into it when Windows asks for a
 * repaint. Create stores the object's pointer in the window's extra bytes, and Procedure reads it
 * back there to send paint and mouse messages on to the object and its control. Painting runs from
 * Paint through PaintDirect, with PaintBuffered putting a bitmap in between when the control
 * doesn't ask for direct paint. The window and the object can end in either order, because window_
 * becomes null with the window's last message.
 */
#include "viewpane/control/view_window.h"

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/drawing_owners.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"

namespace viewpane {
namespace {

constexpr const char* kClassName = "ImageControl_Window";
constexpr int kExtraBytes = 16;
constexpr int kObjectWord = 0; // of the extra bytes

constexpr struct {
    UINT message;
    Message input;
} kMouseInputs[] = {
    {WM_LBUTTONDOWN, kToolPointerDown},
    {WM_MOUSEMOVE, kToolPointerMove},
    {WM_LBUTTONUP, kToolPointerUp},
    {WM_RBUTTONDOWN, kToolRightDown},
    {WM_RBUTTONUP, kToolRightUp},
    {WM_LBUTTONDBLCLK, kToolDoubleClick},
    {WM_RBUTTONDBLCLK, kToolRightDoubleClick},
};

// False for a message that is not the mouse's.
bool PassMouse(ZelObject control, UINT message, LPARAM packedPoint) {
    for (const auto& mouse : kMouseInputs) {
        if (mouse.message != message)
            continue;
        // The halves are signed: with the mouse captured, a point left of the window or above it
        // is negative. A low word of 0xFFFB has to become -5, not 65531.
        const POINT point = {static_cast<int16_t>(LOWORD(packedPoint)),
                             static_cast<int16_t>(HIWORD(packedPoint))};
        Send(control, kElementInput, static_cast<Input>(mouse.input.code), Word(&point));
        return true;
    }
    return false;
}

} // namespace

// ---- Life

std::unique_ptr<ViewWindow> ViewWindow::Create(HWND parent, ZelObject control, ZelView* view,
                                               const RECT& place) {
    if (!parent)
        return nullptr;
    WNDCLASSA record = {};
    if (!GetClassInfoA(nullptr, kClassName, &record)) {
        // CS_DBLCLKS makes the double click messages of kMouseInputs arrive at all. CS_OWNDC gives
        // the window one context for life, which is why GetDeviceContext can hand it out without a
        // release, and why a clip region left in it would stay for the next drawing.
        record.style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS | CS_OWNDC;
        record.lpfnWndProc = Procedure;
        record.cbWndExtra = kExtraBytes;
        record.lpszClassName = kClassName;
        if (!RegisterClassA(&record))
            return nullptr;
    }
    auto made = std::make_unique<ViewWindow>(control, view);
    // The object goes along as the creation parameter, and WM_CREATE fills in window_ before this
    // call returns. On failure the unique_ptr ends the object.
    if (!CreateWindowExA(0, kClassName, "", WS_CHILD | WS_VISIBLE, place.left, place.top, WidthOf(place),
                         HeightOf(place), parent, nullptr, nullptr, made.get()))
        return nullptr;
    EnableWindow(made->window_, FALSE);
    return made;
}

ViewWindow::~ViewWindow() {
    // The window has to go first, since a class can't be unregistered while a window of it exists.
    if (window_)
        DestroyWindow(window_);
    UnregisterClassA(kClassName, nullptr); // refused while another one lives
}

LRESULT ViewWindow::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CREATE) {
        void* made = reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpCreateParams;
        static_cast<ViewWindow*>(made)->window_ = window;
        SetWindowLongA(window, kObjectWord, Word(made));
    }
    // Null for what arrives before WM_CREATE, such as WM_NCCREATE, because extra bytes start as
    // zero. Those messages get the default treatment.
    if (auto* object = reinterpret_cast<ViewWindow*>(GetWindowLongA(window, kObjectWord))) {
        if (message == WM_PAINT) {
            object->Paint();
            return 0;
        }
        // The last message of a window, also when its parent is destroyed. Clearing the handle
        // keeps the destructor from destroying it a second time.
        if (message == WM_NCDESTROY)
            object->window_ = nullptr;
        else if (PassMouse(object->control_, message, lParam))
            return 0;
    }
    return DefWindowProcA(window, message, wParam, lParam);
}

// ---- Place

void ViewWindow::SetParentWindow(HWND parent) {
    if (GetParent(window_) != parent)
        SetParent(window_, parent);
}

void ViewWindow::Show(bool isShown) {
    ShowWindow(window_, isShown ? SW_SHOW : SW_HIDE);
}

void ViewWindow::SetPosition(const RECT& place) {
    // SWP_NOREDRAW leaves the screen as it is, so whoever moves the window has to invalidate what
    // changed.
    SetWindowPos(window_, nullptr, place.left, place.top, WidthOf(place), HeightOf(place),
                 SWP_NOZORDER | SWP_NOREDRAW);
}

void ViewWindow::SetClip(const RECT* part) {
    // No region at all means that the whole window shows. If SetWindowRgn fails, the region is
    // still ours and DrawingObject deletes it.
    DrawingObject region(part ? CreateRectRgnIndirect(part) : nullptr);
    if (SetWindowRgn(window_, region.get(), TRUE))
        static_cast<void>(region.release()); // the window's from now on
}

// ---- Painting

HDC ViewWindow::GetDeviceContext() const {
    return window_ ? GetDC(window_) : nullptr;
}

void ViewWindow::Invalidate(const RECT* area) {
    if (window_)
        InvalidateRect(window_, area, FALSE);
}

void ViewWindow::Update() {
    UpdateWindow(window_);
}

void ViewWindow::Scroll(int32_t dx, int32_t dy) {
    // Both rectangles are null, so the whole client area moves. SW_INVALIDATE marks the uncovered
    // strip, and Update paints it at once instead of waiting for the message queue.
    ScrollWindowEx(window_, dx, dy, nullptr, nullptr, nullptr, nullptr, SW_INVALIDATE);
    Update();
}

void ViewWindow::Paint() {
    const DrawingObject open(CreateRectRgn(0, 0, 0, 0));
    // The region must be fetched before BeginPaint, which validates the window and leaves the
    // update region empty.
    GetUpdateRgn(window_, open.get(), TRUE);
    const bool isDirect = Send(control_, kImageControlGetDirectPaint);
    PAINTSTRUCT paint = {};
    if (!BeginPaint(window_, &paint))
        return;
    // Going through the single rectangles spares the space between them: two small areas in
    // opposite corners would otherwise have the whole window drawn.
    for (const RECT& area : RectanglesOf(open.get()))
        isDirect ? PaintDirect(paint.hdc, area) : PaintBuffered(paint.hdc, area);
    EndPaint(window_, &paint);
}

void ViewWindow::PaintDirect(HDC context, const RECT& area) {
    zelDrawView(view_, context, &area, 1);
    // Comes after the view and with the same context, so that anything drawn in answer lies on top
    // and, when buffered, reaches the screen in the same copy.
    Send(control_, kImageControlPainted, context, &area);
}

void ViewWindow::PaintBuffered(HDC context, const RECT& area) {
    RECT client = {};
    GetClientRect(window_, &client);
    // As large as the client area, so that an area has the same coordinates in the buffer as in
    // the window. The bitmap is declared before the context and therefore deleted after it, when
    // it is no longer selected.
    const DrawingObject bitmap(CreateCompatibleBitmap(context, client.right, client.bottom));
    const MemoryContext buffer(CreateCompatibleDC(context));
    SelectObject(buffer.get(), bitmap.get());
    PaintDirect(buffer.get(), area);
    BitBlt(context, area.left, area.top, WidthOf(area), HeightOf(area), buffer.get(), area.left, area.top,
           SRCCOPY);
}

bool ViewWindow::ShowSelection(HDC context, const RECT& area, int32_t mode) {
    if (!context)
        context = GetDeviceContext();
    POINT origin = {};
    SIZE displayed = {};
    Send(control_, kImageControlGetOrigin, 0, &origin);
    Send(control_, kImageControlGetDisplayedSize, 0, &displayed);
    // The picture's corner lies at minus the origin. With an origin of 30, 10 and a displayed size
    // of 200 by 100, the picture covers -30, -10 to 170, 90 of the window.
    const RECT picture = RectAt({-origin.x, -origin.y}, displayed);

    const DrawingObject before(CreateRectRgn(0, 0, 0, 0)), within(CreateRectRgnIndirect(&picture));
    // GetClipRgn gives 1 only when a region was set; otherwise `before` stays empty and must not
    // be selected, as nothing would be drawn from then on. Selecting null takes the clipping away
    // again.
    const bool wasClipped = GetClipRgn(context, before.get()) == 1;
    SelectClipRgn(context, within.get());
    const bool isShown = zelShowSelection(view_, context, &area, mode) == 1;
    SelectClipRgn(context, wasClipped ? before.get() : nullptr);
    return isShown;
}

} // namespace viewpane
