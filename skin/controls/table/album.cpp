/*
 * Presents a table of items together with up to two scroll bars, their containers and a corner.
 * Settings arrive from the layout file or by message; the album keeps them and passes on those the
 * table uses, while many other messages go straight to the table. A layout is repeated, up to a
 * limit, while it changes which bars are shown, and then the ranges go to the bars. Bar and wheel
 * movements set the table's offset, and SnapOffset pulls it to whole lines. Offsets count down
 * from zero, so a bar's position is the negated offset.
 */
#include "skin/controls/table/album.h"

#include "platform/windows/input.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int32_t kWidestItem = 12'800, kHighestItem = 10'240, kMostPerLine = 20'480;
constexpr int kMostLayoutTries = 4;

} // namespace

void Album::OnCreate() {
    settings.itemWidth = ScaledLength(settings.itemWidth);
    settings.itemHeight = ScaledLength(settings.itemHeight);
}

void Album::OnDestroy() {
    for (ZelObject part : {static_cast<ZelObject>(table), static_cast<ZelObject>(horizontalBar),
                           static_cast<ZelObject>(verticalBar)})
        Send(part, kElementSetHandler);
}

Word Album::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kElementLayOut:
        if (isSuspended)
            return call.Base();
        LayOut(call);
        return 0;
    case kElementInput:
        if (call.A(kElementInput) == Input::kWheel && call.b)
            TakeWheel(*call.B(kElementInput).As<WheelRecord*>());
        break;
    case kLoadProperty:
        return call.b ? LoadProperty(call) : call.Base();
    case kLoaded:
        // The parts come first, as SetUpTable and UpdateBars write to them.
        FindParts(true);
        SetUpTable();
        UpdateBars(true);
        break;
    case kNodeDescendantChanged:
        // With ignoresTree set, elements can be moved about without parts being looked up or
        // dropped.
        if (!ignoresTree && call.A(kNodeDescendantChanged) == kRelationGotChild)
            FindParts(false);
        else if (!ignoresTree && call.A(kNodeDescendantChanged) == kRelationLostChild)
            ForgetPart(call.B(kNodeDescendantChanged));
        break;
    }
    return call.message.group == kAlbumCount.group ? HandleSettings(call) : call.Base();
}

// ---- Settings

template <class Answer>
void Album::Change(int32_t& setting, int32_t wanted, MessageOf<Answer(int32_t)> tableMessage) {
    // An equal value costs no layout. The setting is stored even without a table, so the getters
    // answer from the album alone.
    if (setting == wanted)
        return;
    setting = wanted;
    Send(table, kElementLayoutChanged);
    Send(table, tableMessage, wanted);
}

// The bars get other steps with the next layout.
void Album::SetScrollMode(ScrollMode mode) {
    if (std::exchange(settings.scrollMode, mode) != mode)
        Send(table, kElementLayoutChanged);
}

