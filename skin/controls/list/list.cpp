/*
 * Keeps the items of a list in one vector and answers the messages that add, find, sort, restyle
 * and remove them. Handle takes what concerns the element itself, such as layout, input, keys and
 * loading, and passes the list's own messages down a chain: HandleTexts, HandleSettings,
 * HandleKindText and at last the base. Changes to the items end with kElementLayoutChanged instead
 * of touching rows directly; apart from SetText, the rows are brought up to date by the layout
 * code. isSorted says that the vector is in order now, so that binary search may be used, whereas
 * kListSorted in the style only asks for order. The numbers in current, caret and anchor have to
 * move whenever items are inserted or removed. Templates must be taken before rows can be made,
 * because rows are copies of them.
 */
#include "skin/controls/list/list.h"

#include "platform/system/text.h"

#include <algorithm>
#include <array>

// The rows come with the children; a copy has no wheel in motion.
List::List(const List& other)
    : ZelClass(other), items(other.items), templates(other.templates), moreTemplates(other.moreTemplates),
      order(other.order), style(other.style), current(other.current), top(other.top),
      visibleRows(other.visibleRows), caret(other.caret), anchor(other.anchor), isSorted(other.isSorted),
      keepsScrollBar(other.keepsScrollBar) {}

// A handler receives its list as its last argument, so the copied rows have to be given the
// handler again with this copy as that argument.
void List::OnCopy(ZelObject) {
    ForEachChild(Table(), [&](ZelObject row, int) { Send(row, kElementSetHandler, HandleRow, self); });
    ConnectParts();
}

// The parts may live on in somebody's hands.
void List::OnDestroy() {
    // The handlers carry this list as their argument. Without clearing them, a part that outlives
    // the list would still call back with it.
    ForEachChild(Table(), [](ZelObject row, int) { Send(row, kElementSetHandler); });
    Send(Bar(), kElementSetHandler);
}

// Runs after loading and after copying. Rows made later are not covered here; AddRow connects them
// one by one.
void List::ConnectParts() {
    Send(Bar(), kElementSetHandler, HandleBar, self);
    Send(Bar(), kElementSetFocusToParent, 1);
    Send(Table(), kElementSetFocusToParent, 1);
    Send(Table(), kElementSetTakesFocus, 1);
}

Word List::Handle(const Call& call) {
    // The code called below sends notifications, and their receiver may let go of the list. This
    // reference holds it until the message is done.
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kElementLayOut:
        // The rows are made before the base sees the message, so it lays out the new set. A
        // drop-down list makes its rows in SetDropDownTop instead.
        if (!IsDropDown())
            LayOutRows();
        break;
    case kElementInput:
        if (const Input input = call.A(kElementInput); input == Input::kFocusGained && !IsDropDown())
            TakeFocus();
        else if (input == Input::kWheel && call.b)
            TakeWheel(*call.B(kElementInput).As<WheelRecord*>());
        break;
    case kElementNotify:
        if (call.A(kElementNotify) == kNotifyTimer)
            StepWheel();
        break;
    case kElementKey:
        // Only a press or a repeat that one of the two key methods takes ends here; a key they
        // decline goes on to the base.
        if (const KeyRecord* key = call.B(kElementKey);
            key && call.A(kElementKey) == 1 &&
            (key->event == Input::kKeyDown || key->event == Input::kKeyRepeated) &&
            (IsDropDown() ? TakeDropDownKey(*key) : TakeKey(*key)))
            return 1;
        break;
    case kLoadProperty:
        return LoadProperty(call);
    case kLoaded:
        // The children of the table are templates only until this call, which empties the table.
        TakeTemplates(call.B(kLoaded));
        ConnectParts();
        UpdateBar();
        break;
    }
    return call.message.group == kListCount.group ? HandleTexts(call) : call.Base();
}

