/*
 * Lets a Qt widget live in a window and obey that window's messages. Deliver finds the window's
 * control and passes the message to Handle, which turns it into Qt events for the widget. Real
 * keys and composed text go the other way first: eventFilter takes them from Qt and queues them as
 * input, so the window procedure sees them before the widget does. Whether an event is spontaneous
 * tells the two directions apart. Show must have supplied a widget before messages reach Handle,
 * which uses it unchecked.
 */
#include "platform/controls/native_control.h"
#include "platform/controls/native_look.h"
#include "platform/drawing/drawing_object_private.h"
#include "platform/drawing/text_layout.h"
#include "platform/system/clock.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"
#include "platform/windows/windows.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QPointingDevice>

namespace {

auto& Controls() {
    static auto* controls = new std::map<HWND, std::shared_ptr<NativeControl>>; // widgets outlive main
    return *controls;
}

Qt::KeyboardModifiers HeldModifiers() {
    Qt::KeyboardModifiers modifiers;
    // GetKeyState is negative while the key is held, as its top bit is set.
    modifiers.setFlag(Qt::ShiftModifier, GetKeyState(VK_SHIFT) < 0);
    modifiers.setFlag(Qt::ControlModifier, GetKeyState(VK_CONTROL) < 0);
    return modifiers;
}

Qt::KeyboardModifiers ToModifiers(WPARAM held) {
    Qt::KeyboardModifiers modifiers;
    return modifiers.setFlag(Qt::ShiftModifier, held & MK_SHIFT)
        .setFlag(Qt::ControlModifier, held & MK_CONTROL);
}

Qt::MouseButtons ToButtons(WPARAM held) {
    Qt::MouseButtons buttons;
    buttons.setFlag(Qt::LeftButton, held & MK_LBUTTON).setFlag(Qt::RightButton, held & MK_RBUTTON);
    return buttons.setFlag(Qt::MiddleButton, held & MK_MBUTTON);
}

// Making an event changes what Qt remembers of its device. With the real mouse's last press overwritten, Qt
// would see no double click.
const QPointingDevice* ForwardingMouse() {
    static const auto* mouse =
        new QPointingDevice(QStringLiteral("forwarding mouse"), 0, QInputDevice::DeviceType::Mouse,
                            QPointingDevice::PointerType::Generic, QInputDevice::Capability::Position, 1, 3);
    return mouse;
}

// Each button has three messages in a row: down, up, double click.
std::pair<QEvent::Type, Qt::MouseButton> ToMouseAction(UINT message) {
    constexpr QEvent::Type kTypes[] = {QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
                                       QEvent::MouseButtonDblClick};
    constexpr Qt::MouseButton kButtons[] = {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton};
    if (message == WM_MOUSEMOVE) {
        return {QEvent::MouseMove, Qt::NoButton};
    }
    // WM_RBUTTONUP is 4 above WM_LBUTTONDOWN: 4 % 3 = 1 is a release, 4 / 3 = 1 the right button.
    // Only the messages up to WM_MBUTTONDBLCLK fit the tables, and Handle lets no others through.
    const UINT index = message - WM_LBUTTONDOWN;
    return {kTypes[index % std::size(kTypes)], kButtons[index / std::size(kTypes)]};
}

// 0 for a key that types something: that comes as WM_CHAR.
int ToCommandKey(int key) {
    const bool isLetter = key >= 'A' && key <= 'Z';
    if (isLetter) {
        // Letters have the same codes in both systems. One is a command only with Ctrl and without
        // Alt, because Ctrl and Alt together, as AltGr, may type a character.
        return GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_MENU) >= 0 ? key : 0;
    }
    const int named = ToQtKey(key);
    // Qt's codes for keys without a character start at Key_Escape; a digit lies below and gives 0.
    return named >= Qt::Key_Escape && key != VK_TAB ? named : 0;
}

} // namespace

