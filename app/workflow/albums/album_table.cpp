/*
 * Arranges pictures in a single row or column, shown in two lanes that the same code serves.
 * During a drag, DragOver notes the point, places the marker and starts a timer near an edge;
 * ScrollAtEdge then scrolls on that timer, and DragEnded clears both up. Drop turns the gap under
 * the pointer into a place and passes the new order to Rearrange. The timer of the strip's
 * wayToBar serves both lanes.
 */
#include "app/workflow/albums/album_table.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/windows/elements.h"
#include "app/workflow/albums/cell_sizes.h"
#include "app/workflow/step1/stitch_start.h"
#include "platform/rects.h"
#include "platform/windows/cursors.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

namespace {

constexpr ControlName kWayToStripBar = "cata_DDL"; // its timer scrolls at the edge

constexpr int32_t kBack = -1, kForward = 1;
constexpr int32_t kEdgeZone = 20;
// In sixtieths of a second.
constexpr int32_t kTicksBeforeRepeat = 40, kTicksOfButton = 3, kTicksAtEdge = 20;

void RestartTimer(ZelObject element, int32_t ticks) {
    Send(element, kTimerStop);
    Send(element, kTimerStart, ticks);
}

} // namespace

CAlbumTable::CAlbumTable(Panorama& panorama, ZelObject root, bool isColumn)
    : CPictureTable(panorama), isColumn_(isColumn) {
    AttachRoot(root);
    const LabelSide labels = isColumn ? kLabelRight : kLabelBottom;
    // The lanes keep the addresses of the views that AddView returns, so the views must not move
    // while the table lives.
    strip_ = {.view = &AddView("albumtable", isColumn, labels),
              .area = FindControl("cata_small"),
              .marker = FindControl("hcata51"),
              .wayToBar = FindControl(kWayToStripBar),
              .bar = FindControl("cata_DD")};
    large_ = {.view = &AddView("album_L", isColumn, labels),
              .area = FindControl("cata_large"),
              .marker = FindControl("hcata511"),
              .wayToBar = FindControl("cata_DDL1"),
              .bar = FindControl("cata_DD1")};
    Send(large_.view->Element(), kAlbumSetScrollMode, ScrollMode::kPixels);
    BindScrollButton("butn_prevpic", kBack);
    BindScrollButton("butn_nextpic", kForward);
    BindAction(kWayToStripBar, kNotifyTimer, [this] { ScrollAtEdge(); });
}

// ---- The arrangement

int32_t CAlbumTable::PlacesInLine() const {
    return isColumn_ ? 1 : GetCount();
}

// Columns come first: five pictures make {1, 5} as a column and {5, 1} as a row.
GridShape CAlbumTable::OrderedShape(GridShape) const {
    return isColumn_ ? GridShape{1, GetCount()} : GridShape{GetCount(), 1};
}

// Works on a copy, so Places() still holds the full order afterwards, which Drop relies on. The
// place must exist.
PathList CAlbumTable::Without(int32_t place) const {
    PathList places = Places();
    places.erase(places.begin() + place);
    return places;
}

bool CAlbumTable::CheckCountForOrder() const {
    return CheckPictureCount(panorama_.GetStitchMode(), GetCount());
}

std::optional<GridShape> CAlbumTable::ShapeToStitch() const {
    return CheckCountForOrder() ? std::optional(OrderedShape({})) : std::nullopt;
}

// ---- The controls

void CAlbumTable::Layout() {
    const float aspect = CellAspect(Aspects(), isColumn_);
    const auto apply = [this](const Lane& lane, CellLayout layout) {
        // The inset lies across the line: at the left of a column, at the top of a row.
        const RECT insets = isColumn_ ? RECT{layout.inset, 0, 0, 0} : RECT{0, layout.inset, 0, 0};
        Send(lane.area, kSetInsets, 0, &insets);
        lane.view->SetCellSize(layout.cell);
    };
    apply(strip_, StripLayout(aspect, isColumn_));
    apply(large_, LargeLayout(aspect, isColumn_, SizeOf(large_.area)));
}

void CAlbumTable::UpdateButtons() {
    const bool hasEarlier = strip_.view->CanScroll(kBack), hasLater = strip_.view->CanScroll(kForward);
    for (const auto& [name, isEnabled] :
         {std::pair{ControlName("butn_prevpic"), hasEarlier}, {ControlName("butn_nextpic"), hasLater}}) {
        // If neither direction can scroll, both buttons vanish; if only one can, both stay and the
        // other is disabled.
        SetElementVisible(FindControl(name), hasEarlier || hasLater);
        SetElementEnabled(FindControl(name), isEnabled);
    }
    SetElementEnabled(FindControl("butn_order"), GetCount() > 1);
    SetElementEnabled(FindControl("butn_stitch"), GetCount() > 1);
}

void CAlbumTable::RevealCurrent() {
    strip_.view->Reveal(Current());
    large_.view->Reveal(Current());
}

// A click moves the strip by one picture; holding the button goes on doing so.
void CAlbumTable::BindScrollButton(ControlName name, int32_t direction) {
    BindControlHandler(name, [this, direction](ZelObject button, uint32_t code, Word) {
        // A timer notification counts only while the button holds the pointer; otherwise it just
        // stops the timer.
        const bool repeats = code == kNotifyTimer && Zel0GetGValue(kSlotCapture) == button;
        if (code == kNotifyPress || repeats) {
            RestartTimer(button, repeats ? kTicksOfButton : kTicksBeforeRepeat);
            hasRepeated_ = repeats;
        } else if (code == kNotifyTimer || code == kNotifyClick) {
            Send(button, kTimerStop);
        }
        // A click that ends a hold must not scroll once more, so the flag swallows it. After a
        // quick press the flag is still false and the click scrolls by one.
        if (repeats || (code == kNotifyClick && !std::exchange(hasRepeated_, false))) {
            strip_.view->Scroll(direction);
            RefreshSoon();
        }
        return 0;
    });
}

