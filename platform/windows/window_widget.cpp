/*
 * Joins each Window record to a Qt widget and carries traffic both ways. Mouse, key, close and
 * placement events from the desktop become entries for QueueInput, while the Follow functions push
 * the record's place, state, shape, title and order to the widget. Drawing takes a third path: the
 * surface reports each changed box to NoteDrawn, the boxes gather per picture until
 * ShowDrawnPixels or ShowDrawnPixelsNow passes them to Qt, and paintEvent copies them from the
 * picture. MakeWidget has to come first, since nearly everything else uses the record's widget or
 * surface without asking whether it exists.
 */
#include "platform/windows/window_widget.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/x_server.h"
#include "platform/system/clock.h"
#include "platform/windows/activation.h"
#include "platform/windows/cursor_private.h"
#include "platform/windows/desktop_events.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/session_end.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QWidget>
#include <QWindow>

#include <unistd.h>

namespace {

// What was drawn into a picture since it was last shown. It outlives the window, as a context on the picture
// may.
struct DrawnPixels {
    // A handle and not a pointer, because the window may be gone by the time the pixels are shown;
    // FindWindowRecord then answers null.
    HWND window;
    Mutex lock;
    // The step from empty to not empty is what puts the record on drawnLately, so a record whose
    // area is still waiting isn't listed again.
    QRegion area GUARDED_BY(lock);
};

Mutex drawnLock;
std::vector<std::shared_ptr<DrawnPixels>> drawnLately GUARDED_BY(drawnLock);

// May run on any thread that draws. The two locks are taken one after the other and never
// together, so their order can't cause a deadlock.
void NoteDrawn(const std::shared_ptr<DrawnPixels>& pixels, const QRect& box) {
    {
        const Guard guard(pixels->lock);
        const bool wasEmpty = pixels->area.isEmpty();
        constexpr int kManyParts = 16;
        pixels->area += box;
        // With a 17th rectangle the area collapses to its bounding box. That may show pixels
        // nobody drew, which does no harm because they are copied from the same picture.
        if (pixels->area.rectCount() > kManyParts) {
            pixels->area = pixels->area.boundingRect();
        }
        // Only the first box since the last showing goes on. An empty box in an empty area must
        // stop here too: the area would remain empty, and the next box would list the record a
        // second time.
        if (!wasEmpty || box.isEmpty()) {
            return;
        }
    }
    {
        const Guard guard(drawnLock);
        drawnLately.push_back(pixels);
    }
    if (!OnDesktopThread()) {
        WakeDesktopThread(static_cast<DWORD>(getpid()));
    }
}

QRegion TakeDrawn(DrawnPixels& pixels) {
    const Guard guard(pixels.lock);
    // Leaves the area empty, so that the next box counts as a first one and lists the record
    // again.
    return std::exchange(pixels.area, {});
}

// Rounds down and not towards zero: left of the main monitor -0.5 belongs to pixel -1, while a
// plain cast would make it 0.
POINT ToPoint(const QPointF& point) {
    return {static_cast<LONG>(std::floor(point.x())), static_cast<LONG>(std::floor(point.y()))};
}

WPARAM Held(const QSinglePointEvent& event) {
    const Qt::MouseButtons buttons = event.buttons();
    const Qt::KeyboardModifiers keys = event.modifiers();
    return (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (buttons & Qt::MiddleButton ? MK_MBUTTON : 0) | (keys & Qt::ShiftModifier ? MK_SHIFT : 0) |
           (keys & Qt::ControlModifier ? MK_CONTROL : 0);
}

void QueueMouse(HWND topLevel, const QMouseEvent& event) {
    UINT message = WM_MOUSEMOVE;
    if (event.type() != QEvent::MouseMove) {
        message = event.button() == Qt::LeftButton     ? WM_LBUTTONDOWN
                  : event.button() == Qt::RightButton  ? WM_RBUTTONDOWN
                  : event.button() == Qt::MiddleButton ? WM_MBUTTONDOWN
                                                       : WM_XBUTTONDOWN;
        // Each button's up message follows its down message by the same distance, so one
        // difference serves for all of them. A double click stays a down message here and is told
        // apart by a flag in the record.
        message += event.type() == QEvent::MouseButtonRelease ? WM_LBUTTONUP - WM_LBUTTONDOWN : 0;
    }
    QueueInput(MouseRecord{message, ToPoint(event.globalPosition()), Held(event),
                           bool(event.modifiers() & Qt::AltModifier),
                           event.type() == QEvent::MouseButtonDblClick, 0, topLevel, GetTickCount()});
}

// Gathers turns until they make whole notches. With a notch of 120, three events of 50 give one
// notch at the third and leave 30; a turn of -40 after that drops the 30 and starts from -40. The
// remainder is shared by all windows.
void QueueWheel(HWND topLevel, const QWheelEvent& event) {
    static int collected = 0; // touchpads send parts of a notch
    const int turned = event.angleDelta().y();
    const bool turnsBack = collected > 0 ? turned < 0 : turned > 0;
    collected = turnsBack ? turned : collected + turned;
    // Division and remainder both round towards zero, so it works alike in both directions: -250
    // gives two notches back, sent as -240, and leaves -10.
    const int notches = collected / WHEEL_DELTA;
    collected %= WHEEL_DELTA;
    if (notches) {
        QueueInput(MouseRecord{WM_MOUSEWHEEL, ToPoint(event.globalPosition()), Held(event),
                               bool(event.modifiers() & Qt::AltModifier), false, notches * WHEEL_DELTA,
                               topLevel, GetTickCount()});
    }
}

class WindowWidget : public QWidget {
public:
    WindowWidget(const Window& window, QWidget* parent, Qt::WindowFlags flags)
        : QWidget(parent, flags), handle_(window.handle), surface_(window.surface) {
        // paintEvent fills the exposed parts from the picture, so Qt needn't clear them first,
        // which would flicker.
        setAttribute(Qt::WA_OpaquePaintEvent);
        setAttribute(Qt::WA_NoSystemBackground);
        // Without tracking, Qt reports moves only while a button is held.
        setMouseTracking(true);
    }

protected:
    bool event(QEvent* event) override {
        // Input that reaches a child widget is queued under its top-level window's handle.
        if (QueueDesktopInput(TopLevelHandle(), *event)) {
            return true;
        }
        switch (event->type()) {
        case QEvent::Close:
            // An accepted close would make Qt hide the window. Whether it closes is up to the
            // program, which gets SC_CLOSE instead.
            event->ignore();
            // Captures the handle and not the widget, which may be deleted before this runs.
            // Whether the window is enabled is also asked only then.
            QueueInput([handle = handle_] {
                if (IsWindowEnabled(handle)) {
                    PostMessageW(handle, WM_SYSCOMMAND, SC_CLOSE, 0);
                }
            });
            return true;
        case QEvent::Leave:
            // Going from one child to another within the window also gives Leave events; those are
            // swallowed.
            if (isWindow()) {
                QueueInput(PointerLeft{handle_});
            }
            return true;
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::WindowStateChange:
            // Child widgets are placed by the program alone, so their moves are no news from the
            // desktop.
            if (isWindow() && isVisible()) {
                UseAltWithMouse();
                QueueInput([handle = handle_] { FollowDesktopPlace(handle); });
            }
            break;
        default:
            break;
        }
        return QWidget::event(event);
    }

    void paintEvent(QPaintEvent* event) override {
        // Another thread may be drawing into the picture or ResizePicture may be replacing it, so
        // the lock is held until the last part is copied.
        const Guard guard(surface_->lock);
        QPainter painter(this);
        for (const QRect& part : event->region()) {
            painter.drawImage(part.topLeft(), surface_->image, part);
        }
    }

private:
    HWND TopLevelHandle() const {
        // Null when the outermost widget is not one of these.
        const auto* topLevel = dynamic_cast<const WindowWidget*>(window());
        return topLevel ? topLevel->handle_ : nullptr;
    }

    const HWND handle_;
    const std::shared_ptr<DrawingSurface> surface_;
};

// Tips, menus and lists never take the desktop's attention. An owned window has to be a dialog to stay above
// its owner.
Qt::WindowFlags FlagsOf(const Window& window) {
    if (!window.IsTopLevel()) {
        return Qt::Widget;
    }
    constexpr DWORD kTool = WS_EX_TOPMOST | WS_EX_TOOLWINDOW;
    // Both bits of kTool are needed: a window that is merely topmost remains an ordinary one and
    // gets the hint below.
    if (window.Has(WS_CHILD) || (window.extendedStyle & kTool) == kTool ||
        window.extendedStyle & WS_EX_NOACTIVATE) {
        return Qt::ToolTip | Qt::FramelessWindowHint;
    }
    const Qt::WindowFlags onTop =
        window.extendedStyle & WS_EX_TOPMOST ? Qt::WindowStaysOnTopHint : Qt::Widget;
    return (window.owner ? Qt::Dialog : Qt::Window) | Qt::FramelessWindowHint | onTop;
}

QWidget* ParentWidget(const Window& window) {
    // For a top-level window the Qt parent is the owner, not the desktop, which is what lets Qt
    // keep a dialog above it.
    const Window* above = window.IsTopLevel() ? window.owner : window.parent;
    return above ? above->widget : nullptr;
}

} // namespace

bool QueueDesktopInput(HWND topLevel, QEvent& event) {
    switch (event.type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
        QueueMouse(topLevel, static_cast<const QMouseEvent&>(event));
        break;
    case QEvent::Wheel:
        QueueWheel(topLevel, static_cast<const QWheelEvent&>(event));
        break;
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        const auto& key = static_cast<const QKeyEvent&>(event);
        // While a key is held, Qt sends releases between the repeated presses. They are dropped,
        // so a held key gives a row of presses and one release at the end.
        const bool isEndOfRepeat = key.type() == QEvent::KeyRelease && key.isAutoRepeat();
        if (auto record = isEndOfRepeat ? std::nullopt : ToKeyRecord(key)) {
            QueueInput(*std::move(record));
        }
        break;
    }
    case QEvent::ContextMenu: // made by the windows themselves
        break;
    default:
        return false;
    }
    // Qt offers an input event that was not accepted to the parent widget, which would queue it a
    // second time.
    event.accept();
    return true;
}