// The window must have its record by now; the widget in that record may be null.
NativeControl::NativeControl(HWND window) : window_(window), frame_(FindWindowRecord(window)->widget) {
    WearNativeLook();
    if (frame_) {
        frame_->installEventFilter(this);
    }
}

NativeControl::~NativeControl() {
    // Cleared before the deletion, so that eventFilter no longer takes events of the dying widget
    // for those of widget_.
    delete std::exchange(widget_, nullptr);
}

void NativeControl::Keep(std::shared_ptr<NativeControl> control) {
    // The key is read before the pointer is emptied: std::move only casts, and the move itself
    // happens inside the assignment. An earlier control of the same window is let go.
    Controls()[control->window_] = std::move(control);
}

LRESULT NativeControl::Deliver(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto found = Controls().find(window);
    if (found == Controls().end()) {
        return DefWindowProcW(window, message, wParam, lParam);
    }
    // A copy, not a reference: handling the message may destroy the window and erase the entry,
    // and the control must last until Handle returns.
    const std::shared_ptr<NativeControl> control = found->second;
    const LRESULT answer = control->Handle(message, wParam, lParam);
    if (message == WM_NCDESTROY) {
        // Erased by key, since a nested call during Handle may have made `found` invalid.
        Controls().erase(window);
        if (QWidget* frame = std::exchange(control->frame_, nullptr)) {
            frame->setFocusProxy(nullptr);
        }
        if (control->widget_) { // it must not go with the window: one of its own functions may be running
            control->widget_->blockSignals(true);
            control->widget_->setParent(nullptr);
        }
    }
    return answer;
}

// Also replaces a widget in use. The old one is silenced and hidden at once but deleted later, as
// the call may come from one of its own functions.
void NativeControl::Show(QWidget* widget) {
    if (QWidget* before = std::exchange(widget_, widget)) {
        before->blockSignals(true);
        before->hide();
        before->deleteLater();
    }
    widget->setParent(frame_);
    // The real mouse passes through to the frame; the widget gets only the events that GiveMouse
    // and GiveWheel send. Those must not climb to the frame when unused, hence the next attribute.
    widget->setAttribute(Qt::WA_TransparentForMouseEvents);
    widget->setAttribute(Qt::WA_NoMousePropagation);
    // Qt must not move the focus by itself on a click or Tab: the window's focus decides.
    widget->setFocusPolicy(Qt::NoFocus);
    widget->setContextMenuPolicy(Qt::NoContextMenu);
    widget->setEnabled(IsWindowEnabled(window_));
    widget->setAcceptDrops(false);
    // Parts such as a viewport accept drops on their own account.
    for (QWidget* part : widget->findChildren<QWidget*>()) {
        part->setAcceptDrops(false);
    }
    widget->installEventFilter(this);
    SetFont(font_);
    if (frame_) {
        frame_->setFocusProxy(widget);
        widget->resize(FindWindowRecord(window_)->place.size());
        widget->show();
    }
    // The old widget may have held the keyboard for the window, so the new one takes it over.
    if (GetFocus() == window_) {
        widget->setFocus(Qt::OtherFocusReason);
    }
}

DWORD NativeControl::Style() const {
    return static_cast<DWORD>(GetWindowLongW(window_, GWL_STYLE));
}

// Returns only after the parent has answered. The parent may have destroyed the window by then,
// which leaves frame_ null.
LRESULT NativeControl::TellParent(UINT message, WPARAM wParam, LPARAM lParam) const {
    return SendMessageW(GetParent(window_), message, wParam, lParam);
}