Word Album::HandleSettings(const Call& call) {
    auto changeWithin = [&](int32_t& setting, int32_t least, int32_t most,
                            MessageOf<int32_t(int32_t)> message) {
        // A value outside the range is ignored, and the answer is the setting in force: asking for
        // width 0 returns the old width.
        if (const intptr_t value = call.A(message); value >= least && value <= most)
            Change(setting, value, message);
        return setting;
    };
    switch (call.message) {
    case kAlbumGetItemWidth:
        return settings.itemWidth;
    case kAlbumSetItemWidth:
        return changeWithin(settings.itemWidth, 1, kWidestItem, kTableSetCellWidth);
    case kAlbumGetItemHeight:
        return settings.itemHeight;
    case kAlbumSetItemHeight:
        return changeWithin(settings.itemHeight, 1, kHighestItem, kTableSetCellHeight);
    case kAlbumGetLeastPerLine:
        return settings.least;
    case kAlbumSetLeastPerLine:
        // The two limits keep least at or below most. To raise both past the present most, most
        // has to be set first; with most 6, a least of 8 is ignored.
        return changeWithin(settings.least, 1, settings.most, kTableSetLeastPerLine);
    case kAlbumGetMostPerLine:
        return settings.most;
    case kAlbumSetMostPerLine:
        return changeWithin(settings.most, std::max(1, settings.least), kMostPerLine, kTableSetMostPerLine);
    case kAlbumGetSpreads:
        return settings.spreads;
    case kAlbumSetSpreads: {
        // Answers with the value before the change, whereas the width, height and per-line setters
        // answer with the one after it.
        const int32_t before = settings.spreads;
        Change(settings.spreads, call.A(kAlbumSetSpreads), kTableSetSpreads);
        return before;
    }
    case kAlbumSetLineScrolling:
        SetScrollMode(call.A(kAlbumSetLineScrolling) ? ScrollMode::kLines : ScrollMode::kPixels);
        return 1;
    // Line and page scrolling both set the whole mode, so the last call wins; turning pages off
    // leads to lines, not pixels.
    case kAlbumSetPageScrolling:
        SetScrollMode(call.A(kAlbumSetPageScrolling) ? ScrollMode::kPaddedPages : ScrollMode::kLines);
        return 1;
    case kAlbumSetScrollMode:
        SetScrollMode(call.A(kAlbumSetScrollMode));
        return 1;
    case kAlbumGetScrollMode:
        return settings.scrollMode;
    case kAlbumSetHorizontalBar:
        settings.horizontalPolicy = call.A(kAlbumSetHorizontalBar);
        return 1;
    case kAlbumSetVerticalBar:
        settings.verticalPolicy = call.A(kAlbumSetVerticalBar);
        return 1;
    case kAlbumIsSingle:
        return settings.isSingle;
    case kAlbumSetSingle:
        Change(settings.isSingle, call.A(kAlbumSetSingle), kTableSetSingle);
        return 1;
    case kAlbumTakesKeys:
        return settings.takesKeys;
    case kAlbumSetTakesKeys:
        settings.takesKeys = call.A(kAlbumSetTakesKeys);
        return 1;
    case kAlbumDrags:
        return settings.drags;
    case kAlbumSetDrags:
        settings.drags = call.A(kAlbumSetDrags);
        return 1;
    case kAlbumNudges:
        return settings.nudges;
    case kAlbumSetNudges:
        settings.nudges = call.A(kAlbumSetNudges);
        return 1;
    case kAlbumHasMarquee:
        return settings.hasMarquee;
    case kAlbumSetMarquee:
        Change(settings.hasMarquee, call.A(kAlbumSetMarquee), kTableSetMarquee);
        return 0;
    case kAlbumHasAutoScroll:
        return settings.hasAutoScroll;
    case kAlbumSetAutoScroll:
        Change(settings.hasAutoScroll, call.A(kAlbumSetAutoScroll), kTableSetAutoScroll);
        return 0;
    case kAlbumHasLinearRanges:
        return settings.hasLinearRanges;
    case kAlbumSetLinearRanges:
        Change(settings.hasLinearRanges, call.A(kAlbumSetLinearRanges), kTableSetLinearRanges);
        return 1;
    case kAlbumHasMargins:
        return settings.hasMargins;
    case kAlbumSetHasMargins:
        Change(settings.hasMargins, call.A(kAlbumSetHasMargins), kTableSetHasMargins);
        return 1;
    case kAlbumGetMargins:
        if (RECT* out = call.B(kAlbumGetMargins); out && settings.hasMargins) {
            *out = settings.margins;
            return 1;
        }
        return 0;
    case kAlbumSetMargins:
        // Margins are taken only while hasMargins is on, so kAlbumSetHasMargins may have to come
        // first.
        if (const RECT* wanted = call.B(kAlbumSetMargins); wanted && settings.hasMargins) {
            settings.margins = *wanted;
            Send(table, kTableSetMargins, 0, wanted);
            return 1;
        }
        return 0;
    }
    return HandleTable(call);
}

// ---- What the table answers

