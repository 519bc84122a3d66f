/*
 * Turns mouse input into notices of press, click and end of press, with kSlotCapture naming the
 * control that holds the mouse.
 */
#include "skin/controls/press.h"

Word TakePress(const Call& call, void (*click)(ZelObject)) {
    const ObjectRef kept = ObjectRef::Keep(call.self); // a handler may close the window
    const Input input = call.A(kElementInput);
    switch (input) {
    case Input::kLeftDown: {
        if (!IsUsable(call.self))
            return 0;
        Zel0SetGValue(kSlotCapture, call.self);
        const Word answer = call.Base();
        Notify(call.self, kNotifyPress, call.b);
        return answer;
    }
    case Input::kLeftUp:
    case Input::kDeactivated: {
        // All three are settled before the slot is cleared and `click` runs, since both can change
        // what they read.
        const bool isHeld = Zel0GetGValue(kSlotCapture) == call.self;
        const bool tells = isHeld && IsUsable(call.self);
        // A release away from the control, or a lost activation, ends the press without a click.
        const bool isClick = tells && input == Input::kLeftUp && (StateOf(call.self) & kStateHovered);
        if (isHeld)
            Zel0SetGValue(kSlotCapture, nullptr);
        if (isClick && click)
            click(call.self);
        const Word answer = call.Base();
        if (tells)
            Notify(call.self, isClick ? kNotifyClick : kNotifyPressEnded, call.b);
        return answer;
    }
    case Input::kCaptureLost: {
        const Word answer = call.Base();
        Notify(call.self, kNotifyCaptureLost, call.b);
        return answer;
    }
    default:
        return call.Base();
    }
}