LRESULT NativeControl::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    // Signed, because a captured mouse can be left of or above the window. The wheel message gives
    // screen coordinates, the others those of the window.
    const QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
    if (message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK) {
        GiveMouse(message, wParam, point);
    }
    switch (message) {
    case WM_SIZE:
        widget_->resize(LOWORD(lParam), HIWORD(lParam));
        return 0;
    case WM_ENABLE:
        widget_->setEnabled(wParam);
        return 0;
    case WM_KILLFOCUS:
        widget_->clearFocus();
        return 0;
    case WM_SETFONT:
        SetFont(reinterpret_cast<HFONT>(wParam));
        return 0;
    case WM_GETFONT:
        return reinterpret_cast<LRESULT>(font_);
    case WM_MOUSEWHEEL:
        if (GiveWheel(wParam, point)) {
            return 0;
        }
        break;
    case WM_MOUSELEAVE:
        FollowPointer(nullptr);
        return 0;
    case WM_CAPTURECHANGED:
        pressed_ = nullptr;
        return 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
        if (const int key = ToCommandKey(static_cast<int>(wParam))) {
            // Bit 30 says that the key was down before, so on WM_KEYDOWN it means a repeat. It is
            // set on WM_KEYUP as well, hence the test of isDown.
            constexpr LPARAM kWasDown = 1 << 30;
            const bool isDown = message == WM_KEYDOWN;
            GiveKey(isDown ? QEvent::KeyPress : QEvent::KeyRelease, key, {}, isDown && lParam & kWasDown);
        }
        return 0;
    case WM_CHAR:
        GiveLetter(static_cast<char16_t>(wParam));
        return 0;
    }
    return DefWindowProcW(window_, message, wParam, lParam);
}

void NativeControl::SetFont(HFONT font) {
    font_ = font;
    // A handle without a font object, null among them, gives Qt's default font. font_ keeps the
    // handle as it came, for WM_GETFONT.
    const auto object = Find<FontObject>(font);
    widget_->setFont(object ? MakeFont(object->record, LetterFit::Lines) : QFont());
}

// ---- Mouse

void NativeControl::GiveMouse(UINT message, WPARAM held, QPoint point) {
    const auto [type, button] = ToMouseAction(message);
    QWidget* under = widget_->childAt(point);
    // After a press the same part gets the events until the release, even with the pointer outside
    // it. childAt answers null where no child lies, so the widget itself is next. Focus and
    // capture run other code that may delete the part, hence the QPointer.
    const QPointer<QWidget> part = pressed_ ? pressed_.data() : under ? under : widget_;
    if (type == QEvent::MouseMove) {
        FollowPointer(part);
        held = pressed_ ? held : held & (MK_SHIFT | MK_CONTROL); // a press elsewhere selects nothing here
    } else if (type != QEvent::MouseButtonRelease) {
        // pressed_ is set last, since these calls can bring WM_CAPTURECHANGED, which clears it.
        SetFocus(window_);
        SetCapture(window_);
        pressed_ = part;
    } else if (!pressed_) {
        return;
    } else if (!ToButtons(held)) {
        ForgetPress();
    }
    if (part && frame_) {
        QMouseEvent event(type, part->mapFrom(widget_, point), widget_->mapToGlobal(point), button,
                          ToButtons(held), ToModifiers(held), ForwardingMouse());
        QApplication::sendEvent(part, &event);
    }
}

void NativeControl::ForgetPress() {
    pressed_ = nullptr;
    // Another window may have taken the capture meanwhile, and must keep it.
    if (GetCapture() == window_) {
        ReleaseCapture();
    }
}

void NativeControl::FollowPointer(QWidget* part) {
    if (part == hovered_) {
        return;
    }
    // hovered_ changes before the events go out, so a nested call already finds the new part.
    if (const QPointer<QWidget> left = std::exchange(hovered_, part)) {
        QEvent leave(QEvent::Leave);
        QHoverEvent hoverLeave(QEvent::HoverLeave, {-1, -1}, {-1, -1}, {-1, -1});
        QApplication::sendEvent(left, &leave);
        QApplication::sendEvent(left, &hoverLeave);
    }
    if (part) {
        // A request is good for one WM_MOUSELEAVE, so it is made again for each newly entered
        // part.
        TRACKMOUSEEVENT request = {sizeof request, TME_LEAVE, window_, 0};
        TrackMouseEvent(&request);
    }
}

