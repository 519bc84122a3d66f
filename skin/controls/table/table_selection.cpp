// Which items of a table are selected, which is the current one, and the keys that change both. Ranges reach
// from the anchor to the current item.
#include "platform/windows/input.h"
#include "skin/controls/table/table.h"

#include <algorithm>
#include <iterator>

Word Table::HandleSelection(const Call& call) {
    switch (call.message) {
    case kTableTellShown:
        return TellRange(kNotifyItemShown, call.A(kTableTellShown), call.B(kTableTellShown));
    case kTableTellSelected:
        return TellRange(kNotifyItemSelected, call.A(kTableTellSelected), call.B(kTableTellSelected));
    case kTableGetCurrent:
        return current;
    case kTableIsCurrent:
        return call.A(kTableIsCurrent) == current;
    case kTableSetCurrent:
        if (const int32_t* index = call.B(kTableSetCurrent); index && *index != current)
            SetCurrent(*index);
        return 1;
    case kTableGetAnchor:
        return anchor;
    case kTableSetAnchor:
        if (const intptr_t index = call.A(kTableSetAnchor); IsItem(index)) {
            anchor = index;
            return 1;
        }
        return 0;
    case kTableIsSingle:
        return settings.isSingle;
    case kTableSetSingle:
        if (const int32_t isSingle = call.A(kTableSetSingle); isSingle != settings.isSingle)
            SetSingle(isSingle);
        return 1;
    case kTableSetLinearRanges:
        if (const int32_t on = call.A(kTableSetLinearRanges);
            std::exchange(settings.hasLinearRanges, on) != on) {
            anchor = 0;
            current = -1;
            DeselectAll();
        }
        return 1;
    case kTableSelect:
        if (const ItemState* wanted = call.B(kTableSelect))
            Select(*wanted);
        return 1;
    case kTableSelectedCount:
        return settings.isSingle ? -1 : selected.Count();
    case kTableGetAllSelected: {
        const int32_t capacity = call.A(kTableGetAllSelected);
        int32_t* out = call.B(kTableGetAllSelected);
        if (!out || settings.isSingle)
            return -1;
        int32_t written = 0;
        for (int32_t i = selected.Next(0); i >= 0 && written < capacity; i = selected.Next(i + 1))
            out[written++] = i;
        return written;
    }
    case kTableGetSelected:
        return settings.isSingle ? selected.Last() : -1;
    case kTableCancelDrag:
        return CancelDrag();
    case kTableHoldKeys:
        if (call.A(kTableHoldKeys) & kModifierCtrl)
            settings.actsWithCtrl = call.B(kTableHoldKeys);
        if (call.A(kTableHoldKeys) & kModifierShift)
            settings.actsWithShift = call.B(kTableHoldKeys);
        return call.Base();
    }
    return call.Base();
}

void Table::Select(ItemState wanted) {
    const bool isEvery = wanted.index == kEveryItem;
    if (!wanted.on) {
        isEvery ? DeselectAll() : SetSelected(wanted.index, false);
    } else if (settings.isSingle) {
        isEvery ? DeselectAll() : SelectOnly(wanted.index);
        SetCurrent(wanted.index);
    } else {
        isEvery ? SelectAll() : SetSelected(wanted.index, true);
    }
}

bool Table::TellRange(uint32_t code, int32_t index, const IndexRange* range) {
    if (!range)
        return IsItem(index) && selected.Get(index);
    const int32_t first = std::max(0, range->first);
    const bool isFirstSelected = IsItem(first) && selected.Get(first);
    for (int32_t i = first; i <= range->last && IsItem(i); i++) {
        ItemState state = {i, 0};
        if (code == kNotifyItemSelected) {
            state.on = selected.Get(i);
        } else {
            const auto found = std::ranges::lower_bound(shown, i, {}, &Shown::index);
            state.on = found != shown.end() && found->index == i && found->isAnnounced;
        }
        Tell(code, &state);
    }
    return isFirstSelected;
}

// ---- Selecting. All answer whether anything changed.

bool Table::SetSelected(int32_t index, bool on) {
    if (!IsItem(index) || selected.Get(index) == on)
        return false;
    selected.Set(index, on);
    ItemState state = {index, on};
    Tell(kNotifyItemSelected, &state);
    return true;
}

bool Table::DeselectAll() {
    const bool changes = selected.Count() > 0;
    for (int32_t i = selected.Next(0); i >= 0; i = selected.Next(i + 1))
        SetSelected(i, false);
    return changes;
}

bool Table::SelectAll() {
    const bool changes = selected.Count() < Count();
    for (int32_t i = 0; i < Count(); i++)
        SetSelected(i, true);
    return changes;
}

bool Table::SelectOnly(int32_t index) {
    if (!IsItem(index))
        return false;
    bool changes = false;
    int32_t i = selected.Next(0);
    for (; i >= 0 && i < index; i = selected.Next(i + 1))
        changes |= SetSelected(i, false);
    changes |= SetSelected(index, true);
    for (i = selected.Next(index + 1); i >= 0; i = selected.Next(i + 1))
        changes |= SetSelected(i, false);
    return changes;
}

