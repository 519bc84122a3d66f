// What is selected in a list, by the mouse on its rows and by keys. Ranges reach from the anchor.
#include "platform/windows/input.h"
#include "skin/controls/list/list.h"

#include <algorithm>

int32_t List::FirstSelected() const {
    if (Toggles())
        return -1;
    const auto found = std::ranges::find_if(items, &ListItem::isSelected);
    return found == items.end() ? -1 : static_cast<int32_t>(found - items.begin());
}

void List::Unselect() {
    for (ListItem& item : items)
        item.isSelected = 0;
    HighlightRows();
}

// Gives back the index that was current before. The answer is also -1 when the list toggles, index
// is no item or nothing was current. An index that is no item still clears the selection and sets
// current to -1; caret and anchor stay as they are.
int32_t List::SelectOnly(intptr_t index) {
    if (Toggles())
        return -1;
    for (ListItem& item : items)
        item.isSelected = 0;
    const int32_t before = std::exchange(current, IsItem(index) ? index : -1);
    if (IsItem(index))
        items[static_cast<size_t>(index)].isSelected = 1;
    HighlightRows();
    return IsItem(index) ? before : -1;
}

// Only for toggling lists. Index -1 sets every item; another index outside the list changes
// nothing and still gives 0.
int32_t List::SelectItem(intptr_t index, bool on) {
    if (!Toggles())
        return -1;
    for (int32_t i = 0; i < Count(); i++)
        if (index == -1 || index == i)
            items[static_cast<size_t>(i)].isSelected = on;
    HighlightRows();
    return 0;
}

void List::Toggle(int32_t index) {
    if (!IsItem(index))
        return;
    int32_t& isSelected = items[static_cast<size_t>(index)].isSelected;
    isSelected = !isSelected;
    caret = index;
    HighlightRows();
}

void List::Select(int32_t index) {
    if (Toggles())
        return Toggle(index);
    SelectOnly(index);
    if (IsItem(index))
        caret = index;
}

void List::SelectRange(int32_t index) {
    // anchor stays put, so a second Shift click reshapes the range from the same end: with anchor
    // 5, index 2 selects 2 to 5 and index 7 then selects 5 to 7.
    const auto [first, last] = std::minmax(anchor, index);
    for (int32_t i = 0; i < Count(); i++)
        items[static_cast<size_t>(i)].isSelected = i >= first && i <= last;
    caret = index;
    HighlightRows();
}

// With Shift the range grows, with Ctrl the item is turned.
void List::Choose(int32_t index) {
    const bool holdsShift = GetKeyState(VK_SHIFT) < 0;
    if (Extends() && holdsShift && anchor != -1)
        return SelectRange(index);
    // Shift wins over Ctrl. Shift without an anchor ends in Select, and the line below sets the
    // first anchor.
    if (Extends() && !holdsShift && GetKeyState(VK_CONTROL) < 0)
        Toggle(index);
    else
        Select(index);
    anchor = index;
}

// ---- Mouse

intptr_t List::HandleRow(ZelObject row, uint32_t code, intptr_t param, intptr_t user) {
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    const ObjectRef keptRow = ObjectRef::Keep(row);
    List* list = Of(kept);
    return list ? list->TakeRow(row, code, param) : Word(0);
}

Word List::TakeRow(ZelObject row, uint32_t code, Word param) {
    // Stays -1 if row is no child of the table. index is then top - 1, which can be a real item (3
    // with top 4), so presses, entries and tooltips test position too.
    int32_t position = -1;
    ForEachChild(Table(), [&](ZelObject child, int i) { position = child == row ? i : position; });
    const int32_t index = top + position;
    switch (code) {
    case kNotifyDraggedOutside:
        if (const auto* record = param.As<const PointerRecord*>())
            PassCapture(row, *record);
        return 0;
    case kNotifyDoubleClick:
        isPressed = true;
        return Notify(self, kNotifyDoubleClick, index);
    case kNotifyCellTooltip:
        return (style & kListHasTooltips) && position >= 0 && IsItem(index)
                   ? items[static_cast<size_t>(index)].tooltip.Get()
                   : nullptr;
    }
    if (IsDropDown())
        return TakeDropDownRow(position, code);

    switch (code) {
    case kNotifyPress:
        isPressed = true;
        if (position >= 0)
            Choose(index);
        return 0;
    case kNotifyEntered:
        // While the button is down, the selection follows the pointer.
        if (position < 0 || Zel0GetGValue(kSlotCapture) != row || Toggles())
            return 0;
        // Ctrl alone leaves the selection as it is during a drag, so an item that the press turned
        // keeps its state. Otherwise the range runs from the anchor to this row.
        if (!Extends())
            Select(index);
        else if (anchor != -1 && (GetKeyState(VK_SHIFT) < 0 || GetKeyState(VK_CONTROL) >= 0))
            SelectRange(index);
        return 0;
    case kNotifyClick:
        isPressed = false;
        Notify(self, kNotifyClick);
        return Notify(self, kNotifyItemChosen);
    case kNotifyPressEnded: // rows tell it too when the user goes to another window
        // A click has already cleared isPressed, so the end of its press tells nothing more and a
        // choice is told once.
        return std::exchange(isPressed, false) ? Notify(self, kNotifyItemChosen) : Word(0);
    }
    return 0;
}

