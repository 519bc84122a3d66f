#include "skin/controls/plus/menus/menu_button.h"

#include "skin/controls/plus/menus/menu_calls.h"

Word MenuButton::Handle(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakeInput(call);
    case kElementIsInside: // also while it is disabled
        return Inherited(kElementIsInside, kHitVisible, call.b);
    }
    return call.Base();
}

Word MenuButton::TakeInput(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const auto code = static_cast<uint32_t>(call.a);
    switch (static_cast<Input>(code)) {
    case Input::kLeftDown:
        if (!IsUsable(self))
            return 0;
        Notify(self, code, call.b);
        return 1;
    case Input::kLeftUp:
    case Input::kCaptureLost:
    case Input::kDeactivated:
        Notify(self, code, call.b);
        return 0;
    case Input::kEnter:
    case Input::kLeave: {
        const Word answer = call.Base();
        Notify(self, code, call.b);
        return answer;
    }
    default:
        return call.Base();
    }
}
