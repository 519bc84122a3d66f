// The parts of a combo box, and its items. combo_popup.cpp opens and closes the list.
#include "skin/controls/plus/fields/combo_box.h"

#include "platform/system/text.h"

#include <algorithm>

namespace {

constexpr const char* kListName = "comb_popup_list";

struct Forwarded {
    Message own, list;
};

// The list answers these.
constexpr Forwarded kForwarded[] = {
    {kComboAddA, kListAddA},
    {kComboInsertA, kListInsertA},
    {kComboRemoveTextA, kListRemoveTextA},
    {kComboRemove, kListRemove},
    {kComboFindA, kListFindA},
    {kComboClear, kListClear},
    {kComboSetOrder, kListSetOrder},
    {kComboGetSelected, kListGetFirstSelected},
    {kComboGetTop, kListGetTop},
    {kComboSetTop, kListSetTop},
    {kComboSetVisibleRows, kListSetVisibleRows},
    {kComboGetStyle, kListGetStyle},
    {kComboSetStyle, kListSetStyle},
    {kComboGetTextA, kListGetTextA},
    {kComboSetTextA, kListSetTextA},
    {kComboSort, kListSort},
    {kComboCount, kListCount},
    {kComboShowTooltips, kListShowTooltips},
    {kComboGetLineBreak, kListGetKindLineBreak},
    {kComboSetLineBreak, kListSetKindLineBreak},
    {kComboGetEllipsis, kListGetKindEllipsis},
    {kComboSetEllipsis, kListSetKindEllipsis},
    {kComboGetValue, kListGetValue},
    {kComboSetValue, kListSetValue},
    {kComboSetTooltipA, kListSetTooltipA},
    {kComboAdd, kListAdd},
    {kComboInsert, kListInsert},
    {kComboRemoveText, kListRemoveText},
    {kComboFind, kListFind},
    {kComboSetTooltip, kListSetTooltip},
    {kComboGetText, kListGetText},
    {kComboSetText, kListSetText},
};

// These too, for the first kind of rows, with a and b as a pair.
constexpr Forwarded kForwardedAsPair[] = {{kComboGetFont, kListGetKindFont},
                                          {kComboSetFont, kListSetKindFont},
                                          {kComboGetColor, kListGetKindColor},
                                          {kComboSetColor, kListSetKindColor}};

template <size_t count>
const Forwarded* FindIn(const Forwarded (&table)[count], Message message) {
    const Forwarded* found = std::ranges::find(table, message, &Forwarded::own);
    return found == std::end(table) ? nullptr : found;
}

ObjectRef CopyOfList(ZelObject list) {
    Send(list, kElementSetVisible, 1);
    Send(list, kElementSetEnabled, 1);
    return ObjectRef::Take(Zel0CopyObject(list));
}

} // namespace

ComboBox::ComboBox(const ComboBox& other)
    : ZelClass(other), placement_(other.placement_), listWidth_(other.listWidth_),
      visibleRows_(other.visibleRows_), corners_(other.corners_), listLayout_(other.listLayout_),
      list_(other.list_) {}

void ComboBox::OnCreate() {
    Send(self, kElementSetTakesFocus, 1);
}

void ComboBox::OnCopy(ZelObject) {
    ConnectParts();
}

// The parts may live on in somebody's hands.
void ComboBox::OnDestroy() {
    for (const ZelObject part : {list_.Get(), TextPart(), FindBelow(self, "popb")})
        Send(part, kElementSetHandler, nullptr, 0);
    const ObjectRef popup = std::move(popup_);
    Send(popup, kSurfaceSetAnchor, 0, nullptr);
    Send(popup, kSurfaceClose);
}

Word ComboBox::Handle(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakeInput(call);
    case kElementKey:
        return TakeKey(call);
    case kLoadProperty:
        return LoadProperty(call);
    case kLoaded:
        ConnectParts();
        TakeList(call.B(kLoaded));
        break;
    case kTextGetA:
    case kTextGet:
    case kEditSetNoMenu:
        return Send(TextPart(), call.message, call.a, call.b);
    case kTextSetA: {
        const char* text = call.B(kTextSetA);
        return Send(TextPart(), kTextSetA, 0, text ? text : "");
    }
    case kTextSet: {
        const char16_t* text = call.B(kTextSet);
        return Send(TextPart(), kTextSet, 0, text ? text : u"");
    }
    }
    return call.message.group == kComboCount.group ? HandleItems(call) : call.Base();
}

// ---- Parts