// The row under the pointer takes over a press that began on another one.
void List::PassCapture(ZelObject row, const PointerRecord& record) {
    POINT position = {};
    Send(row, kGetPosition, 0, &position);
    // record counts from the row's corner, the hit test from the table's. In a row at y 20, a
    // record y of 25 becomes 45, the third row if rows are 20 high.
    const POINT point = {record.x + position.x, record.y + position.y};
    const ZelObject table = Table();
    const ZelObject hit = Send(table, kElementHitTest, 0, &point);
    if (hit && hit != table && hit != Zel0GetGValue(kSlotCapture))
        Zel0SetGValue(kSlotCapture, hit);
}

// ---- Keys

void List::TakeFocus() {
    // Row(0) is the first row in sight, which is item top. A caret above top has no row, so the
    // focus stays where it is.
    const ZelObject row = caret == -1 && Count() ? Row(0) : caret >= top ? Row(caret - top) : nullptr;
    if (row && row != Zel0GetGValue(kSlotFocus))
        Zel0SetGValue(kSlotFocus, row);
}

// -1 for keys that don't move.
int32_t List::TargetOf(int key, int32_t from) const {
    const int32_t last = Count() - 1;
    const int32_t page = IsDropDown() ? RowCount() : RowsFrom(std::max(0, from));
    switch (key) {
    case VK_UP:
        return std::max(0, from - 1);
    case VK_DOWN:
        return std::min(from + 1, last);
    case VK_PRIOR: {
        const int32_t start = IsDropDown() ? from - page + 1 : TopThatEndsWith(std::max(0, from));
        return std::max(0, std::min(start, from - 1));
    }
    case VK_NEXT:
        // The step is a page less one row: with five rows, 2 goes to 6. It is at least 1, or a
        // page of one row would never move on.
        return std::min(from + std::max(1, page - 1), last);
    case VK_HOME:
        return 0;
    case VK_END:
        return last;
    }
    return -1;
}

int32_t List::TopThatShows(int32_t index) const {
    const int32_t rows = IsDropDown() ? RowCount() : RowsFrom(top);
    if (index < top)
        return std::max(0, index);
    if (index < top + rows)
        return top;
    // The item becomes the last whole row: in a drop-down list of five rows, index 7 gives 7 - 5 +
    // 1 = 3.
    return IsDropDown() ? index - rows + 1 : TopThatEndsWith(index);
}

bool List::TakeKey(const KeyRecord& key) {
    if (!RowCount())
        return false;
    caret = std::max(0, caret);
    if (Toggles() && key.key == VK_SPACE) {
        Toggle(caret);
        Notify(self, kNotifyItemChosen, caret);
        return true;
    }
    // SelectOnly changes current but not caret, so a list with a single selection moves on from
    // current. With current -1, Down goes to 0.
    const int32_t target = TargetOf(key.key, HasSeveral() ? caret : current);
    if (target < 0)
        return false;
    const int32_t before = std::exchange(top, TopThatShows(target));
    caret = target;
    if (!Toggles())
        Choose(target);
    if (top == before)
        Zel0SetGValue(kSlotFocus, Row(target - top));
    else
        Send(self, kElementRedraw);
    Notify(self, Toggles() ? kNotifyItemPassed : kNotifyItemChosen, caret);
    return true;
}
