#include "skin/controls/buttons/tab_item.h"

#include "platform/system/text.h"
#include "skin/controls/buttons/tab_group.h"

#include <cstring>
#include <functional>

namespace {

ZelObject TopOf(ZelObject element) {
    while (ZelObject parent = Send(element, kElementGetParent))
        element = parent;
    return element;
}

void ForEachPage(ZelObject tab, const std::string& pages, const std::function<void(ZelObject)>& visit) {
    constexpr size_t kLongestName = 31;
    const ZelObject top = TopOf(tab);
    for (size_t end = pages.size(); end != std::string::npos;) {
        const size_t comma = end ? pages.rfind(',', end - 1) : std::string::npos;
        const size_t start = comma == std::string::npos ? 0 : comma + 1;
        const std::string name = pages.substr(start, end - start);
        if (!name.empty() && name.size() <= kLongestName)
            if (const ObjectRef page = ObjectRef::Keep(FindBelow(top, name.c_str())))
                visit(page);
        end = comma;
    }
}

// Visits the tabs of a tree that have a link name. False ends the visit.
void ForEachTab(ZelObject top, const std::string& link, std::function<bool(TabItem&)> visit) {
    struct Visit {
        const std::string& link;
        std::function<bool(TabItem&)>& work;
    } wanted = {link, visit};
    NodeWalk walk = {[](ZelObject node, void* user) -> int {
                         const Visit& wanted = *static_cast<Visit*>(user);
                         TabItem* tab = TabItem::Of(node);
                         return !tab || tab->link != wanted.link || wanted.work(*tab);
                     },
                     &wanted};
    Send(top, kContainerWalk, kWalkParentsFirst, &walk);
}

int32_t GiveText(const std::string& text, int32_t size, char* out) {
    if (out && size > 0)
        CopyText(out, static_cast<size_t>(size), text);
    return static_cast<int32_t>(text.size());
}

} // namespace

TabItem::TabItem(const TabItem& other)
    : FaceControl(other), link(other.link), pages(other.pages), isSelected(other.isSelected),
      animation(other.animation), animationTime(other.animationTime) {
    if (const TabGroup* theirs = TabGroup::Of(other.group)) {
        animation = theirs->animation;
        animationTime = theirs->animationTime;
    }
}

void TabItem::OnDestroy() {
    FaceControl::OnDestroy();
    if (const ObjectRef left = std::move(group))
        Send(left, kTabGroupRemove, 0, self);
}

int TabItem::ChooseFace(uint32_t state) const {
    if (!isSelected && !Send(self, kElementIsEnabled))
        return kDisabled;
    if (state & kStateFocus)
        return isSelected ? ByPointer(state, kSelectedFocused, kSelectedFocusedHovered, kSelected)
                          : ByPointer(state, kFocused, kFocusedHovered, kNormal);
    return isSelected ? ByPointer(state, kSelected, kSelectedHovered, kSelected)
                      : ByPointer(state, kNormal, kHovered, kNormal);
}

Word TabItem::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kElementInput:
        return TakeInput(call);
    case kElementSetHandler:
        Join();
        if (group == call.B(kElementSetHandler).As<ZelObject>())
            break;
        Send(group, call.message, call.a, call.b);
        return 0;
    case kTabIsSelected:
        return isSelected;
    case kTabSelect:
        Select(call.A(kTabSelect));
        return 1;
    case kTabGetPages:
        return GiveText(pages, call.A(kTabGetPages), call.B(kTabGetPages));
    case kTabSetPages:
        SetPages(call.B(kTabSetPages));
        return 0;
    case kTabGetLink:
        return GiveText(link, call.A(kTabGetLink), call.B(kTabGetLink));
    case kTabSetLink:
        SetLink(call.B(kTabSetLink));
        return 0;
    case kTabShowPages:
        ShowPages(call.A(kTabShowPages));
        return 1;
    case kTabGetAnimation:
        return group ? Send(group, kTabGroupGetAnimation) : animation;
    case kTabGetAnimationTime:
        return group ? Send(group, kTabGroupGetAnimationTime) : animationTime;
    case kTabSetAnimation:
    case kTabSetAnimationTime:
        (call.message == kTabSetAnimation ? animation : animationTime) = call.A(kTabSetAnimation);
        if (group)
            PassAnimation();
        return 0;
    case kLoadProperty:
        return LoadProperty(call);
    case kLoaded:
        JoinLoaded();
        break;
    }
    return AnswerOrBase(call);
}

Word TabItem::TakeInput(const Call& call) {
    switch (call.A(kElementInput)) {
    case Input::kLeftDown: {
        if (!IsUsable(self))
            return 0;
        Zel0SetGValue(kSlotCapture, self);
        const Word answer = call.Base();
        Join();
        Notify(self, kNotifyPress, call.b);
        return answer;
    }
    case Input::kLeftUp:
    case Input::kDeactivated:
        if (Zel0GetGValue(kSlotCapture) == self)
            Zel0SetGValue(kSlotCapture, nullptr);
        return call.Base();
    case Input::kFocusGained:
        if (!isSelected)
            Select(true);
        return call.Base(); // shows that it has the keys
    default:
        return call.Base();
    }
}

