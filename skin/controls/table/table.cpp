#include "skin/controls/table/table.h"

#include <algorithm>
#include <limits>

void Table::OnCopy(ZelObject) {
    DetachChildren(); // copies of the items' elements
}

void Table::OnDestroy() {
    if (clickTimer)
        Send(clickTimer, kElementSetHandler);
    clickTimer.Reset();
    shown.clear();
    Send(self, kTimerStop);
}

Word Table::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self); // handlers of the owner may close the window
    switch (call.message) {
    case kElementLayOut:
        LayOut();
        return 1;
    case kElementRepaint:
        return Repaint(call);
    case kElementLayoutChanged:
    case kElementRelayout: {
        int32_t isLocal = 0;
        Zel0GetEngineConfig(kConfigLocalLayout, &isLocal);
        if (isLocal)
            Send(owner, call.message, call.a, call.b);
        break;
    }
    case kElementGetBounds: {
        const Word answer = call.Base();
        if (RECT* bounds = call.B(kElementGetBounds); answer && bounds) {
            const RECT insets = InsetsOf(self);
            *bounds = {bounds->left + insets.left, bounds->top + insets.top, bounds->right - insets.right,
                       bounds->bottom - insets.bottom};
        }
        return answer;
    }
    case kElementHitTest:
        return TakeHitTest(call);
    case kElementInput:
        return TakeInput(call);
    case kElementNotify:
        if (call.A(kElementNotify) == kNotifyTimer)
            Tick();
        break;
    case kElementKey: {
        constexpr int32_t kFocusGroups = 2;
        const intptr_t pass = call.A(kElementKey);
        if (pass == kFocusGroups) // Tab leads out of the table
            break;
        const KeyRecord* key = call.B(kElementKey);
        return pass == 1 && key && TakeKey(*key);
    }
    case kLoaded:
        UseFirstChildAsPattern();
        break;
    case kSetInsets: {
        constexpr LONG kWidest = 768;
        const RECT* insets = call.B(kSetInsets);
        if (!insets || std::ranges::any_of(
                           std::initializer_list{insets->left, insets->top, insets->right, insets->bottom},
                           [](LONG inset) { return inset < 0 || inset > kWidest; }))
            return 0;
        break;
    }
    }
    return call.message.group == kTableCount.group ? HandleSettings(call) : call.Base();
}

// ---- Settings

Word Table::HandleSettings(const Call& call) {
    constexpr int32_t kWidest = 12'800, kHighest = 10'240, kMostPerLine = 20'480;
    auto setWithin = [&](int32_t& setting, int32_t least, int32_t most) {
        if (const intptr_t value = call.A(kTableSetCellWidth); value >= least && value <= most)
            setting = value;
        return setting;
    };
    switch (call.message) {
    case kTableGetCellWidth:
        return settings.cellWidth;
    case kTableSetCellWidth:
        return setWithin(settings.cellWidth, 1, kWidest);
    case kTableGetCellHeight:
        return settings.cellHeight;
    case kTableSetCellHeight:
        return setWithin(settings.cellHeight, 1, kHighest);
    case kTableGetLeastPerLine:
        return settings.least;
    case kTableSetLeastPerLine:
        return setWithin(settings.least, 1, settings.most);
    case kTableGetMostPerLine:
        return settings.most;
    case kTableSetMostPerLine:
        return setWithin(settings.most, settings.least, kMostPerLine);
    case kTableGetSpreads:
        return settings.spreads;
    case kTableSetSpreads:
        return settings.spreads = call.A(kTableSetSpreads);
    case kTableIsHorizontal:
        return Send(self, kContainerIsHorizontal);
    case kTableSetHorizontal:
        return Send(self, Message(kContainerSetHorizontal), call.a);
    case kTableSetOwner:
        owner = call.B(kTableSetOwner);
        marqueeFrame = FindBelow(owner, "cataMarquee");
        marqueeClip = FindBelow(marqueeFrame, "cataMarquee_clip");
        return 1;
    case kTableSetTemplate:
        pattern = ObjectRef::Take(Zel0CopyObject(call.B(kTableSetTemplate)));
        Send(self, kElementLayoutChanged);
        return 1;
    case kTableGetTemplate:
        return pattern.Get();
    case kTableSetDragThreshold:
        settings.dragThreshold = static_cast<uint16_t>(call.A(kTableSetDragThreshold));
        return 1;
    case kTableSetMarquee:
        settings.hasMarquee = call.A(kTableSetMarquee);
        return 0;
    case kTableHasMarquee:
        return settings.hasMarquee;
    case kTableSetAutoScroll:
        settings.hasAutoScroll = call.A(kTableSetAutoScroll);
        return 0;
    case kTableHasAutoScroll:
        return settings.hasAutoScroll;
    case kTableSuspendLayout:
        isSuspended = call.A(kTableSuspendLayout);
        return 0;
    case kTableSetHasMargins:
        if (const int32_t on = call.A(kTableSetHasMargins); std::exchange(settings.hasMargins, on) != on)
            Send(self, kElementLayoutChanged);
        return 1;
    case kTableSetMargins:
        if (const RECT* margins = call.B(kTableSetMargins); margins && settings.hasMargins) {
            settings.margins = *margins;
            Send(self, kElementLayoutChanged);
        }
        return 1;
    }
    return HandleItems(call);
}

