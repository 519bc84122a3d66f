// Clicks and drags on the items of a table. The mouse passes through the table's hit test on its way to the
// items' elements. The table takes a sample there, and acts on it when the event is over.
#include "platform/system/clock.h"
#include "platform/windows/input.h"
#include "skin/controls/table/table.h"

#include <cstdlib>
#include <iterator>

namespace {

// The sum of both distances, not the straight line: 3 across and 4 down make 7. The drag threshold
// and the double click both measure this way.
int Distance(POINT a, POINT b) {
    return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}

bool IsFocused(ZelObject element) {
    return Zel0GetGValue(kSlotFocus) == element;
}

} // namespace

bool Table::HoldsShift() const {
    // A setting can stand in for the key. GetKeyState returns a negative value while the key is
    // down.
    return settings.actsWithShift || GetKeyState(VK_SHIFT) < 0;
}

bool Table::HoldsCtrl() const {
    return settings.actsWithCtrl || GetKeyState(VK_CONTROL) < 0;
}

// ---- Samples

ZelObject Table::TakeHitTest(const Call& call) {
    // Holds a reference, because Record asks the owner about the item, and the owner may remove it
    // meanwhile.
    ObjectRef hit = ObjectRef::Keep(call.Base().As<ZelObject>());
    const POINT* point = call.B(kElementHitTest);
    const int32_t kind = call.A(kElementHitTest);
    if (hit && IsInInsets(*point))
        hit = ObjectRef::Keep(self);
    // Only moves, presses and releases leave a sample; other hit tests pass through unchanged.
    if (kind == kHitMove)
        Record(Sample::Kind::kMove, point, hit);
    else if (kind == kHitPress)
        Record(Sample::Kind::kPress, point, hit);
    else if (kind == kHitRelease)
        Record(Sample::Kind::kRelease, point, hit);
    else
        return hit.Get();
    if (!hit || LiesWithin(hit, self))
        return hit.Get();
    // The owner may have removed the item. What knows no parent is still there if it is hit again.
    return Inherited(kElementHitTest, 0, point) == hit ? hit.Get() : nullptr;
}

// Whether the owner accepts that the mouse is on the item.
bool Table::AskHit(uint32_t code, int64_t index, POINT point, const TableGrid& grid) {
    // The owner gets the place within the item: point 130 on an item that starts at 100 is passed
    // as 30. Its answer comes back in the same record.
    const POINT origin = OriginOnTable(index, grid);
    ItemPress press = {static_cast<int32_t>(index), point.x - origin.x, point.y - origin.y, 1};
    Tell(code, &press);
    return press.accept != 0;
}

// False: the press counts for nothing.
bool Table::OfferPress(Sample& sample) {
    const TableGrid grid = Grid();
    const TableGrid::Hit hit = HitTest(sample.point, grid);
    // Ahead of the first line or column. A press in a gap or behind the last item still counts,
    // but is not on an item.
    if (hit.line < 0 || hit.column < 0)
        return false;
    const int64_t index = grid.ItemAt(hit);
    if (index < 0)
        return true;
    sample.isOnItem = AskHit(kNotifyItemHit, index, sample.point, grid);
    // A press that the owner refuses is treated like one on the empty area. Only an accepted one
    // is offered for a drag.
    sample.isOnEmpty = !sample.isOnItem;
    sample.mayDrag = sample.isOnItem && AskHit(kNotifyDragOffer, index, sample.point, grid);
    return true;
}