Word List::LoadProperty(const Call& call) {
    const ZelObject file = call.B(kLoadProperty);
    int32_t value = 0;
    // Nonzero sets the bits and zero clears them, so "sscr" with 0 takes away the scroll bar that
    // the initial style has. A failed read leaves the style alone.
    const auto readBits = [&](uint32_t bits) {
        const bool read = Send(file, kFileReadInteger, 0, &value);
        if (read)
            style = value ? style | bits : style & ~bits;
        return read;
    };
    switch (call.A(kLoadProperty)) {
    case Tag("msel"):
        return readBits(kListToggles);
    case Tag("stip"):
        return readBits(kListHasTooltips);
    case Tag("sscr"):
        return readBits(kListHasScrollBar);
    case Tag("sort"): {
        const bool read = Send(file, kFileReadInteger, 0, &value);
        if (read) {
            // Both bits go first, so that a former setting cannot linger: 1 gives ascending, 2
            // descending and any other number no order.
            style &= ~(kListSorted | kListDescending);
            style |= value == 1 ? kListSorted : value == 2 ? kListSorted | kListDescending : 0;
        }
        return read;
    }
    case Tag("cels"): {
        std::array<char, 261> names = {};
        const bool read = Send(file, kFileReadText, names.size(), names.data());
        // The names are only stored here. TakeTemplates opens the layouts when kLoaded arrives, as
        // it needs the file to find them beside.
        if (read)
            moreTemplates = names.data();
        return read;
    }
    }
    return call.Base();
}

// ---- Messages with texts, which come as 8-bit text or as UTF-16

Word List::HandleTexts(const Call& call) {
    // Relies on the UTF-16 messages having consecutive codes from kListAdd to kListSetTooltip. A
    // new one outside this range would have its text read as 8-bit.
    const bool isWide = call.message.code >= kListAdd.code && call.message.code <= kListSetTooltip.code;
    // A null pointer becomes an empty optional, which is not the same as an empty text: Add,
    // Insert, FindText and SetText refuse it with -1, while SetTip removes the tooltip.
    const auto text = [&]() -> Text {
        if (!call.b)
            return {};
        return isWide ? std::u16string(call.B(kListAdd)) : ToUtf16(call.B(kListAddA));
    };
    switch (call.message) {
    case kListAddA:
    case kListAdd:
        return Add(text(), 0);
    case kListAddKindA:
    case kListAddKind:
        return Add(text(), call.A(kListAddKind));
    case kListInsertA:
    case kListInsert:
        return Insert(call.A(kListInsert), text(), 0);
    case kListRemoveTextA:
    case kListRemoveText:
        return RemoveText(call.A(kListRemoveText), text(), 0);
    case kListFindA:
    case kListFind:
        return FindText(call.A(kListFind), text(), 0);
    case kListInsertKindA:
    case kListInsertKind:
        if (const ItemOfKind* where = call.A(kListInsertKind))
            return Insert(where->index, text(), where->kind);
        return -1;
    case kListRemoveKindTextA:
    case kListRemoveKindText:
        if (const ItemOfKind* from = call.A(kListRemoveKindText))
            return RemoveText(from->index, text(), from->kind);
        return -1;
    case kListFindKindA:
    case kListFindKind:
        if (const ItemOfKind* from = call.A(kListFindKind))
            return FindText(from->index, text(), from->kind);
        return -1;
    case kListSetTextA:
    case kListSetText:
        return SetText(call.A(kListSetText), text());
    case kListSetTooltipA:
    case kListSetTooltip:
        return SetTip(call.A(kListSetTooltip), text());
    case kListGetTextA:
    case kListGetText: {
        const ItemRequest* request = call.A(kListGetText);
        if (!request || !IsItem(request->index))
            return -1;
        const std::u16string& own = items[static_cast<size_t>(request->index)].text;
        // A size of zero or less counts as no buffer. The answer is the full length either way, so
        // a caller can ask for it first and then bring enough room.
        const size_t room = request->size > 0 ? static_cast<size_t>(request->size) : 0;
        if (isWide) {
            if (call.b && room)
                CopyText(call.B(kListGetText), room, own);
            return own.size();
        }
        // The 8-bit variant counts bytes of UTF-8, so its length can exceed that of the UTF-16
        // variant: "é" is 1 there and 2 here.
        const std::string narrow = ToUtf8(own);
        if (call.b && room && !narrow.empty())
            CopyText(call.B(kListGetTextA), room, narrow);
        return narrow.size();
    }
    }
    return HandleSettings(call);
}

// ---- All other messages

