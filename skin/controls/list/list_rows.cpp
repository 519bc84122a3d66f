// The rows of a list, its scroll bar and the wheel.
#include "platform/windows/system_values.h"
#include "skin/controls/list/list.h"

#include <algorithm>
#include <cstdlib>

// ---- Heights

// Of the rows' container and everything around it, up to the list.
int32_t List::Insets() const {
    int32_t sum = 0;
    // Climbs from the table through its parents and counts the list's own insets last. Without a
    // table the sum is 0.
    for (ZelObject at = Table(); at; at = Send(at, kElementGetParent)) {
        const RECT insets = InsetsOf(at);
        sum += insets.top + insets.bottom;
        if (at == self)
            break;
    }
    return sum;
}

// Measures by the requested size. The result is negative when the insets need more than that;
// LayOutRows then makes no rows.
int32_t List::Room() const {
    SIZE size = {};
    Send(self, kElementGetRequestedSize, 0, &size);
    return size.cy - Insets();
}

// A kind without a template has height 0, so callers that divide by a pitch check it first.
int32_t List::HeightOfKind(int32_t kind) const {
    SIZE spec = {};
    if (kind >= 0 && kind < std::ssize(templates))
        Send(templates[static_cast<size_t>(kind)], kElementGetSpec, 0, &spec);
    return spec.cy;
}

// How many items fit, the first one at the top. Lists of one kind also count places without an item.
int32_t List::RowsFrom(int32_t first) const {
    const int32_t spacing = Spacing();
    const int32_t room = Room();
    if (HasUniformRows()) {
        const int32_t pitch = spacing + HeightOfKind(0);
        // The last row needs no gap below it, hence the added spacing: in a room of 100, rows of
        // 18 with a spacing of 2 give 102 / 20 = 5.
        return pitch > 0 ? std::max(0, (room + spacing) / pitch) : 0;
    }
    int32_t rows = 0;
    // Starting at minus one spacing cancels the gap that would otherwise be counted before the
    // first row.
    for (int32_t used = -spacing; IsItem(first + rows); rows++) {
        used += spacing + HeightOf(first + rows);
        if (used > room)
            break;
    }
    return rows;
}

// The highest top with which the item is still whole.
int32_t List::TopThatEndsWith(int32_t last) const {
    const int32_t spacing = Spacing();
    const int32_t room = Room();
    int32_t first = last;
    // With heights 20, 30 and 40, no spacing and a room of 75, the last item uses 40, the one
    // before makes it 70, and the first would make it 90, so the answer is 1. An item higher than
    // the room is its own top; -1, from an empty list, gives 0.
    for (int32_t used = IsItem(last) ? HeightOf(last) : 0; IsItem(first - 1); first--) {
        used += spacing + HeightOf(first - 1);
        if (used > room)
            break;
    }
    return std::max(0, first);
}

// ---- Rows

ObjectRef List::NewRow(int32_t kind) {
    const ZelObject pattern = Send(self, kListGetKindCell, kind);
    return ObjectRef::Take(Zel0CopyObject(pattern));
}

void List::AddRow(ZelObject row) {
    Send(row, kElementSetHandler, HandleRow, self);
    // Rows are added at the end because position alone links them to items: row i shows item top +
    // i.
    Send(row, kElementMove, Table(), kLastChild);
    Send(row, kElementSetFocusToParent, 1);
}

void List::DropRow(ZelObject row) {
    // Leaving the table may drop the last reference to the row. The handler goes first, so the
    // list hears nothing of the removal.
    const ObjectRef kept = ObjectRef::Keep(row);
    Send(row, kElementSetHandler);
    Send(row, kElementSetFocusToParent, 0);
    Send(row, kElementMove, nullptr);
}

void List::MakeUniformRows(int32_t count) {
    // Surplus rows go from the end, so those that stay keep their positions and can be filled
    // again without being rebuilt.
    while (RowCount() > count)
        DropRow(Row(RowCount() - 1));
    for (int32_t i = RowCount(); i < count && Table(); i++) {
        const ObjectRef row = NewRow(0);
        if (!row)
            return;
        AddRow(row);
    }
}

// Rows of each kind are used again for other items of it.
void List::MakeMixedRows() {
    std::vector<ObjectRef> spare;
    while (const ZelObject row = Row(0)) {
        spare.push_back(ObjectRef::Keep(row));
        DropRow(row);
    }
    const int32_t spacing = Spacing();
    const int32_t room = Room();
    // A row is begun as long as its start is within the room, so the last may be cut off. With no
    // spacing, a room of 50 and heights of 20, the starts 0, 20 and 40 give three rows.
    for (int32_t i = top, used = spacing; IsItem(i) && used <= room; i++) {
        const int32_t kind = items[static_cast<size_t>(i)].kind;
        const auto known = std::ranges::find_if(
            spare, [&](const ObjectRef& row) { return Send(row, kCellGetKind) == kind; });
        if (known != spare.end()) {
            // The row is added before its entry is erased, since after DropRow that entry may be
            // all that keeps it alive. Rows still in spare at the end are let go.
            AddRow(*known);
            spare.erase(known);
        } else if (const ObjectRef row = NewRow(kind)) {
            AddRow(row);
        }
        used += HeightOf(i) + spacing;
    }
}

