/*
 * Keeps the record of where windows lie, in which order, and whether they show, and brings the Qt
 * widgets in line with it. Functions such as Place and Maximise change the record, pass it to the
 * widget through a Follow function and then send WM_SIZE. Changes made by the desktop come the
 * other way, through FollowDesktopPlace. Places are relative to the parent, and siblings are
 * listed from front to back. A window procedure called on the way may destroy the window, which is
 * why the widget or handle is often checked again.
 */
#include "platform/windows/window_placement.h"
#include "platform/drawing/regions.h"
#include "platform/windows/activation.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/messages.h"
#include "platform/windows/monitors.h"
#include "platform/windows/system_values.h"
#include "platform/windows/update_regions.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"
#include "platform/windows/windows.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

// Adds up the places on the way to the root, whose own place is left out. A child at (10, 20) in a
// top-level window at (100, 50) starts at (110, 70).
QPoint OriginOnScreen(const Window& window) {
    QPoint origin;
    for (const Window* part = &window; part->parent; part = part->parent) {
        origin += part->place.topLeft();
    }
    return origin;
}

bool IsShown(const Window& window) {
    const Window* part = &window;
    // Each window up to and including the root needs WS_VISIBLE. The loop runs off the end, to
    // null, just when none lacks it.
    while (part && part->Has(WS_VISIBLE)) {
        part = part->parent;
    }
    return !part;
}

// `point` in the parent.
static bool Covers(const Window& window, const QPoint& point) {
    // The shape is in the window's own coordinates, so the point is shifted before it is compared.
    // Without a shape the rectangle alone decides.
    return window.Has(WS_VISIBLE) && !window.Has(WS_MINIMIZE) && window.place.contains(point) &&
           (!window.shape || window.shape->contains(point - window.place.topLeft()));
}

Window* TopLevelAt(const QPoint& screen) {
    const auto& windows = Desktop().children;
    // The list runs from front to back, so the first hit is the one that the user sees.
    const auto found = std::find_if(windows.begin(), windows.end(), [&](const Window* window) {
        return Covers(*window, screen) && !window->Has(WS_CHILD | WS_DISABLED);
    });
    return found == windows.end() ? nullptr : *found;
}

Window& DeepestAt(Window& topLevel, const QPoint& screen) {
    Window* deepest = &topLevel;
    QPoint point = screen - OriginOnScreen(topLevel);
    for (;;) {
        const auto& parts = deepest->children;
        // At each level the point is in the coordinates of `deepest`. A disabled or hidden part is
        // passed over, so a sibling behind it, or else the parent, gets the point.
        const auto next = std::find_if(parts.begin(), parts.end(), [&](const Window* part) {
            return Covers(*part, point) && !part->Has(WS_DISABLED);
        });
        if (next == parts.end()) {
            return *deepest;
        }
        deepest = *next;
        point -= deepest->place.topLeft();
    }
}

HWND WindowFromPoint(POINT point) {
    const QPoint screen(point.x, point.y);
    Window* topLevel = TopLevelAt(screen);
    return topLevel ? DeepestAt(*topLevel, screen).handle : nullptr;
}

// --- size and place

static void SendSize(const Window& window, int kind) {
    // The record keeps the old size while the window is minimised, so 0 by 0 is reported here
    // without being stored.
    const QSize size = kind == SIZE_MINIMIZED ? QSize(0, 0) : window.place.size();
    Call(window, WM_SIZE, static_cast<WPARAM>(kind), MAKELPARAM(size.width(), size.height()));
}

static int SizeKind(const Window& window) {
    return window.Has(WS_MAXIMIZE) ? SIZE_MAXIMIZED : SIZE_RESTORED;
}

// The record follows, and what came free is opened for painting.
static void TakePlace(Window& window, const QRect& place, bool paints) {
    const QSize before = window.place.size(), now = place.size();
    window.place = place;
    // `restored` is the place to go back to, so it must not follow while the window is maximised
    // or minimised. Callers therefore set or clear those styles before they come here.
    if (!window.Has(WS_MAXIMIZE) && !window.Has(WS_MINIMIZE)) {
        window.restored = place;
    }
    // A mere move leaves the picture valid and opens nothing.
    if (before == now) {
        return;
    }
    ResizePicture(window, now);
    const UINT style = window.windowClass->style;
    // Normally just the added strip is opened: growing from 100 by 50 to 120 by 50 opens columns
    // 100 to 119. With CS_HREDRAW the same change opens the whole window, and CS_VREDRAW does so
    // for the height.
    const bool all = (style & CS_HREDRAW && before.width() != now.width()) ||
                     (style & CS_VREDRAW && before.height() != now.height());
    if (paints) {
        OpenForPainting(window, QRegion(QRect({0, 0}, now)) - (all ? QRect() : QRect({0, 0}, before)), true);
    }
}