Word List::HandleSettings(const Call& call) {
    const auto isKind = [&](int32_t kind) { return kind >= 0 && kind < std::ssize(templates); };
    switch (call.message) {
    case kListRemove:
        return Remove(call.A(kListRemove));
    case kListClear:
        Clear();
        return 1;
    case kListSetOrder:
        order = call.B(kListSetOrder);
        // The items stay where they are, but they may no longer be in order under the new
        // function, so binary search must stop until the next Sort.
        isSorted = false;
        return 1;
    case kListSort:
        if (!isSorted)
            Sort();
        Send(self, kElementLayoutChanged);
        return 1;
    case kListCount:
        return Count();
    case kListKindCount:
        return templates.size();
    case kListGetKind: {
        const intptr_t index = call.A(kListGetKind);
        return IsItem(index) ? items[static_cast<size_t>(index)].kind : -1;
    }
    case kListGetKindCell: {
        const intptr_t kind = call.A(kListGetKindCell);
        return isKind(kind) ? templates[static_cast<size_t>(kind)].Get() : nullptr;
    }
    case kListGetKindHeight: {
        const intptr_t kind = call.A(kListGetKindHeight);
        return isKind(kind) ? HeightOfKind(kind) : -1;
    }
    case kListGetValue: {
        const intptr_t index = call.A(kListGetValue);
        return IsItem(index) ? items[static_cast<size_t>(index)].value : 0;
    }
    case kListSetValue: {
        const intptr_t index = call.A(kListSetValue);
        if (!IsItem(index))
            return -1;
        items[static_cast<size_t>(index)].value = call.B(kListSetValue);
        return 0;
    }

    case kListGetSelected:
        // In a drop-down list current follows the pointer and can differ from the selected item,
        // which changes only with a click or a key.
        return IsDropDown() ? current : FirstSelected();
    case kListGetFirstSelected:
        return FirstSelected();
    case kListSelect:
    case kListSelectAgain:
        return SelectOnly(call.A(kListSelect));
    case kListSelectItem:
        return SelectItem(call.B(kListSelectItem), call.A(kListSelectItem));
    case kListSelectedCount:
        return HasSeveral() ? std::ranges::count_if(items, &ListItem::isSelected) : -1;
    case kListGetAllSelected: {
        const int32_t capacity = call.A(kListGetAllSelected);
        int32_t* out = call.B(kListGetAllSelected);
        if (!HasSeveral())
            return -1;
        // Indexes are written in ascending order until the buffer is full. With items 1, 4 and 6
        // selected and a capacity of 2, the buffer gets 1 and 4 and the answer is 2.
        int32_t written = 0;
        for (int32_t i = 0; out && i < Count() && written < capacity; i++)
            if (items[static_cast<size_t>(i)].isSelected)
                out[written++] = i;
        return written;
    }
    case kListGetCaret: {
        const ZelObject focused = Zel0GetGValue(kSlotFocus);
        // The focus may sit on the list or on one of its rows, which are direct children of the
        // table. A nonzero argument asks for the caret regardless of focus.
        const bool isOurs = focused == self || Send(focused, kElementGetParent) == Table();
        return call.A(kListGetCaret) || isOurs ? caret : -1;
    }

    case kListGetTop:
        return top;
    case kListSetTop:
        return SetTop(call.A(kListSetTop));
    case kListGetVisibleRows:
        return visibleRows;
    case kListSetVisibleRows: {
        const int32_t before = visibleRows;
        // Only a drop-down list lets the caller choose this number; in other lists LayOutRows
        // overwrites the field at each layout.
        if (const int32_t rows = call.A(kListSetVisibleRows); IsDropDown() && rows != before)
            SetVisibleRows(rows);
        return before;
    }
    case kListGetRoom:
        return Room();
    case kListKeepScrollBar:
        keepsScrollBar = call.A(kListKeepScrollBar);
        return 1;
    case kListPrepareDropDown:
        return PrepareDropDown(call.A(kListPrepareDropDown));

    case kListGetStyle:
        return style;
    case kListSetStyle:
        return SetStyle(call.A(kListSetStyle));
    case kListSetDropDown: {
        const uint32_t before = style;
        style = call.A(kListSetDropDown) ? style | kListDropDown : style & ~kListDropDown;
        return before;
    }
    case kListShowTooltips:
        style = call.A(kListShowTooltips) ? style | kListHasTooltips : style & ~kListHasTooltips;
        return 1;
    }
    return HandleKindText(call);
}