Word Album::HandleTable(const Call& call) {
    // Messages whose arguments and answer pass through unchanged. One that needs converted
    // arguments or fresh bars afterwards belongs in the switch below.
    struct HandedOn {
        Message album, table;
    };
    static constexpr HandedOn kHandedOn[] = {
        {kAlbumGetOffset, kTableGetOffset},
        {kAlbumSetOffset, kTableSetOffset},
        {kAlbumGetScrollExtent, kTableGetScrollExtent},
        {kAlbumGetViewport, kTableGetViewport},
        {kAlbumCount, kTableCount},
        {kAlbumIsHorizontal, kTableIsHorizontal},
        {kAlbumGetElement, kTableGetElement},
        {kAlbumSetTemplate, kTableSetTemplate},
        {kAlbumSetInsets, kSetInsets},
        {kAlbumGetInsets, kGetInsets},
        {kAlbumTellShown, kTableTellShown},
        {kAlbumTellSelected, kTableTellSelected},
        {kAlbumGetCurrent, kTableGetCurrent},
        {kAlbumInsert, kTableInsert},
        {kAlbumSelect, kTableSelect},
        {kAlbumSetCurrent, kTableSetCurrent},
        {kAlbumSetDragThreshold, kTableSetDragThreshold},
        {kAlbumGetValue, kTableGetValue},
        {kAlbumSetValue, kTableSetValue},
        {kAlbumGetFirstPlace, kTableGetFirstPlace},
        {kAlbumGetLastPlace, kTableGetLastPlace},
        {kAlbumScrollTo, kTableScrollTo},
        {kAlbumCancelDrag, kTableCancelDrag},
        {kAlbumMakeVisible, kTableMakeVisible},
        {kAlbumSelectedCount, kTableSelectedCount},
        {kAlbumGetAllSelected, kTableGetAllSelected},
        {kAlbumGetSelected, kTableGetSelected},
        {kAlbumClear, kTableClear},
        {kAlbumIsCurrent, kTableIsCurrent},
        {kAlbumGetPlace, kTableGetPlace},
        {kAlbumGetIndex, kTableGetIndex},
        {kAlbumSetAnchor, kTableSetAnchor},
        {kAlbumGetAnchor, kTableGetAnchor},
        {kAlbumHoldKeys, kTableHoldKeys},
    };
    const auto handedOn = std::ranges::find(kHandedOn, call.message, &HandedOn::album);
    if (handedOn != std::end(kHandedOn))
        return Send(table, handedOn->table, call.a, call.b);

    switch (call.message) {
    case kAlbumSetHorizontal:
        if (!table)
            return 0;
        if (call.A(kAlbumSetHorizontal) == Send(table, kTableIsHorizontal))
            return 1;
        {
            // The offset goes back to the start before the turn, as a distance along the old
            // direction means nothing in the new one.
            const POINT start = {};
            Send(table, kTableSetOffset, 0, &start);
        }
        return Send(table, Message(kTableSetHorizontal), call.a, call.b);
    case kAlbumRemove:
        Send(table, Message(kTableRemove), call.a, call.b);
        UpdateBars(true);
        return 1;
    case kAlbumHitTest: {
        int32_t* index = call.A(kAlbumHitTest);
        const POINT* point = call.B(kAlbumHitTest);
        if (!index || !point || !table)
            return 0;
        const POINT own = SurfacePositionOf(self);
        const POINT theirs = SurfacePositionOf(table);
        // From the album's coordinates to the table's: with the album at 100 and the table at 110,
        // x = 30 becomes 30 + 100 - 110 = 20.
        const POINT onTable = {point->x + own.x - theirs.x, point->y + own.y - theirs.y};
        return Send(table, Message(kTableHitTest), call.a, Word(&onTable));
    }
    case kAlbumGetGridSize:
        if (SIZE* out = call.B(kAlbumGetGridSize)) {
            const int32_t count = Send(table, kTableCount);
            // The fewest items per line give the greatest number of lines: 10 items with at least
            // 4 in a line make (10 + 3) / 4 = 3. The floor of 1 keeps the divisor from being zero.
            const int32_t least = std::max(1, settings.least);
            const int32_t lines = (count + least - 1) / least;
            *out = IsHorizontal() ? SIZE{settings.most, lines} : SIZE{lines, settings.most};
        }
        return 1;
    case kAlbumSuspendLayout:
        isSuspended = call.A(kAlbumSuspendLayout);
        break;
    case kAlbumOffsetChanged:
        SnapOffset();
        return 0;
    case kAlbumGetScrollInfo: {
        const ZelObject bar = call.A(kAlbumGetScrollInfo) ? horizontalBar : verticalBar;
        if (!call.b || !Send(bar, kElementIsVisible))
            return 0;
        return Send(bar, Message(kScrollGetInfo), 0, call.b);
    }
    case kAlbumIgnoreTree:
        ignoresTree = call.A(kAlbumIgnoreTree);
        break;
    }
    return call.Base();
}

