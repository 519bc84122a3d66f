// Private: the tabs with one link name. The group knows which one is current, and fades from page to page.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <vector>

struct TabGroup : ZelClass<TabGroup, kClassTabGroup, kClassElement> {
    std::vector<ZelObject> tabs; // they keep the group
    ZelObject current = nullptr;
    int32_t animation = 0;
    int32_t animationTime = 0; // milliseconds
    ObjectRef fade;            // a keyframe animation
    ObjectRef pages;           // the element set that it drives

    TabGroup() = default;
    TabGroup(const TabGroup&) = delete;
    void OnDestroy() { Send(fade, kAnimationStop); }

    Word Handle(const Call& call);

private:
    void Remove(ZelObject tab);
    void SetCurrent(ZelObject tab);
    void SetAnimation(const PageAnimation& wanted);
    void SwitchPages(const PageSwitch& pageSwitch);
    static intptr_t HandleTab(ZelObject tab, uint32_t code, intptr_t param, intptr_t group);
};