void MakeWidget(Window& window) {
    // Runs once, with the first window, and needs the QApplication to exist by then.
    static const bool connected = [] {
        ServeForeignLoops();
        FollowSessionEnd();
        FollowMonitors();
        QObject::connect(qApp, &QGuiApplication::focusWindowChanged, qApp,
                         [] { QueueInput([] { FollowDesktopActivation(); }); });
        return true;
    }();
    static_cast<void>(connected);
    // The surface has to be there before the widget, whose constructor takes its own share of it.
    window.surface = std::make_shared<DrawingSurface>();
    const auto pixels = std::make_shared<DrawnPixels>();
    pixels->window = window.handle;
    // The callback shares ownership of the record, so a context that still draws after the window
    // has ended finds it valid.
    window.surface->drawn = [pixels](const QRect& box) { NoteDrawn(pixels, box); };
    window.widget = new WindowWidget(window, ParentWidget(window), FlagsOf(window));
    if (window.IsTopLevel()) {
        FollowTitle(window);
        if (window.windowClass->icon) {
            window.widget->setWindowIcon(ToIcon(window.windowClass->icon));
        }
    }
}

void EndWidget(Window& window) {
    // The record loses its pointer before the deletion starts, so code reached from it sees no
    // widget. Qt deletes child widgets along with their parent.
    delete std::exchange(window.widget, nullptr);
}