// ---- Layout files

Word Album::LoadProperty(const Call& call) {
    const ZelObject file = call.B(kLoadProperty);
    // A failed read leaves the setting at its former value.
    auto readInto = [&](auto& setting, auto convert) {
        int32_t value = 0;
        const bool read = Send(file, kFileReadInteger, 0, &value);
        if (read)
            setting = convert(value);
        return read;
    };
    const auto asItIs = [](int32_t number) { return number; };
    const auto asSwitch = [](int32_t number) { return int32_t{number != 0}; };
    // Some tags state the opposite of the setting: a 1 for msel turns isSingle off.
    const auto asOpposite = [](int32_t number) { return int32_t{number == 0}; };
    const auto asPolicy = [](int32_t number) { return static_cast<ScrollPolicy>(number); };
    switch (call.A(kLoadProperty)) {
    case Tag("thmw"):
        return readInto(settings.itemWidth, ScaledLength);
    case Tag("thmh"):
        return readInto(settings.itemHeight, ScaledLength);
    case Tag("minl"):
        return readInto(settings.least, asItIs);
    case Tag("maxl"):
        return readInto(settings.most, asItIs);
    case Tag("isav"):
        return readInto(settings.spreads, asSwitch);
    case Tag("msel"):
        return readInto(settings.isSingle, asOpposite);
    case Tag("igka"):
        return readInto(settings.takesKeys, asOpposite);
    case Tag("bsdd"):
        return readInto(settings.drags, asSwitch);
    case Tag("bmrq"):
        return readInto(settings.hasMarquee, asSwitch);
    case Tag("bscl"):
        return readInto(settings.hasAutoScroll, asSwitch);
    case Tag("xpmd"):
        return readInto(settings.hasLinearRanges, asOpposite);
    case Tag("ultm"):
        return readInto(settings.hasMargins, asOpposite);
    case Tag("tscm"):
        return readInto(settings.scrollMode, [](int32_t number) { return static_cast<ScrollMode>(number); });
    case Tag("hssm"):
        return readInto(settings.horizontalPolicy, asPolicy);
    case Tag("vssm"):
        return readInto(settings.verticalPolicy, asPolicy);
    case Tag("ltmg"): {
        RECT r = {};
        const bool read = Send(file, kFileReadRectangle, 0, &r);
        const auto scaled = [](LONG length) { return std::clamp(ScaledLength(length), -16348, 16347); };
        if (read)
            settings.margins = {scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)};
        return read;
    }
    case Tag("taui"): {
        char name[MAX_PATH + 1] = {};
        if (!Send(file, kFileReadText, sizeof(name), name))
            return 0;
        const ObjectRef itemFile = ObjectRef::Take(Send(file, kFileOpenBesideA, 0, name));
        // The root of the named file is kept until kLoaded, when SetUpTable passes it to the
        // table.
        itemTemplate = ObjectRef::Keep(Send(itemFile, kFileGetRoot));
        return 1;
    }
    }
    return call.Base();
}

// ---- Its parts

