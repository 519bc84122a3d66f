// Albums of many items, used by mouse and keys without a display.
#include "skin/controls/test_controls.h"
#include "skin/engine/element_calls.h"
#include "skin/engine/test_guest.h"

#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;

// What an album tells: code, first and second number of the record.
struct Event {
    uint32_t code;
    // For records that are only an index, y is -1; for a null record both numbers are.
    int32_t x, y;
    bool operator==(const Event&) const = default;
};

// GoogleTest finds this by the argument's namespace and prints events with it when an expectation
// fails.
std::ostream& operator<<(std::ostream& out, const Event& event) {
    return out << event.code << " {" << event.x << ", " << event.y << "}";
}

std::vector<Event> events;

// Keeps the notifications that the tests compare and drops the rest. A press or double click
// brings a single index, so its second word is not read.
intptr_t Record(ZelObject, uint32_t code, intptr_t param, intptr_t) {
    const bool isIndex = code == kNotifyItemPressed || code == kNotifyDoubleClick;
    // The comparisons lean on the numeric order of the codes: a new code placed between these ends
    // would be recorded too. The hot area lies among them and is left out by name.
    const bool isNews =
        (code >= kNotifyDragStart && code <= kNotifyDragEnd) || isIndex ||
        (code >= kNotifyItemShown && code <= kNotifySelectionSettled && code != kNotifyHotArea);
    if (!isNews)
        return 0;
    const auto* words = reinterpret_cast<const int32_t*>(param);
    events.push_back({code, words ? words[0] : -1, words && !isIndex ? words[1] : -1});
    return 0;
}

// 420 x 300, with cells of 100 x 100 in rows of four and a scroll bar of 20 at the right.
class Albums : public ControlTest {
protected:
    // Builds the album with its parts under the names by which it looks for them. They must be in
    // place before kLoaded. The events are cleared at the end, so that a test does not see what
    // the building told.
    Albums() {
        root = NewRoot();
        album = ObjectRef::Take(Add(nullptr, kClassAlbum, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "album"));
        Send(album, kContainerSetHorizontal, 1);
        table = Add(album, kClassTable, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "table");
        Send(table, kContainerSetHorizontal, 1);
        ZelObject item = Add(table, kClassContainer, {kSizeFixed, 100}, {kSizeFixed, 100});
        Send(item, kElementSetPart, 0, LookOf({PlainCanvas(0x3D6FA5)}).Get());
        ZelObject bar = Add(album, kClassScrollBar, {kSizeFixed, 20}, {kSizeWeighted, 1}, "v_scrl");
        for (const char* name : {"pageul", "thumb", "pagedr"})
            Add(bar, name[0] == 't' ? kClassThumb : kClassButton, {kSizeFixed, 20}, {kSizeWeighted, 1}, name);
        // With the default of three in a line the fourth column would stay empty: (420 - 20) / 100
        // gives four.
        Send(album, kAlbumSetMostPerLine, 20);
        // The default mode goes by lines; pixels allow offsets such as -150 that cut through one.
        Send(album, kAlbumSetScrollMode, ScrollMode::kPixels);
        Send(album, kLoaded);
        Send(album, kElementMove, root, kLastChild);
        Send(album, kElementSetHandler, Record);
        events.clear();
    }

