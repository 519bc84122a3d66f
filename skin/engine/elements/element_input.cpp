// How an element tells what happened to it, what it does with the mouse and the keys, and how both start and
// stop animations.
#include "skin/engine/elements/element.h"

#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"

#include <algorithm>
#include <functional>

namespace {

using TriggerTest = std::function<bool(const AnimationTrigger&)>;

// The first trigger of an animation that names this element and passes the test.
const AnimationTrigger* FindTrigger(ZelObject animation, MessageOf<int32_t()> count,
                                    MessageOf<const AnimationTrigger*(int32_t index)> get,
                                    const char* element, const TriggerTest& test) {
    for (int i = 0, all = Send(animation, count); i < all; i++) {
        const AnimationTrigger* trigger = Send(animation, get, i);
        if (trigger && SameName(trigger->element, element) && test(*trigger))
            return trigger;
    }
    return nullptr;
}

bool HasValue(const AnimationTrigger& trigger, int value) {
    return trigger.first == value || trigger.second == value;
}

enum class Way { kNone, kForward, kBackward };

// In which direction a change of state runs through the trigger.
Way WayThrough(const AnimationTrigger& trigger, int oldState, int newState) {
    if (trigger.kind == kTriggerState)
        return HasValue(trigger, newState) ? Way::kForward : Way::kNone;
    if (trigger.kind != kTriggerTransition || oldState == newState)
        return Way::kNone;
    bool forward, backward;
    if (trigger.first == -1) {
        forward = newState == trigger.second;
        backward = oldState == trigger.second;
    } else if (trigger.second == -1) {
        forward = oldState == trigger.first;
        backward = newState == trigger.first;
    } else {
        forward = oldState == trigger.first && newState == trigger.second;
        backward = oldState == trigger.second && newState == trigger.first;
    }
    if (forward)
        return Way::kForward;
    return backward && (trigger.flags & 1) ? Way::kBackward : Way::kNone;
}

} // namespace

// ---- Notifications

Word Element::Notify(uint32_t code, intptr_t param) {
    ObjectRef kept = ObjectRef::Keep(self);
    Word answer;
    // A listener may add and remove others, itself included.
    const std::vector<std::shared_ptr<Listener>> present = listeners;
    for (const std::shared_ptr<Listener>& listener : present) {
        if (listener->removed)
            continue;
        try {
            answer = listener->function(self, code, param, listener->user);
        } catch (...) {
            // One listener's trouble is not the others'.
        }
    }

    if (!startedAnimations.empty() || !stoppedAnimations.empty()) {
        const std::string name = NameOf(self);
        auto isCode = [&](const AnimationTrigger& trigger) {
            return trigger.kind == kTriggerNotification && HasValue(trigger, static_cast<int>(code));
        };
        for (const std::string& each : std::vector(startedAnimations)) {
            ZelObject animation = FindFromAncestors(self, each.c_str());
            if (FindTrigger(animation, kAnimationStartTriggerCount, kAnimationGetStartTrigger, name.c_str(),
                            isCode))
                Send(animation, kAnimationStart);
        }
        for (const std::string& each : std::vector(stoppedAnimations)) {
            ZelObject animation = FindFromAncestors(self, each.c_str());
            if (FindTrigger(animation, kAnimationStopTriggerCount, kAnimationGetStopTrigger, name.c_str(),
                            isCode))
                Send(animation, kAnimationStop);
        }
    }

    if (handler)
        return handler(self, code, param, handlerUser);
    if (Send(Send(self, kElementGetRoot), kRootGetBubbling)) {
        NotifyBubbleRecord record = {sizeof(record), self, code, param, handlerUser};
        Send(Send(self, kElementGetParent), kElementBubble, 0, &record);
    }
    return answer;
}

void Element::TriggerState(int oldState, int newState) {
    ObjectRef kept = ObjectRef::Keep(self);
    const std::string name = NameOf(self);
    auto matches = [&](const AnimationTrigger& trigger) {
        return WayThrough(trigger, oldState, newState) != Way::kNone;
    };
    for (const std::string& each : std::vector(startedAnimations)) {
        ZelObject animation = FindFromAncestors(self, each.c_str());
        const AnimationTrigger* trigger = FindTrigger(animation, kAnimationStartTriggerCount,
                                                      kAnimationGetStartTrigger, name.c_str(), matches);
        if (!trigger)
            continue;
        bool turns = trigger->flags & 1;
        if (turns)
            Send(animation, kAnimationSetMode, WayThrough(*trigger, oldState, newState) == Way::kBackward);
        Send(animation, turns && Send(animation, kAnimationIsRunning) ? kAnimationResume : kAnimationStart);
    }
    for (const std::string& each : std::vector(stoppedAnimations)) {
        ZelObject animation = FindFromAncestors(self, each.c_str());
        if (FindTrigger(animation, kAnimationStopTriggerCount, kAnimationGetStopTrigger, name.c_str(),
                        matches))
            Send(animation, kAnimationStop, 1);
    }
}