void Album::FindParts(bool onlyExactClasses) {
    // On loading, the class has to match exactly; a later lookup asks IsA instead. An element that
    // fails the test counts as missing.
    const auto isRight = [&](ZelObject part, uint32_t type) {
        return onlyExactClasses ? Zel0GetType(part) == type : IsA(part, type);
    };
    const ZelObject grid = FindBelow(self, "table");
    table = isRight(grid, kClassTable) ? grid : nullptr;
    Send(table, kTableSetOwner, 0, self);
    const auto takeBar = [&](ElementLink& place, const char* name, ControlHandler handler) {
        const ZelObject bar = FindBelow(self, name);
        place = isRight(bar, kClassScrollBar) ? bar : nullptr;
        Send(place, kElementSetHandler, handler, self);
    };
    // The handler's user value is the album, so the template argument tells it which direction its
    // bar has.
    takeBar(horizontalBar, "h_scrl", HandleBar<false>);
    takeBar(verticalBar, "v_scrl", HandleBar<true>);
    corner = FindBelow(self, "cata_scrl_corner");
    horizontalPlace = FindBelow(self, "cata_h_scrl");
    verticalPlace = FindBelow(self, "cata_v_scrl");
}

void Album::SetUpTable() {
    Send(table, kTableSetCellWidth, settings.itemWidth);
    Send(table, kTableSetCellHeight, settings.itemHeight);
    Send(table, kTableSetMostPerLine, settings.most);
    Send(table, kTableSetLeastPerLine, settings.least);
    Send(table, kTableSetSpreads, settings.spreads);
    if (itemTemplate)
        Send(table, kTableSetTemplate, 0, itemTemplate);
    Send(table, kTableSetSingle, settings.isSingle);
    Send(table, kTableSetMarquee, settings.hasMarquee);
    Send(table, kTableSetAutoScroll, settings.hasAutoScroll);
    Send(table, kTableSetLinearRanges, settings.hasLinearRanges);
    Send(table, kTableSetHasMargins, settings.hasMargins);
    Send(table, kTableSetMargins, 0, &settings.margins);
}

void Album::ForgetPart(ZelObject removed) {
    // Removing an element takes everything inside it along, so each part is checked against it.
    // The table and the bars are cut loose before their links are cleared, while they can still be
    // reached.
    for (ElementLink* part :
         {&horizontalPlace, &corner, &table, &horizontalBar, &verticalBar, &verticalPlace}) {
        if (!LiesWithin(*part, removed))
            continue;
        if (part == &table)
            Send(table, kTableSetOwner, 0, nullptr);
        else if (part == &horizontalBar || part == &verticalBar)
            Send(*part, kElementSetHandler);
        *part = nullptr;
    }
}

// ---- Scroll bars

Album::Axis Album::AxisOf(bool isAcross) const {
    Axis axis = {};
    axis.isVertical = isAcross == IsHorizontal();
    const auto lengthOf = [&](MessageOf<void(Unused, SIZE*)> message) {
        SIZE size = {};
        Send(table, message, 0, &size);
        return axis.isVertical ? size.cy : size.cx;
    };
    axis.bar = axis.isVertical ? verticalBar : horizontalBar;
    axis.policy = axis.isVertical ? settings.verticalPolicy : settings.horizontalPolicy;
    axis.content = lengthOf(kTableGetContentSize);
    axis.view = lengthOf(kTableGetViewport);
    axis.client = lengthOf(kTableGetClientSize);
    POINT offset = {};
    Send(table, kTableGetOffset, 0, &offset);
    axis.offset = axis.isVertical ? offset.y : offset.x;
    axis.item = axis.isVertical ? settings.itemHeight : settings.itemWidth;
    axis.gap = Send(table, kContainerGetLineSpacing);
    const RECT& margins = settings.margins;
    // Without margins, half a gap is reckoned before the lines and a whole one after them.
    axis.before = !settings.hasMargins ? axis.gap / 2 : axis.isVertical ? margins.top : margins.left;
    axis.after = !settings.hasMargins ? axis.gap : axis.isVertical ? margins.bottom : margins.right;
    return axis;
}

int32_t Album::LinesPerPage(const Axis& main) const {
    // The gap is added because the last line needs none after it: client 500, before 5, gap 10 and
    // pitch 100 give 505 / 100 = 5. The floor of 1 keeps page steps moving when the view is
    // shorter than a line.
    return std::max(1, (main.client - main.before + main.gap) / main.Pitch());
}