// ---- Items

Word Table::HandleItems(const Call& call) {
    switch (call.message) {
    case kTableCount:
        return Count();
    case kTableInsert:
        return Insert(call.A(kTableInsert), call.B(kTableInsert));
    case kTableRemove:
        return Remove(call.A(kTableRemove));
    case kTableClear:
        Clear();
        return 0;
    case kTableGetElement:
        return ElementOf(call.A(kTableGetElement));
    case kTableGetValue: {
        const intptr_t index = call.A(kTableGetValue);
        return IsItem(index) ? values[static_cast<size_t>(index)] : 0;
    }
    case kTableSetValue: {
        const intptr_t index = call.A(kTableSetValue);
        return IsItem(index) ? std::exchange(values[static_cast<size_t>(index)], call.B(kTableSetValue)) : 0;
    }
    }
    return HandlePlaces(call);
}

ZelObject Table::ElementOf(intptr_t index) const {
    const auto found = std::ranges::lower_bound(shown, index, {}, &Shown::index);
    return found != shown.end() && found->index == index ? found->element.Get() : nullptr;
}

bool Table::Insert(intptr_t index, int32_t value) {
    if (Count() >= kMostItems || index < -1 || index > Count())
        return false;
    if (!(StateOf(self) & kStateOwnLayout)) // else a long list would ask for it again and again
        Send(self, kElementLayoutChanged);
    const bool appends = index == -1 || index == Count();
    const int32_t place = appends ? Count() : index;
    values.insert(values.begin() + place, value);
    selected.Insert(place);
    inMarquee.Insert(place);
    selectedBefore.Insert(place);
    changes++;
    for (Shown& item : shown)
        item.index += item.index >= place;
    if (!appends && current >= place)
        SetCurrent(current + 1);
    if (!appends && anchor >= place)
        anchor++;
    return true;
}

bool Table::Remove(intptr_t place) {
    if (!IsItem(place))
        return false;
    if (place == current) {
        ItemState lost = {static_cast<int32_t>(place), 0};
        Tell(kNotifyCurrentItem, &lost);
        if (!IsItem(place))
            return true; // by the handler
    }
    values.erase(values.begin() + place);
    selected.Erase(place);
    inMarquee.Erase(place);
    selectedBefore.Erase(place);
    changes++;
    const auto found = std::ranges::lower_bound(shown, place, {}, &Shown::index);
    ObjectRef element;
    for (auto item = found; item != shown.end(); ++item)
        if (item->index == place)
            element = item->element;
        else
            item->index--;
    if (element)
        shown.erase(found);
    Send(element, kElementMove, nullptr);
    if (anchor >= place)
        anchor = std::max(0, std::min(anchor, Count() - 1));
    Send(self, kElementLayoutChanged);
    if (current >= place) {
        current = std::min(current, Count() - 1);
        ItemState gained = {current, 1};
        Tell(kNotifyCurrentItem, &gained);
    }
    return true;
}