void MoveWidget(Window& window) {
    window.widget->setParent(ParentWidget(window), FlagsOf(window)); // hides it
    // Placed before it is shown again, so that it doesn't appear at the old place first.
    FollowPlace(window);
    FollowVisibility(window, false);
}

// The desktop sizes every window that doesn't forbid it, and gives the full screen to none that does.
static void FollowFixedSize(const Window& window) {
    if (!window.IsTopLevel() || window.Has(WS_THICKFRAME)) {
        return;
    }
    // A fixed window gets equal limits: at 300 by 200 both are 300 by 200. While it is maximised
    // they are lifted, or it could not grow.
    const bool isFixed = !window.Has(WS_MAXIMIZE) && !window.Has(WS_CHILD);
    window.widget->setMinimumSize(isFixed ? window.place.size() : QSize(0, 0));
    window.widget->setMaximumSize(isFixed ? window.place.size() : QSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX));
}

void FollowPlace(Window& window) {
    window.placedAt = std::chrono::steady_clock::now();
    // The limits come before the geometry, because Qt cuts a size down to the limits in force: a
    // fixed window going from 300 to 400 wide would stay at 300.
    FollowFixedSize(window);
    window.widget->setGeometry(window.place);
}

void FollowVisibility(Window& window, bool activates) {
    const bool shown = window.Has(WS_VISIBLE);
    // Equal values mean that the widget doesn't yet agree. isHidden is asked and not isVisible, as
    // a shown child of a hidden parent is not visible either.
    if (shown != window.widget->isHidden()) {
        return;
    }
    window.widget->setAttribute(Qt::WA_ShowWithoutActivating, !activates);
    window.widget->setVisible(shown);
}