// Font, colour, line break and ellipsis of the rows of a kind.
Word List::HandleKindText(const Call& call) {
    // Pairs each message of the list with the one for a text element. With hasPair the values come
    // as x and y of a WordPair; with changes the setting also goes to the rows that already exist.
    struct Setting {
        Message own, element;
        bool hasPair, changes;
    };
    static constexpr Setting kSettings[] = {
        {kListGetKindFont, kTextGetFontA, true, false},
        {kListSetKindFont, kTextSetFontA, true, true},
        {kListGetKindColor, kTextGetColor, true, false},
        {kListSetKindColor, kTextSetColor, true, true},
        {kListGetKindLineBreak, kTextGetLineBreak, false, false},
        {kListSetKindLineBreak, kTextSetLineBreak, false, true},
        {kListGetKindEllipsis, kTextGetEllipsis, false, false},
        {kListSetKindEllipsis, kTextSetEllipsis, false, true},
    };
    const auto setting = std::ranges::find(kSettings, call.message, &Setting::own);
    if (setting == std::end(kSettings))
        return call.Base();
    const int32_t kind = call.A(kListGetKindFont);
    const ZelObject cell = Send(self, kListGetKindCell, kind);
    const WordPair* pair = setting->hasPair ? call.B(kListGetKindFont) : nullptr;
    // A kind without a template, or a missing pair, fails with 0 for font and colour and with -1
    // for line break and ellipsis.
    if (!cell || (setting->hasPair && !pair))
        return setting->hasPair ? 0 : -1;
    const Word a = pair ? Word(pair->x) : call.b;
    const Word b = pair ? Word(pair->y) : Word();
    Word answer = Send(cell, setting->element, a, b);
    // Rows are separate copies, so changing the template alone would show only in rows made
    // afterwards.
    if (setting->changes && !IsDropDown())
        ForEachChild(Table(), [&](ZelObject row, int) {
            // The Send stands before the test of hasPair on purpose: the setting must reach the
            // rows in either case, and only the answer depends on hasPair.
            if (Send(row, kCellGetKind) == kind && !Send(row, setting->element, a, b) && setting->hasPair)
                answer = 0;
        });
    return setting->hasPair || !setting->changes ? answer : Word(1);
}

// ---- Order

bool List::IsBefore(const ListItem& a, const ListItem& b) const {
    // A caller's order replaces the comparison of texts entirely, including kListIgnoresCase. It
    // works as "less than": nonzero means that a comes before b.
    if (order)
        return order(&a, &b) != 0;
    if (!(style & kListIgnoresCase))
        return a.text < b.text;
    // Without this flag "Z" comes before "a", as its code is smaller; with it "a" comes first.
    // Texts that differ only in case are then equal, for searching too.
    return std::ranges::lexicographical_compare(a.text, b.text, {}, UpperCase, UpperCase);
}

// Equal texts stand by their kind; a descending list is the ascending one backwards.
bool List::StandsBefore(const ListItem& a, const ListItem& b) const {
    const ListItem& first = style & kListDescending ? b : a;
    const ListItem& second = style & kListDescending ? a : b;
    // Neither text before the other means they are equal, and then the smaller kind wins. Because
    // a and b were swapped above, equal texts of kinds 0 and 1 stand as 1, 0 in a descending list.
    return IsBefore(first, second) || (!IsBefore(second, first) && first.kind < second.kind);
}

void List::Sort() {
    const auto stands = [&](const ListItem& a, const ListItem& b) { return StandsBefore(a, b); };
    const bool hasCurrent = IsDropDown() && IsItem(current);
    // A copy, because after sorting the old number points to some other item. The text and kind of
    // the copy find the item again below.
    const ListItem chosen = hasCurrent ? items[static_cast<size_t>(current)] : ListItem();
    // A caller's order may contradict itself; this sort ends all the same.
    std::ranges::stable_sort(items, stands);
    // Must be set before FindText, which then uses binary search on the order just made.
    isSorted = true;
    if (hasCurrent)
        if (const int32_t found = FindText(current, chosen.text, chosen.kind); found >= 0)
            current = found;
}

// ---- Items

int32_t List::ValidKind(int32_t kind) const {
    // With 3 templates, kind 7 becomes 2 and -4 becomes 0. With none the result is -1, which the
    // lookups by kind treat as having no template. std::clamp would not do here, as its upper
    // bound may not be below the lower one.
    return std::min(std::max(0, kind), static_cast<int32_t>(templates.size()) - 1);
}