void List::FillRows() {
    ForEachChild(Table(), [&](ZelObject row, int position) {
        const int32_t index = top + position;
        // A row without an item gets an empty text, or it would go on showing what it had before.
        Send(row, kTextSet, 0, IsItem(index) ? items[static_cast<size_t>(index)].text.c_str() : u"");
    });
}

void List::HighlightRows() {
    ForEachChild(Table(), [&](ZelObject row, int position) {
        const int32_t index = top + position;
        const bool on =
            IsDropDown() ? index == current : IsItem(index) && items[static_cast<size_t>(index)].isSelected;
        // Cells are told only of a real change, so a layout does not select anew what is selected
        // already.
        if (Send(row, kCellIsSelected) != on)
            Send(row, kCellSelect, on);
    });
}

bool List::HasOwnFocus() const {
    const ZelObject focused = Zel0GetGValue(kSlotFocus);
    return focused && (focused == self || Send(focused, kElementGetParent) == Table());
}

void List::LayOutRows() {
    // Asked before the rows change, because a row that has the focus may be removed below.
    const bool hadFocus = HasOwnFocus();
    const int32_t room = Room();
    // Keeps the last page filled: after items are removed, or when SetTop was given too much, the
    // top moves back until the last item ends the list.
    top = std::clamp(top, 0, TopThatEndsWith(Count() - 1));
    visibleRows = 0;
    if (!Count() || room <= 0) {
        MakeUniformRows(0);
    } else {
        if (HasUniformRows()) {
            const int32_t pitch = HeightOfKind(0) + Spacing();
            // Rounds up so that a partly visible row is made as well: a room of 50, rows of 18 and
            // a spacing of 2 give 71 / 20 = 3, the third being cut off.
            MakeUniformRows(pitch > 0 ? std::min(Count() - top, (room + Spacing() + pitch - 1) / pitch) : 0);
        } else {
            MakeMixedRows();
        }
        // In these lists the field only marks that there is something to scroll; BarPage tests it
        // for zero. It must therefore be set before UpdateBar.
        if (top > 0 || RowsFrom(0) < Count())
            visibleRows = room;
    }
    FillRows();
    UpdateBar();
    HighlightRows();
    if (!hadFocus)
        return;
    // The focus goes back to the row of the caret, or to the list itself when that item is out of
    // sight.
    const ZelObject row = caret >= top ? Row(caret - top) : nullptr;
    if (Zel0GetGValue(kSlotFocus) != row)
        Zel0SetGValue(kSlotFocus, row ? row : self);
}

// ---- Scroll bar

// How many rows the bar counts as one page; 0 when there is nothing to scroll.
int32_t List::BarPage() const {
    if (IsDropDown())
        return visibleRows > 0 && visibleRows < Count() ? visibleRows : 0;
    if (!visibleRows || !Count())
        return 0;
    const int32_t kind = items[0].kind;
    const bool isMixed = std::ranges::any_of(items, [&](const ListItem& item) { return item.kind != kind; });
    // With rows of different height a page is the number of items that fill the end of the list,
    // so the bar can reach the last top.
    if (isMixed)
        return std::max(1, Count() - TopThatEndsWith(Count() - 1));
    const int32_t pitch = Spacing() + HeightOfKind(kind);
    const int32_t page = pitch > 0 ? (Spacing() + Room()) / pitch : 1;
    // A page as long as the whole list would leave the thumb nowhere to go, so 5 items with a page
    // of 5 count 4.
    return std::max(1, page == Count() ? page - 1 : page);
}

void List::UpdateBar() {
    const ZelObject bar = Bar();
    if (keepsScrollBar) {
        Send(bar, kElementSetVisible, 1);
        return;
    }
    const int32_t page = style & kListHasScrollBar ? BarPage() : 0;
    if (((StateOf(bar) & kStateVisible) != 0) != (page > 0))
        Send(bar, kElementSetVisible, page > 0);
    // During a drag the pointer owns the thumb; setting the position now would work against it.
    if (!page || isThumbDragged)
        return;
    const ScrollInfo info = {sizeof(info), kScrollAll, 0, Count(), top, page, 1, page};
    Send(bar, kScrollSetInfo, 0, &info);
}

int32_t List::SetTop(int32_t wanted) {
    const int32_t before = top;
    if (IsDropDown()) {
        top = std::clamp(wanted, 0, std::max(0, Count() - RowCount()));
        if (!Toggles())
            SelectOnly(current);
        FillRows();
        HighlightRows();
        UpdateBar();
    } else {
        // Taken unchecked here; the layout requested below brings it into range.
        top = wanted;
    }
    Send(self, kElementLayoutChanged);
    return before;
}