void Table::Clear() {
    const std::vector<Shown> gone = std::exchange(shown, {});
    for (const Shown& item : gone)
        Send(item.element, kElementSetVisible, 0);
    current = -1;
    anchor = 0;
    values.clear();
    selected.Clear();
    inMarquee.Clear();
    selectedBefore.Clear();
    changes++;
    for (const Shown& item : gone)
        Send(item.element, kElementMove, nullptr);
    Send(self, kElementLayoutChanged);
}

void Table::UseFirstChildAsPattern() {
    if (!pattern)
        pattern = ObjectRef::Take(Zel0CopyObject(Send(self, kContainerGetChild, 0)));
    DetachChildren();
}

void Table::DetachChildren() {
    for (int32_t last = Send(self, kContainerChildCount); last-- > 0;)
        Send(Send(self, kContainerGetChild, last), kElementMove, nullptr);
}

// ---- Places

SIZE Table::ClientSize() const {
    const SIZE size = SizeOf(self);
    const RECT insets = InsetsOf(self);
    return {std::max(0, size.cx - insets.left - insets.right),
            std::max(0, size.cy - insets.top - insets.bottom)};
}

TableGrid Table::Grid() const {
    const SIZE client = ClientSize();
    TableGrid grid;
    grid.isHorizontal = Send(self, kContainerIsHorizontal);
    grid.hasMargins = settings.hasMargins;
    grid.spreads = settings.spreads;
    grid.count = Count();
    grid.least = settings.least;
    grid.most = settings.most;
    grid.isMirrored = IsRightToLeft() && grid.isHorizontal;
    TableGrid::Axis& x = grid.isHorizontal ? grid.along : grid.across;
    TableGrid::Axis& y = grid.isHorizontal ? grid.across : grid.along;
    x = {settings.cellWidth, 0, client.cx, settings.margins.left, settings.margins.right};
    y = {settings.cellHeight, 0, client.cy, settings.margins.top, settings.margins.bottom};
    grid.along.gap = Send(self, kContainerGetSpacing);
    grid.across.gap = Send(self, kContainerGetLineSpacing);
    return grid;
}

TableGrid::Point Table::ToContent(POINT point, const TableGrid& grid) const {
    const RECT insets = InsetsOf(self);
    const LONG offsetX = grid.isMirrored ? -offset.x : offset.x;
    return {point.x - insets.left - offsetX, point.y - insets.top - offset.y};
}

POINT Table::OriginOnTable(int64_t index, const TableGrid& grid) const {
    const RECT insets = InsetsOf(self);
    const TableGrid::Point origin = grid.OriginOf(index);
    const LONG offsetX = grid.isMirrored ? -offset.x : offset.x;
    return {static_cast<LONG>(origin.x + insets.left + offsetX),
            static_cast<LONG>(origin.y + insets.top + offset.y)};
}

TableGrid::Hit Table::HitTest(POINT point, const TableGrid& grid) const {
    const SIZE size = SizeOf(self);
    const RECT insets = InsetsOf(self);
    if (point.x < insets.left || point.y < insets.top || point.x > size.cx - insets.right ||
        point.y > size.cy - insets.bottom)
        return {};
    return grid.HitTest(ToContent(point, grid));
}

bool Table::IsInInsets(POINT point) const {
    const SIZE size = SizeOf(self);
    const RECT insets = InsetsOf(self);
    return (insets.left > 0 && point.x < insets.left) || (insets.top > 0 && point.y < insets.top) ||
           (insets.right > 0 && point.x >= size.cx - insets.right) ||
           (insets.bottom > 0 && point.y >= size.cy - insets.bottom);
}

