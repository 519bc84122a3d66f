/*
 * Drives an album control and keeps one thumbnail item for each of its cells, in the same order.
 * The control reports through OnEvent which cells it shows, and the items get or lose their
 * elements accordingly. Cell starts and gaps are computed from margin, pitch and scrolled
 * distance, so they also hold for cells out of sight. Scrolling sets the control's offset, which
 * is the scrolled distance with its sign reversed.
 */
#include "app/workflow/albums/album_view.h"

#include "app/shell/base/texts.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "platform/rects.h"
#include "platform/system/system.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

AlbumView::AlbumView(const ControlOf<kClassAlbum>& album, bool isUpright, LabelSide labels)
    : album_(album), isUpright_(isUpright), labels_(labels) {
    Send(album, kAlbumSetTemplate, 0, App().LoadLayoutObject(u"Thumbnail_view.vui"));
    Send(album, kAlbumSetHorizontal, isUpright); // the direction within a line
    Send(album, kAlbumSetHasMargins, true);
    RECT margins{}; // those of the layout, which the table takes only now
    Send(album, kAlbumGetMargins, 0, &margins);
    Send(album, kAlbumSetMargins, 0, &margins);
    Send(album, kAlbumSetSingle, true);
    Send(album, kAlbumSetNudges, true);
}

ZelObject AlbumView::Table() const {
    return FindIn(album_, "table");
}

void AlbumView::TakeKeyboard() const {
    Zel0SetGValue(kSlotFocus, Table());
}

// ---- The items

void AlbumView::SetCount(int32_t count) {
    constexpr int32_t kAtEnd = -1;
    // Done before the removal, so that the current index does not point past the end.
    if (Current() >= count)
        SetCurrent(kNoCell);
    while (Count() > count) {
        // Once the item is gone, Count() is the index of the album's last cell: shrinking from 5
        // to 3 removes 4, then 3.
        items_.pop_back();
        Send(album_, kAlbumRemove, Count());
    }
    while (Count() < count) {
        // The item comes before its cell, so an event about the new cell finds it.
        CThumbItem& item = items_.emplace_back();
        item.SetLabelSide(labels_);
        item.SetFit(labels_ != kLabelNone);
        item.SetCellSize(cellSize_);
        Send(album_, kAlbumInsert, kAtEnd);
    }
}

void AlbumView::SetCellSize(SIZE size) {
    // Both are read before the size changes. Scrolled by 600 at a pitch of 200, the album goes to
    // 300 at a pitch of 100, with picture 3 still first.
    const int32_t scrolled = Scrolled(), pitch = Pitch();
    cellSize_ = size;
    for (CThumbItem& item : items_)
        item.SetCellSize(size);
    Send(album_, kAlbumSetItemWidth, size.cx);
    Send(album_, kAlbumSetItemHeight, size.cy);
    SetScrolled(MulDiv(scrolled, Pitch(), pitch)); // the same picture stays the first in sight
}

int32_t AlbumView::Current() const {
    return Send(album_, kAlbumGetCurrent);
}

void AlbumView::SetCurrent(int32_t index) {
    const ItemState state = {index, true};
    Send(album_, kAlbumSetCurrent, 0, &state.index);
    // An album that takes the keyboard makes its first item the current one, and tells nobody.
    for (int32_t i = 0; i < Count(); ++i)
        items_[i].SetCurrent(i == index);
}

intptr_t AlbumView::OnEvent(uint32_t code, Word param) {
    const auto isItem = [this](int32_t index) { return index >= 0 && index < Count(); };
    // The parameter is read only once the code has matched, as its type depends on the code.
    // Indexes outside the items are ignored.
    if (const auto* state = param.As<const ItemState*>(); code == kNotifyItemShown && isItem(state->index)) {
        CThumbItem& item = items_[state->index];
        // A cell that goes out of sight gives up its element, so the item keeps no pointer to it.
        item.SetElement(state->on ? Send(album_, kAlbumGetElement, state->index) : nullptr);
        item.SetLabel(NumberText(state->index + 1));
    } else if (code == kNotifyCurrentItem && isItem(state->index)) {
        items_[state->index].SetCurrent(state->on);
    } else if (auto* press = param.As<ItemPress*>(); code == kNotifyItemHit && isItem(press->index)) {
        press->accept = items_[press->index].HitTest({press->dx, press->dy});
        return 1;
    }
    return 0;
}

// ---- Places

RECT AlbumView::CellRect(int32_t index) const {
    return GetElementRect(Send(album_, kAlbumGetElement, index));
}

int32_t AlbumView::CellAt(POINT point) const {
    for (int32_t i = 0; i < Count(); ++i)
        if (Contains(CellRect(i), point))
            return i;
    return kNoCell;
}

int32_t AlbumView::Gap() const {
    return Send(Table(), kContainerGetLineSpacing);
}

int32_t AlbumView::Scrolled() const {
    POINT offset{};
    Send(album_, kAlbumGetOffset, 0, &offset);
    return -Along(offset);
}

int32_t AlbumView::StartOf(int32_t index) const {
    RECT margins{};
    Send(album_, kAlbumGetMargins, 0, &margins);
    // With a margin of 10, a pitch of 110 and 220 scrolled, cell 2 starts at 10 and cell 3 at 120.
    // The index may equal the count, which gives the place behind the last cell.
    return Along(POINT{margins.left, margins.top}) + index * Pitch() - Scrolled();
}

int32_t AlbumView::InsertIndexAt(POINT point) const {
    const int32_t position = Along(point) - Along(SurfacePositionOf(album_));
    int32_t index = 0;
    // Passes each cell whose middle is at or before the point. With middles at 60, 170 and 280,
    // position 170 gives 2; behind the last middle the result is the count.
    while (index < Count() && StartOf(index) + Along(cellSize_) / 2 <= position)
        ++index;
    return index;
}

int32_t AlbumView::GapBefore(int32_t index) const {
    return StartOf(index) - Gap() / 2;
}

// ---- Scrolling

void AlbumView::ScrollTo(int32_t index) {
    // Not kAlbumScrollTo: in a row it leaves the upper margin before the cell, and so stops short of it.
    SetScrolled(index * Pitch());
}

void AlbumView::SetScrolled(int32_t distance) {
    const POINT offset = isUpright_ ? POINT{0, -distance} : POINT{-distance, 0};
    Send(album_, kAlbumSetOffset, true, &offset);
}

bool AlbumView::IsEndInSight(int32_t index) const {
    return StartOf(index) + Along(cellSize_) <= Along(SizeOf(Table()));
}

// A cell that is wholly in sight stays where it is; any other becomes the first one.
void AlbumView::Reveal(int32_t index) {
    if (StartOf(index) < 0 || !IsEndInSight(index))
        ScrollTo(index);
}

bool AlbumView::CanScroll(int32_t direction) const {
    // Forward is possible until the last cell is wholly in sight. An empty album cannot scroll.
    return Count() > 0 && (direction < 0 ? Scrolled() > 0 : !IsEndInSight(Count() - 1));
}

void AlbumView::Scroll(int32_t direction) {
    // Lands on whole cells even from between two: 250 at a pitch of 100 goes back to 200 or on to
    // 300. CanScroll has made sure that going back starts above 0, so the index is not negative.
    if (CanScroll(direction))
        ScrollTo(direction < 0 ? DivideUp(Scrolled(), Pitch()) - 1 : Scrolled() / Pitch() + 1);
}