    // Appends items whose value is their index at the time, if the album was empty. The window
    // opens with the first call only, and what the filling told is forgotten.
    void Fill(int count) {
        for (int i = 0; i < count; i++)
            Send(album, kAlbumInsert, -1, i);
        if (!window)
            Open(420, 300);
        events.clear();
    }
    // Gives at most 100 indices, the room that the album is told of. A negative count becomes an
    // empty list.
    std::vector<int32_t> Selected() {
        std::vector<int32_t> indices(100);
        const int32_t count = Send(album, kAlbumGetAllSelected, 100, indices.data());
        indices.resize(static_cast<size_t>(std::max(0, count)));
        return indices;
    }
    // The offset is zero at the top and goes negative as the album is scrolled down.
    POINT Offset() {
        POINT offset = {};
        Send(album, kAlbumGetOffset, 0, &offset);
        return offset;
    }
    // Empties the whole record, also of events outside the range, so a second call sees only what
    // came after the first.
    std::vector<Event> Told(uint32_t first, uint32_t last) {
        std::vector<Event> told;
        for (const Event& event : std::exchange(events, {}))
            if (event.code >= first && event.code <= last)
                told.push_back(event);
        return told;
    }
    // Counts elements, not items: the table has children just for the items in sight.
    int ShownItems() { return Send(table, kContainerChildCount); }

    // This reference keeps the album alive while it is under no root. The table is a bare handle.
    ObjectRef album;
    ZelObject table;
};

} // namespace