// A window with neither a sizing border nor a maximise button covers the whole monitor, the
// desktop's bars included.
bool Window::MaximisesToFullScreen() const {
    return !(style & (WS_THICKFRAME | WS_MAXIMIZEBOX));
}

static MINMAXINFO AskForLimits(const Window& window) {
    MONITORINFO monitor = {sizeof monitor, {}, {}, 0};
    GetMonitorInfoW(MonitorFromWindow(window.handle, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = window.MaximisesToFullScreen() ? monitor.rcMonitor : monitor.rcWork;
    // These are the defaults, in the order of the structure: largest size, place when maximised,
    // smallest size and largest size while sizing. The procedure may change them in place when it
    // gets WM_GETMINMAXINFO, and it may also destroy the window.
    MINMAXINFO limits = {{},
                         {work.right - work.left, work.bottom - work.top},
                         {work.left, work.top},
                         {1, 1},
                         {GetSystemMetrics(SM_CXMAXTRACK), GetSystemMetrics(SM_CYMAXTRACK)}};
    Call(window, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&limits));
    return limits;
}

QSize SmallestSize(const Window& window) {
    const POINT smallest = AskForLimits(window).ptMinTrackSize;
    return {smallest.x, smallest.y};
}

static bool HasLimits(const Window& window) {
    return window.IsTopLevel() && window.Has(WS_THICKFRAME) && !window.Has(WS_CHILD);
}

// The desktop has ways of its own to size a window: keys, its menu, the edges of the screen. One that it
// maximises has to fit whatever screen comes.
static void FollowLimits(const Window& window) {
    if (!HasLimits(window)) {
        return;
    }
    const QSize smallest = window.Has(WS_MAXIMIZE) ? QSize(0, 0) : SmallestSize(window);
    if (window.widget) { // not destroyed on the way
        window.widget->setMinimumSize(smallest);
    }
}

static QSize WithinLimits(const Window& window, const QSize& size) {
    if (!HasLimits(window)) {
        return size;
    }
    const MINMAXINFO limits = AskForLimits(window);
    // The smallest size is applied last, so it wins when a procedure answers limits that
    // contradict each other.
    return size.boundedTo({limits.ptMaxTrackSize.x, limits.ptMaxTrackSize.y})
        .expandedTo({limits.ptMinTrackSize.x, limits.ptMinTrackSize.y});
}

static void Place(Window& window, QRect place, bool paints) {
    // A negative width or height becomes 0.
    place.setSize(place.size().expandedTo({0, 0}));
    // The limits are asked for when the size is to change, so a mere move sends no
    // WM_GETMINMAXINFO.
    if (place.size() != window.place.size()) {
        place.setSize(WithinLimits(window, place.size()));
        FollowLimits(window);
    }
    // Compared after the limits were applied: a window already at its smallest width of 200 that
    // is asked to take 150 stays as it is and gets no WM_SIZE.
    if (place == window.place) {
        return;
    }
    // Has to be worked out before TakePlace, which overwrites the old size. WM_SIZE comes last, so
    // the procedure finds the record and the widget in their new place.
    const bool resized = place.size() != window.place.size();
    TakePlace(window, place, paints);
    FollowPlace(window);
    if (resized) {
        SendSize(window, SizeKind(window));
    }
}

// --- order

// Topmost windows stay before the others, and owned ones before their owner.
static void PutFirst(Window& window) {
    auto& siblings = window.parent->children;
    std::erase(siblings, &window);
    const bool isTopmost = window.extendedStyle & WS_EX_TOPMOST;
    // A topmost window or a child goes to the very front, another top-level window behind the last
    // of the leading topmost ones. With T topmost, raising B in the order T, A, B gives T, B, A.
    siblings.insert(std::find_if(siblings.begin(), siblings.end(),
                                 [&](const Window* other) {
                                     return isTopmost || !window.IsTopLevel() ||
                                            !(other->extendedStyle & WS_EX_TOPMOST);
                                 }),
                    &window);
    FollowOrder(window);
    // Each call below reorders `siblings`, so the loop needs a copy. It runs from back to front,
    // which keeps the owned windows in their order: with X before Y, Y is put first and then X
    // before it.
    const std::vector<Window*> others = siblings;
    for (auto other = others.rbegin(); window.IsTopLevel() && other != others.rend(); ++other) {
        if ((*other)->owner == &window) {
            PutFirst(**other);
        }
    }
}

void RaiseWindow(Window& window) {
    PutFirst(window);
    if (window.IsTopLevel()) { // tips and menus lie over all that the desktop raises
        // From back to front, so that the frontmost topmost window is handled last and their order
        // among themselves is kept.
        for (auto other = Desktop().children.rbegin(); other != Desktop().children.rend(); ++other) {
            if ((*other)->extendedStyle & WS_EX_TOPMOST && *other != &window) {
                FollowOrder(**other);
            }
        }
    }
}

static void PutBehind(Window& window, HWND after) {
    auto& siblings = window.parent->children;
    if (after == HWND_TOPMOST || after == HWND_NOTOPMOST) {
        const DWORD before = window.extendedStyle;
        window.extendedStyle = after == HWND_TOPMOST ? before | WS_EX_TOPMOST : before & ~WS_EX_TOPMOST;
        // The widget is moved only when the flag really changes.
        if (before != window.extendedStyle) {
            MoveWidget(window);
        }
    }
    const auto above = FindWindowRecord(after);
    // `after` counts when it is another window with the same parent. In other cases, apart from
    // HWND_BOTTOM, the window is raised.
    if (after == HWND_BOTTOM || (above && above->parent == window.parent && above.get() != &window)) {
        std::erase(siblings, &window);
        // The search comes after the erasing, which shifts the list and would make an earlier
        // position wrong. Without a window to follow, the end of the list is used.
        const auto place = std::find(siblings.begin(), siblings.end(), above.get());
        siblings.insert(place == siblings.end() ? place : place + 1, &window);
        FollowOrder(window);
    } else {
        RaiseWindow(window);
    }
}

// --- showing

static void Show(Window& window, bool activates) {
    // This may send WM_GETMINMAXINFO, hence the check of the widget after it.
    FollowLimits(window);
    if (!window.widget) { // a procedure destroyed it on the way
        return;
    }
    const bool takesAttention =
        activates && window.IsTopLevel() && !window.Has(WS_CHILD) && !window.Has(WS_DISABLED);
    // For a window that is visible already, nothing is opened or shown again; it can still be
    // raised and activated below.
    if (!window.Has(WS_VISIBLE)) {
        window.style |= WS_VISIBLE;
        OpenAll(window);
        FollowVisibility(window, takesAttention && !UserIsElsewhere());
    }
    if (takesAttention) {
        RaiseWindow(window);
        ActivateWindow(window);
    }
}

static void Hide(Window& window) {
    if (window.Has(WS_VISIBLE)) {
        // The style changes first, so whatever LeaveWindow sets off finds the window hidden
        // already.
        window.style &= ~WS_VISIBLE;
        LeaveWindow(window);
        if (window.widget) { // not destroyed on the way
            FollowVisibility(window, false);
        }
    }
}

static void Maximise(Window& window) {
    const MINMAXINFO limits = AskForLimits(window);
    // The style must be set before TakePlace, which would otherwise store the maximised place in
    // `restored` and lose the one to go back to.
    window.style = (window.style | WS_MAXIMIZE) & ~WS_MINIMIZE;
    // The desktop maximises it by itself. Most likely like this; if not, the record will follow.
    FollowState(window);
    TakePlace(window,
              {limits.ptMaxPosition.x, limits.ptMaxPosition.y, limits.ptMaxSize.x, limits.ptMaxSize.y}, true);
    SendSize(window, SIZE_MAXIMIZED);
}

// Tips and menus of a window do not vanish with it by themselves.
static void ShowTipsOf(const Window& window, bool shown) {
    for (const Window* other : Desktop().children) {
        // Just the widgets are hidden or shown. WS_VISIBLE stays set in the record, and by it the
        // same tips are found again when the window comes back.
        if (other->owner == &window && other->Has(WS_VISIBLE) && other->widget->windowType() == Qt::ToolTip) {
            other->widget->setVisible(shown);
        }
    }
}

static void Minimise(Window& window) {
    if (!window.Has(WS_MINIMIZE)) {
        // Remembered because WS_MAXIMIZE is cleared with the next line; Restore reads it to decide
        // which state to return to.
        window.restoresMaximised = window.Has(WS_MAXIMIZE);
        window.style = (window.style | WS_MINIMIZE) & ~WS_MAXIMIZE;
        FollowState(window);
        ShowTipsOf(window, false);
        SendSize(window, SIZE_MINIMIZED);
    }
}

static bool IsOnMonitor(const QPoint& point) {
    return MonitorFromPoint({point.x(), point.y()}, MONITOR_DEFAULTTONULL);
}

// Since then its monitor may have gone, or become smaller.
static QRect KeptOnMonitor(QRect place) {
    // Both corners may lie on different monitors, so a window that spans two is left where it is.
    if (IsOnMonitor(place.topLeft()) && IsOnMonitor(place.bottomRight())) {
        return place;
    }
    MONITORINFO monitor = {sizeof monitor, {}, {}, 0};
    GetMonitorInfoW(MonitorFromPoint({place.right(), place.bottom()}, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    // The size is cut first, then the lower right corner is pulled in, then the upper left one. In
    // a work area of 1920 by 1040 at the origin, a window of 400 by 300 at (1800, 900) ends at
    // (1520, 740). The last pixel of a QRect lies inside it, hence the - 1.
    place.setSize(place.size().boundedTo({work.right - work.left, work.bottom - work.top}));
    place.moveBottomRight(
        {std::min<int>(place.right(), work.right - 1), std::min<int>(place.bottom(), work.bottom - 1)});
    place.moveTopLeft({std::max<int>(place.left(), work.left), std::max<int>(place.top(), work.top)});
    return place;
}

static void Restore(Window& window) {
    if (window.Has(WS_MINIMIZE)) {
        window.style &= ~WS_MINIMIZE;
        // A window that was maximised before it was minimised becomes maximised again. It takes
        // another Restore to reach its normal place.
        window.style |= window.restoresMaximised ? WS_MAXIMIZE : 0;
        FollowState(window);
        // FollowMonitors changes just the record of a minimised window, so the widget may have to
        // catch up here.
        if (!window.Has(WS_MAXIMIZE) && window.widget->geometry() != window.place) {
            FollowPlace(window); // its monitor went meanwhile
        }
        ShowTipsOf(window, true);
        OpenAll(window);
        SendSize(window, SizeKind(window));
    } else if (window.Has(WS_MAXIMIZE)) {
        // Cleared before Place, so that TakePlace stores the new place as `restored` again.
        window.style &= ~WS_MAXIMIZE;
        FollowState(window);
        const QRect& place = window.restored; // somebody may have moved it out at the left
        const bool isInReach = IsOnMonitor(place.topRight()) && IsOnMonitor(place.bottomRight());
        Place(window, isInReach ? place : KeptOnMonitor(place), true);
    }
}

// Each call connects the signals once more, so one call is enough. It needs the application
// object, to which the connections belong.
void FollowMonitors() {
    const auto bringBack = [] {
        constexpr auto kDesktopSettles = 500ms; // it may move them itself
        QueueLater(kDesktopSettles, [] {
            std::vector<HWND> handles; // each may take others with it
            std::ranges::transform(Desktop().children, std::back_inserter(handles), &Window::handle);
            for (const HWND handle : handles) {
                // Looked up anew for each handle, because placing the windows before it may have
                // destroyed this one.
                const auto window = FindWindowRecord(handle);
                // These windows will return to `restored` later, so it has to lie on a monitor
                // that still exists.
                if (window && (window->Has(WS_MAXIMIZE) || window->Has(WS_MINIMIZE))) {
                    window->restored = KeptOnMonitor(window->restored);
                }
                // Maximised windows, and minimised ones that will be maximised again, are not
                // placed here; just their `restored` is corrected.
                const bool isLarge = window && (window->Has(WS_MAXIMIZE) ||
                                                (window->Has(WS_MINIMIZE) && window->restoresMaximised));
                if (window && window->Has(WS_MINIMIZE) && !isLarge) { // to move it now would open it
                    TakePlace(*window, KeptOnMonitor(window->place), true);
                } else if (window && window->Has(WS_VISIBLE) && !isLarge) {
                    Place(*window, KeptOnMonitor(window->place), true);
                }
            }
        });
    };
    const auto follow = [bringBack](QScreen* screen) {
        QObject::connect(screen, &QScreen::geometryChanged, qApp, bringBack);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    // A new monitor takes no window's place away, so it is merely watched from now on.
    QObject::connect(qApp, &QGuiApplication::screenAdded, qApp, follow);
    QObject::connect(qApp, &QGuiApplication::screenRemoved, qApp, bringBack);
}

void FollowDesktopPlace(HWND handle) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->Has(WS_VISIBLE)) {
        return;
    }
    // What the desktop reports just after a request of ours may be older than that.
    constexpr auto kSettles = 300ms;
    if (Clock::now() - window->placedAt < kSettles) {
        // The flag lets one delayed check stand for a whole burst of reports.
        if (!std::exchange(window->checksPlaceLater, true)) {
            QueueLater(kSettles, [handle] {
                if (const auto later = FindWindowRecord(handle)) {
                    // Cleared before the new attempt, which may have to wait again if the window
                    // was placed once more meanwhile.
                    later->checksPlaceLater = false;
                    FollowDesktopPlace(handle);
                }
            });
        }
        return;
    }
    const Qt::WindowStates states = window->widget->windowState();
    const bool maximised = states & (Qt::WindowMaximized | Qt::WindowFullScreen);
    const bool follows = window->owner && !window->Has(WS_MINIMIZE); // only its owner was minimised
    const bool minimised = states & Qt::WindowMinimized && !follows;
    // Acts on a difference between widget and record alone, so a repeated report does not send
    // WM_SIZE again.
    if (minimised != window->Has(WS_MINIMIZE)) {
        minimised ? Minimise(*window) : Restore(*window);
    }
    // The geometry of a minimised widget is not taken over, so the record keeps the place to
    // return to. The procedure may also have destroyed the window during the change.
    if (minimised || !IsWindow(handle)) {
        return;
    }
    // Set before TakePlace, so that a maximised place does not end up in `restored`. The widget is
    // not told to follow, since the place came from it.
    window->style = maximised ? window->style | WS_MAXIMIZE : window->style & ~WS_MAXIMIZE;
    const QRect place = window->widget->geometry();
    const bool resized = place.size() != window->place.size();
    TakePlace(*window, place, true);
    if (resized) {
        SendSize(*window, SizeKind(*window));
    }
    if (IsWindow(handle)) {
        FollowLimits(*window);
    }
}

BOOL ShowWindow(HWND handle, int how) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget) {
        return FALSE;
    }
    // The answer is the window's own flag before the change; hidden parents do not count, unlike
    // in IsWindowVisible.
    const bool wasVisible = window->Has(WS_VISIBLE);
    switch (how) {
    case SW_HIDE:
        Hide(*window);
        break;
    case SW_MINIMIZE:
    case SW_SHOWMINIMIZED:
        // Minimised before it is shown, so a hidden window appears in that state at once.
        Minimise(*window);
        Show(*window, false);
        LeaveWindow(*window);
        break;
    case SW_MAXIMIZE:
        Maximise(*window);
        Show(*window, true);
        break;
    case SW_RESTORE:
    case SW_SHOWNORMAL:
        Restore(*window);
        Show(*window, true);
        break;
    default:
        // The other ways show the window in the state it has, without restoring it.
        Show(*window, how != SW_SHOWNOACTIVATE && how != SW_SHOWNA);
    }
    return wasVisible;
}

