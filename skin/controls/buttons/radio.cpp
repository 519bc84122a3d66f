#include "skin/controls/buttons/radio.h"

#include "platform/windows/input.h"

#include <algorithm>
#include <cstring>

int RadioButton::ChooseFace(uint32_t state) const {
    if (!Send(self, kElementIsEnabled))
        return checked ? kOnDisabled : kOffDisabled;
    if (state & kStateFocus)
        return checked ? ByPointer(state, kOnFocused, kOnFocused, kOnFocusedPressed)
                       : ByPointer(state, kOffFocused, kOffFocusedHovered, kOffFocusedPressed);
    return checked ? ByPointer(state, kOn, kOn, kOnPressed)
                   : ByPointer(state, kOff, kOffHovered, kOffPressed);
}

Word RadioButton::Handle(const Call& call) {
    switch (call.message) {
    case kRadioGet:
        return checked;
    case kRadioSet: {
        const ObjectRef kept = ObjectRef::Keep(self);
        checked = call.A(kRadioSet);
        UpdateFace();
        Notify(self, kNotifyRadioSet);
        return 1;
    }
    case kLoadProperty:
        if (call.A(kLoadProperty) == Tag("chkd"))
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &checked);
        break;
    case kElementInput:
        return TakePress(call, [](ZelObject button) { Of(button)->checked = 1; });
    case kElementKey:
        return TakeKey(call);
    }
    return AnswerOrBase(call);
}

bool RadioButton::Check() {
    const bool isNew = !checked;
    checked = 1;
    UpdateFace();
    return isNew;
}

Word RadioButton::TakeKey(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const KeyRecord* key = call.B(kElementKey);
    const intptr_t pass = call.A(kElementKey);
    if (!key || pass > 1)
        return call.Base();
    if (pass == 0) {
        const Word isMine = key->event == Input::kKeyDown ? call.Base() : Word(0);
        if (isMine && Check()) {
            Zel0SetGValue(kSlotFocus, self);
            Notify(self, kNotifyRadioSet, 1);
        }
        return isMine;
    }
    if (!HasFocus(self) || !IsPressKey(*key))
        return call.Base();
    const Word answer = PressByKey(call, *key);
    if (key->event == Input::kKeyDown && IsHeldByKey(self) && Check())
        return Notify(self, kNotifyRadioSet, 1);
    return answer;
}

// ---- Group

namespace {

bool IsRadio(ZelObject element) {
    return IsA(element, kClassRadioButton);
}

// By itself, whatever its ancestors are.
bool IsShown(ZelObject element) {
    constexpr uint32_t both = kStateVisible | kStateEnabled;
    return (StateOf(element) & both) == both;
}

int PositionOf(ZelObject container, ZelObject wanted) {
    int position = -1;
    ForEachChild(container, [&](ZelObject child, int i) { position = child == wanted ? i : position; });
    return position;
}

} // namespace

void RadioGroup::OnCopy(ZelObject source) {
    const ZelObject theirs = Of(source)->chosen;
    chosen = theirs ? Send(self, kContainerGetChild, PositionOf(source, theirs)) : nullptr;
}

// The buttons may live on in somebody's hands.
void RadioGroup::OnDestroy() {
    ForEachChild(self, [](ZelObject child, int) {
        if (IsRadio(child))
            Send(child, kElementSetHandler);
    });
}

Word RadioGroup::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kRadioGroupGet:
        return call.b ? Send(chosen, kElementGetName, 32, call.B(kRadioGroupGet)) : 0;
    case kRadioGroupSet:
        return CheckByName(call.B(kRadioGroupSet));
    case kElementCanTakeFocus:
        return call.B(kElementCanTakeFocus) || call.A(kElementCanTakeFocus) == 1;
    case kElementGetFocusTarget:
        return chosen;
    case kElementKey:
        if (const KeyRecord* key = call.B(kElementKey); key && call.A(kElementKey) == 1 && MoveByKey(*key))
            return 1;
        break;
    case kLoadProperty:
        if (call.A(kLoadProperty) == Tag("rgsd"))
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &defaultIndex);
        break;
    case kLoaded:
        CheckDefault();
        break;
    case kNodeInsertChild: {
        const ZelObject child = call.A(kNodeInsertChild);
        const Word accepted = call.Base();
        if (accepted && IsRadio(child)) {
            Send(child, kElementSetHandler, HandleButton, self);
            Send(child, kElementSetFocusToParent, 1);
        }
        return accepted;
    }
    case kNodeRemoveChild: {
        const ObjectRef child = ObjectRef::Keep(call.B(kNodeRemoveChild));
        if (chosen == child)
            chosen = nullptr;
        const Word removed = call.Base();
        if (removed && IsRadio(child)) {
            Send(child, kElementSetHandler);
            Send(child, kElementSetFocusToParent, 0);
        }
        return removed;
    }
    }
    return call.Base();
}