GridPlace Table::PlaceOf(int64_t index, const TableGrid& grid) const {
    const int32_t inLine = static_cast<int32_t>(index % grid.PerLine());
    const int32_t line = static_cast<int32_t>(index / grid.PerLine());
    return grid.isHorizontal ? GridPlace{inLine, line} : GridPlace{line, inLine};
}

bool Table::IndexAt(const GridPlace& place, int32_t* index) const {
    const TableGrid grid = Grid();
    const int64_t line = grid.isHorizontal ? place.row : place.column;
    const int64_t inLine = grid.isHorizontal ? place.column : place.row;
    const int64_t found = line * grid.PerLine() + inLine;
    if (line < 0 || inLine < 0 || inLine >= grid.PerLine() || found >= Count())
        return false;
    if (index)
        *index = static_cast<int32_t>(found);
    return true;
}

bool Table::CornerPlace(bool isLast, GridPlace* out) const {
    const SIZE client = ClientSize();
    if (!out || !client.cx || !client.cy)
        return false;
    const TableGrid grid = Grid();
    const RECT insets = InsetsOf(self);
    const POINT corner = {insets.left + (isLast ? client.cx - 1 : 0),
                          insets.top + (isLast ? client.cy - 1 : 0)};
    const TableGrid::Hit hit = HitTest(corner, grid);
    const int32_t line = static_cast<int32_t>(std::max<int64_t>(0, hit.line));
    const int32_t inLine = static_cast<int32_t>(std::max<int64_t>(0, hit.column));
    *out = grid.isHorizontal ? GridPlace{inLine, line} : GridPlace{line, inLine};
    return true;
}

Word Table::HandlePlaces(const Call& call) {
    auto giveSize = [&](SIZE size) {
        if (SIZE* out = call.B(kTableGetClientSize))
            *out = size;
        return 1;
    };
    switch (call.message) {
    case kTableGetClientSize:
        return giveSize(ClientSize());
    case kTableGetContentSize:
        return giveSize(Grid().ContentSize());
    case kTableGetViewport:
        return giveSize(Grid().Viewport());
    case kTableGetScrollExtent:
        return giveSize(Grid().ScrollExtent());
    case kTableGetPerLine:
        return Grid().PerLine();
    case kTableGetFitting:
        return Grid().Fitting();
    case kTableLineCount:
        return Grid().Lines();
    case kTableGetVisibleLines:
    case kTableGetVisibleLinesToo: {
        const TableGrid grid = Grid();
        return grid.VisibleLines(OffsetAcross(grid));
    }
    case kTableGetOffset:
        if (POINT* out = call.B(kTableGetOffset)) {
            *out = offset;
            return 1;
        }
        return 0;
    case kTableSetOffset: {
        const POINT* wanted = call.B(kTableSetOffset);
        const bool changed = wanted && SetOffset(*wanted, call.A(kTableSetOffset));
        if (changed)
            Send(self, kElementLayoutChanged);
        return changed;
    }
    case kTableMoveOffset: {
        const POINT* wanted = call.B(kTableMoveOffset);
        return wanted && SetOffset(*wanted, true);
    }
    case kTableClampOffset:
        ClampOffset();
        return 0;
    case kTableGetFirstPlace:
        return CornerPlace(false, call.B(kTableGetFirstPlace));
    case kTableGetLastPlace:
        return CornerPlace(true, call.B(kTableGetLastPlace));
    case kTableHitTest: {
        const POINT* point = call.B(kTableHitTest);
        const TableGrid grid = Grid();
        const int64_t index = point ? grid.ItemAt(HitTest(*point, grid)) : -1;
        if (int32_t* out = call.A(kTableHitTest); out && index >= 0)
            *out = static_cast<int32_t>(index);
        return index >= 0;
    }
    case kTableGetPlace:
        if (GridPlace* out = call.B(kTableGetPlace); out && IsItem(call.A(kTableGetPlace))) {
            *out = PlaceOf(call.A(kTableGetPlace), Grid());
            return 1;
        }
        return 0;
    case kTableGetIndex:
        if (const GridPlace* place = call.B(kTableGetIndex))
            return IndexAt(*place, call.A(kTableGetIndex));
        return 0;
    case kTableScrollTo:
        if (const GridPlace* place = call.B(kTableScrollTo))
            return ScrollTo(*place);
        return 0;
    case kTableMakeVisible:
        if (const intptr_t index = call.A(kTableMakeVisible); index >= 0) {
            MakeVisible(index);
            return 1;
        }
        return 0;
    }
    return HandleSelection(call);
}