BOOL IsWindowVisible(HWND handle) {
    const auto window = FindWindowRecord(handle);
    return window && IsShown(*window);
}

BOOL IsIconic(HWND handle) {
    const auto window = FindWindowRecord(handle);
    return window && window->Has(WS_MINIMIZE);
}

BOOL IsZoomed(HWND handle) {
    const auto window = FindWindowRecord(handle);
    return window && window->Has(WS_MAXIMIZE);
}

BOOL SetWindowPos(HWND handle, HWND after, int x, int y, int width, int height, UINT flags) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget) {
        return FALSE;
    }
    // Order comes first, then place, then visibility, so a window that is to appear does so in its
    // new place.
    if (!(flags & SWP_NOZORDER)) {
        PutBehind(*window, after);
    }
    const QRect place(flags & SWP_NOMOVE ? window->place.topLeft() : QPoint(x, y),
                      flags & SWP_NOSIZE ? window->place.size() : QSize(width, height));
    Place(*window, place, !(flags & SWP_NOREDRAW));
    // Sending WM_SIZE may have destroyed the window. The request was carried out as far as
    // possible, so the answer is still TRUE.
    if (!window->widget) {
        return TRUE;
    }
    // A visible window goes through Show even without SWP_SHOWWINDOW, unless SWP_NOACTIVATE is
    // given. So a plain change of size also raises and activates an enabled top-level window.
    if (flags & SWP_HIDEWINDOW) {
        Hide(*window);
    } else if (flags & SWP_SHOWWINDOW || (window->Has(WS_VISIBLE) && !(flags & SWP_NOACTIVATE))) {
        Show(*window, !(flags & SWP_NOACTIVATE));
    }
    return TRUE;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint) {
    return SetWindowPos(window, nullptr, x, y, width, height,
                        SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

BOOL BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

// --- coordinates

static QSize SizeOf(const Window& window) {
    // A record without a queue is measured as the main monitor, asked for at each call.
    return window.queue ? window.place.size()
                        : QSize(GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN));
}

BOOL GetWindowRect(HWND handle, RECT* rectangle) {
    const auto window = FindWindowRecord(handle);
    if (!window || !rectangle) {
        return FALSE;
    }
    // The right and bottom edges are made by adding the size, because QRect::right() would be one
    // less than a RECT needs.
    const QRect place(OriginOnScreen(*window), SizeOf(*window));
    *rectangle = {place.x(), place.y(), place.x() + place.width(), place.y() + place.height()};
    return TRUE;
}

BOOL GetClientRect(HWND handle, RECT* rectangle) {
    const auto window = FindWindowRecord(handle);
    if (!window || !rectangle) {
        return FALSE;
    }
    // The client area is as large as the window itself: no caption or border is taken off.
    const QSize size = SizeOf(*window);
    *rectangle = {0, 0, size.width(), size.height()};
    return TRUE;
}

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
    const auto source = FindWindowRecord(from), target = FindWindowRecord(to);
    // A window that is not found counts as the screen's origin. From a window at (100, 50) to one
    // at (30, 20) the shift is (70, 30), so the point (5, 5) becomes (75, 35).
    const QPoint shift =
        (source ? OriginOnScreen(*source) : QPoint()) - (target ? OriginOnScreen(*target) : QPoint());
    for (UINT i = 0; points && i < count; ++i) {
        points[i].x += shift.x();
        points[i].y += shift.y();
    }
    return static_cast<int>(MAKELPARAM(shift.x(), shift.y()));
}

