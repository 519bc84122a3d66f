// Private: the order in which a key, such as Tab, moves the focus through a set of elements.
#pragma once

#include "skin/engine/engine.h"

#include <string>

struct FocusGroup : ZelClass<FocusGroup, kClassFocusGroup, kClassContainer> {
    int32_t key = 0;
    ElementLink remembered;    // the member, or inner group, that last had the focus
    std::string defaultMember; // by name

    // For an outer group, while a key that this one leaves alone travels outwards.
    ZelObject start = nullptr;

    FocusGroup() = default;
    FocusGroup(const FocusGroup& other)
        : ZelClass(other), key(other.key), defaultMember(other.defaultMember) {}

    Word Handle(const Call& call);

    // The member through which the focus comes back into the group; null when it has none that takes it.
    ZelObject Favourite();

private:
    void ResolveNames();
    Word Navigate(KeyRecord* record, ZelObject from);
    Word PassOn(KeyRecord* record);
    ZelObject TargetIn(ZelObject member);
};