// ---- Dragging

const CAlbumTable::Lane* CAlbumTable::LaneAt(POINT point) const {
    for (const Lane* lane : {&strip_, &large_})
        if (Contains(GetElementRect(lane->area), point))
            return lane;
    return nullptr;
}

int CAlbumTable::DragOver(int32_t, POINT point) {
    // Kept for ScrollAtEdge, which the timer calls without a point; so scrolling goes on while the
    // pointer rests.
    dragPoint_ = point;
    const Lane* under = LaneAt(point);
    if (under)
        ShowDropMarker(*under, under->view->InsertIndexAt(point));
    for (const Lane* lane : {&strip_, &large_})
        SetElementVisible(lane->marker, lane == under);

    // The timer starts only on entering the edge zone. Restarting it with each move would put off
    // the scrolling as long as the pointer moves.
    const bool wasAtEdge = std::exchange(isAtEdge_, EdgeAt(point) != 0);
    if (isAtEdge_ && !wasAtEdge)
        RestartTimer(strip_.wayToBar, kTicksBeforeRepeat);
    return under ? IDC_HAND : IDC_NO;
}

// The bar is as long as the cells are broad, and stays in sight at the album's ends.
void CAlbumTable::ShowDropMarker(const Lane& lane, int32_t index) const {
    // The insets cut the marker down to the cell without the room for its label. In a row with a
    // room of 300, an upper margin of 20, cells of 200 and cell margins of 30 with and 10 without
    // label, the lower one is 300 - 20 - 200 + 30 - 10 = 100, leaving 180.
    const SIZE room = SizeOf(lane.view->Element()), cell = lane.view->CellSize();
    const SIZE frame = CellMargin(kLabelNone), margin = CellMargin(isColumn_ ? kLabelRight : kLabelBottom);
    RECT before{};
    Send(lane.view->Element(), kAlbumGetMargins, 0, &before);
    const RECT insets = isColumn_
                            ? RECT{before.left, 0, room.cx - before.left - cell.cx + margin.cx - frame.cx, 0}
                            : RECT{0, before.top, 0, room.cy - before.top - cell.cy + margin.cy - frame.cy};
    if (!AreEqual(InsetsOf(lane.marker), insets))
        Send(lane.marker, kSetInsets, 0, &insets);

    const auto along = isColumn_ ? &SIZE::cy : &SIZE::cx;
    const int32_t thickness = SpecOf(lane.bar).*along;
    // Centres the bar on the gap and keeps it within the room: with a thickness of 6 and a room of
    // 500, a gap at 500 gives 494 and one at 1 gives 0.
    const int32_t start =
        std::max(std::min(lane.view->GapBefore(index) - thickness / 2, room.*along - thickness), 0);
    // The element before the bar is made as long as the bar's start. exchange yields the old
    // length, so nothing is sent when it stays the same.
    if (SIZE way = SpecOf(lane.wayToBar); std::exchange(way.*along, start) != start)
        Send(lane.wayToBar, kElementSetSpec, 0, &way);
}

// The direction in which the album under the point is to scroll, or 0.
int32_t CAlbumTable::EdgeAt(POINT point) const {
    const Lane* lane = LaneAt(point);
    if (!lane)
        return 0;
    const RECT area = GetElementRect(lane->area);
    const int32_t fromStart = isColumn_ ? point.y - area.top : point.x - area.left;
    const int32_t fromEnd = isColumn_ ? area.bottom - point.y : area.right - point.x;
    // Both zones are equally broad: unscaled, distances 0 to 19 from the start and 1 to 20 from
    // the end, since right and bottom of a RECT lie just outside it. If the zones overlap, the
    // start wins.
    return fromStart < Scaled(kEdgeZone) ? kBack : fromEnd <= Scaled(kEdgeZone) ? kForward : 0;
}

void CAlbumTable::ScrollAtEdge() {
    Send(strip_.wayToBar, kTimerStop);
    if (!isAtEdge_)
        return;
    // A direction other than 0 means that the point lies in a lane, so LaneAt is not null here.
    if (const int32_t direction = EdgeAt(dragPoint_))
        LaneAt(dragPoint_)->view->Scroll(direction);
    RefreshSoon();
    Send(strip_.wayToBar, kTimerStart, kTicksAtEdge);
}

void CAlbumTable::DragEnded() {
    isAtEdge_ = false;
    Send(strip_.wayToBar, kTimerStop);
    SetElementVisible(strip_.marker, false);
    SetElementVisible(large_.marker, false);
}

void CAlbumTable::Drop(int32_t source, POINT point) {
    const Lane* lane = LaneAt(point);
    // Outside both lanes the gap is the source itself, and nothing moves.
    const int32_t gap = lane ? lane->view->InsertIndexAt(point) : source;
    // Gaps are counted with the dragged picture still in place, so those behind it shift by one.
    // With A B C D, dragging B (1) to gap 3 gives target 2 and the order A C B D; gaps 1 and 2
    // both leave it where it is.
    const int32_t target = gap > source ? gap - 1 : gap;
    if (target == source)
        return;
    PathList places = Without(source);
    places.insert(places.begin() + target, Places()[source]);
    Rearrange(std::move(places), target);
    RevealCurrent();
}