// From the anchor to the current item: all between them, or the rectangle that they span in the grid.
bool Table::SelectRange(bool isRectangle) {
    if (!Count())
        return false;
    const int64_t perLine = Grid().PerLine();
    int32_t first = std::max(0, std::min(anchor, current));
    int32_t last = std::min(Count() - 1, std::max(anchor, current));
    int64_t firstColumn = 0;
    int64_t lastColumn = perLine - 1;
    if (isRectangle) {
        const int64_t anchorColumn = anchor % perLine, currentColumn = std::max(0, current) % perLine;
        firstColumn = std::min(anchorColumn, currentColumn);
        lastColumn = std::max(anchorColumn, currentColumn);
        first = static_cast<int32_t>(first / perLine * perLine);
        last = static_cast<int32_t>(std::min<int64_t>(Count() - 1, last / perLine * perLine + perLine - 1));
    }
    bool changes = false;
    int32_t i = selected.Next(0);
    for (; i >= 0 && i < first; i = selected.Next(i + 1))
        changes |= SetSelected(i, false);
    for (i = first; i <= last; i++) {
        const int64_t column = i % perLine;
        changes |= SetSelected(i, !isRectangle || (column >= firstColumn && column <= lastColumn));
    }
    for (i = selected.Next(last + 1); i >= 0; i = selected.Next(i + 1))
        changes |= SetSelected(i, false);
    return changes;
}

void Table::SetCurrent(int64_t index) {
    if (index < -1 || index >= Count())
        return;
    ItemState lost = {current, 0};
    Tell(kNotifyCurrentItem, &lost);
    if (index >= Count())
        return; // the handler removed it
    current = static_cast<int32_t>(index);
    ItemState gained = {current, 1};
    Tell(kNotifyCurrentItem, &gained);
}

void Table::SetAnchor(int64_t index) {
    if (index >= -1 && index < Count())
        anchor = static_cast<int32_t>(std::max<int64_t>(0, index));
}

void Table::SetSingle(int32_t isSingle) {
    ItemState lost = {current, 0};
    Tell(kNotifyCurrentItem, &lost);
    anchor = 0;
    current = -1;
    settings.isSingle = isSingle;
    DeselectAll();
}

// Ends what one action of the user did.
void Table::Settle(bool changed) {
    if (changed)
        Tell(kNotifySelectionSettled);
}

// ---- Keys

bool Table::TakeKey(const KeyRecord& key) {
    if (!Send(owner, kAlbumTakesKeys) || (key.event != Input::kKeyDown && key.event != Input::kKeyRepeated) ||
        !Count() || isMarqueeMoving || isDragMoving)
        return false;
    const TableGrid grid = Grid();
    const bool holdsCtrl = key.modifiers & kModifierCtrl;
    const bool holdsShift = key.modifiers & kModifierShift;
    const Reach reach = settings.isSingle ? Reach::kSelect
                        : holdsShift      ? Reach::kExtend
                        : holdsCtrl       ? Reach::kMove
                                          : Reach::kSelect;
    bool changed = false;
    switch (key.key) {
    case 'A':
        if (!holdsCtrl)
            return false;
        changed = !settings.isSingle; // the owner hears of it even when all were selected already
        if (changed)
            SelectAll();
        break;
    case VK_PRIOR:
    case VK_NEXT:
        changed = Page(key.key == VK_NEXT, reach);
        break;
    case VK_END:
    case VK_HOME: {
        const int32_t target = key.key == VK_END ? Count() - 1 : 0;
        changed = !(settings.isSingle && current == target) && Jump(target, reach);
        break;
    }
    case VK_LEFT:
    case VK_RIGHT:
        changed = Step((key.key == VK_RIGHT) != grid.isMirrored, grid.isHorizontal, reach);
        break;
    case VK_UP:
    case VK_DOWN:
        changed = Step(key.key == VK_DOWN, !grid.isHorizontal, reach);
        break;
    default:
        return false;
    }
    Settle(changed);
    return true;
}

bool Table::Step(bool isForward, bool isAlong, Reach reach) {
    const int64_t perLine = Grid().PerLine();
    const int32_t before = current;
    int64_t target = -1;
    bool moves;
    if (isAlong) {
        moves = isForward ? current % perLine + 1 != perLine : current % perLine != 0;
        target = current + (isForward ? 1 : -1);
        // Without a current item there is nothing before it.
        moves = moves && (isForward || current > 0);
    } else {
        moves = isForward ? current < Count() - perLine : current >= perLine;
        target = current + (isForward ? perLine : -perLine);
    }
    if (moves) {
        SetCurrent(target);
        if (current >= 0)
            MakeVisible(current);
    }
    bool changed = false;
    if (reach == Reach::kSelect && current != before)
        changed = SelectOnly(current);
    if (reach == Reach::kExtend)
        changed = SelectRange(!settings.hasLinearRanges);
    if (reach == Reach::kSelect && !settings.isSingle)
        SetAnchor(current);
    return changed;
}

bool Table::Jump(int32_t target, Reach reach) {
    SetCurrent(target);
    bool changed = false;
    if (reach == Reach::kSelect) {
        SetAnchor(target);
        changed = SelectOnly(current);
    } else if (reach == Reach::kExtend) {
        changed = SelectRange(true);
    }
    if (current >= 0)
        MakeVisible(current);
    return changed;
}

bool Table::Page(bool isForward, Reach reach) {
    const TableGrid grid = Grid();
    const int64_t perLine = grid.PerLine();
    const int64_t distance = perLine * std::max<int64_t>(1, grid.VisibleLines(OffsetAcross(grid)) - 1);
    int64_t target;
    if (isForward) {
        if (current / perLine + 1 == grid.Lines())
            return false;
        target = current + distance;
        if (target > Count() - 1)
            target -= (target - (Count() - 1) + perLine - 1) / perLine * perLine;
        if (target == current)
            target = Count() - 1;
    } else {
        target = current - distance;
        if (target < 0)
            target += (-target + perLine - 1) / perLine * perLine;
    }
    return Jump(static_cast<int32_t>(std::clamp<int64_t>(target, 0, Count() - 1)), reach);
}