void FollowState(Window& window) {
    window.placedAt = std::chrono::steady_clock::now();
    FollowFixedSize(window);
    const bool isMinimised = window.Has(WS_MINIMIZE);
    Qt::WindowStates states = isMinimised ? Qt::WindowMinimized : Qt::WindowNoState;
    if (isMinimised ? window.restoresMaximised : window.Has(WS_MAXIMIZE)) { // it stays large while it is away
        states |= window.MaximisesToFullScreen() ? Qt::WindowFullScreen : Qt::WindowMaximized;
    }
    window.widget->setWindowState(states);
}

void FollowShape(const Window& window) {
    if (!window.shape) {
        window.widget->clearMask();
    } else { // Qt takes an empty mask for none
        // An empty region is replaced by one pixel outside the widget, which leaves nothing of it
        // to see.
        window.widget->setMask(window.shape->isEmpty() ? QRegion(-2, -2, 1, 1) : *window.shape);
    }
}

void FollowOpacity(const Window& window) {
    // The divisor must be a floating point number; whole numbers would give 0 for everything below
    // 255. An opacity of 128 becomes about 0.5.
    window.widget->setWindowOpacity(window.opacity / 255.0);
}

void FollowTitle(const Window& window) {
    window.widget->setWindowTitle(QString::fromStdU16String(window.text));
}

void FollowOrder(const Window& window) {
    if (window.IsTopLevel() && (IsOffscreen() || UserIsElsewhere())) { // windows in memory have no order
        return;
    }
    // The topmost comes first. The window must already be in this list, at its new place.
    const auto& siblings = window.parent->children;
    const auto place = std::find(siblings.begin(), siblings.end(), &window);
    if (place == siblings.begin()) {
        window.widget->raise();
    } else if (window.IsTopLevel()) {
        // Qt can only raise or lower a top-level window, so one in the middle stays where the
        // desktop has it.
        if (place + 1 == siblings.end()) {
            window.widget->lower();
        }
    } else {
        // The sibling just before it in the list is the one directly above.
        window.widget->stackUnder((*(place - 1))->widget);
    }
}

