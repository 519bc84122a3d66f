// Which window gets a mouse message: the one with the capture, else the one under the mouse.
#include "platform/windows/mouse.h"
#include "platform/drawing/desktop.h"
#include "platform/system/clock.h"
#include "platform/windows/activation.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/system_moves.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QWidget>

// Kept as a handle, because the window may be gone by the next use; its record is looked up again
// when it is needed.
static HWND capture = nullptr;
static bool captureIsGranted = false; // by the desktop
static HWND hovered = nullptr;

// Aligned, so that every compiler reads and writes it at once.
struct alignas(8) SharedPoint : POINT {};
static std::atomic<SharedPoint> lastPoint = SharedPoint{}; // other threads stamp their messages with it

HWND WindowUnderPointer() {
    return hovered;
}
POINT LastMousePoint() {
    return lastPoint;
}
void SetLastMousePoint(POINT point) {
    lastPoint = SharedPoint{point};
}

static bool IsPress(UINT message) {
    return message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_MBUTTONDOWN ||
           message == WM_XBUTTONDOWN;
}

static bool IsRelease(UINT message) {
    return message == WM_LBUTTONUP || message == WM_RBUTTONUP || message == WM_MBUTTONUP ||
           message == WM_XBUTTONUP;
}

// Each coordinate keeps its low 16 bits, so those left of or above the main monitor survive as
// signed words: -5 becomes 0xFFFB.
static LPARAM ToParameter(const QPoint& point) {
    return MAKELPARAM(point.x(), point.y());
}

std::optional<MSG> ResolveMouse(const MouseRecord& record) {
    const QPoint screen(record.point.x, record.point.y);
    // A window that is being moved or resized takes the record before even the capture is
    // considered, until the left button is up.
    if (ContinueSystemMove(screen, record.held & MK_LBUTTON)) {
        return std::nullopt;
    }
    std::shared_ptr<Window> target = FindWindowRecord(capture);
    const bool captured = target != nullptr;
    if (!captured) {
        // Until the last button is up, Qt reports everything where it was pressed.
        const auto reported = FindWindowRecord(record.topLevel);
        const bool isRelease = IsRelease(record.message);
        // A button pressed in one window and released over another is thus heard by the other.
        // With no button involved, Qt's own answer is used.
        Window* topLevel = !reported || record.held || isRelease ? TopLevelAt(screen) : reported.get();
        if (!topLevel && isRelease) { // that window hears at least that the press has ended
            topLevel = reported.get();
        }
        if (!topLevel) {
            return std::nullopt;
        }
        if (topLevel->Has(WS_DISABLED)) {
            if (IsPress(record.message)) { // a click on a window that a dialog blocks brings the dialog
                ActivateLastPopup(*topLevel);
            }
            return std::nullopt;
        }
        // The shared pointer keeps the record alive while the window answers WM_NCHITTEST below,
        // even if its handler destroys the window.
        target = FindWindowRecord(DeepestAt(*topLevel, screen).handle);
    }
    MSG message{target->handle, record.message, record.held, 0, record.time, record.point};
    if (record.message == WM_MOUSEWHEEL) {
        // The cast to 16 bits has to come first: -120 becomes 0xFF88 and fills just the high word,
        // while its sign would otherwise run on into the bits above. The low word keeps the held
        // buttons.
        message.wParam |= static_cast<WPARAM>(static_cast<uint16_t>(record.wheel)) << 16;
        message.lParam = ToParameter(screen);
        return message;
    }
    // The distance is 2 for each button: 0x201 to 0x203 for the left one, 0x204 to 0x206 for the
    // right one.
    constexpr UINT kPressToDouble = WM_LBUTTONDBLCLK - WM_LBUTTONDOWN;
    // The holder of the capture is not asked. It gets client messages even when the mouse is
    // outside it, with coordinates that may then be negative.
    const LRESULT part = captured ? HTCLIENT : Call(*target, WM_NCHITTEST, 0, ToParameter(screen));
    if (part != HTCLIENT) {
        // Both ranges have the same order, so one offset serves them all: the press 0x201 becomes
        // 0xA1, or 0xA3 as a second click. That needs no CS_DBLCLKS here, unlike in the client
        // area. The part then replaces the held buttons.
        message.message += WM_NCMOUSEMOVE - WM_MOUSEMOVE + (record.second ? kPressToDouble : 0);
        message.wParam = static_cast<WPARAM>(part);
        message.lParam = ToParameter(screen);
        return message;
    }
    if (record.second && target->windowClass->style & CS_DBLCLKS) {
        message.message += kPressToDouble;
    }
    // If the window's origin is at (100, 50), the mouse at (130, 70) becomes (30, 20).
    message.lParam = ToParameter(screen - OriginOnScreen(*target));
    return message;
}