// ---- Scrolling

void Table::StopAtStartWhenAllFits(const TableGrid& grid) {
    const SIZE view = grid.Viewport();
    const SIZE content = grid.ContentSize();
    if (view.cx >= content.cx && view.cy >= content.cy)
        offset = {};
}

bool Table::SetOffset(POINT wanted, bool isClamped) {
    if (wanted.x == offset.x && wanted.y == offset.y)
        return false;
    offset = wanted;
    if (isClamped)
        StopAtStartWhenAllFits(Grid());
    return true;
}

void Table::ClampOffset() {
    const SIZE client = ClientSize();
    const SIZE extent = Grid().ScrollExtent();
    offset = {std::clamp(offset.x, std::min(0, client.cx - extent.cx), 0),
              std::clamp(offset.y, std::min(0, client.cy - extent.cy), 0)};
}

// What stays free around an item that is brought into sight.
POINT Table::MarginsAround(const TableGrid& grid) const {
    const RECT& margins = settings.margins;
    if (grid.hasMargins)
        return grid.isHorizontal ? POINT{margins.left, margins.top} : POINT{margins.top, margins.left};
    const POINT halves = {static_cast<LONG>(grid.along.gap / 2), static_cast<LONG>(grid.across.gap / 2)};
    return grid.isHorizontal ? halves : POINT{halves.y, halves.x};
}

// Where the window starts that ends with this item, on the axis that lines follow each other on. An owner
// that scrolls by lines gets whole ones.
int64_t Table::AlignedStart(const TableGrid& grid, int64_t index, int64_t start, int64_t cell, int64_t margin,
                            int64_t room) const {
    if (Send(owner, kAlbumGetScrollMode) == ScrollMode::kPixels)
        return start + cell + margin - room;
    const int64_t lines = grid.VisibleLines(OffsetAcross(grid));
    if (lines <= 1)
        return start - margin;
    const int64_t aligned = (index / grid.PerLine() - lines + 1) * (cell + grid.across.gap);
    return std::min(std::max(aligned, start + cell - room), start);
}

void Table::MakeVisible(int64_t index) {
    const TableGrid grid = Grid();
    const SIZE client = ClientSize();
    const POINT margin = MarginsAround(grid);
    const TableGrid::Point origin = grid.OriginOf(index);
    auto follow = [&](int64_t windowStart, int64_t start, int64_t cell, int64_t around, int64_t room,
                      bool isAcross) {
        if (start - around <= windowStart)
            return start - around;
        if (start + cell <= windowStart + room)
            return windowStart;
        return isAcross ? AlignedStart(grid, index, start, cell, around, room) : start + cell + around - room;
    };
    const int64_t x =
        follow(-offset.x, origin.x, settings.cellWidth, margin.x, client.cx, !grid.isHorizontal);
    const int64_t y =
        follow(-offset.y, origin.y, settings.cellHeight, margin.y, client.cy, grid.isHorizontal);
    if (x == -offset.x && y == -offset.y)
        return;
    offset = {static_cast<LONG>(-x), static_cast<LONG>(-y)};
    StopAtStartWhenAllFits(grid);
    Send(self, kElementLayoutChanged);
}