void ResizePicture(Window& window, const QSize& size) {
    const Guard guard(window.surface->lock);
    QImage& picture = window.surface->image;
    if (picture.size() == size) {
        return;
    }
    if (size.isEmpty()) {
        picture = QImage();
        return;
    }
    QImage resized(size, QImage::Format_RGB32);
    resized.fill(Qt::black);
    // The common top left part is kept and the rest is black: from 100 by 50 to 80 by 60, 50 rows
    // of 80 pixels are copied and 10 black rows follow.
    const size_t kept = static_cast<size_t>(std::min(size.width(), picture.width())) * sizeof(QRgb);
    for (int y = 0; y < std::min(size.height(), picture.height()); ++y) {
        std::memcpy(resized.scanLine(y), picture.constScanLine(y), kept);
    }
    picture = std::move(resized);
}

void ShowDrawnPixels() {
    std::vector<std::shared_ptr<DrawnPixels>> drawn;
    {
        const Guard guard(drawnLock);
        // The list is swapped out under the lock and worked through without it, so other threads
        // can go on noting what they draw.
        drawn.swap(drawnLately);
    }
    for (const auto& pixels : drawn) {
        const QRegion area = TakeDrawn(*pixels);
        const auto window = FindWindowRecord(pixels->window);
        // With redrawing switched off the taken area is dropped, not kept for later.
        if (window && window->widget && window->redraws) {
            window->widget->update(area);
        }
    }
}

void ShowDrawnPixelsNow(const Window& window) {
    std::shared_ptr<DrawnPixels> drawn;
    {
        const Guard guard(drawnLock);
        const auto found = std::find_if(drawnLately.begin(), drawnLately.end(),
                                        [&](const auto& pixels) { return pixels->window == window.handle; });
        if (found == drawnLately.end()) {
            return;
        }
        drawn = *found;
        drawnLately.erase(found);
    }
    const QRegion area = TakeDrawn(*drawn); // taken in any case, or later drawing would not be noted
    if (window.redraws) {
        // Paints before it returns, whereas update leaves that to the event loop.
        window.widget->repaint(area);
    }
}

void AskForAttention(const Window& topLevel) {
    if (topLevel.Has(WS_VISIBLE)) {
        topLevel.widget->activateWindow();
    }
}

void AskForALook(const Window& topLevel) {
    QApplication::alert(topLevel.widget);
}

void AskToBeShown(const Window& topLevel) {
    // Null as long as the widget has no native window.
    if (const QWindow* window = topLevel.widget->windowHandle()) {
        x11::AskToBeShown(window->winId());
    }
}

void FocusWidget(const Window& window) {
    window.widget->setFocus(Qt::OtherFocusReason);
}

HWND GetDesktopFocus() {
    const QWindow* focused = QGuiApplication::focusWindow();
    for (const Window* window : Desktop().children) {
        // The test for null matters: a widget without a native window has a null handle too and
        // would pass for the focused one.
        if (focused && window->widget->windowHandle() == focused) {
            return window->handle;
        }
    }
    return nullptr;
}

bool DesktopFocusIsForeign() {
    // The focus is in a window of this process that has no record, such as a dialog of Qt's own.
    // When another program has it, Qt names no window and the answer is false.
    return QGuiApplication::focusWindow() && !GetDesktopFocus();
}

bool DesktopShowsMenu() {
    // Counts Qt's own popups; FlagsOf gives no window that type.
    return QApplication::activePopupWidget();
}

bool HoldMouse(const Window& topLevel) {
    if (IsOffscreen()) { // tests name the window that their events are for
        return true;
    }
    QWindow* window = topLevel.widget->windowHandle();
    // False when the window isn't on the screen yet or the grab is refused; the mouse is then not
    // held.
    return window && window->isExposed() && window->setMouseGrabEnabled(true);
}

void LetMouseGo(const Window& topLevel) {
    QWindow* window = topLevel.widget->windowHandle();
    if (window && !IsOffscreen()) {
        window->setMouseGrabEnabled(false);
    }
}
