// Lists that open below a combo box. Their height is made to fit the items, the highlight follows the
// pointer, and a click or Enter chooses.
#include "platform/windows/input.h"
#include "skin/controls/list/list.h"

#include <algorithm>

void List::MakeDropDownRows() {
    // With 10 items, a wish for 4 gives 4 rows; a wish for 0 or for 12 gives 10.
    MakeUniformRows(visibleRows > 0 && visibleRows < Count() ? visibleRows : Count());
}

// The rows must exist first, because their number limits the top: 10 items in 4 rows allow at most
// 6. Filling and highlighting then depend on the new top.
void List::SetDropDownTop(int32_t wanted) {
    MakeDropDownRows();
    top = std::clamp(wanted, 0, std::max(0, Count() - RowCount()));
    FillRows();
    HighlightRows();
    UpdateBar();
}

void List::SetVisibleRows(int32_t rows) {
    visibleRows = rows;
    if (!templates.empty()) {
        SIZE spec = {};
        Send(self, kElementGetSpec, 0, &spec);
        spec.cy = HeightOfKind(0) * rows;
        Send(self, kElementSetSpec, 0, &spec);
    }
    Send(self, kElementLayoutChanged);
}

int32_t List::PrepareDropDown(int32_t greatestHeight) {
    const int32_t spacing = Spacing();
    const int32_t rowHeight = HeightOfKind(0);
    const int32_t insets = Insets();
    const auto heightOf = [&](int32_t rows) {
        // Between n rows there are n - 1 gaps; the maximum keeps an empty list from counting a
        // negative one.
        return rows * rowHeight + std::max(0, rows - 1) * spacing + insets;
    };
    int32_t height = heightOf(visibleRows > 0 && visibleRows < Count() ? visibleRows : Count());
    if (visibleRows < 1 && height > greatestHeight && rowHeight + spacing > 0) {
        const int32_t pitch = rowHeight + spacing;
        // Rounds up to whole rows. With a greatest height of 100, insets of 4, rows of 18 and a
        // spacing of 2 this is 117 / 20, so 5 rows and a height of 102. The number stays in
        // visibleRows and counts as the wish in later calls.
        visibleRows = std::max(1, (greatestHeight - insets + spacing + pitch - 1) / pitch);
        height = heightOf(visibleRows);
    }
    // The highlight starts at the selected item, which comes to the top as far as the end of the
    // list allows.
    current = FirstSelected();
    SetDropDownTop(std::max(0, current));
    return height;
}

Word List::TakeDropDownRow(int32_t position, uint32_t code) {
    const int32_t index = top + position;
    switch (code) {
    case kNotifyPress:
    case kNotifyEntered:
        // Staying on the same item sends nothing, so kNotifyItemPassed comes once per change.
        if (position < 0 || !IsItem(index) || index == current)
            return 0;
        current = index;
        HighlightRows();
        return Notify(self, kNotifyItemPassed, index);
    case kNotifyClick:
        if (position < 0 || !IsItem(index))
            return 0;
        SelectOnly(index);
        return Notify(self, kNotifyItemChosen, index);
    case kNotifyPressEnded:
        return Notify(self, kNotifyPressEnded);
    }
    return 0;
}

bool List::TakeDropDownKey(const KeyRecord& key) {
    if (key.key == VK_ESCAPE) {
        Notify(self, kNotifyPressEnded);
        Zel0SetGValue(kSlotCapture, nullptr);
        return true;
    }
    if (!RowCount())
        return false;
    if (key.key == VK_RETURN) {
        Zel0SetGValue(kSlotCapture, nullptr);
        // Enter without a highlighted item chooses the first one.
        const int32_t chosen = std::max(0, current);
        SelectOnly(chosen);
        Notify(self, kNotifyItemChosen, chosen);
        return true;
    }
    // While something holds the capture, keys other than Escape and Enter are left to the base.
    if (Zel0GetGValue(kSlotCapture))
        return false;
    const int32_t target = TargetOf(key.key, current);
    // A key without a target still counts as taken, so the base does not see it.
    if (target < 0)
        return true;
    const int32_t before = current;
    const int32_t wantedTop = TopThatShows(target);
    SelectOnly(target);
    SetDropDownTop(wantedTop);
    if (current != before)
        Notify(self, kNotifyItemPassed, current);
    return true;
}
