// Which element a mouse event is for. An element that holds the mouse gets all of them; otherwise the one
// under the pointer does, and hears when the pointer comes and goes.
#include "skin/engine/elements/surface_root.h"

#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/system_values.h"
#include "platform/windows/window_placement.h"
#include "skin/engine/base/configuration.h"
#include "skin/engine/elements/tooltips.h"

namespace {

// The last press that a second one can make a double click of.
struct LastClick {
    // A link becomes null when its element goes, so a press on a vanished element matches no later
    // one.
    ElementLink element;
    Input doubleClick = Input::kLeftDoubleClick;
    POINT point = {};
    DWORD deadline = 0;
    // False once a double click has been made, so that a third quick press counts as a single one
    // again.
    bool isOpen = false;
};

LastClick& TheLastClick() {
    // Made on the heap and never deleted, so no destructor runs for it when the process ends.
    static LastClick& last = *new LastClick;
    return last;
}

Input PressOrDoubleClick(ZelObject target, const MSG& message) {
    const bool isRight = message.message == WM_RBUTTONDOWN;
    const Input press = isRight ? Input::kRightDown : Input::kLeftDown;
    const Input doubleClick = isRight ? Input::kRightDoubleClick : Input::kLeftDoubleClick;
    // Such an element gets plain presses, and the remembered click stays as it was.
    if (!Send(target, kElementTakesDoubleClicks))
        return press;
    LastClick& last = TheLastClick();
    const int halfWidth = GetSystemMetrics(SM_CXDOUBLECLK) / 2;
    const int halfHeight = GetSystemMetrics(SM_CYDOUBLECLK) / 2;
    const int dx = message.pt.x - last.point.x;
    const int dy = message.pt.y - last.point.y;
    // The signed difference still works when the tick count wraps: a deadline of 100 and a time of
    // 0xFFFFFFF0 leave 116. A press exactly at the deadline is too late. The bounds are half open,
    // so a half width of 2 accepts dx from -2 to 1.
    const bool isSecond = last.isOpen && static_cast<int32_t>(last.deadline - message.time) > 0 &&
                          last.element == target && last.doubleClick == doubleClick && dx >= -halfWidth &&
                          dx < halfWidth && dy >= -halfHeight && dy < halfHeight;
    last.isOpen = !isSecond;
    if (isSecond)
        return doubleClick;
    last.element = target;
    last.doubleClick = doubleClick;
    last.point = message.pt;
    last.deadline = message.time + GetDoubleClickTime();
    return press;
}

int HitKind(PointerEvent event) {
    switch (event) {
    case PointerEvent::kMove:
        return kHitMove;
    case PointerEvent::kLeftDown:
        return kHitPress;
    case PointerEvent::kLeftUp:
        return kHitRelease;
    default:
        return 0;
    }
}

} // namespace

// Also keeps the hover slot up to date, so a call has effects even if the caller drops the result.
// local is written only when there is a target.
ObjectRef SurfaceRoot::FindTarget(PointerEvent event, POINT point, POINT* local) {
    ZelObject captured = Zel0GetGValue(kSlotCapture);
    // The reference keeps the target alive while the handlers called below may take it out of the
    // tree.
    ObjectRef target = ObjectRef::Keep(captured ? captured : HitTest(HitKind(event), &point));
    if (!target)
        return target;
    POINT position = {};
    Send(target, kElementGetSurfacePosition, 0, &position);
    *local = {point.x - position.x, point.y - position.y};
    const bool isInside = Send(target, kElementIsInside, 0, local);
    const bool isHovered = Zel0GetGValue(kSlotHover) == target;
    // With the mouse captured the pointer can lie outside the target. It then loses the hover but
    // still gets the event.
    if (isHovered && !isInside) {
        Zel0SetGValue(kSlotHover, nullptr);
    } else if (!isHovered && isInside) {
        // The slot is set before the enter input goes out, so a handler already finds its element
        // hovered.
        Zel0SetGValue(kSlotHover, target);
        Send(target, kElementInput, Input::kEnter);
    }
    return target;
}

Word SurfaceRoot::RoutePointer(PointerEvent event, const PointerRecord* record) {
    // Comes before the check of the record, which this event does not need. While an element holds
    // the mouse, its hover state is left alone.
    if (event == PointerEvent::kLeftWindow) {
        DropTooltip();
        if (Zel0GetGValue(kSlotCapture))
            return 0;
        Zel0SetGValue(kSlotHover, nullptr);
        return 1;
    }
    if (!record)
        return 0;
    if (event == PointerEvent::kWheel)
        return RouteWheel(*record);

    Input input;
    switch (event) {
    case PointerEvent::kMove:
        input = Input::kMove;
        CheckTooltip(element, {record->x, record->y});
        break;
    case PointerEvent::kLeftDown:
        input = Input::kLeftDown;
        HideTooltip();
        break;
    case PointerEvent::kLeftUp:
        input = Input::kLeftUp;
        break;
    case PointerEvent::kRightDown:
        input = Input::kRightDown;
        break;
    case PointerEvent::kRightUp:
        input = Input::kRightUp;
        break;
    default:
        return 0;
    }

    POINT local = {};
    ObjectRef target = FindTarget(event, {record->x, record->y}, &local);
    if (!target) {
        // FindTarget leaves the slot untouched when it finds nothing, so a move over empty space
        // has to clear it here.
        if (event == PointerEvent::kMove && !Zel0GetGValue(kSlotCapture))
            Zel0SetGValue(kSlotHover, nullptr);
        return 0;
    }
    if (event == PointerEvent::kLeftDown) {
        // The time, place and button of a press come from the window message, so without one the
        // press is not delivered. The hover change has already happened by then.
        if (!record->message)
            return 0;
        input = PressOrDoubleClick(target, *record->message);
    }
    // A copy, because the target expects coordinates relative to itself: a pointer at (110, 60)
    // over an element at (100, 50) becomes (10, 10).
    PointerRecord own = *record;
    own.x = local.x;
    own.y = local.y;
    Send(target, kElementInput, input, Word(&own));
    return 1;
}

Word SurfaceRoot::RouteWheel(const PointerRecord& record) {
    if (!record.message)
        return 0;
    // The casts keep the sign of the wheel distance: a high word of 0xFF88 becomes -120.
    WheelRecord wheel = {0, static_cast<int16_t>(HIWORD(record.message->wParam)),
                         static_cast<int16_t>(LOWORD(record.message->wParam)), record.x, record.y};
    ObjectRef target;
    if (ConfiguredValue(kConfigWheelUnderCursor)) {
        POINT point = {record.x, record.y};
        POINT local;
        // Wheel messages carry screen coordinates, unlike the other mouse events. Only the point
        // for the search is converted; the record keeps the original ones.
        if (HWND window = Send(surface, kSurfaceGetWindow))
            ScreenToClient(window, &point);
        // Searched like a move, so that turning the wheel also updates the hover.
        target = FindTarget(PointerEvent::kMove, point, &local);
    } else {
        target = ObjectRef::Keep(Zel0GetGValue(kSlotFocus));
    }
    DropTooltip(); // its element may scroll away
    Send(target, kElementInput, Input::kWheel, Word(&wheel));
    // Zero even after the target got the wheel, whereas the other events answer 1 once delivered.
    return 0;
}