// The text must hold a value; callers check that first. The kind is clamped here, for stored items
// and for search patterns alike, so a kind that is too great still finds what was added with it.
ListItem List::MakeItem(const Text& text, int32_t kind) const {
    ListItem item;
    item.text = *text;
    item.kind = ValidKind(kind);
    return item;
}

// Answers 0 when the item came before others.
int32_t List::Add(const Text& text, int32_t kind) {
    if (!text)
        return -1;
    const ListItem item = MakeItem(text, kind);
    // This stays the answer when the item lands at the end of a sorted list or makes the list sort
    // itself, so -1 alone does not tell that nothing was added.
    int32_t answer = -1;
    if (isSorted) {
        // Finds the first item that the new one must precede. Equal items are passed, so they stay
        // in the order in which they were added.
        const auto place = std::ranges::partition_point(
            items, [&](const ListItem& other) { return !StandsBefore(item, other); });
        if (place != items.end()) {
            // Comes before the insertion because place is no longer valid after it.
            FollowInsertion(place - items.begin());
            answer = 0;
        }
        items.insert(place, item);
    } else {
        items.push_back(item);
        // Reached when the list should be sorted but is not, as with the first item. Sort puts
        // everything in order once, and later calls find the place by binary search above.
        if (style & kListSorted)
            Sort();
        else
            answer = 0;
    }
    Send(self, kElementLayoutChanged);
    return answer;
}

// What the list remembers by number stays with its item.
void List::FollowInsertion(intptr_t index) {
    // Inserting at 2 leaves 1 alone and turns 2 into 3. A value of -1 stays, as index is not
    // negative.
    for (int32_t* kept : {&current, &caret, &anchor})
        *kept += *kept >= index;
}

int32_t List::Insert(intptr_t index, const Text& text, int32_t kind) {
    // An index of -1, or one past the end, appends; anything below -1 is refused.
    if (!text || index < -1)
        return -1;
    if (IsItem(index)) {
        items.insert(items.begin() + index, MakeItem(text, kind));
        FollowInsertion(index);
    } else {
        items.push_back(MakeItem(text, kind));
    }
    Send(self, kElementLayoutChanged);
    // The caller chose the place, so the order may be broken, and a binary search could miss
    // items.
    isSorted = false;
    return Count();
}

int32_t List::FindText(int32_t start, const Text& text, int32_t kind) const {
    if (!text)
        return -1;
    const ListItem wanted = MakeItem(text, kind);
    // Items are the same when neither comes before the other, so the caller's order or the ignored
    // case decides here too, not plain equality.
    const auto isSame = [&](const ListItem& item) {
        return item.kind == wanted.kind && !IsBefore(item, wanted) && !IsBefore(wanted, item);
    };
    if (isSorted) {
        // A sorted list takes no notice of start. Among equal items at 3 to 5 an ascending list
        // answers 3 and a descending one 5.
        const auto [first, last] = std::ranges::equal_range(
            items, wanted, [&](const ListItem& a, const ListItem& b) { return StandsBefore(a, b); });
        if (first == last)
            return -1;
        return static_cast<int32_t>((style & kListDescending ? last - 1 : first) - items.begin());
    }
    // From the start to the end, and on from the beginning.
    const int32_t from = std::clamp(start, 0, Count());
    for (int32_t i = 0; i < Count(); i++) {
        // With 5 items and a start of 3 the search goes 3, 4, 0, 1, 2. An empty list never gets
        // here, so there is no division by zero.
        const int32_t index = (from + i) % Count();
        if (isSame(items[static_cast<size_t>(index)]))
            return index;
    }
    return -1;
}

int32_t List::Remove(intptr_t index) {
    if (!IsItem(index))
        return -1;
    items.erase(items.begin() + index);
    // Numbers behind the removed item move down by one. One that pointed at the item itself now
    // means its successor, or the new last item if there is none; in an empty list it becomes -1.
    for (int32_t* kept : {&current, &caret, &anchor})
        *kept = *kept > index ? *kept - 1 : std::min(*kept, Count() - 1);
    Send(self, kElementLayoutChanged);
    return 0;
}