BOOL ClientToScreen(HWND window, POINT* point) {
    // A null point is passed over there and then makes the answer FALSE.
    MapWindowPoints(window, nullptr, point, 1);
    return IsWindow(window) && point;
}

BOOL ScreenToClient(HWND window, POINT* point) {
    MapWindowPoints(nullptr, window, point, 1);
    return IsWindow(window) && point;
}

// --- shape and opacity

int SetWindowRgn(HWND handle, HRGN region, BOOL redraw) {
    const auto window = FindWindowRecord(handle);
    const auto pixels = Find<RegionObject>(region);
    // A null region is valid and takes the shape away, while a handle that is no region is
    // refused.
    if (!window || !window->widget || (region && !pixels)) {
        return FALSE;
    }
    window->shape = pixels ? std::optional(pixels->pixels) : std::nullopt;
    // The pixels were copied, and the region passes to this function on success: the caller must
    // not use its handle afterwards. After a refusal it is still the caller's.
    DeleteObject(region);
    FollowShape(*window);
    if (redraw) {
        OpenAll(*window);
    }
    return TRUE;
}

int GetWindowRgn(HWND handle, HRGN region) {
    const auto window = FindWindowRecord(handle);
    const auto target = Find<RegionObject>(region);
    // A window without a shape answers ERROR, not its rectangle, and leaves `region` as it was.
    if (!window || !window->shape || !target) {
        return ERROR;
    }
    target->pixels = *window->shape;
    return RegionKind(target->pixels);
}

BOOL SetLayeredWindowAttributes(HWND handle, COLORREF key, BYTE alpha, DWORD flags) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget || !(window->extendedStyle & WS_EX_LAYERED)) {
        return FALSE;
    }
    window->colourKey = key;
    window->layerFlags = flags;
    // Without LWA_ALPHA the window is opaque whatever `alpha` says, and GetLayeredWindowAttributes
    // then answers 255.
    window->opacity = flags & LWA_ALPHA ? alpha : 255;
    FollowOpacity(*window);
    return TRUE;
}

BOOL GetLayeredWindowAttributes(HWND handle, COLORREF* key, BYTE* alpha, DWORD* flags) {
    const auto window = FindWindowRecord(handle);
    if (!window || !(window->extendedStyle & WS_EX_LAYERED)) {
        return FALSE;
    }
    if (key) {
        *key = window->colourKey;
    }
    if (alpha) {
        *alpha = window->opacity;
    }
    if (flags) {
        *flags = window->layerFlags;
    }
    return TRUE;
}