intptr_t RadioGroup::HandleButton(ZelObject button, uint32_t code, intptr_t param, intptr_t user) {
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    RadioGroup* group = Of(kept);
    if (!group)
        return 0;
    const bool isChecked = Send(button, kRadioGet);
    if (code == kNotifyClick) {
        if (button == group->chosen || !isChecked)
            return 0;
        group->UncheckOthers(button);
        return group->Report(button);
    }
    if (code != kNotifyRadioSet || !IsShown(button))
        return 0;
    if (button == group->chosen) {
        if (!isChecked)
            group->chosen = nullptr;
        return 0;
    }
    if (!isChecked)
        return 0;
    Send(group->chosen, kRadioSet, 0);
    if (param)
        return group->Report(button);
    group->chosen = button;
    return 0;
}

Word RadioGroup::Report(ZelObject button) {
    NameChange change = {};
    Send(button, kElementGetName, 32, change.names);
    Send(chosen, kElementGetName, 32, change.names + std::strlen(change.names) + 1);
    chosen = button;
    return Notify(self, kNotifyRadioChosen, &change);
}

void RadioGroup::UncheckOthers(ZelObject button) {
    ForEachChild(self, [&](ZelObject child, int) {
        if (child != button && IsRadio(child) && IsShown(child))
            Send(child, kRadioSet, 0);
    });
}

// The default one, or the first that can be chosen.
void RadioGroup::CheckDefault() {
    ZelObject wanted = nullptr;
    ZelObject first = nullptr;
    int index = 0;
    ForEachChild(self, [&](ZelObject child, int) {
        if (!IsRadio(child))
            return;
        Send(child, kElementSetFocusToParent, 1);
        if (index++ == defaultIndex)
            wanted = child;
        else if (!first && IsShown(child))
            first = child;
    });
    if (!wanted)
        wanted = first;
    UncheckOthers(wanted);
    Send(wanted, kRadioSet, 1);
    chosen = wanted;
}

bool RadioGroup::CheckByName(const char* name) {
    if (!name)
        return false;
    ZelObject wanted = nullptr;
    ForEachChild(self, [&](ZelObject child, int) {
        if (!wanted && IsRadio(child) && !Send(child, kNodeCompareName, 0, name))
            wanted = child;
    });
    if (!wanted)
        return false;
    const ObjectRef kept = ObjectRef::Keep(wanted);
    Send(wanted, kRadioSet, 1);
    const ZelObject focused = Zel0GetGValue(kSlotFocus);
    if (IsRadio(focused) && Send(focused, kElementGetFocusParent) == self)
        Zel0SetGValue(kSlotFocus, wanted);
    return true;
}

bool RadioGroup::MoveByKey(const KeyRecord& key) {
    const ZelObject focused = Zel0GetGValue(kSlotFocus);
    if ((key.event != Input::kKeyDown && key.event != Input::kKeyRepeated) || key.key < VK_LEFT ||
        key.key > VK_DOWN || !IsRadio(focused) || Send(focused, kElementGetFocusParent) != self || !chosen)
        return false;
    const bool isForward = key.key == VK_RIGHT || key.key == VK_DOWN;
    ZelObject previous = nullptr;
    ZelObject next = nullptr;
    bool isPast = false;
    ForEachChild(self, [&](ZelObject child, int) {
        if (child == chosen)
            isPast = true;
        else if (IsRadio(child) && IsUsable(child)) {
            if (!isPast)
                previous = child;
            else if (!next)
                next = child;
        }
    });
    const ObjectRef target = ObjectRef::Keep(isForward ? next : previous);
    if (!isPast || !target)
        return false;
    Zel0SetGValue(kSlotFocus, target);
    Send(target, kRadioSet, 1);
    Report(target);
    return true;
}
