#include "skin/controls/buttons/check_box.h"

int CheckBox::ChooseFace(uint32_t state) const {
    if (!Send(self, kElementIsEnabled))
        return checked ? kOnDisabled : kOffDisabled;
    if (state & kStateFocus)
        return checked ? ByPointer(state, kOnFocused, kOnFocusedHovered, kOnFocusedPressed)
                       : ByPointer(state, kOffFocused, kOffFocusedHovered, kOffFocusedPressed);
    return checked ? ByPointer(state, kOn, kOnHovered, kOnPressed)
                   : ByPointer(state, kOff, kOffHovered, kOffPressed);
}

Word CheckBox::Handle(const Call& call) {
    switch (call.message) {
    case kCheckBoxGet:
        return checked;
    case kCheckBoxSet:
        checked = call.A(kCheckBoxSet);
        UpdateFace();
        return 1;
    case kLoadProperty:
        if (call.A(kLoadProperty) == Tag("chkd"))
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &checked);
        break;
    case kElementInput:
        return TakePress(call, [](ZelObject box) { Of(box)->checked = !Of(box)->checked; });
    case kElementKey:
        return TakeKey(call);
    }
    return AnswerOrBase(call);
}

Word CheckBox::TakeKey(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const KeyRecord* key = call.B(kElementKey);
    const intptr_t pass = call.A(kElementKey);
    if (!key || pass > 1)
        return call.Base();
    auto turn = [&] {
        checked = !checked;
        UpdateFace();
        return Notify(self, kNotifyClick);
    };
    if (pass == 0) {
        const Word isMine = key->event == Input::kKeyDown ? call.Base() : Word(0);
        if (isMine)
            turn();
        return isMine;
    }
    if (!HasFocus(self))
        return 0;
    if (!IsPressKey(*key))
        return call.Base();
    const Word answer = PressByKey(call, *key);
    return key->event == Input::kKeyDown && IsHeldByKey(self) ? turn() : answer;
}
