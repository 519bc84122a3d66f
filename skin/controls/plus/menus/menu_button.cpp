/*
 * Turns pointer input into notifications numbered like the inputs. A left press or release, lost
 * capture and deactivation are reported without reaching the base class, while entering and
 * leaving go through it first.
 */
#include "skin/controls/plus/menus/menu_button.h"

#include "skin/controls/plus/menus/menu_calls.h"

Word MenuButton::Handle(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakeInput(call);
    case kElementIsInside: // also while it is disabled
        return Inherited(kElementIsInside, kHitVisible, call.B(kElementIsInside));
    }
    return call.Base();
}

Word MenuButton::TakeInput(const Call& call) {
    // A handler of the notification may remove this button while the method still runs.
    const ObjectRef kept = ObjectRef::Keep(self);
    const Input input = call.A(kElementInput);
    const auto code = static_cast<uint32_t>(input);
    const Word record = call.B(kElementInput);
    switch (input) {
    case Input::kLeftDown:
        // Only the press depends on the button being usable; a release is reported even if the
        // button was disabled in between.
        if (!IsUsable(self))
            return 0;
        Notify(self, code, record);
        return 1;
    case Input::kLeftUp:
    case Input::kCaptureLost:
    case Input::kDeactivated:
        Notify(self, code, record);
        return 0;
    case Input::kEnter:
    case Input::kLeave: {
        // The base class acts before the handler hears of it, and its answer is the one returned.
        const Word answer = call.Base();
        Notify(self, code, record);
        return answer;
    }
    default:
        return call.Base();
    }
}