int32_t List::RemoveText(int32_t start, const Text& text, int32_t kind) {
    // A text that is not found gives -1, which Remove refuses. Otherwise the answer is the number
    // of items left, which may be 0.
    return Remove(FindText(start, text, kind)) == -1 ? -1 : Count();
}

void List::Clear() {
    items.clear();
    current = anchor = -1;
    top = 0;
    // The rows will go with the next layout, so a row that has the focus hands it to the list
    // first.
    if (!IsDropDown() && Send(Zel0GetGValue(kSlotFocus), kElementGetParent) == Table())
        Zel0SetGValue(kSlotFocus, self);
    caret = -1;
    Send(self, kElementLayoutChanged);
}

int32_t List::SetText(intptr_t index, const Text& text) {
    if (!IsItem(index) || !text)
        return -1;
    items[static_cast<size_t>(index)].text = *text;
    // A new text may belong elsewhere. The item stays in place, and the list counts as unsorted
    // until the next Sort.
    isSorted = false;
    // The row in sight is changed at once: with top at 5, item 7 is in row 2.
    if (index >= top)
        Send(Row(index - top), kTextSet, 0, text->c_str());
    Send(self, kElementLayoutChanged);
    return static_cast<int32_t>(text->size());
}

int32_t List::SetTip(intptr_t index, const Text& text) {
    if (!IsItem(index))
        return -1;
    OwnObject& tip = items[static_cast<size_t>(index)].tooltip;
    if (!text) {
        tip.Reset();
        return 0;
    }
    // The string object is created with the first tooltip and used again for later texts; a null
    // text gives it up above.
    if (!tip)
        tip = ObjectRef::New(kClassString);
    Send(tip, kTextSet, 0, text->c_str());
    return Send(tip, kTextGetLength);
}

uint32_t List::SetStyle(uint32_t wanted) {
    const uint32_t before = std::exchange(style, wanted);
    const uint32_t changed = before ^ wanted;
    // Another order or way of comparing makes the present sequence unreliable for binary search.
    // Nothing is sorted here.
    if (changed & (kListSorted | kListIgnoresCase | kListDescending))
        isSorted = false;
    // A selection made under one way may be impossible under the other, such as several items in a
    // list that now allows one, so changing the way starts afresh.
    if (changed & (kListToggles | kListExtends)) {
        Unselect();
        current = -1;
        if (changed & kListExtends)
            anchor = -1;
        // One of both ways at a time: the one that was just chosen.
        if ((wanted & kListToggles) && (wanted & kListExtends))
            style &= ~(changed & kListToggles ? kListExtends : kListToggles);
        Send(self, kElementLayoutChanged);
    }
    return before;
}

// ---- Templates

void List::AddTemplate(ZelObject cell) {
    // The number is the index the template is about to get. It is set before copying because rows
    // are later matched to items by the kind they report.
    Send(cell, kCellSetKind, templates.size());
    templates.push_back(ObjectRef::Take(Zel0CopyObject(cell)));
}

void List::TakeTemplates(ZelObject file) {
    templates.clear();
    const ZelObject table = Table();
    // Each round takes the first child out of the table, so the next one moves up and the loop
    // ends when none is left. The reference holds the child after it has left its parent.
    while (const ObjectRef child = ObjectRef::Keep(Send(table, kContainerGetChild, 0))) {
        // Children without parts are removed from the table too, but get no number as a kind.
        if (Send(child, kElementPartCount))
            AddTemplate(child);
        Send(child, kElementMove, nullptr);
    }
    std::u16string names = ToUtf16(moreTemplates);
    while (!names.empty()) {
        // For "a,b" end is 1, and erasing 2 characters leaves "b". Without a further comma end is
        // the whole length, and the erase empties the string. Blanks around names are not trimmed.
        const size_t end = std::min(names.find(u','), names.size());
        const std::u16string name = names.substr(0, end);
        names.erase(0, end + 1);
        const ObjectRef layout = ObjectRef::Take(Send(file, kFileOpenBeside, 0, name.c_str()));
        const ZelObject cell = Send(Send(layout, kFileGetRoot), kContainerGetChild, 0);
        // A layout whose first child is not a cell is passed over and leaves no gap: the next good
        // one gets the number. These kinds follow those from the table.
        if (IsA(cell, kClassCell))
            AddTemplate(cell);
    }
}
