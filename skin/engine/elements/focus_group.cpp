// Groups nest. What an inner group holds is one stop on the way through the group around it, and focus that
// comes to that stop goes to the member that had it last.
#include "skin/engine/elements/focus_group.h"

#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"

#include <algorithm>
#include <vector>

namespace {

ZelObject GroupOf(ZelObject member) {
    return Send(member, kElementGetFocusGroup);
}

bool IsGroup(ZelObject object) {
    return FocusGroup::Of(object) != nullptr;
}

// The groups that a member lies in, from its own outwards.
std::vector<FocusGroup*> GroupsAround(ZelObject member) {
    std::vector<FocusGroup*> groups;
    for (FocusGroup* group = FocusGroup::Of(GroupOf(member));
         group && std::ranges::find(groups, group) == groups.end();
         group = FocusGroup::Of(GroupOf(group->self)))
        groups.push_back(group);
    return groups;
}

bool MayHaveFocus(ZelObject node) {
    return !IsGroup(node) && IsUsable(node) && Send(node, kElementCanTakeFocus, 1) &&
           IsUsable(Send(node, kElementGetFocusTarget));
}

// The places where a key can lead to in a group, in the order of the tree.
struct Way {
    struct Stop {
        ZelObject member; // an element or an inner group
        ZelObject first, last;
    };

    ZelObject group;
    ZelObject start;
    std::vector<Stop> stops;
    size_t beforeStart = 0;

    void Visit(ZelObject node) {
        if (node == start)
            beforeStart = stops.size();
        if (!MayHaveFocus(node) || Send(node, kElementGetFocusParent))
            return;
        ZelObject member = node;
        for (const FocusGroup* around : GroupsAround(node)) {
            if (around->self == group) {
                const auto known = std::ranges::find(stops, member, &Stop::member);
                if (known == stops.end())
                    stops.push_back({member, node, node});
                else
                    known->last = node;
                return;
            }
            member = around->self;
        }
    }
};

} // namespace

Word FocusGroup::Handle(const Call& call) {
    switch (call.message) {
    case kElementGetLayoutKind:
        return kLayoutNone;
    case kLoadProperty: {
        int32_t value = 0;
        if (call.A(kLoadProperty) == Tag("skey"))
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &key);
        if (call.A(kLoadProperty) == Tag("defe")) {
            if (!Send(call.B(kLoadProperty), kFileReadInteger, 0, &value))
                return 0;
            char name[kLongestName + 1] = {};
            Send(Send(call.B(kLoadProperty), kFileGetString, value), kTextGetA, sizeof(name), name);
            if (*name)
                defaultMember = name;
            return 1;
        }
        break;
    }
    case kLoaded:
        ResolveNames();
        break;
    case kFocusNavigate:
        return Navigate(call.A(kFocusNavigate), call.B(kFocusNavigate));
    case kFocusGained: {
        // Every group from here outwards remembers through which member the focus came.
        ZelObject member = call.B(kFocusGained);
        for (FocusGroup* group : GroupsAround(member)) {
            group->remembered = member;
            member = group->self;
        }
        return 1;
    }
    case kFocusGetKey:
        return key;
    case kFocusSetKey:
        key = call.A(kFocusSetKey);
        return 1;
    case kFocusGetDefaultMember:
        if (call.A(kFocusGetDefaultMember) <= static_cast<intptr_t>(defaultMember.size()))
            return -1;
        return CopyName(defaultMember, call.A(kFocusGetDefaultMember), call.B(kFocusGetDefaultMember));
    case kFocusSetDefaultMember: {
        const char* name = call.B(kFocusSetDefaultMember);
        std::string_view text = name ? name : "";
        if (text.size() > kLongestName)
            return 0;
        defaultMember = text;
        return 1;
    }
    }
    return call.Base();
}

void FocusGroup::ResolveNames() {
    ZelObject parent = Send(self, kElementGetParent);
    char outer[kLongestName + 1] = {};
    if (IsGroup(parent))
        Send(parent, kElementGetName, sizeof(outer), outer);
    Send(self, kElementSetFocusGroupName, 0, outer);
    if (!defaultMember.empty() &&
        GroupOf(Send(TopOf(self), kContainerFind, 1, defaultMember.c_str())) != self)
        defaultMember.clear();
}

ZelObject FocusGroup::Favourite() {
    const auto isHere = [&](ZelObject member) {
        return member && GroupOf(member) == self && (IsGroup(member) || MayHaveFocus(member));
    };
    if (isHere(remembered))
        return remembered;
    ZelObject usual =
        defaultMember.empty() ? nullptr : Send(TopOf(self), kContainerFind, 1, defaultMember.c_str());
    if (!isHere(usual))
        return nullptr;
    remembered = usual;
    return usual;
}

// Whoever takes the focus when it comes to this member from outside its groups.
ZelObject FocusGroup::TargetIn(ZelObject member) {
    std::vector<FocusGroup*> chain = GroupsAround(member);
    chain.erase(std::ranges::find(chain, this), chain.end());
    for (size_t i = chain.size(); i--;) {
        ZelObject favourite = chain[i]->Favourite();
        if (!favourite)
            continue;
        int steps = 0;
        while (FocusGroup* inner = Of(favourite)) {
            favourite = inner->Favourite();
            if (!favourite || ++steps > 100)
                return member;
        }
        return favourite;
    }
    return member;
}

// Lets the next group outwards that knows the key have it.
Word FocusGroup::PassOn(KeyRecord* record) {
    ZelObject member = self;
    for (FocusGroup* group : GroupsAround(self)) {
        if (group != this && group->key == record->key)
            return Send(group->self, kFocusNavigate, record, member);
        group->start = start;
        member = group->self;
    }
    return 0;
}

Word FocusGroup::Navigate(KeyRecord* record, ZelObject from) {
    if (!record)
        return 0;
    const FocusGroup* inner = Of(from);
    start = inner ? inner->start : from;
    if (record->key != key)
        return PassOn(record);

    Way way = {self, start, {}};
    NodeWalk walk = {[](ZelObject node, void* user) {
                         static_cast<Way*>(user)->Visit(node);
                         return 1;
                     },
                     &way};
    Send(TopOf(start), kContainerWalk, kWalkParentsFirst, &walk);
    const std::vector<Way::Stop>& stops = way.stops;
    // One that is no stop itself, such as an element that was disabled, stands between two of them.
    const auto here = std::ranges::find(stops, from, &Way::Stop::member);
    const bool isStop = here != stops.end();
    const size_t at = isStop ? static_cast<size_t>(here - stops.begin()) : way.beforeStart;
    const bool isLast = record->backward ? at == 0 : at + isStop >= stops.size();
    if (isLast) {
        // Where the group around it goes on with the same key, the way leads out of this one.
        const ZelObject focused = Zel0GetGValue(kSlotFocus);
        if (PassOn(record) && Zel0GetGValue(kSlotFocus) != focused)
            return 1;
    }
    if (stops.empty() || (isStop && stops.size() == 1))
        return 1;
    const Way::Stop& next =
        record->backward ? stops[(isLast ? stops.size() : at) - 1] : stops[isLast ? 0 : at + isStop];
    const ZelObject chosen = TargetIn(record->backward ? next.last : next.first);
    Zel0SetGValue(kSlotFocus, Send(chosen, kElementGetFocusTarget));
    return 1;
}