void Table::Record(Sample::Kind kind, const POINT* point, ZelObject hit) {
    // Insets are ignored until a drag has started; from then on its moves and release count there
    // too.
    if (!point || !hit || (!isDragStarted && IsInInsets(*point)))
        return;
    Sample sample;
    sample.kind = kind;
    sample.point = *point;
    sample.isOnEmpty = hit == self;
    const Sample& last = samples[0];
    switch (kind) {
    case Sample::Kind::kNone:
        return;
    case Sample::Kind::kMove:
        // A move counts only in a drag that has started and not yet been released. The first must
        // reach the threshold: with 4, a move of 2 and 1 is dropped and one of 2 and 2 is taken.
        // Later ones need only a new place.
        if (!isDragStarted || last.kind == Sample::Kind::kRelease || Distance(*point, last.point) == 0 ||
            (!isDragMoving && Distance(*point, last.point) < settings.dragThreshold))
            return;
        sample.hasMoved = true;
        break;
    case Sample::Kind::kPress:
        // The previous press is kept for the double click in PressItem.
        presses[1] = presses[0];
        if (hit != self) {
            // An element that can take the focus itself keeps it; otherwise Tick gives it to the
            // table.
            takesFocusOnClick = !Send(hit, kElementCanTakeFocus);
            if (!OfferPress(sample))
                return;
        }
        break;
    case Sample::Kind::kRelease: {
        const TableGrid grid = Grid();
        const int64_t index = grid.ItemAt(HitTest(*point, grid));
        sample.isOnItem = index >= 0 && AskHit(kNotifyItemHit, index, *point, grid);
        break;
    }
    }
    // Time and keys are noted now, because Tick acts later, when a key may already be up.
    sample.time = GetTickCount();
    sample.withShift = HoldsShift();
    sample.withCtrl = HoldsCtrl();
    // The newest sample comes first and the oldest drops out. The ranges overlap, so the move has
    // to run from the back.
    std::move_backward(std::begin(samples), std::end(samples) - 1, std::end(samples));
    samples[0] = sample;
    if (kind == Sample::Kind::kPress) {
        presses[0] = sample;
        // A press that may become a drag must not arm the marquee, as both follow the same mouse
        // moves.
        if (!sample.mayDrag && !settings.isSingle && settings.hasMarquee && !isMarqueeArmed &&
            !IsInInsets(*point))
            ArmMarquee(*point);
    }
    // A new sample needs its Tick, even if EndDrag had asked to skip the next one.
    skipsTick = false;
    Send(self, kTimerStartPrompt, 0);
}

// The presses stay, so a double click can still be recognised afterwards.
void Table::ForgetSamples() {
    for (Sample& sample : samples)
        sample = {};
}

// ---- Input of the table itself: on the empty area, and while it holds the mouse

Word Table::TakeInput(const Call& call) {
    const Input input = call.A(kElementInput);
    const auto* point = call.B(kElementInput).As<const POINT*>(); // the record begins with it
    switch (input) {
    case Input::kFocusGained:
        // The table needs a current item once it has the focus. When TakeFocus acts for a press on
        // a child, the item pressed becomes current later, so item 0 must not get in between.
        if (current == -1 && !isTakingFocus && Count())
            current = 0;
        return call.Base();
    case Input::kCaptureLost:
        // Giving the mouse back in ReleaseMouse is no loss; without this test a finished marquee
        // or drag would be treated as a cancelled one.
        if (!isLettingGo) {
            LoseMarquee();
            CancelDrag();
        }
        return call.Base();
    case Input::kMove:
    case Input::kLeftDown:
    case Input::kLeftUp:
    case Input::kDeactivated:
        break;
    default:
        return call.Base();
    }

    ZelObject hit = nullptr;
    if (input != Input::kDeactivated && point) {
        hit = Inherited(kElementHitTest, static_cast<int32_t>(input), point); // their numbers are the same
        // While the table holds the mouse, the point can lie outside of everything; it then counts
        // as the table itself.
        if (!hit || IsInInsets(*point))
            hit = self;
    }
    bool wasCancelled = false;
    if (input == Input::kLeftDown && !IsFocused(self))
        TakeFocus(hit != self);
    const bool isReleased = input == Input::kLeftUp || input == Input::kDeactivated;
    // An end without a point gives no place to drop at, so the drag is cancelled instead of
    // recorded. A moving marquee takes no samples at all.
    if (isReleased && !point && isDragStarted)
        wasCancelled = CancelDrag();
    else if (!isMarqueeMoving && input != Input::kDeactivated)
        Record(input == Input::kMove       ? Sample::Kind::kMove
               : input == Input::kLeftDown ? Sample::Kind::kPress
                                           : Sample::Kind::kRelease,
               point, hit);
    // Read before EndMarquee clears it. This must also come after Record, because EndMarquee looks
    // at the sample of the release.
    const bool isSelecting = isMarqueeMoving;
    if (!settings.isSingle && settings.hasMarquee) {
        if (isReleased)
            EndMarquee();
        else if (input == Input::kMove && point && isMarqueeArmed)
            MoveMarquee(*point);
        else if (input == Input::kLeftDown && point && hit == self && !isMarqueeArmed && !IsInInsets(*point))
            ArmMarquee(*point);
    }
    return !isSelecting || wasCancelled;
}

// The flag is up only while the focus changes hands, for the kFocusGained that arrives during that
// call.
void Table::TakeFocus(bool forChild) {
    isTakingFocus = forChild;
    Zel0SetGValue(kSlotFocus, self);
    isTakingFocus = false;
}

