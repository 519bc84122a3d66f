#include "skin/controls/buttons/focus_strip.h"

#include "platform/windows/input.h"

Word FocusStrip::Handle(const Call& call) {
    switch (call.message) {
    case kLoaded:
        ForEachChild(self, [](ZelObject child, int) { Send(child, kElementSetFocusToParent, 1); });
        break;
    case kNodeInsertChild: {
        const Word accepted = call.Base();
        if (accepted)
            Send(call.A(kNodeInsertChild), kElementSetFocusToParent, 1);
        return accepted;
    }
    case kNodeRemoveChild: {
        const ObjectRef child = ObjectRef::Keep(call.B(kNodeRemoveChild));
        const Word removed = call.Base();
        if (removed)
            Send(child, kElementSetFocusToParent, 0);
        return removed;
    }
    case kElementGetFocusTarget: {
        // Tabs are entered at the one that is open; the others would open on the way.
        ZelObject target = self;
        ForEachChild(self, [&](ZelObject child, int) {
            if (Send(child, kTabIsSelected))
                target = child;
        });
        return target;
    }
    case kElementKey:
        if (const KeyRecord* key = call.B(kElementKey); key && call.A(kElementKey) == 1 && MoveByKey(*key))
            return 1;
        break;
    }
    return call.Base();
}

bool FocusStrip::MoveByKey(const KeyRecord& key) {
    const ZelObject focused = Zel0GetGValue(kSlotFocus);
    if ((key.event != Input::kKeyDown && key.event != Input::kKeyRepeated) ||
        Send(focused, kElementGetFocusParent) != self)
        return false;
    const bool isHorizontal = Send(self, kContainerIsHorizontal);
    const bool isForward = key.key == (isHorizontal ? VK_RIGHT : VK_DOWN);
    if (!isForward && key.key != (isHorizontal ? VK_LEFT : VK_UP))
        return false;
    ZelObject previous = nullptr;
    ZelObject next = nullptr;
    bool isPast = false;
    ForEachChild(self, [&](ZelObject child, int) {
        if (child == focused)
            isPast = true;
        else if ((!isPast || !next) && IsUsable(child) && Send(child, kElementCanTakeFocus))
            (isPast ? next : previous) = child;
    });
    const ZelObject target = isForward ? next : previous;
    if (!isPast || !target)
        return false;
    Zel0SetGValue(kSlotFocus, target);
    return true;
}
