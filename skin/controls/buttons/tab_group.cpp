#include "skin/controls/buttons/tab_group.h"

#include <algorithm>
#include <cstdio>

Word TabGroup::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kTabGroupAdd:
        if (const ZelObject tab = call.B(kTabGroupAdd)) {
            tabs.push_back(tab);
            Send(tab, kElementSetHandler, HandleTab, self);
            return 1;
        }
        return 0;
    case kTabGroupRemove: {
        const ZelObject tab = call.B(kTabGroupRemove);
        const bool isOurs = std::ranges::count(tabs, tab);
        if (isOurs)
            Remove(tab);
        return isOurs;
    }
    case kTabGroupForget:
        std::erase(tabs, call.B(kTabGroupForget));
        if (current == call.B(kTabGroupForget))
            current = nullptr;
        return 0;
    case kTabGroupSetCurrent:
        SetCurrent(call.B(kTabGroupSetCurrent));
        break;
    case kTabGroupGetCurrent:
        return current;
    case kTabGroupSetAnimation:
        if (const PageAnimation* wanted = call.A(kTabGroupSetAnimation))
            SetAnimation(*wanted);
        return 0;
    case kTabGroupSwitchPages:
        if (const PageSwitch* pageSwitch = call.A(kTabGroupSwitchPages); pageSwitch && fade)
            SwitchPages(*pageSwitch);
        return 0;
    case kTabGroupGetAnimation:
        return animation;
    case kTabGroupGetAnimationTime:
        return animationTime;
    }
    return call.Base();
}

void TabGroup::SetCurrent(ZelObject tab) {
    if (tab == current)
        return;
    const ZelObject previous = std::exchange(current, tab);
    if (tab)
        Send(previous, kTabSelect, 0);
}

// When the current tab goes, the one behind it follows, or the first one.
void TabGroup::Remove(ZelObject tab) {
    const auto place = std::ranges::find(tabs, tab);
    const size_t index = static_cast<size_t>(place - tabs.begin());
    tabs.erase(place);
    if (current != tab)
        return;
    current = nullptr;
    if (tabs.empty())
        return;
    const ObjectRef next = ObjectRef::Keep(tabs[index < tabs.size() ? index : 0]);
    // Its group hears of it twice: first as the one that follows none, then as the current one.
    Send(next, kTabSelect, 1);
    Send(next, kTabSelect, 1);
}

intptr_t TabGroup::HandleTab(ZelObject tab, uint32_t code, intptr_t, intptr_t) {
    if (code == kNotifyPress && !Send(tab, kTabIsSelected))
        Send(tab, kTabSelect, 1);
    return 0;
}

// ---- Fading from page to page

void TabGroup::SetAnimation(const PageAnimation& wanted) {
    constexpr int32_t kCrossFade = 1;
    Send(fade, kAnimationStop);
    fade.Reset();
    pages.Reset();
    animation = wanted.kind;
    animationTime = wanted.time;
    if (animation != kCrossFade)
        return;

    static uint32_t counter = 0;
    char name[32];
    std::snprintf(name, sizeof(name), "TBGA081009_%x", counter);
    fade = ObjectRef::New(kClassKeyframeAnimation);
    Send(fade, kNodeSetName, 0, name);
    std::snprintf(name, sizeof(name), "TBGE081009_%x", counter++);
    pages = ObjectRef::New(kClassElementSet);
    Send(pages, kNodeSetName, 0, name);
    // Both are in the tree only while they run.
    Send(fade, kElementSetHandler,
         static_cast<ControlHandler>([](ZelObject itself, uint32_t code, intptr_t, intptr_t set) {
             if (code == kNotifyAnimationFinished) {
                 Send(reinterpret_cast<ZelObject>(set), kNodeMove, nullptr, kLastChild);
                 Send(itself, kNodeMove, nullptr, kLastChild);
             }
             return intptr_t{0};
         }),
         pages);

    float duration = static_cast<float>(animationTime * 0.001);
    Send(fade, kAnimationSetDuration, &duration);
    for (float ratio : {0.f, 1.f}) {
        AnimatedProperty property = {};
        std::snprintf(property.target, sizeof(property.target), "%s", name);
        property.group = kElementSetGetRatio.group;
        property.getCode = kElementSetGetRatio.code;
        property.setCode = kElementSetSetRatio.code;
        property.getMode = kGetThroughA;
        property.setMode = kSetInA;
        property.kind = ValueKind::kFloat;
        property.value = &ratio;
        Keyframe keyframe = {&property, 1, ratio * duration};
        Send(fade, kKeyframesAdd, &keyframe);
    }
}

void TabGroup::SwitchPages(const PageSwitch& pageSwitch) {
    Send(fade, kAnimationStop);
    Send(pages, kElementSetSetSource, pageSwitch.before);
    Send(pages, kElementSetSetTarget, pageSwitch.after);
    Send(pages, kNodeMove, pageSwitch.top, kLastChild);
    Send(fade, kNodeMove, pageSwitch.top, kLastChild);
    Send(fade, kAnimationStart);
}