std::optional<MSG> MovePointerTo(HWND window, bool isInClientArea) {
    const auto before = FindWindowRecord(std::exchange(hovered, window));
    // It may be under the mouse again before that moves, as when a dialog is closed by a key.
    const auto now = FindWindowRecord(window);
    if (before && before->widget && !(now && &TopLevelOf(*now) == &TopLevelOf(*before))) {
        before->widget->window()->setCursor(Qt::ArrowCursor);
    }
    // The flag is exchanged in the last test, so that moving within the client area does not use
    // it up. One request brings one message; the window has to ask again for the next.
    if (!before || (before->handle == window && isInClientArea) ||
        !std::exchange(before->reportsLeave, false)) {
        return std::nullopt;
    }
    return MSG{before->handle, WM_MOUSELEAVE, 0, 0, GetTickCount(), lastPoint};
}

void PrepareMouseMessage(const MSG& message) {
    const auto window = FindWindowRecord(message.hwnd);
    if (!window || capture || message.message == WM_MOUSEWHEEL) {
        return;
    }
    const bool client = message.message >= WM_MOUSEFIRST;
    // Takes back the shift made in ResolveMouse, so that 0xA1 counts as the press 0x201 again.
    const UINT asClient = client ? message.message : message.message + WM_MOUSEMOVE - WM_NCMOUSEMOVE;
    if (IsPress(asClient)) {
        ActivateByClick(TopLevelOf(*window));
    }
    // The window may have ended while it was being activated, so its handle is checked again.
    if (IsWindow(message.hwnd)) {
        const int part = client ? HTCLIENT : static_cast<int>(message.wParam);
        Call(*window, WM_SETCURSOR, reinterpret_cast<WPARAM>(message.hwnd),
             MAKELPARAM(part, static_cast<int>(asClient)));
    }
}

static void TellLoser(HWND loser, HWND winner) {
    const auto window = FindWindowRecord(loser);
    if (window && loser != winner) {
        Call(*window, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(winner));
    }
}

// Also when it goes with its parent.
static bool IsEnding(const Window* window) {
    // The climb ends with false above the topmost parent, which is null.
    return window && (window->ending || IsEnding(window->parent));
}

HWND SetCapture(HWND handle) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget || IsEnding(window.get())) {
        return nullptr;
    }
    // Changed before the loser is told, so that its handler already sees the new holder in
    // GetCapture. Setting the same window again tells nobody and does not ask the desktop.
    const HWND before = std::exchange(capture, handle);
    if (before != handle) {
        captureIsGranted = HoldMouse(TopLevelOf(*window));
        TellLoser(before, handle);
    }
    return before;
}

BOOL ReleaseCapture() {
    if (const HWND before = std::exchange(capture, nullptr)) {
        if (const auto window = FindWindowRecord(before)) {
            LetMouseGo(TopLevelOf(*window));
        }
        TellLoser(before, nullptr);
        // The loser may have taken the capture again when it was told, and then no move is due.
        // The record names no topLevel, so ResolveMouse looks for the window by position.
        if (!capture) { // the mouse may be over another window by now
            const bool alt = GetKeyState(VK_MENU) < 0;
            QueueInput(MouseRecord{WM_MOUSEMOVE, lastPoint, HeldButtonsAndKeys(), alt, false, 0, nullptr,
                                   GetTickCount()});
        }
    }
    return TRUE;
}

HWND GetCapture() {
    return capture;
}

void GiveUpCapture(const Window& window) {
    const auto holder = FindWindowRecord(capture);
    // The holder may be a child of the window that goes, so equality would not be enough.
    if (holder && IsInside(*holder, window)) {
        ReleaseCapture();
    }
}

void EnsureCapture() {
    // ReleaseCapture can leave the grant as it was: it counts only while there is a capture, and
    // SetCapture sets it anew for the next holder.
    if (capture && !captureIsGranted) {
        const auto holder = FindWindowRecord(capture);
        captureIsGranted = holder && HoldMouse(TopLevelOf(*holder));
    }
}

BOOL TrackMouseEvent(TRACKMOUSEEVENT* request) {
    const auto window = FindWindowRecord(request ? request->hwndTrack : nullptr);
    if (!window || !(request->dwFlags & TME_LEAVE)) {
        return FALSE;
    }
    if (request->dwFlags & TME_CANCEL) {
        window->reportsLeave = false;
        return TRUE;
    }
    const auto under = FindWindowRecord(hovered);
    if (!under) { // messages that did not come from the mouse
        hovered = window->handle;
    }
    // With the mouse over the window, the flag waits for MovePointerTo to see it go. If the mouse
    // is already elsewhere, no such move would come, so the message is queued at once.
    if (!under || under == window) {
        window->reportsLeave = true;
    } else if (!IsInside(*under, *window)) {
        QueueInput(MSG{window->handle, WM_MOUSELEAVE, 0, 0, GetTickCount(), lastPoint});
    }
    return TRUE;
}

UINT GetDoubleClickTime() {
    // In milliseconds; without a desktop there is no setting to ask for.
    return StartDesktop() ? static_cast<UINT>(QApplication::doubleClickInterval()) : 400;
}

// Takes the same queue as a record from the real mouse, with the window found at x and y.
void QueueMouseForTests(UINT message, int x, int y, WPARAM held) {
    const bool alt = GetAsyncKeyState(VK_MENU) < 0;
    QueueInput(MouseRecord{message, {x, y}, held, alt, false, 0, nullptr, GetTickCount()});
}
