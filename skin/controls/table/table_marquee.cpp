// The marquee: a press beside the items and a drag select what lies in the rectangle between. With Ctrl they
// are turned instead. Beyond the edge, the table scrolls by itself.
#include "skin/controls/table/table.h"

#include <algorithm>

namespace {

// Both ends of a block belong to it. One whose last line or column is below its first contains
// nothing.
bool Contains(const Table::Block& block, int64_t line, int64_t column) {
    return line >= block.firstLine && line <= block.lastLine && column >= block.firstColumn &&
           column <= block.lastColumn;
}

// Visits the cells of a block that another one does not have, without a look at those that both have.
template <class Visitor>
void ForEachOutside(const Table::Block& block, const Table::Block& other, Visitor visit) {
    for (int64_t line = block.firstLine; line <= block.lastLine; line++) {
        const bool meets = line >= other.firstLine && line <= other.lastLine;
        // The other block covers this line from end to end, and so it does with its remaining
        // lines. The jump goes to its last line, and the loop's own step then leads to the one
        // behind.
        if (meets && other.firstColumn <= block.firstColumn && other.lastColumn >= block.lastColumn) {
            line = other.lastLine;
            continue;
        }
        for (int64_t column = block.firstColumn; column <= block.lastColumn; column++) {
            // With columns 2 to 9 here and 4 to 7 in the other block, 2 and 3 are visited, then
            // the jump to 7 goes on with 8 and 9.
            if (meets && column >= other.firstColumn && column <= other.lastColumn) {
                column = other.lastColumn;
                continue;
            }
            visit(line, column);
        }
    }
}

// A drag may go up or to the left, so the corners are put in order first.
RECT Between(POINT a, POINT b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

} // namespace

void Table::ArmMarquee(POINT point) {
    isMarqueeArmed = true;
    // Both ends are kept relative to the content, not to the view. When the table scrolls, the
    // start stays with the items it was set on.
    marqueeStart = marqueeEnd = {point.x - offset.x, point.y - offset.y};
    clipInsets = {};
    Zel0SetGValue(kSlotCapture, self);
}

void Table::MoveMarquee(POINT point) {
    if (!isMarqueeMoving) {
        // Taken before anything is deselected: LoseMarquee gives this selection back if the mouse
        // is lost.
        selectedBefore = selected;
        if (!HoldsShift() && !HoldsCtrl())
            Settle(DeselectAll());
        inMarquee.Fill(Count());
        marqueeBlock = {};
        isMarqueeMoving = true;
    }
    if (settings.hasAutoScroll)
        FollowDirection(point);
    // While the mouse is outside, AutoScroll sets the end of the marquee, with the offset it has
    // just changed.
    if (direction.x || direction.y)
        return; // the timer goes on
    marqueeEnd = {point.x - offset.x, point.y - offset.y};
    SelectInMarquee();
}

// ---- What lies in it

// Owners can make a cell smaller for the marquee than it is: the free border around a picture selects
// nothing.
Table::Block Table::MarqueeBlock(const TableGrid& grid) {
    const RECT insets = InsetsOf(self);
    const RECT area = Between(marqueeStart, marqueeEnd);
    enum class Side { kBefore, kIn, kAfter };
    struct Corner {
        TableGrid::Hit hit;
        Side line, column;
    };
    // The owner may shrink the hot area, which starts as the whole cell and is relative to it. A
    // corner beyond that area is marked as before or after it. A corner ahead of the first line or
    // column has no cell to compare with and passes as inside; its index stays -1.
    auto cornerAt = [&](LONG x, LONG y) {
        RECT hot = {0, 0, settings.cellWidth, settings.cellHeight};
        Tell(kNotifyHotArea, &hot);
        Corner corner;
        corner.hit = grid.HitTest({x - insets.left, y - insets.top});
        auto sideOf = [](int64_t at, int64_t start, int64_t end) {
            return at < start ? Side::kBefore : at > end ? Side::kAfter : Side::kIn;
        };
        const bool isHorizontal = grid.isHorizontal;
        corner.line = corner.hit.line < 0 ? Side::kIn
                                          : sideOf(corner.hit.intoLine, isHorizontal ? hot.top : hot.left,
                                                   isHorizontal ? hot.bottom : hot.right);
        corner.column = corner.hit.column < 0 ? Side::kIn
                                              : sideOf(corner.hit.intoCell, isHorizontal ? hot.left : hot.top,
                                                       isHorizontal ? hot.right : hot.bottom);
        return corner;
    };
    // In a mirrored line column 0 is at the right, so the first corner takes the right edge, and
    // the sides that mean "ahead" and "past" change places.
    const Corner first = cornerAt(grid.isMirrored ? area.right : area.left, area.top);
    const Corner last = cornerAt(grid.isMirrored ? area.left : area.right, area.bottom);
    const Side past = grid.isMirrored ? Side::kBefore : Side::kAfter;
    const Side ahead = grid.isMirrored ? Side::kAfter : Side::kBefore;
    return {std::max<int64_t>(0, first.hit.line + (first.line == Side::kAfter)),
            std::min(grid.Lines() - 1, last.hit.line - (last.line == Side::kBefore)),
            std::max<int64_t>(0, first.hit.column + (first.column == past)),
            std::min(grid.PerLine() - 1, last.hit.column - (last.column == ahead))};
}

// Brings the selection in line with the rectangle. Usually only the difference to the previous
// block is visited, so a small move of a large marquee costs little. The changes are gathered in
// one flag and settled once at the end.
void Table::SelectInMarquee() {
    const TableGrid grid = Grid();
    const int64_t perLine = grid.PerLine();
    const Block block = MarqueeBlock(grid);
    bool changed = false;
    // Line and column stand for the same item as before only while neither the change counter nor
    // the length of a line has moved on. Otherwise the old block is useless, and inMarquee, which
    // goes by item, tells what was inside.
    if (marqueeChanges == changes && marqueePerLine == perLine) {
        const Block before = marqueeBlock;
        ForEachOutside(before, block, [&](int64_t line, int64_t column) {
            LeaveMarquee(line * perLine + column, &changed);
        });
        ForEachOutside(block, before, [&](int64_t line, int64_t column) {
            EnterMarquee(line * perLine + column, &changed);
        });
    } else {
        // The items stand elsewhere than before.
        for (int32_t i = inMarquee.Next(0); i >= 0; i = inMarquee.Next(i + 1))
            if (!Contains(block, i / perLine, i % perLine))
                LeaveMarquee(i, &changed);
        ForEachOutside(block, {}, [&](int64_t line, int64_t column) {
            EnterMarquee(line * perLine + column, &changed);
        });
    }
    // The next call compares with these three, so they have to be stored together.
    marqueeBlock = block;
    marqueeChanges = changes;
    marqueePerLine = perLine;
    if (isMarqueeMoving) // first, for by the frame an owner tells this choice from that of a click
        DrawMarquee();
    Settle(changed);
}

// Without Ctrl the item becomes selected, with Ctrl it is turned. The mark in inMarquee keeps a
// second visit from turning it back.
void Table::EnterMarquee(int64_t index, bool* changed) {
    const int32_t item = static_cast<int32_t>(index);
    if (!IsItem(index) || inMarquee.Get(item))
        return;
    inMarquee.Set(item, true);
    *changed |= SetSelected(item, !selected.Get(item) || !HoldsCtrl());
}

// The counterpart of EnterMarquee: with Ctrl the item is turned once more, which restores it, and
// without Ctrl it is deselected. Items that never entered are left alone.
void Table::LeaveMarquee(int64_t index, bool* changed) {
    const int32_t item = static_cast<int32_t>(index);
    if (!IsItem(index) || !inMarquee.Get(item))
        return;
    inMarquee.Set(item, false);
    *changed |= SetSelected(item, HoldsCtrl() && !selected.Get(item));
}

// The frame covers the table, and its inner part, cut by insets, what the mouse spans.
void Table::DrawMarquee() {
    if (!marqueeFrame || !marqueeClip)
        return;
    Send(owner, kAlbumOffsetChanged);
    const RECT insets = InsetsOf(self);
    const SIZE client = ClientSize();
    Send(marqueeFrame, kSetInsets, 0, &insets);
    if (!Send(marqueeFrame, kElementIsVisible))
        Send(marqueeFrame, kElementSetVisible, 1);
    const LONG right = insets.left + client.cx;
    const LONG bottom = insets.top + client.cy;
    // From the content back to the table, and held within the client area, since the start may
    // have been scrolled out of sight.
    auto onTable = [&](POINT point) {
        return POINT{std::clamp(point.x + offset.x, insets.left, right),
                     std::clamp(point.y + offset.y, insets.top, bottom)};
    };
    const RECT spanned = Between(onTable(marqueeStart), onTable(marqueeEnd));
    // Insets count inwards from each edge. Without insets of the table, a client area of 400 by
    // 300 and a span from (50, 40) to (250, 200) give 50, 40, 150 and 100.
    const RECT cut = {spanned.left - insets.left, spanned.top - insets.top, right - spanned.right,
                      bottom - spanned.bottom};
    if (AreEqual(cut, clipInsets))
        return;
    clipInsets = cut;
    Send(marqueeClip, kSetInsets, 0, &clipInsets);
}

// ---- Its end

void Table::StopMarquee() {
    // Shared by both ways to end. It leaves the selection as it is; callers clear isMarqueeArmed
    // before, and what they need of isMarqueeMoving they must read first.
    if (Send(marqueeFrame, kElementIsVisible))
        Send(marqueeFrame, kElementSetVisible, 0);
    inMarquee.Fill(Count());
    marqueeBlock = {};
    isMarqueeMoving = false;
    direction = {};
    ReleaseMouse();
}

void Table::EndMarquee() {
    // Release and deactivation both lead here, and only the first of them finds the marquee armed.
    if (!std::exchange(isMarqueeArmed, false))
        return;
    const bool wasMoving = isMarqueeMoving;
    StopMarquee();
    // A press on an item that may not be dragged arms the marquee too; it is a click when nothing moved.
    if (!wasMoving && samples[0].isOnItem)
        return;
    // A press and release on the empty area without a move is a plain click there: it deselects
    // everything, unless Shift or Ctrl is held.
    if (!wasMoving && !HoldsShift() && !HoldsCtrl())
        Settle(DeselectAll());
    // The click has been dealt with here. Without these two steps a pending Tick would handle its
    // sample again.
    isClickOpen = false;
    Send(self, kTimerStop);
}

// Called when the capture goes elsewhere in the middle of a drag. Unlike EndMarquee it takes the
// choice back, item by item, from the copy made at the first move. If nothing had moved, there is
// nothing to restore.
void Table::LoseMarquee() {
    if (!std::exchange(isMarqueeArmed, false) || !isMarqueeMoving)
        return;
    bool changed = false;
    for (int32_t i = 0; i < Count(); i++)
        changed |= SetSelected(i, selectedBefore.Get(i));
    Settle(changed); // while the frame still shows, as for what it selects
    StopMarquee();
    isClickOpen = false;
    Send(self, kTimerStop);
}

// ---- Scrolling by itself

RECT Table::ClientRectangle() const {
    const RECT insets = InsetsOf(self);
    const SIZE client = ClientSize();
    return {insets.left, insets.top, insets.left + client.cx, insets.top + client.cy};
}

namespace {

// -1 before the range, 1 behind it.
int SideOf(LONG at, LONG start, LONG end) {
    // The end itself already counts as outside, whereas DistanceTo gives 0 there. A mouse exactly
    // on the right or bottom edge thus sets a direction but has a step of 0.
    return at < start ? -1 : at >= end ? 1 : 0;
}

int DistanceTo(LONG at, LONG start, LONG end) {
    return at < start ? start - at : at > end ? at - end : 0;
}

} // namespace

void Table::FollowDirection(POINT point) {
    const RECT client = ClientRectangle();
    const TableGrid grid = Grid();
    POINT now = {SideOf(point.x, client.left, client.right), SideOf(point.y, client.top, client.bottom)};
    if (grid.isMirrored)
        now.x = -now.x;
    if (!now.x && !now.y) {
        // Back inside: the timer stops and MoveMarquee follows the mouse again.
        if (direction.x || direction.y)
            Send(self, kTimerStop);
        direction = scrolled = {};
        hasStartedX = hasStartedY = false;
        return;
    }
    // The same direction goes on as it is. Starting anew would reset scrollStart and lose the
    // pixels gathered in scrolled.
    if (now.x == direction.x && now.y == direction.y)
        return;
    constexpr int kInterval = 2; // 1/60 s
    Send(self, kTimerStart, kInterval);
    scrollStart = offset;
    // AutoScroll rounds the offset to whole lines towards zero. With a pitch of 50, going back
    // from -100 would jump to -50 at the first pixel. Starting from -150 instead, it stays at -100
    // until more than 50 pixels have been gathered.
    if (Send(owner, kAlbumGetScrollMode) != ScrollMode::kPixels) {
        const LONG pitch = static_cast<LONG>(grid.across.cell + grid.across.gap);
        if (now.x < 0 && !grid.isHorizontal && offset.x)
            scrollStart.x -= pitch;
        if (now.y < 0 && grid.isHorizontal && offset.y)
            scrollStart.y -= pitch;
    }
    scrolled = {};
    // Marks an axis that has only now begun to scroll, so that the next AutoScroll selects once
    // even if the scroll bar is already at its end.
    hasStartedX = !direction.x && now.x;
    hasStartedY = !direction.y && now.y;
    direction = now;
}

// Whether the owner's scroll bar can go on in this direction.
bool Table::HasRoom(bool isHorizontal, int towards, bool* isKnown) const {
    ScrollInfo info;
    *isKnown = Send(owner, kAlbumGetScrollInfo, isHorizontal, &info);
    if (!*isKnown || !towards)
        return false;
    // The page belongs to the range: from 0 to 1000 with a page of 200, position 800 is the end.
    return towards < 0 ? info.position != info.minimum
                       : info.position + info.page - info.minimum != info.maximum;
}

void Table::AutoScroll() {
    POINT cursor = {};
    const RECT client = ClientRectangle();
    // Returns without a new timer, so scrolling rests once the mouse is inside again.
    if (!GetCursorIn(self, &cursor) ||
        (!SideOf(cursor.x, client.left, client.right) && !SideOf(cursor.y, client.top, client.bottom)))
        return;
    // The further out, the faster; half the distance, but at least a pixel.
    auto stepFor = [](int distance, int cell) {
        // With a cell of 100, a distance of 30 gives a step of 15, and one of 500 is cut to 100
        // and gives 50.
        const int wanted = std::min(distance, cell);
        return wanted > 1 ? wanted / 2 : wanted;
    };
    const TableGrid grid = Grid();
    const SIZE extent = grid.ScrollExtent();
    // The offset will be start - total. Holding total between start and start + length therefore
    // keeps the offset between 0 and -length.
    auto advance = [](LONG total, LONG step, int towards, LONG start, LONG length) {
        total += step * towards;
        return total >= 0 ? std::min(total, start + length) : std::max(total, start);
    };
    scrolled = {
        advance(scrolled.x, stepFor(DistanceTo(cursor.x, client.left, client.right), settings.cellWidth),
                direction.x, scrollStart.x, extent.cx),
        advance(scrolled.y, stepFor(DistanceTo(cursor.y, client.top, client.bottom), settings.cellHeight),
                direction.y, scrollStart.y, extent.cy)};
    POINT wanted = {scrollStart.x - scrolled.x, scrollStart.y - scrolled.y};
    if (Send(owner, kAlbumGetScrollMode) != ScrollMode::kPixels) {
        const LONG pitch = std::max(1, static_cast<LONG>(grid.across.cell + grid.across.gap));
        LONG& across = grid.isHorizontal ? wanted.y : wanted.x;
        // Only the axis across the lines moves by whole lines; the other one keeps its pixels.
        if (grid.isHorizontal ? direction.y : direction.x)
            across = across / pitch * pitch;
    }
    wanted = {std::clamp(wanted.x, -extent.cx, 0), std::clamp(wanted.y, -extent.cy, 0)};
    if (wanted.x != offset.x || wanted.y != offset.y) {
        offset = wanted;
        Send(owner, kAlbumOffsetChanged);
        Send(self, kElementLayoutChanged);
    }

    // The content has moved beneath a mouse that may stand still, so the end is worked out anew
    // from the new offset.
    const POINT end = {cursor.x - offset.x, cursor.y - offset.y};
    bool isKnown = false;
    bool refreshes;
    bool goesOn = true;
    if (direction.x && direction.y) {
        refreshes = true;
        goesOn = HasRoom(false, direction.y, &isKnown) || HasRoom(true, direction.x, &isKnown);
    } else {
        const bool isVertical = direction.y != 0;
        refreshes = end.x != marqueeEnd.x || end.y != marqueeEnd.y;
        const bool hasRoom = HasRoom(!isVertical, isVertical ? direction.y : direction.x, &isKnown);
        // The bar is at its end, so nothing scrolls any more. Selecting is still due at the first
        // step, or when the mouse has moved along the other axis. The timer keeps running for
        // that, since MoveMarquee leaves the marquee's end to it.
        if (isKnown && !hasRoom)
            refreshes =
                isVertical ? hasStartedY || end.x != marqueeEnd.x : hasStartedX || end.y != marqueeEnd.y;
    }
    marqueeEnd = end;
    hasStartedX = hasStartedY = false;
    if (refreshes)
        SelectInMarquee();
    // Tick has stopped the timer, so each step must ask for the next one, provided the marquee is
    // still going on after the selection.
    if (goesOn && isMarqueeMoving)
        Send(self, kTimerStart, 2);
}