// How much further it scrolls than the items reach, so that the last ones can stand at the start of the view.
int32_t Album::Tail(const Axis& main) const {
    const int32_t pitch = main.Pitch();
    if (settings.scrollMode == ScrollMode::kPixels)
        return 0;
    if (settings.scrollMode == ScrollMode::kPaddedPages) {
        const int32_t lines = (main.client - main.before + main.gap) / pitch;
        // A view shorter than a line gets a negative tail, such as 80 - 100 = -20, and must not
        // reach the modulo below with zero lines.
        if (lines <= 0)
            return main.client - pitch;
        const int32_t all = Send(table, kTableLineCount);
        if (all < lines)
            return 0;
        // The last page may be partly filled. With 5 lines a page and 12 in all, 2 remain, so
        // client 500 and pitch 100 without margins give a tail of 300; with 10 in all, the
        // remainder 0 stands for a full page of 5.
        const int32_t last = all % lines ? all % lines : lines;
        return settings.hasMargins ? main.client - (last * pitch - main.gap + main.before + main.after)
                                   : main.client - last * pitch;
    }
    const int32_t visible = Send(table, kTableGetVisibleLines);
    if (visible < 2)
        return main.client - pitch;
    // A remainder larger than the gap is taken as one more line showing in part, and then one line
    // fewer is counted. For client 550, before 5, gap 10, pitch 100 and 6 visible, 555 % 100 = 55,
    // which without margins gives 550 - 500 - 5 = 45.
    const bool isLastWhole = (main.client - main.before + main.gap) % pitch > main.gap;
    if (!settings.hasMargins)
        return isLastWhole ? main.client - (visible - 1) * pitch - main.gap / 2
                           : main.client - visible * pitch;
    // Margins count in full here, and n lines have n - 1 gaps between them, hence visible - 1
    // items with visible - 2 gaps.
    return isLastWhole
               ? main.client - (visible - 1) * main.item - (visible - 2) * main.gap - main.before - main.after
               : main.client - (visible - 1) * pitch - main.before - main.item - main.after;
}

void Album::ShowBars(bool horizontal, bool vertical) {
    // A fixed policy overrides what the sizes call for, so asking for no bars still shows those
    // set to kAlways.
    const auto decide = [](ScrollPolicy policy, bool isNeeded) {
        return policy == ScrollPolicy::kWhenNeeded ? isNeeded : policy == ScrollPolicy::kAlways;
    };
    horizontal = decide(settings.horizontalPolicy, horizontal);
    vertical = decide(settings.verticalPolicy, vertical);
    for (ZelObject part : {static_cast<ZelObject>(verticalPlace), static_cast<ZelObject>(verticalBar)})
        ShowQuietly(part, vertical);
    for (ZelObject part : {static_cast<ZelObject>(horizontalPlace), static_cast<ZelObject>(horizontalBar)})
        ShowQuietly(part, horizontal);
    ShowQuietly(corner, horizontal && vertical);
}