bool NativeControl::GiveWheel(WPARAM wParam, QPoint screen) {
    const auto* scrolled = qobject_cast<QAbstractScrollArea*>(widget_);
    if (!scrolled) {
        return false;
    }
    QWidget* part = scrolled->viewport();
    // The high word is signed: 0xFF88 is a notch of -120, which would read as 65416 without the
    // cast.
    const QPoint turned(0, static_cast<int16_t>(HIWORD(wParam)));
    QWheelEvent event(part->mapFromGlobal(screen), screen, {}, turned, ToButtons(wParam), ToModifiers(wParam),
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(part, &event);
    // Unused turning, such as at the end of the text, lets Handle pass the message on to
    // DefWindowProcW.
    return event.isAccepted();
}

// ---- Keys

void NativeControl::GiveKey(QEvent::Type type, int key, const QString& text, bool isRepeat) {
    // A letter already contains what Shift or AltGr made of it; with Ctrl among the modifiers Qt
    // could take it for a shortcut.
    QKeyEvent event(type, key, text.isEmpty() ? HeldModifiers() : Qt::NoModifier, text, isRepeat);
    QApplication::sendEvent(widget_, &event);
}

void NativeControl::GiveLetter(char16_t unit) {
    // An emoji comes as two messages: 0xD83D is kept and types nothing, then 0xDE00 takes it out
    // and both go as one text. A first half followed by anything else is dropped, as is a second
    // half alone. Control characters end here too: Backspace and Return were already given as
    // keys.
    const char16_t firstHalf = std::exchange(firstHalf_, QChar::isHighSurrogate(unit) ? unit : 0);
    if (firstHalf_ || QChar::category(unit) == QChar::Other_Control) {
        return;
    }
    if (!QChar::isLowSurrogate(unit)) {
        GiveKey(QEvent::KeyPress, Qt::Key_unknown, QString(QChar(unit)), false);
    } else if (firstHalf) {
        GiveKey(QEvent::KeyPress, Qt::Key_unknown, QString(QChar(firstHalf)) + QChar(unit), false);
    }
}

// What dead keys and input methods finish becomes WM_CHAR, in its turn among the keys. What they are still
// working on only shows.
void NativeControl::TakeComposedText(const QInputMethodEvent& event) {
    const std::u16string finished = event.commitString().toStdU16String();
    if (!finished.empty()) {
        QueueInput(KeyRecord{WM_KEYDOWN, 0, 1, finished, GetTickCount()});
        QueueInput(KeyRecord{WM_KEYUP, 0, 1, {}, GetTickCount()});
    }
    // An empty composition is passed on once after a filled one, to wipe what still shows. The new
    // event leaves out the finished text, which would otherwise be entered twice.
    if (!event.preeditString().isEmpty() || isComposing_) {
        isComposing_ = !event.preeditString().isEmpty();
        QInputMethodEvent unfinished(event.preeditString(), event.attributes());
        // sendEvent would lead back into eventFilter and so here without end. The cast is needed
        // because event is public in QObject but protected in QWidget.
        static_cast<QObject*>(widget_)->event(&unfinished); // past this filter
    }
}

bool NativeControl::eventFilter(QObject* watched, QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (watched == frame_) { // a key that the widget had no use for climbs up, and was a message already
        if (isKey && !event->spontaneous()) {
            event->accept();
            return true;
        }
    } else if (watched == widget_ && isKey && event->spontaneous()) {
        return QueueDesktopInput(nullptr, *event);
    } else if (watched == widget_ && event->type() == QEvent::InputMethod) {
        TakeComposedText(static_cast<QInputMethodEvent&>(*event));
        return true;
    }
    return false;
}