Word ComboBox::LoadProperty(const Call& call) {
    const ZelObject file = call.B(kLoadProperty);
    switch (call.A(kLoadProperty)) {
    case Tag("maxc"):
        return Send(file, kFileReadInteger, 0, &visibleRows_);
    case Tag("posp"):
        return Send(file, kFileReadInteger, 0, &placement_);
    case Tag("lmiw"):
        return Send(file, kFileReadInteger, 0, &listWidth_);
    case Tag("laui"): {
        char name[MAX_PATH + 1] = {};
        const bool answer = Send(file, kFileReadText, sizeof(name), name);
        listLayout_ = ToUtf16(name);
        return answer;
    }
    }
    return call.Base();
}

void ComboBox::ConnectParts() {
    const ZelObject button = FindBelow(self, "popb");
    Send(button, kElementSetHandler, HandleButton, self);
    Send(button, kElementSetTakesFocus, 0);
    Send(button, kElementSetFocusToParent, 1);

    const ZelObject text = TextPart();
    if (IsA(text, kClassEditField))
        Send(text, kEditSetInComboBox, 1);
    Send(text, kElementSetHandler, HandleText, self);
    Send(text, kElementSetTakesFocus, 1);
    Send(text, kElementSetFocusToParent, 1);
}

void ComboBox::TakeList(ZelObject file) {
    if (const ObjectRef inside = ObjectRef::Keep(FindBelow(self, kListName))) {
        Send(inside, kLoaded, 0, file); // children hear it after their parent: too late for the copy
        list_ = CopyOfList(inside);
        Send(inside, kElementMove, nullptr);
    } else if (!listLayout_.empty()) {
        const ObjectRef layout = ObjectRef::Take(Send(file, kFileOpenBeside, 0, listLayout_.c_str()));
        const ZelObject root = Send(layout, kFileGetRoot);
        const ZelObject below = FindBelow(root, kListName);
        if (below || (root && Send(root, kNodeCompareName, 0, kListName) == 0))
            list_ = CopyOfList(below ? below : root);
    }
    Send(list_, kListSetDropDown, 1);
    Send(list_, kListSetVisibleRows, visibleRows_);
    Send(list_, kListSetStyle, Send(list_, kListGetStyle) | kListHasScrollBar);
}

// ---- Items

Word ComboBox::HandleItems(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self); // a change of the text is told
    if (const std::optional<Word> answer = HandleSettings(call))
        return *answer;
    if (const Forwarded* found = FindIn(kForwardedAsPair, call.message)) {
        WordPair pair = {call.a, call.b};
        return Send(list_, found->list, 0, Word(&pair));
    }
    const Forwarded* found = FindIn(kForwarded, call.message);
    if (!found)
        return call.Base();
    const Word answer = Send(list_, found->list, call.a, call.b);
    switch (call.message) {
    case kComboRemoveTextA:
    case kComboRemoveText:
        if (answer == 0)
            ShowText(u"");
        break;
    case kComboRemove:
        if (answer == 0 && Send(list_, kListGetSelected) == -1)
            ShowText(u"");
        break;
    case kComboClear:
        ShowText(u"");
        return 0;
    case kComboSetTextA:
    case kComboSetText:
        if (const intptr_t index = call.A(kComboSetTextA);
            answer != -1 && index == Send(list_, kListGetFirstSelected))
            ShowItem(index);
        break;
    }
    return answer;
}

std::optional<Word> ComboBox::HandleSettings(const Call& call) {
    switch (call.message) {
    case kComboSelect:
        return Select(call.A(kComboSelect));
    case kComboGetVisibleRows:
        return visibleRows_;
    case kComboSetVisibleRows:
        visibleRows_ = call.A(kComboSetVisibleRows);
        break;
    case kComboGetPlacement:
        return placement_;
    case kComboSetPlacement:
        placement_ = call.A(kComboSetPlacement);
        return 0;
    case kComboGetListWidth:
        return listWidth_;
    case kComboSetListWidth:
        listWidth_ = call.A(kComboSetListWidth);
        return 1;
    case kComboSetLimit:
        Send(TextPart(), kEditSetLimit, call.A(kComboSetLimit));
        break;
    case kComboSetCorners:
        corners_ = call.A(kComboSetCorners);
        return 1;
    case kComboIsOpen:
        return popup_.Get() != nullptr;
    }
    return std::nullopt;
}

int32_t ComboBox::Select(intptr_t index) {
    const int32_t answer = Send(list_, kListSelectAgain, index);
    ShowItem(index);
    return answer;
}

void ComboBox::ShowText(const char16_t* text) {
    Send(TextPart(), kTextSet, 0, text);
}

void ComboBox::ShowItem(intptr_t index) {
    ItemRequest request = {static_cast<int32_t>(index), 0};
    std::u16string text(static_cast<size_t>(std::max(0, Send(list_, kListGetText, &request))), 0);
    request.size = static_cast<int32_t>(text.size() + 1);
    Send(list_, kListGetText, &request, text.data());
    ShowText(text.c_str());
}