// A pass that is not final only shows or hides bars and notes whether that changed anything; the
// final one also enables or disables them and sends their ranges.
void Album::UpdateBars(bool isFinal) {
    if (!table)
        return;
    const Axis main = AxisOf(true);
    const Axis cross = AxisOf(false);
    const bool scrollsMain = main.view < main.content;
    const bool scrollsCross = cross.client < cross.content;
    const auto isNeeded = [&](const Axis& axis, bool scrolls) {
        // While layout is suspended both bars count as needed, so a final pass sends both ranges;
        // ShowBars still applies the policies.
        return isSuspended || axis.policy == ScrollPolicy::kAlways ||
               (axis.policy == ScrollPolicy::kWhenNeeded && scrolls);
    };
    const bool needsMain = isNeeded(main, scrollsMain);
    const bool needsCross = isNeeded(cross, scrollsCross);
    const auto changes = [](const Axis& axis, bool needed) {
        return axis.bar && ((StateOf(axis.bar) & kStateVisible) != 0) != needed;
    };
    // Compared before ShowBars, which changes the very visibility looked at here.
    needsLayoutAgain |= changes(main, needsMain) || changes(cross, needsCross);
    ShowBars(main.isVertical ? needsCross : needsMain, main.isVertical ? needsMain : needsCross);
    if (!isFinal)
        return;

    const auto enable = [](ZelObject bar, bool on) {
        if (bar && ((StateOf(bar) & kStateEnabled) != 0) != on)
            Send(bar, kElementSetEnabled, on);
    };
    // Needed and scrollable differ: a bar shown by kAlways with nothing to scroll is disabled.
    enable(main.bar, scrollsMain);
    enable(cross.bar, scrollsCross);
    const bool byPixels = settings.scrollMode == ScrollMode::kPixels;
    ScrollInfo info;
    if (needsMain) {
        // The tail lets the last lines reach the start of the view. Steps are whole lines, for
        // example 100 for a line and 100 * 5 = 500 for a page, unless the mode is kPixels.
        info.maximum = main.content + Tail(main);
        info.position = -main.offset;
        info.page = main.view;
        info.lineStep = byPixels ? 1 : main.Pitch();
        info.pageStep = byPixels ? main.view : main.Pitch() * LinesPerPage(main);
        Send(main.bar, kScrollSetInfo, 0, &info);
    }
    if (needsCross) {
        // The same info is used again, so each field set for the main axis is set anew.
        info.maximum = cross.content;
        info.position = -cross.offset;
        info.page = info.pageStep = cross.client;
        info.lineStep = 1;
        Send(cross.bar, kScrollSetInfo, 0, &info);
    }
}

// Bars take room from the table, which may then need the other bar too.
void Album::LayOut(const Call& call) {
    Send(table, kTableSuspendLayout, 1);
    // The trials start with as few bars as the policies allow; a bar left over from before would
    // take room and might make the other seem needed.
    ShowBars(false, false);
    call.Base();
    needsLayoutAgain = false;
    UpdateBars(false);
    // The flag is cleared before each round, so the loop goes on only if the latest UpdateBars
    // changed a bar.
    for (int tries = 0; std::exchange(needsLayoutAgain, false) && tries < kMostLayoutTries; tries++) {
        call.Base();
        UpdateBars(false);
    }
    Send(table, kTableSuspendLayout, 0);
    // A last layout with the table resumed gives the sizes on which the final ranges are based.
    call.Base();
    UpdateBars(true);
}

// ---- Scrolling

// Keeps the table's offset at whole lines, as the scroll mode wants.
void Album::SnapOffset() {
    if (settings.scrollMode == ScrollMode::kPixels) {
        Send(table, kTableClampOffset);
        return;
    }
    // Taken before the clamp, as padded pages may reach further than the clamp allows.
    const int32_t before = AxisOf(true).offset;
    Send(table, kTableClampOffset);
    const Axis main = AxisOf(true);
    const int32_t pitch = main.Pitch();
    SIZE extent = {};
    Send(table, kTableGetScrollExtent, 0, &extent);
    const int32_t total = main.isVertical ? extent.cy : extent.cx;
    // Division drops the fraction toward zero, which for negative offsets means back to the start.
    // This shift makes it round the other way: with item 90 and gap 10, -230 becomes -329 and then
    // -300, while -200 becomes -299 and stays -200.
    const int32_t toLine = main.offset - main.item - main.gap + 1;
    int32_t offset = main.offset;
    // A view shorter than a line rounds toward the start, -230 to -200. The second case applies
    // when a whole item fits into the room left after full lines, the third at the end of the
    // range; otherwise the clamped offset stays.
    if (main.client < pitch)
        offset = offset / pitch * pitch;
    else if ((main.client - main.before) % pitch >= main.item)
        offset = (toLine + main.after) / pitch * pitch;
    else if (offset <= main.client - total)
        offset = toLine / pitch * pitch;
    if (settings.scrollMode == ScrollMode::kPaddedPages) {
        const int32_t lines = std::max(1, (main.view - main.before + main.gap) / pitch);
        const int32_t all = Send(table, kTableLineCount);
        const int32_t last = all % lines ? all % lines : lines;
        // The last page starts at its first line: pitch 100, 2 lines on it and a total of 1200
        // give -1000. If the clamp turned -1000 into -700, the minimum below restores -1000; a
        // former offset of -1300 stops at -1000.
        int32_t limit = pitch * last - total;
        if (settings.hasMargins)
            limit += main.after + main.before - main.gap;
        offset = std::min({offset, std::max(limit, before), 0});
    }
    POINT both = {};
    // Read again so that the cross axis keeps its offset.
    Send(table, kTableGetOffset, 0, &both);
    (main.isVertical ? both.y : both.x) = offset;
    Send(table, kTableMoveOffset, 0, &both);
}