void Table::ReleaseMouse() {
    // The capture may belong to another element by now, which must keep it.
    if (Zel0GetGValue(kSlotCapture) != self)
        return;
    isLettingGo = true;
    Zel0SetGValue(kSlotCapture, nullptr);
    isLettingGo = false;
}

// Adds up the positions from the table to just below the owner, whose own position is left out. If
// the owner is not among the parents, the sum runs up to the top.
POINT Table::ToOwner(POINT point) const {
    for (ZelObject at = self; at && at != owner; at = Send(at, kElementGetParent)) {
        POINT position = {};
        Send(at, kGetPosition, 0, &position);
        point = {point.x + position.x, point.y + position.y};
    }
    return point;
}

// ---- What a sample does, once its event is over

void Table::Tick() {
    // Each sample asks for one tick; further ones have to be started again.
    Send(self, kTimerStop);
    const ZelObject holder = Zel0GetGValue(kSlotCapture);
    // Another element holds the mouse, so the sample is not the table's to act on.
    if (holder && holder != self)
        return;
    // Scrolling by itself uses the same timer and goes ahead of the samples.
    if (settings.hasAutoScroll && (direction.x || direction.y) && isMarqueeMoving)
        return AutoScroll();
    if (std::exchange(skipsTick, false))
        return;
    const Sample& last = samples[0];
    if (last.kind == Sample::Kind::kRelease) {
        // The mouse is freed first. A drag that has moved uses up the release; one that never
        // moved goes on below as a click.
        ReleaseMouse();
        if (isDragStarted && EndDrag())
            return;
    }
    if (last.kind == Sample::Kind::kPress && takesFocusOnClick && !IsFocused(self))
        TakeFocus(false);
    if (last.hasMoved || isDragMovePending)
        return MoveDrag();
    if (last.isOnEmpty)
        return ClickEmpty();
    // A release matters only if its press left something open.
    if (last.kind != Sample::Kind::kPress && !isClickOpen)
        return;
    const TableGrid grid = Grid();
    const TableGrid::Hit hit = HitTest(last.point, grid);
    if (hit.line < 0 || hit.column < 0)
        return;
    // PressItem and ReleaseItem work on the current item, so it has to be set first.
    SetCurrent(grid.ItemAt(hit));
    if (last.kind == Sample::Kind::kPress)
        PressItem();
    else if (last.kind == Sample::Kind::kRelease)
        ReleaseItem();
}

// With a single choice the press deselects at once. Otherwise it waits for the release, and a
// press with Shift or Ctrl leaves the selection alone.
void Table::ClickEmpty() {
    const Sample& last = samples[0];
    if (last.kind == Sample::Kind::kPress) {
        if (settings.isSingle) {
            SetAnchor(-1);
            Settle(DeselectAll());
        } else if (!last.withShift && !last.withCtrl) {
            isClickOpen = true;
        }
    } else if (last.kind == Sample::Kind::kRelease && std::exchange(isClickOpen, false)) {
        SetAnchor(-1);
        Settle(DeselectAll());
        ForgetSamples();
    }
}

void Table::PressItem() {
    // A copy, for the samples can be cleared below before the drag is decided.
    const Sample press = samples[0];
    constexpr int kSteady = 4; // pixels
    int32_t index = current;
    if (presses[1].kind == Sample::Kind::kPress && presses[0].time - presses[1].time < GetDoubleClickTime() &&
        Distance(presses[0].point, presses[1].point) < kSteady) {
        // Both presses are used up, so a third quick one starts a new click rather than a second
        // double click.
        presses[0] = presses[1] = {};
        Tell(kNotifyDoubleClick, &index);
        ForgetSamples();
        return;
    }
    Tell(kNotifyItemPressed, &index);
    isClickOpen = false;
    if (!settings.isSingle && press.withShift) {
        bool changed;
        if (settings.hasLinearRanges) {
            // The old selection has to go before the range is chosen, or the range would be lost
            // with it.
            changed = DeselectAll();
            changed |= SelectRange(false);
        } else {
            changed = SelectRange(true);
        }
        Settle(changed);
        StartClickTimer();
    } else if (!settings.isSingle && (press.withCtrl || (IsItem(current) && selected.Get(current)))) {
        isClickOpen = true;
    } else {
        Settle(SelectOnly(current));
        SetAnchor(current);
        StartClickTimer();
    }
    if (press.mayDrag && Send(owner, kAlbumDrags)) {
        // Set before the owner is told, because a CancelDrag in between clears it again; then the
        // mouse must not be captured.
        isDragStarted = true;
        POINT point = press.point;
        Tell(kNotifyDragStart, &point);
        if (isDragStarted)
            Zel0SetGValue(kSlotCapture, self);
    }
}