bool Table::ScrollTo(const GridPlace& place) {
    int32_t index = -1;
    if (!IndexAt(place, &index))
        return false;
    const TableGrid grid = Grid();
    const TableGrid::Point origin = grid.OriginOf(index);
    const POINT margin = MarginsAround(grid);
    if (!SetOffset({static_cast<LONG>(margin.x - origin.x), static_cast<LONG>(margin.y - origin.y)}, true))
        return false;
    Send(self, kElementLayoutChanged);
    return true;
}

// ---- Layout

void Table::LayOut() {
    SIZE size = {};
    Send(self, kElementGetRequestedSize, 0, &size);
    Send(self, kElementSetActualSize, 0, &size);
    if (isSuspended)
        return;
    const SIZE client = ClientSize();
    const bool hasRoom = client.cx > 0 && client.cy > 0;
    if (!Count())
        offset = {};
    else if (hasRoom)
        Send(owner, kAlbumOffsetChanged);
    for (Shown& item : shown)
        item.isLeaving = true;
    Send(owner, kAlbumIgnoreTree, 1);
    if (Count() && hasRoom)
        ShowItems(Grid());
    Send(owner, kAlbumIgnoreTree, 0);
}

void Table::ShowItems(const TableGrid& grid) {
    const SIZE client = ClientSize();
    const RECT insets = InsetsOf(self);
    const LONG left = insets.left;
    const LONG right = insets.left + client.cx - 1;
    TableGrid::Hit first = HitTest({grid.isMirrored ? right : left, insets.top}, grid);
    const TableGrid::Hit last = HitTest({grid.isMirrored ? left : right, insets.top + client.cy - 1}, grid);
    // A corner may lie in the gap behind a cell, or before the first one.
    first.line = first.line < 0 ? 0 : first.line + !first.isInLine;
    first.column = first.column < 0 ? 0 : first.column + !first.isInCell;

    const SIZE cell = {settings.cellWidth, settings.cellHeight};
    const int64_t perLine = grid.PerLine();
    for (int64_t line = first.line; line <= last.line; line++) {
        for (int64_t column = first.column; column <= last.column; column++) {
            const int64_t index = line * perLine + column;
            if (!IsItem(index))
                continue;
            const auto item = std::ranges::lower_bound(shown, index, {}, &Shown::index);
            ObjectRef element;
            if (item != shown.end() && item->index == index) {
                item->isLeaving = false;
                element = item->element;
            } else {
                element = ObjectRef::Take(Zel0CopyObject(pattern));
                shown.insert(item, {static_cast<int32_t>(index), element, false, false});
                Send(element, kElementMove, self, kLastChild);
            }
            const POINT origin = OriginOnTable(index, grid);
            Send(element, kSetPosition, 0, &origin);
            Send(element, kElementPlace, 0, &origin);
            Send(element, kElementSetRequestedSize, 0, &cell);
            Send(element, kElementLayOut);
        }
    }
}

Word Table::Repaint(const Call& call) {
    const uint32_t before = changes;
    Announce();
    const Word answer = call.Base();
    if (changes != before) {
        // The pass that runs settles all that was asked until now, so this needs one of its own.
        Send(self, kElementLayoutChanged);
        Send(Send(self, kElementGetRoot), kRootQueueRepaint, self);
    }
    return answer;
}

// Tells the owner which items came into sight, so that it can fill them, and lets go of the others. Handlers
// may change the items meanwhile; then it starts again, and what was told stays told.
void Table::Announce() {
    const uint32_t before = changes;
    for (size_t i = 0; i < shown.size();) {
        Shown& item = shown[i];
        const ObjectRef element = item.element;
        ItemState state = {item.index, !item.isLeaving};
        const bool tells = item.isAnnounced == item.isLeaving;
        if (item.isLeaving)
            shown.erase(shown.begin() + static_cast<ptrdiff_t>(i));
        else
            shown[i++].isAnnounced = true;
        if (tells)
            Tell(kNotifyItemShown, &state);
        if (state.on)
            Send(element, kElementLayOut);
        else
            Send(element, kElementMove, nullptr);
        if (changes != before)
            return Announce();
    }
}