template <bool isVertical>
intptr_t Album::HandleBar(ZelObject bar, uint32_t code, intptr_t param, intptr_t user) {
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    Album* album = Of(kept);
    if (!album || !param)
        return 0;
    if (code == kNotifyScrolled || code == kNotifyDrag)
        album->Scroll(isVertical, *reinterpret_cast<const ScrollMoved*>(param));
    // Snapping may have left the table elsewhere than the bar, so the bar is set to the offset
    // reached.
    if (isVertical && code == kNotifyScrollEnded && album->IsHorizontal())
        Send(bar, kScrollSetPosition, -album->AxisOf(true).offset);
    return 0;
}

void Album::Scroll(bool isVertical, const ScrollMoved& moved) {
    POINT offset = {};
    Send(table, kTableGetOffset, 0, &offset);
    LONG& changed = isVertical ? offset.y : offset.x;
    const Axis main = AxisOf(true);
    // Whole lines apply only along the main axis; across it the bar moves by pixels.
    const bool byLines = settings.scrollMode != ScrollMode::kPixels && main.isVertical == isVertical;
    const int32_t step = byLines ? main.Pitch() : 1;
    if (settings.scrollMode == ScrollMode::kPaddedPages &&
        moved.how == static_cast<int32_t>(ScrollStep::kPageForward)) {
        ScrollInfo info;
        Send(isVertical ? verticalBar : horizontalBar, kScrollGetInfo, 0, &info);
        // A page forward starts from the table's offset, not from the position the bar reports,
        // and so asks for a full page step.
        changed -= info.pageStep;
    } else {
        changed = -moved.position;
        // Rounds to the nearest line: with a step of 100, position 260 gives (-260 - 50) / 100 =
        // -3 and so -300, and 240 gives -200.
        if (step > 1)
            changed = (changed - step / 2) / step * step;
    }
    Send(table, kTableSetOffset, 0, &offset);
}

void Album::TakeWheel(WheelRecord& wheel) {
    wheel.handled = 1;
    const bool isHorizontal = IsHorizontal();
    // The main axis's bar is preferred; if it is hidden, the wheel moves along the lines instead.
    ZelObject bar = isHorizontal ? verticalBar : horizontalBar;
    const bool isCross = !Send(bar, kElementIsVisible);
    if (isCross)
        bar = isHorizontal ? horizontalBar : verticalBar;
    if (!Send(bar, kElementIsVisible))
        return;
    ScrollInfo info;
    Send(bar, kScrollGetInfo, 0, &info);
    // In pixel mode a notch is two thirds of the item height but at least 10: height 90 gives 60,
    // height 12 gives 10. Across, UpdateBars sets a line step of 1, so a notch moves by 10.
    int32_t step = info.lineStep;
    if (isCross)
        step = 10 * info.lineStep;
    else if (settings.scrollMode == ScrollMode::kPixels)
        step = std::max(2 * settings.itemHeight / 3, 10);
    // Only whole notches of 120 count. A positive delta goes back: position 300 and step 100 with
    // delta 240 give 100.
    const int32_t notches = std::abs(wheel.delta / WHEEL_DELTA);
    ScrollMoved moved = {info.position + (wheel.delta > 0 ? -step : step) * notches, 0};
    // Sent in the bar's name, so the wheel takes the same path through HandleBar and Scroll as the
    // bar itself.
    Notify(bar, kNotifyScrolled, &moved);
}