void Table::ReleaseItem() {
    isClickOpen = false;
    if (!IsItem(current))
        return;
    // With Ctrl the item is turned and brought into sight at once. Without it, a click on one of
    // several selected items leaves only that one, and the click timer brings it into sight.
    if (samples[0].withCtrl) {
        SetAnchor(current);
        MakeVisible(current);
        ForgetSamples();
        SetSelected(current, !selected.Get(current));
        Settle(true);
    } else if (selected.Get(current)) {
        Settle(SelectOnly(current));
        SetAnchor(current);
        StartClickTimer();
    }
}

// ---- Drags

void Table::MoveDrag() {
    // Stays set until the drag ends and tells EndDrag that there was a move. It also leads later
    // ticks here.
    isDragMovePending = true;
    // Has to be read before ForgetSamples clears it.
    POINT point = ToOwner(samples[0].point);
    ForgetSamples();
    if (isDragMoving) {
        Tell(kNotifyDragFurther, &point);
        return;
    }
    // With Ctrl the item would only be selected by the release.
    if (presses[0].withCtrl)
        SetSelected(current, true);
    isDragMoving = true;
    Tell(kNotifyDragMotion, &point);
}

// True when that is all the release means.
bool Table::EndDrag() {
    POINT point = ToOwner(samples[0].point);
    // A press straight before the release means that the mouse did not move. Otherwise the owner
    // first hears of the last place, then of the end.
    if (samples[1].kind != Sample::Kind::kPress)
        Tell(kNotifyDragFurther, &point);
    Tell(kNotifyDragEnd, &point);
    isDragStarted = isDragMoving = false;
    if (!std::exchange(isDragMovePending, false))
        return false;
    isClickOpen = false;
    // The release is used up, so the next tick must not act on it unless a new sample comes first.
    skipsTick = true;
    return true;
}

bool Table::CancelDrag() {
    if (!isDragStarted)
        return false;
    // The flags go first: whatever the next calls set off then finds no drag and cannot cancel it
    // twice. The owner gets the end without a point, unlike in EndDrag.
    isDragStarted = isDragMoving = isDragMovePending = isClickOpen = false;
    ReleaseMouse();
    ForgetSamples();
    Tell(kNotifyDragEnd);
    return true;
}

// ---- After a click the item is brought into sight, but not before a double click could have come: it would
// hit another item.

void Table::StartClickTimer() {
    clickedItem = current;
    // The timer of an earlier click loses its handler, so only the latest click counts.
    if (clickTimer)
        Send(clickTimer, kElementSetHandler);
    clickTimer = ObjectRef::New(kClassElement);
    Send(clickTimer, kElementSetHandler, FinishClick, self);
    // From milliseconds to sixtieths of a second: 500 ms make 30.
    Send(clickTimer, kTimerStart, GetDoubleClickTime() * 60 / 1000);
}

intptr_t Table::FinishClick(ZelObject timer, uint32_t code, intptr_t, intptr_t user) {
    // Keeps the table's element for the length of the call. The checks below drop a timer that a
    // later click has replaced.
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    Table* table = Of(kept);
    if (code != kNotifyTimer || !table || table->clickTimer != timer)
        return 0;
    // Emptying the member makes the timer count as done, while the local reference keeps it until
    // the return.
    const ObjectRef done = std::move(table->clickTimer);
    Send(timer, kTimerStop);
    // The item may have gone while the timer ran.
    if (!table->IsItem(table->clickedItem))
        return 0;
    const TableGrid grid = table->Grid();
    const TableGrid::Point origin = grid.OriginOf(table->clickedItem);
    const SIZE client = table->ClientSize();
    const int64_t x = origin.x + table->offset.x;
    const int64_t y = origin.y + table->offset.y;
    // An item that just touches the right or bottom edge does not count as whole.
    const bool isWhole = x >= 0 && y >= 0 && x + table->settings.cellWidth < client.cx &&
                         y + table->settings.cellHeight < client.cy;
    if (Send(table->owner, kAlbumNudges) && !isWhole)
        return 0;
    const POINT before = table->offset;
    table->MakeVisible(table->clickedItem);
    // The content has moved beneath the mouse. A quick press at the same point would now hit
    // another item, so it must not pair with the earlier one.
    if (before.x != table->offset.x || before.y != table->offset.y)
        table->presses[0] = table->presses[1] = {};
    return 0;
}