intptr_t List::HandleBar(ZelObject, uint32_t code, intptr_t param, intptr_t user) {
    // Scrolling sends messages whose receivers may release the list, so it is held until the
    // handler returns.
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    List* list = Of(kept);
    if (!list)
        return 0;
    if (code == kNotifyDragStart || code == kNotifyDragEnd)
        list->isThumbDragged = code == kNotifyDragStart;
    if ((code != kNotifyScrolled && code != kNotifyDrag) || !param)
        return 0;
    list->Scroll(*reinterpret_cast<const ScrollMoved*>(param));
    return 1;
}

void List::Scroll(const ScrollMoved& moved) {
    const int32_t before = top;
    if (IsDropDown()) {
        SetDropDownTop(moved.position);
    } else {
        const bool isForward = moved.how == static_cast<int32_t>(ScrollStep::kPageForward);
        const bool isBack = moved.how == static_cast<int32_t>(ScrollStep::kPageBack);
        // A page of the bar is a fixed number of items, which does not suit rows of different
        // height, so the page is measured here. Single steps and drags use the bar's position.
        top = !HasUniformRows() && (isForward || isBack) ? TopAfterPage(isForward) : moved.position;
    }
    if (top != before)
        Send(self, kElementLayoutChanged);
}

// Rows of different height: the last one comes to the top, or the first one to the bottom.
int32_t List::TopAfterPage(bool isForward) const {
    // TopThatEndsWith may answer the top itself if the item above does not fit with it; the
    // minimum makes sure of moving by at least one.
    if (!isForward)
        return top > 0 ? std::min(top - 1, TopThatEndsWith(top)) : 0;
    const int32_t whole = RowsFrom(top);
    // With top at 4 and 5 whole rows the new top is 8, the last whole row. If one row or none
    // fits, it still moves by one.
    return top + std::max(1, whole - 1);
}

// ---- Wheel. The first line comes at once, the others one after the other, ever faster.

void List::TakeWheel(WheelRecord& wheel) {
    // Marked as handled even when nothing can scroll.
    wheel.handled = 1;
    const ZelObject bar = Bar();
    if (!wheel.delta || !Send(bar, kElementIsVisible))
        return;
    if (const int32_t chosen = FirstSelected(); chosen >= top)
        Send(Row(chosen - top), kElementDropTooltip);
    constexpr UINT kWholePage = 0xFFFFFFFF;
    UINT lines = 1;
    if (!SystemParametersInfoW(SPI_GETWHEELSCROLLLINES, 0, &lines, 0))
        lines = 1;
    // Windows uses this value to say that a notch scrolls a whole page, so the bar's page takes
    // the place of the number of lines.
    if (lines == kWholePage) {
        ScrollInfo info;
        Send(bar, kScrollGetInfo, 0, &info);
        lines = static_cast<UINT>(info.pageStep);
    }
    // A notch is 120: a delta of 240 with 3 lines makes 6 steps, and less than a full notch makes
    // none.
    int32_t steps = static_cast<int32_t>(lines) * std::abs(wheel.delta / 120);
    if (!steps)
        return;
    const int32_t direction = wheel.delta > 0 ? -1 : 1;
    // With 3 lines and a delta of -120, one step down is made now and 2 are queued. If a motion is
    // already running, all steps join the queue and the timer goes on.
    if (wheelSteps.empty()) {
        StepTop(direction);
        if (!--steps)
            return;
        Send(self, kTimerStart, 3);
        wheelTicks = 0;
    }
    wheelSteps.push_back(direction * steps);
}

void List::StepTop(int32_t step) {
    if (IsDropDown())
        SetDropDownTop(top + step);
    else
        SetTop(std::max(0, top + step));
}

void List::StepWheel() {
    if (!(style & kListHasScrollBar) || !Send(Bar(), kElementIsVisible))
        return;
    // Compared for equality, so the timer is started anew with the shorter value only once in a
    // motion.
    if (!wheelSteps.empty() && ++wheelTicks == 8)
        Send(self, kTimerStart, 1);
    ScrollInfo info;
    Send(Bar(), kScrollGetInfo, 0, &info);
    // What goes beyond an end is lost.
    while (!wheelSteps.empty() && ((wheelSteps.front() < 0 && top <= info.minimum) ||
                                   (wheelSteps.front() > 0 && top >= info.maximum - info.page)))
        wheelSteps.erase(wheelSteps.begin());
    if (wheelSteps.empty()) {
        wheelTicks = 0;
        Send(self, kTimerStop);
        return;
    }
    const int32_t step = wheelSteps.front() > 0 ? 1 : -1;
    // Moves the entry towards zero by one, whichever its sign: -2 becomes -1, then 0, and is
    // removed. The queue is settled before StepTop sends messages.
    if (!(wheelSteps.front() -= step))
        wheelSteps.erase(wheelSteps.begin());
    StepTop(step);
}