TEST_F(Albums, ShowWhatIsInSightOnly) {
    Fill(10'000);
    EXPECT_EQ(ShownItems(), 12);
    POINT offset = {0, -150};
    Send(album, kAlbumSetOffset, 0, &offset);
    HandleMessages();
    SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    EXPECT_EQ(ShownItems(), 16);
    const std::vector<Event> told = Told(kNotifyItemShown, kNotifyItemShown);
    EXPECT_EQ(told.size(), 12u); // four went, eight came
    // Those that go are told of first, with 0 as the second number, then those that come, with 1.
    EXPECT_EQ(told.front(), (Event{kNotifyItemShown, 0, 0}));
    EXPECT_EQ(told.back(), (Event{kNotifyItemShown, 19, 1}));
    EXPECT_FALSE(Send(album, kAlbumGetElement, 3));
    POINT at = {};
    Send(Send(album, kAlbumGetElement, 5), kGetPosition, 0, &at);
    EXPECT_EQ(at.x, 100);
    EXPECT_EQ(at.y, -50);
}

TEST_F(Albums, ScrollByBarWheelAndKeys) {
    Fill(10'000);
    Mouse(WM_MOUSEMOVE, 50, 50);
    Click(50, 50);
    // The high word of the parameter holds the turn of the wheel; -120 is one notch towards the
    // user.
    SendMessageW(window, WM_MOUSEWHEEL, static_cast<WPARAM>(-120) << 16, 0);
    EXPECT_EQ(Offset().y, -66);
    Key(VK_END);
    EXPECT_EQ(Offset().y, -(2500 * 100 - 300));
    // The bar counts upwards where the offset counts downwards. Its maximum is the whole content,
    // 2500 lines of 100, while the furthest position is less by the view of 300.
    ScrollInfo info;
    Send(Find("v_scrl"), kScrollGetInfo, 0, &info);
    EXPECT_EQ(info.position, 2500 * 100 - 300);
    EXPECT_EQ(info.maximum, 250'000);
    // Stands in for a drag of the thumb: the bar gets its new position, then its notification is
    // fired by hand, and the album has to follow.
    Send(Find("v_scrl"), kScrollSetPosition, 1000);
    ScrollMoved moved = {1000, static_cast<int32_t>(ScrollStep::kDrag)};
    Notify(Find("v_scrl"), kNotifyDrag, &moved);
    EXPECT_EQ(Offset().y, -1000);
    // The End key moved the selection to the last item; scrolling by the bar leaves it there.
    EXPECT_EQ(Selected(), std::vector{9999});
}

TEST_F(Albums, ScrollByWholeLinesWhenTheyAreToldTo) {
    Fill(103); // 26 lines, three of them in sight
    // Padded pages begin every three lines, the last one too.
    for (const auto& [mode, last] : {std::pair{ScrollMode::kLines, 23}, {ScrollMode::kPaddedPages, 24}}) {
        Send(album, kAlbumSetScrollMode, mode);
        const POINT start = {};
        Send(album, kAlbumSetOffset, 0, &start);
        Click(50, 50);
        // Thirty notches are more than either mode can use, so the last ones must leave the offset
        // at its end.
        for (int line = 1; line <= 30; line++) {
            SendMessageW(window, WM_MOUSEWHEEL, static_cast<WPARAM>(-120) << 16, 0);
            EXPECT_EQ(Offset().y, -100 * std::min(line, last));
        }
        // One notch back moves one line at once: the notches past the end have not been added up.
        SendMessageW(window, WM_MOUSEWHEEL, static_cast<WPARAM>(120) << 16, 0);
        EXPECT_EQ(Offset().y, -100 * (last - 1));
    }
}

TEST_F(Albums, ClicksSelectAsInAFolder) {
    Fill(100);
    // The steps build on each other, since each starts from the selection that the one before
    // left. A point hits item x / 100 + 4 * (y / 100), in whole numbers: 350, 150 is item 7.
    const struct {
        int x, y;
        int key;
        std::vector<int32_t> selected;
    } steps[] = {
        {50, 50, 0, {0}},
        {250, 50, 0, {2}},
        {50, 150, VK_CONTROL, {2, 4}},
        {350, 150, VK_CONTROL, {2, 4, 7}},
        {50, 150, VK_CONTROL, {2, 7}},
        {150, 50, 0, {1}},
        {250, 150, VK_SHIFT, {1, 2, 3, 4, 5, 6}},
        {350, 50, 0, {3}},
    };
    for (const auto& step : steps) {
        if (step.key)
            SetKeyStateForTests(step.key, TRUE);
        // The key is held both in the key state and in the flags of the mouse messages, so the two
        // agree whichever is asked.
        const WPARAM held = step.key == VK_SHIFT ? MK_SHIFT : step.key ? MK_CONTROL : 0;
        Mouse(WM_MOUSEMOVE, step.x, step.y, held);
        Mouse(WM_LBUTTONDOWN, step.x, step.y, MK_LBUTTON | held);
        Mouse(WM_LBUTTONUP, step.x, step.y, held);
        if (step.key)
            SetKeyStateForTests(step.key, FALSE);
        EXPECT_EQ(Selected(), step.selected) << "at " << step.x << ", " << step.y;
    }
    events.clear();
    Click(52, 250);
    Click(51, 250);
    EXPECT_THAT(Told(kNotifyDoubleClick, kNotifyDoubleClick), ElementsAre(Event{kNotifyDoubleClick, 8, -1}));
}

TEST_F(Albums, ShiftWithAKeyWidensTheSelection) {
    // Three lines, the last with items 8 to 10 only. The selection is stretched from item 1, which
    // the click sets.
    Fill(11);
    Click(150, 50);
    SetKeyStateForTests(VK_SHIFT, TRUE);
    Key(VK_RIGHT);
    // The extra parentheses keep the commas inside the braces from splitting the macro's
    // arguments.
    EXPECT_EQ(Selected(), (std::vector{1, 2}));
    // From item 2 down to item 6. The range runs in reading order, so it takes in 3 and 4, which a
    // rectangle would leave out.
    Key(VK_DOWN);
    EXPECT_EQ(Selected(), (std::vector{1, 2, 3, 4, 5, 6}));
    Key(VK_END); // always a rectangle
    EXPECT_EQ(Selected(), (std::vector{1, 2, 5, 6, 9, 10}));
    SetKeyStateForTests(VK_SHIFT, FALSE);
}

TEST_F(Albums, OneMessageSelectsEveryItemOrNone) {
    Fill(3);
    const ItemState all = {kEveryItem, 1}, none = {kEveryItem, 0}, second = {1, 1};
    Send(album, kAlbumSelect, 0, &all);
    EXPECT_THAT(Selected(), ElementsAre(0, 1, 2));
    Send(album, kAlbumSelect, 0, &none);
    EXPECT_THAT(Selected(), ElementsAre());

    // When only one item may be selected, asking for all of them selects none, and item 1,
    // selected just before, is lost as well.
    Send(album, kAlbumSetSingle, 1);
    Send(album, kAlbumSelect, 0, &second);
    Send(album, kAlbumSelect, 0, &all);
    EXPECT_EQ(int(Send(album, kAlbumGetSelected)), -1);
    EXPECT_EQ(int(Send(album, kAlbumGetCurrent)), -1);
}

TEST_F(Albums, TheMarqueeSelectsAndScrolls) {
    Fill(10'001); // the last line has one item
    Key(VK_TAB);
    POINT end = {0, -249'800};
    Send(album, kAlbumSetOffset, 0, &end);
    SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    ASSERT_EQ(Offset().y, -249'800);
    // From the free place at the lower right up to the line above.
    Press(380, 280);
    Drag(250, 150);
    EXPECT_EQ(Selected(), (std::vector{9998, 9999}));
    Drag(150, 150);
    EXPECT_EQ(Selected(), (std::vector{9997, 9998, 9999}));
    // Pulled back to no width, it still touches column 3, and the items it has left are deselected
    // again.
    Drag(380, 150);
    EXPECT_EQ(Selected(), (std::vector{9999}));
    // Above the table it goes on by itself.
    Drag(380, -150);
    // No more mouse moves are sent; the scrolling has to go on while messages are handled.
    HandleMessagesUntil([&] { return Offset().y >= -249'300; });
    EXPECT_GT(Offset().y, -249'400);
    const std::vector<int32_t> selected = Selected();
    EXPECT_GE(selected.size(), 7u);
    for (size_t i = 0; i < selected.size(); i++)
        EXPECT_EQ(selected[i] % 4, 3);
    // Letting go keeps what the marquee selected, and the mouse must be free afterwards.
    Release(380, -150);
    EXPECT_EQ(Selected(), selected);
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(Albums, AMarqueeThatIsGivenUpSelectsNothing) {
    Fill(6);
    Click(50, 50);
    Press(380, 180);
    Drag(150, 50);
    EXPECT_THAT(Selected(), ElementsAre(1, 2, 3, 5));
    // The items change while the marquee is open, so what it remembers of the earlier selection
    // has to change with them.
    Send(album, kAlbumRemove, 4);
    // Losing the capture gives the marquee up and brings back the selection from before it, item
    // 0. The release that follows must not alter this.
    Zel0SetGValue(kSlotCapture, nullptr);
    EXPECT_THAT(Selected(), ElementsAre(0));
    Release(150, 50);
    EXPECT_THAT(Selected(), ElementsAre(0));
}

TEST_F(Albums, DragsTellWhereTheyGo) {
    Fill(1000);
    events.clear();
    Press(150, 50);
    // The offer names the item, 1. The start gives the point of the press, not the one the mouse
    // has reached.
    Drag(152, 51);
    EXPECT_THAT(Told(kNotifyDragStart, kNotifyDragEnd),
                ElementsAre(Event{kNotifyDragOffer, 1, 50}, Event{kNotifyDragStart, 150, 50}));
    // The first move after the start is told as a motion, later ones as going further. The release
    // at a new point tells of that move before the end.
    Drag(160, 60);
    Drag(180, 90);
    Release(180, 91);
    EXPECT_THAT(Told(kNotifyDragStart, kNotifyDragEnd),
                ElementsAre(Event{kNotifyDragMotion, 160, 60}, Event{kNotifyDragFurther, 180, 90},
                            Event{kNotifyDragFurther, 180, 91}, Event{kNotifyDragEnd, 180, 91}));
    // Somebody else takes the mouse.
    Press(250, 50);
    Drag(280, 90);
    // Clears the start of this drag, so that only the loss of the mouse is seen. That end has no
    // point, hence -1, -1.
    events.clear();
    Zel0SetGValue(kSlotCapture, Find("v_scrl"));
    EXPECT_THAT(Told(kNotifyDragStart, kNotifyDragEnd), ElementsAre(Event{kNotifyDragEnd, -1, -1}));
}

TEST_F(Albums, ItemsKeepTheirSelectionWhenOthersComeAndGo) {
    Fill(10);
    const int32_t seven = 7;
    ItemState select = {7, 1};
    Send(album, kAlbumSelect, 0, &select);
    Send(album, kAlbumSetCurrent, 0, &seven);
    events.clear();
    // The new item goes in before the current one, which moves from 7 to 8. This is told as a
    // change: 7 off, then 8 on.
    Send(album, kAlbumInsert, 5, 99);
    EXPECT_THAT(Told(kNotifyCurrentItem, kNotifyCurrentItem),
                ElementsAre(Event{kNotifyCurrentItem, 7, 0}, Event{kNotifyCurrentItem, 8, 1}));
    EXPECT_EQ(Selected(), std::vector{8});
    // The items after the first move back by one: the selected one is 7 again, and the value 99 is
    // found at 4.
    Send(album, kAlbumRemove, 0);
    EXPECT_EQ(Selected(), std::vector{7});
    EXPECT_EQ(Send(album, kAlbumGetValue, 4), 99);
    // Ten items are left, so 10 would be the last place to insert at; 11 is refused.
    EXPECT_FALSE(Send(album, kAlbumInsert, 11, 0));
    Send(album, kAlbumClear);
    EXPECT_EQ(ShownItems(), 0);
    EXPECT_EQ(Send(album, kAlbumGetCurrent), -1);
}

TEST_F(Albums, HandlersMayChangeTheItemsThatTheyHearOf) {
    Fill(40);
    // Static, because a handler is a plain function pointer and its lambda can capture nothing.
    static ZelObject changed;
    changed = album;
    Send(album, kElementSetHandler,
         static_cast<ControlHandler>([](ZelObject, uint32_t code, intptr_t param, intptr_t) {
             const auto* state = reinterpret_cast<const ItemState*>(param);
             // Acts only on items that come into sight, and removes those with an odd value from
             // within the notification about them.
             if (code == kNotifyItemShown && state->on && Send(changed, kAlbumGetValue, state->index) % 2)
                 Send(changed, kAlbumRemove, state->index);
             if (code == kNotifyItemPressed)
                 Send(changed, kAlbumClear);
             return intptr_t{0};
         }));
    POINT offset = {0, -300};
    Send(album, kAlbumSetOffset, 0, &offset);
    // A removal pulls later items up into sight, and these are told of in turn; the repeated moves
    // let that come to rest.
    for (int i = 0; i < 20; i++)
        SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    EXPECT_EQ(ShownItems(), 12);
    for (int i = 12; i < 24; i++) {
        EXPECT_TRUE(Send(album, kAlbumGetElement, i));
        // Items 0 to 11 were shown before this handler was set and keep their odd values. From 12
        // on only even ones remain: item 13 has 14, item 23 has 34.
        EXPECT_EQ(Send(album, kAlbumGetValue, i), 2 * i - 12);
    }
    // The press empties the album in the middle of the click, so the release finds no items.
    Click(50, 50);
    EXPECT_EQ(Send(album, kAlbumCount), 0);
}

// The cost of a scroll step, of a selection and of a marquee depends on what is seen.
TEST_F(Albums, TwoMillionItemsAreAsFastAsTwoHundred) {
    for (int i = 0; i < 2'000'000; i++)
        Send(album, kAlbumInsert, -1, i);
    // Two million is the most an album takes; one more is refused.
    EXPECT_FALSE(Send(album, kAlbumInsert, -1, 0));
    Open(420, 300);
    EXPECT_EQ(ShownItems(), 12);
    const std::clock_t start = std::clock();
    for (int i = 1; i <= 200; i++) {
        // The last step reaches -48'000'000, within the 500'000 lines of 100 that the items fill.
        POINT offset = {0, -i * 240'000};
        Send(album, kAlbumSetOffset, 0, &offset);
        SendMessageW(window, WM_MOUSEMOVE, 0, 0);
        Click(50, 50);
        // Each click replaces the selection made far above it, which is out of sight by then.
        EXPECT_EQ(Send(album, kAlbumSelectedCount), 1);
    }
    EXPECT_LT(std::clock() - start,
              30 * CLOCKS_PER_SEC); // of the processor; a walk over all items takes minutes
    EXPECT_EQ(Offset().y, -48'000'000);
}

TEST_F(Albums, WhatTheOwnerShowsOfAnItemIsDrawnAtOnce) {
    // The album outlives its old root through the fixture's reference, and goes under a new one
    // once the table has its new template.
    root.Reset();
    ZelObject item = Add(nullptr, kClassContainer, {kSizeFixed, 100}, {kSizeFixed, 100});
    ZelObject stack = Add(item, kClassOverlayCell, {kSizeWeighted, 1}, {kSizeWeighted, 1});
    ZelObject sign = Add(stack, kClassView, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "sign");
    Send(sign, kElementSetPart, 0, LookOf({PlainCanvas(0xFE6720)}).Get());
    Send(sign, kElementSetVisible, 0);
    Send(table, kTableSetTemplate, 0, item);
    root = NewRoot();
    Send(album, kElementMove, root, kLastChild);
    Fill(100);
    Send(album, kElementSetHandler,
         static_cast<ControlHandler>([](ZelObject owner, uint32_t code, intptr_t param, intptr_t) {
             const auto* state = reinterpret_cast<const ItemState*>(param);
             // The sign exists once in each shown item, so it is looked up below the element of
             // the item that the record names.
             if (code == kNotifyItemSelected)
                 Send(Send(Send(owner, kAlbumGetElement, state->index), kContainerFind, 1, "sign"),
                      kElementSetVisible, state->on);
             return intptr_t{0};
         }));
    Click(150, 50);
    // The point is the middle of item 1, where the sign covers the whole cell once it is visible.
    HandleMessagesUntil([&] { return PictureOf(window).At(150, 50) == 0xFE6720u; });
    EXPECT_EQ(PictureOf(window).At(150, 50), 0xFE6720u);
}

namespace {

// Too large for 32 bits, so an answer cut short on its way would not compare equal.
constexpr intptr_t kHostAnswer = 6'000'000'000;

// What a host's own part of an album is to hear, and what came with it.
struct {
    // Holds the message to wait for, and after it has come also its parameters. All host parts
    // share it, so one message is watched at a time.
    Message message;
    Word a, b;
} heard;

template <uint32_t id, uint32_t parent>
struct HostPart : ZelClass<HostPart<id, parent>, id, parent> {
    // Answers the awaited message itself, without the base, so the real table or bar does not act
    // on it. Everything else goes to the base as usual.
    Word Handle(const Call& call) {
        if (call.message != heard.message)
            return call.Base();
        heard = {call.message, call.a, call.b};
        return kHostAnswer;
    }
};

} // namespace

TEST_F(Albums, HandOnWhatTheyAreGiven) {
    using HostTable = HostPart<Tag("htab"), kClassTable>;
    using HostBar = HostPart<Tag("hbar"), kClassScrollBar>;
    HostTable::Register(0);
    HostBar::Register(0);
    // The fixture's own parts have these names already; the album must turn to the ones added now.
    Add(album, HostTable::kId, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "table");
    Add(album, HostBar::kId, {kSizeFixed, 20}, {kSizeWeighted, 1}, "v_scrl");
    Send(album, kAlbumSetVerticalBar, ScrollPolicy::kAlways);
    Send(album, kAlbumSetHasMargins, 1);
    int32_t index = 0;
    const POINT point = {};
    const RECT margins = {1, 2, 3, 4};
    ScrollInfo info;
    const struct {
        // An answer of 1 is the album's own, the others are the part's passed through. Where
        // handsOnB is false, the second parameter need not arrive as it was sent.
        Message sent, heard;
        Word a, b, answer;
        bool handsOnB = true;
    } cases[] = {
        {kAlbumRemove, kTableRemove, 7, 3, 1},
        {kAlbumSetHorizontal, kTableSetHorizontal, 7, 3, kHostAnswer},
        {kAlbumSetHorizontal, kContainerSetHorizontal, 7, 3, kHostAnswer, false},
        {kAlbumHitTest, kTableHitTest, Word(&index), Word(&point), kHostAnswer, false},
        {kAlbumSetMargins, kTableSetMargins, 0, Word(&margins), 1},
        {kAlbumGetScrollInfo, kScrollGetInfo, 0, Word(&info), kHostAnswer},
    };
    for (const auto& c : cases) {
        // No case sends -1 first, so a message that does not arrive fails the comparison below.
        heard = {c.heard, -1, -1};
        EXPECT_EQ(Send(album, c.sent, c.a, c.b), c.answer) << c.sent.code;
        EXPECT_EQ(heard.a, c.a) << c.sent.code;
        if (c.handsOnB) {
            EXPECT_EQ(heard.b, c.b) << c.sent.code;
        }
    }
    // The record is global and would otherwise keep addresses of this test's variables.
    heard = {};
}

TEST_F(Albums, HitWhatKnowsNoParentWhileItIsThere) {
    Guest::Register(0);
    Fill(10);
    ObjectRef guest = ObjectRef::New(Tag("gues"));
    // The guest becomes a child of the table without being one of its items. As the last child it
    // is hit before item 0, which lies at the same point.
    Send(table, kContainerInsert, guest, kLastChild);
    const POINT point = {50, 50};
    for (const int32_t kind : {0, kHitMove, kHitPress, kHitRelease})
        EXPECT_EQ(Send(table, kElementHitTest, kind, &point), guest.Get()) << kind;
    Send(
        album, kElementSetHandler,
        [](ZelObject owner, uint32_t code, intptr_t, intptr_t user) -> intptr_t {
            // Takes the guest out while the hit test is still asking about it. The test's own
            // reference keeps the object alive, but the answer must be null.
            if (code == kNotifyItemHit)
                Send(FindBelow(owner, "table"), kContainerRemove, 0, reinterpret_cast<ZelObject>(user));
            return 0;
        },
        guest);
    EXPECT_FALSE(Send(table, kElementHitTest, kHitPress, &point));
}

// What an album is asked by the mouse, and whether the pane around it goes too.
class AskedAlbums : public Albums, public testing::WithParamInterface<std::tuple<uint32_t, bool>> {};

TEST_P(AskedAlbums, MayBeRemovedMeanwhile) {
    const auto [code, hasPane] = GetParam();
    ZelObject pane = Add(root, kClassContainer, {kSizeWeighted, 1}, {kSizeWeighted, 1});
    Send(album, kElementMove, pane, kLastChild);
    // The handler gets the address of this record, so it has to last until the click is over.
    Removal removal = {code, hasPane ? pane : album.Get()};
    Send(album, kElementSetHandler, Removal::Remove, Word(&removal));
    Fill(10);
    // Gives up the fixture's reference, which would keep the album alive through its removal.
    // Filling needs the album and so comes before.
    album.Reset();
    Click(50, 50);
    EXPECT_FALSE(Find("album"));
}

// Four runs: each of the two notifications, with the album removed alone and together with its
// pane.
INSTANTIATE_TEST_SUITE_P(Albums, AskedAlbums,
                         testing::Combine(testing::Values(kNotifyItemHit, kNotifyDragOffer),
                                          testing::Bool()));
