// Groups nest. A key that a group doesn't know goes on to the one around it, which then leaves out the
// members of the group that the key came from. Focus that enters a group goes to the member that had it last.
#include "skin/engine/elements/focus_group.h"

#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"

#include <vector>

namespace {

ZelObject GroupOf(ZelObject member) {
    return Send(member, kElementGetFocusGroup);
}

bool IsGroup(ZelObject object) {
    return FocusGroup::Of(object) != nullptr;
}

// Looks through a tree for the member after, or before, the one that has the focus.
struct Search {
    ZelObject group;
    ZelObject start;
    ZelObject innerGroup; // where the key came from, or null
    bool isBackward;

    bool startSeen = false;
    ZelObject first = nullptr;
    ZelObject last = nullptr;
    ZelObject result = nullptr;

    // The node on the way from a member outwards that belongs to the group itself; null for strangers.
    ZelObject MemberOfGroup(ZelObject node) const {
        ZelObject member = node;
        for (ZelObject around = GroupOf(node); around != group; around = GroupOf(around)) {
            if (!around || around == innerGroup || around == member)
                return nullptr;
            member = around;
        }
        return member;
    }

    // Forwards, a key from an inner group goes on to the members behind it.
    bool LiesBeyondInner(ZelObject member) const {
        if (!innerGroup)
            return true;
        ZelObject parent = Send(innerGroup, kElementGetParent);
        if (static_cast<ZelObject>(Send(member, kElementGetParent)) != parent)
            return false;
        for (int i = 0; ZelObject child = Send(parent, kContainerGetChild, i); i++)
            if (child == member || child == innerGroup)
                return child == innerGroup;
        return false;
    }

    // False ends the walk.
    bool Visit(ZelObject node) {
        if (IsGroup(node) || !Send(node, kElementIsVisible) || !Send(node, kElementIsEnabled) ||
            !Send(node, kElementCanTakeFocus, 1))
            return true;
        if (node == start) {
            startSeen = true;
            result = isBackward ? last : first;
            return !isBackward || !last;
        }
        ZelObject member = MemberOfGroup(node);
        ZelObject target = Send(node, kElementGetFocusTarget);
        if (!member || Send(node, kElementGetFocusParent) || !Send(target, kElementIsVisible) ||
            !Send(target, kElementIsEnabled))
            return true;
        if (!first)
            first = node;
        last = node;
        if (isBackward) {
            result = node; // at the end: the last of the tree
            return true;
        }
        if (!startSeen || !LiesBeyondInner(member))
            return true;
        result = node;
        return false;
    }
};

} // namespace

Word FocusGroup::Handle(const Call& call) {
    switch (call.message) {
    case kElementGetLayoutKind:
        return kLayoutNone;
    case kLoadProperty: {
        int32_t value = 0;
        if (call.a == Tag("skey"))
            return Send(call.b, kFileReadInteger, 0, &key);
        if (call.a == Tag("defe")) {
            if (!Send(call.b, kFileReadInteger, 0, &value))
                return 0;
            char name[kLongestName + 1] = {};
            Send(Send(call.b, kFileGetString, value), kTextGetA, sizeof(name), name);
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
        return Navigate(call.a, call.b);
    case kFocusGained: {
        // Every group from here outwards remembers through which member the focus came.
        ZelObject member = call.b;
        for (FocusGroup* group = Of(GroupOf(member)); group && group->self != member;
             group = Of(GroupOf(member))) {
            group->remembered = member;
            member = group->self;
        }
        return 1;
    }
    case kFocusGetKey:
        return key;
    case kFocusSetKey:
        key = static_cast<int32_t>(call.a);
        return 1;
    case kFocusGetDefaultMember:
        if (call.a <= static_cast<intptr_t>(defaultMember.size()))
            return -1;
        return CopyName(defaultMember, call.a, call.b);
    case kFocusSetDefaultMember: {
        const char* name = call.b;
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
    if (!remembered && !defaultMember.empty())
        remembered = Send(TopOf(self), kContainerFind, 1, defaultMember.c_str());
    return remembered;
}

// Whoever takes the focus when it comes to this member from outside its groups.
ZelObject FocusGroup::TargetIn(ZelObject member) {
    std::vector<FocusGroup*> chain; // from the member's own group outwards
    for (FocusGroup* group = Of(GroupOf(member)); group && group != this && chain.size() < 100;
         group = Of(GroupOf(group->self)))
        chain.push_back(group);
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

Word FocusGroup::Navigate(KeyRecord* record, ZelObject from) {
    if (!record)
        return 0;
    FocusGroup* inner = Of(from);
    start = inner ? inner->start : from;
    if (record->key != key) {
        ZelObject outer = GroupOf(self);
        return outer && outer != self ? Send(outer, kFocusNavigate, record, self) : Word(0);
    }
    Search search = {self, start, inner ? from : nullptr, record->backward != 0};
    NodeWalk walk = {
        [](ZelObject node, void* user) -> int { return static_cast<Search*>(user)->Visit(node); }, &search};
    Send(TopOf(start), kContainerWalk, kWalkParentsFirst, &walk);
    ZelObject chosen = search.result;
    if (!chosen || chosen == from)
        return 1;
    if (inner || GroupOf(chosen) != self)
        chosen = TargetIn(chosen);
    Zel0SetGValue(kSlotFocus, Send(chosen, kElementGetFocusTarget));
    return 1;
}
