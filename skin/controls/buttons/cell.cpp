#include "skin/controls/buttons/cell.h"

#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/system_values.h"

#include <cstdlib>

namespace {

// A second press soon after this one, on whatever cell, is a double click.
struct LastPress {
    DWORD time = 0;
    POINT point = {};
} lastPress;

} // namespace

int Cell::ChooseFace(uint32_t state) const {
    if (!Send(self, kElementIsEnabled))
        return kDisabled;
    const bool isFocused = state & kStateFocus;
    if (isSelected)
        return isFocused ? kFocusedSelected : kSelected;
    return isFocused ? kFocused : ByPointer(state, kNormal, kHovered, kNormal);
}

Word Cell::Handle(const Call& call) {
    switch (call.message) {
    case kCellIsSelected:
        return isSelected;
    case kCellSelect:
        isSelected = call.A(kCellSelect);
        UpdateFace();
        return 1;
    case kCellGetKind:
        return kind;
    case kCellSetKind:
        kind = static_cast<uint8_t>(call.A(kCellSetKind));
        return 1;
    case kElementGetTooltip:
        return Notify(self, kNotifyCellTooltip);
    case kElementInput:
        return TakeInput(call);
    }
    return AnswerOrBase(call);
}

Word Cell::TakeInput(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const Input input = call.A(kElementInput);
    switch (input) {
    case Input::kMove:
        if (!IsUsable(self))
            return 0;
        if (Zel0GetGValue(kSlotCapture) == self &&
            !Send(self, kElementIsInside, 0, call.B(kElementInput).As<const POINT*>()))
            Notify(self, kNotifyDraggedOutside, call.b);
        return call.Base();
    case Input::kLeftDown:
        return IsUsable(self) ? Press(call) : Word(0);
    case Input::kLeftUp:
    case Input::kDeactivated:
        return Release(call);
    case Input::kEnter:
    case Input::kLeave:
        if (!IsUsable(self))
            return 0;
        Notify(self, static_cast<uint32_t>(input), call.b);
        return call.Base();
    case Input::kCaptureLost:
        // The base has to forget the press.
        call.Base(Input::kLeftUp, call.b);
        return Notify(self, kNotifyCaptureLost, call.b);
    default:
        return call.Base();
    }
}

Word Cell::Press(const Call& call) {
    Zel0SetGValue(kSlotCapture, self);
    isSelected = true;
    POINT point = {};
    Send(SurfaceOf(self), kSurfaceGetCursorPoint, 0, &point);
    const auto* record = call.B(kElementInput).As<const PointerRecord*>();
    const DWORD time =
        record && record->message ? record->message->time : static_cast<DWORD>(GetMessageTime());
    wasDoubleClicked = std::abs(point.x - lastPress.point.x) <= GetSystemMetrics(SM_CXDOUBLECLK) &&
                       std::abs(point.y - lastPress.point.y) <= GetSystemMetrics(SM_CYDOUBLECLK) &&
                       time - lastPress.time <= GetDoubleClickTime();
    const Word answer = call.Base();
    lastPress = wasDoubleClicked ? LastPress{} : LastPress{time, point};
    Notify(self, wasDoubleClicked ? kNotifyDoubleClick : kNotifyPress, call.b);
    return answer;
}

Word Cell::Release(const Call& call) {
    const bool isHeld = Zel0GetGValue(kSlotCapture) == self;
    const bool isClick = isHeld && call.A(kElementInput) == Input::kLeftUp && (StateOf(self) & kStateHovered);
    const bool isUsable = IsUsable(self);
    if (isHeld)
        Zel0SetGValue(kSlotCapture, nullptr);
    if (!isUsable)
        return 0;
    call.Base();
    if (isClick && wasDoubleClicked)
        return 0;
    return Notify(self, isClick ? kNotifyClick : kNotifyPressEnded, call.b);
}