void Element::AddAnimation(std::vector<std::string>& names, const char* name) {
    ZelObject animation = FindFromAncestors(self, name);
    if (!animation ||
        std::ranges::any_of(names, [&](const std::string& each) { return SameName(each, name); }))
        return;
    names.push_back(name);
    Send(animation, kStateSetSetElement, NameOf(self).c_str());
}

// ---- Input

Word Element::TakeInput(Input input, Word record) {
    ObjectRef kept = ObjectRef::Keep(self);
    const uint32_t before = state;
    auto set = [&](uint32_t bits, bool on) { state = on ? state | bits : state & ~bits; };

    bool tellsState = true;
    switch (input) {
    case Input::kLeftDown: {
        set(kStatePressed, true);
        constexpr uint32_t usable = kStateVisible | kStateEnabled;
        if ((state & usable) == usable && Send(self, kElementCanTakeFocus))
            Zel0SetGValue(kSlotFocus, self);
        break;
    }
    case Input::kLeftUp:
        set(kStatePressed, false);
        break;
    case Input::kEnter:
        if (!Zel0GetGValue(kSlotDrag))
            Send(self, kElementShowCursor);
        set(kStateHovered, true);
        break;
    case Input::kLeave:
        if (!Zel0GetGValue(kSlotDrag))
            Send(self, kElementDropDrag);
        set(kStateHovered, false);
        break;
    case Input::kCaptureLost:
    case Input::kCaptureGained:
        set(kStateCapture, input == Input::kCaptureGained);
        break;
    case Input::kFocusLost:
        set(kStateFocus | kStateKeyPressed, false);
        break;
    case Input::kFocusGained:
        set(kStateFocus, true);
        Send(FocusGroup(), kFocusGained, 0, self);
        Send(SurfaceOf(self), kSurfaceFocusMoved, 0, self);
        break;
    case Input::kWheel:
        if (const auto* wheel = record.As<const WheelRecord*>(); wheel && !wheel->handled)
            Send(Send(self, kElementGetParent), kElementInput, input, record);
        break;
    case Input::kKeyDown:
        if (state & kStatePressed)
            return 0;
        set(kStatePressed | kStateKeyPressed, true);
        Send(self, kElementStateChanged, before);
        keyArmed = true;
        return Notify(kNotifyKeyDown, handlerUser);
    case Input::kKeyUp:
        if (!(state & kStateKeyPressed) || !keyArmed)
            return 0;
        set(kStatePressed | kStateKeyPressed, false);
        Send(self, kElementStateChanged, before);
        keyArmed = false;
        return Notify(kNotifyKeyUp, handlerUser);
    case Input::kKeyRepeated:
        return Notify(kNotifyKeyRepeated, handlerUser);
    default:
        tellsState = false;
    }
    if (tellsState)
        Send(self, kElementStateChanged, before);

    const uint32_t code = static_cast<uint32_t>(input);
    if (code >= kNotifyInput)
        return 1;
    if (input == Input::kLeftDown || input == Input::kLeftUp || input == Input::kLeave)
        tooltipClient.Reset();
    Notify(kNotifyInput + code, record);
    return 1;
}

void Element::ShowCursor() {
    CursorRecord cursor = {cursorId, cursorName.c_str()};
    Send(SurfaceOf(self), kSurfaceSetCursor, self, &cursor);
}

// ---- Focus and keys

Word Element::CanTakeFocus(ZelObject) {
    constexpr uint32_t usable = kStateVisible | kStateEnabled;
    if ((state & usable) != usable || !takesFocus)
        return 0;
    if (focusToParent)
        return Send(Send(self, kElementGetParent), kElementCanTakeFocus, 0, self);
    return takesFocus;
}

ZelObject Element::FocusGroup() {
    return focusGroup.empty() ? nullptr : Send(TopOf(self), kContainerFind, 1, focusGroup.c_str());
}

Word Element::TakeKey(int pass, KeyRecord* record) {
    if (!record || !HasWithAncestors(kStateVisible) || !HasWithAncestors(kStateEnabled))
        return 0;
    if (pass == 0)
        return record->key == key && record->modifiers == keyModifiers;
    if (pass == 1) {
        ZelObject parent = Send(self, kElementGetParent);
        return Send(parent ? parent : SurfaceOf(self), kElementKey, 1, record);
    }
    if (pass != 2 || (record->event != Input::kKeyDown && record->event != Input::kKeyRepeated))
        return 0;
    // Without a group of its own, it belongs to that of the last element that takes the focus in its place.
    ZelObject member = self;
    if (focusGroup.empty())
        while (ZelObject parent = Send(member, kElementGetFocusParent))
            member = parent;
    return Send(Send(member, kElementGetFocusGroup), kFocusNavigate, record, member);
}