Word TabItem::LoadProperty(const Call& call) {
    const uint32_t tag = call.A(kLoadProperty);
    const ZelObject file = call.B(kLoadProperty);
    int32_t value = 0;
    const auto read = [&] { return Send(file, kFileReadInteger, 0, &value); };
    const auto readText = [&](std::string& text) -> Word {
        if (!read())
            return -1;
        char buffer[260] = {};
        Send(Send(file, kFileGetString, value), kTextGetA, sizeof(buffer), buffer);
        text = buffer;
        return value;
    };
    switch (tag) {
    case Tag("lnkg"):
        return readText(link);
    case Tag("lnkc"):
        return readText(pages);
    case Tag("chkd"):
        if (!read())
            return call.Base();
        isSelected = value != 0;
        return 1;
    case Tag("anim"):
    case Tag("timl"):
        if (!read())
            return call.Base();
        (tag == Tag("anim") ? animation : animationTime) = value;
        return 1;
    }
    return AnswerOrBase(call);
}

// ---- Pages

void TabItem::ShowPages(bool on) {
    ForEachPage(self, pages, [&](ZelObject page) { Send(page, kElementSetVisible, on); });
}

void TabItem::SetPages(const char* names) {
    pages = names ? names : "";
    ForEachPage(self, pages, [&](ZelObject page) {
        if (Send(page, kElementIsVisible) != isSelected)
            Send(page, kElementSetVisible, isSelected);
    });
}

// ---- Selection

void TabItem::Select(bool on) {
    const uint32_t before = StateOf(self);
    Join();
    const ObjectRef own = group; // a handler may give the tab another one
    const ObjectRef previous = ObjectRef::Keep(Send(own, kTabGroupGetCurrent));
    if (!on) {
        isSelected = false;
        if (previous == self)
            Send(own, kTabGroupSetCurrent, 0, nullptr);
        ShowPages(false);
        UpdateFace(before);
        return;
    }
    TabVote vote = {previous, self, 1};
    Notify(own, kNotifyTabVote, &vote);
    if (!vote.allow)
        return;
    isSelected = true;
    Send(own, kTabGroupSetCurrent, 0, self);
    NameChange change = {};
    Send(self, kElementGetName, 32, change.names);
    Send(previous, kElementGetName, 32, change.names + std::strlen(change.names) + 1);
    Notify(own, kNotifyTabSelected, &change);
    ShowPages(true);
    UpdateFace(before);
    Notify(own, kNotifyTabShown, &change);
    if (previous && previous != self) {
        char oldPages[256] = {};
        Send(previous, kTabGetPages, sizeof(oldPages), oldPages);
        PageSwitch pageSwitch = {oldPages, pages.c_str(), TopOf(self)};
        Send(own, kTabGroupSwitchPages, &pageSwitch);
    }
}

// ---- Group

// Takes that of another tab, or makes one.
void TabItem::FindGroup(ZelObject top) {
    if (link.empty() || group)
        return;
    ForEachTab(top, link, [&](TabItem& tab) {
        group = tab.group;
        return !group;
    });
    if (group)
        return;
    group = ObjectRef::New(kClassTabGroup);
    if (animation)
        PassAnimation();
}

void TabItem::PassAnimation() {
    PageAnimation wanted = {animation, animationTime, TopOf(self)};
    Send(group, kTabGroupSetAnimation, &wanted);
}

void TabItem::Join() {
    if (group || link.empty())
        return;
    const ZelObject top = TopOf(self);
    FindGroup(top);
    const ObjectRef joined = group;
    const auto enter = [&](TabItem& tab) {
        Send(joined, kTabGroupAdd, 0, tab.self);
        if (tab.isSelected && Send(tab.self, kElementIsEnabled) && !Send(joined, kTabGroupGetCurrent))
            Send(joined, kTabGroupSetCurrent, 0, tab.self);
    };
    enter(*this);
    ForEachTab(top, link, [&](TabItem& tab) {
        if (!tab.group) {
            tab.group = joined;
            enter(tab);
        }
        return true;
    });
}

void TabItem::JoinLoaded() {
    if (group || link.empty())
        return;
    FindGroup(TopOf(self));
    Send(group, kTabGroupAdd, 0, self);
    Select(isSelected && Send(self, kElementIsEnabled) && !Send(group, kTabGroupGetCurrent));
}

void TabItem::SetLink(const char* name) {
    const std::string wanted = name ? name : "";
    if (!link.empty() && SameIgnoringCase(ToUtf16(link), ToUtf16(wanted))) {
        link = wanted;
        return;
    }
    link = wanted;
    if (const ObjectRef left = std::move(group))
        Send(left, kTabGroupForget, 0, self);
    if (link.empty())
        return;
    const ZelObject top = Send(Send(self, kElementGetRoot), kRootGetElement);
    FindGroup(top ? top : TopOf(self));
    Send(group, kTabGroupAdd, 0, self);
    Select(isSelected && Send(self, kElementIsEnabled) && !Send(group, kTabGroupGetCurrent));
}
