// The simple controls, by mouse and by keys.
#include "platform/drawing/shapes.h"
#include "platform/system/clock.h"
#include "platform/windows/timers.h"
#include "skin/controls/test_controls.h"

#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Each control is 100 by 20, so with one below the other y 10 falls on the first and y 30 on the
// second.
constexpr Measure kWide{kSizeFixed, 100}, kLow{kSizeFixed, 20};

class Controls : public ControlTest {
protected:
    Controls() { root = NewRoot(); }
    // One below the other, 20 pixels high.
    ZelObject AddControl(uint32_t type, const char* name, ZelObject parent = nullptr) {
        ZelObject control = Add(parent ? parent : root, type, kWide, kLow, name);
        if (!parent)
            Send(control, kElementSetHandler, Tell);
        return control;
    }
};

// The colour of a face, by its number.
uint32_t ColorOf(int face) {
    // Face 0 is 0x101010 and face 5 is 0x606060: the added one keeps face 0 from being plain
    // black.
    return 0x101010u * static_cast<uint32_t>(face + 1);
}

void GiveFace(ZelObject control, int face) {
    // The look is a temporary that ends with this statement; a control built on Faces holds what
    // Zel0CopyObject gives it instead.
    Send(control, kElementSetPart, face, LookOf({PlainCanvas(ColorOf(face))}).Get());
}

} // namespace

TEST_F(Controls, ButtonsClickWhereTheyWerePressed) {
    AddControl(kClassButton, "b");
    AddControl(kClassButton, "c");
    Open(200, 100);
    Click(10, 10);
    // Reading the codes empties the record: each expectation here lists what came since the one
    // before.
    EXPECT_THAT(Codes("b"), ElementsAre(kNotifyPress, kNotifyCaptureLost, kNotifyClick));
    Press(10, 10);
    // Leaves b for c, so the release ends the press of b without a click.
    Drag(10, 30);
    Release(10, 30);
    EXPECT_THAT(Codes("b"), ElementsAre(kNotifyPress, kNotifyCaptureLost, kNotifyPressEnded));
    Press(10, 10);
    // A zero wParam says that the window is being deactivated, which must end the press like a
    // release elsewhere, though no button went up.
    SendMessageW(window, WM_ACTIVATE, 0, 0);
    EXPECT_THAT(Codes("b"), ElementsAre(kNotifyPress, kNotifyCaptureLost, kNotifyPressEnded));
    Send(Find("b"), kElementSetEnabled, 0);
    Click(10, 10);
    EXPECT_THAT(Codes("b"), IsEmpty());
}

// A button repeats while space is held and clicks when it goes up; a check box clicks as space
// goes down. Return clicks either of them once.
TEST_F(Controls, KeysClickButtonsAndTurnBoxes) {
    for (uint32_t type : {kClassButton, kClassCheckBox}) {
        const bool isButton = type == kClassButton;
        ZelObject control = AddControl(type, "x");
        if (!window)
            Open(200, 100);
        Zel0SetGValue(kSlotFocus, control);
        Told().clear();
        KeyDown(VK_SPACE);
        KeyHeld(VK_SPACE);
        EXPECT_THAT(Codes("x"), testing::Contains(isButton ? kNotifyKeyRepeated : kNotifyClick));
        KeyUp(VK_SPACE);
        // The codes were read before the key went up, so a check box, which had clicked by then,
        // must add no second click here.
        EXPECT_EQ(std::ranges::count(Codes("x"), kNotifyClick), isButton);
        EXPECT_EQ(Send(control, kCheckBoxGet), !isButton);
        Key(VK_RETURN);
        EXPECT_EQ(std::ranges::count(Codes("x"), kNotifyClick), 1);
        EXPECT_EQ(Send(control, kCheckBoxGet), 0);
        // Space that went down elsewhere.
        KeyUp(VK_SPACE);
        EXPECT_THAT(Codes("x"), IsEmpty());
        // Takes the control out of the tree, so that "x" means the new one in the next round.
        Send(control, kElementMove, nullptr);
    }
}

TEST_F(Controls, FacesFollowTheStateAndStandInForEachOther) {
    // What shows: at rest, under the mouse, pressed, pressed and the mouse elsewhere, disabled.
    const struct {
        uint32_t type;
        // The faces that get a picture, then those whose pictures are seen at the five moments. A
        // button with pictures 0 and 1 shows 1 when pressed, as face 2 is empty, and 0 once the
        // pointer has left.
        std::vector<int> faces;
        std::vector<int> shown;
    } cases[] = {
        {kClassButton, {0}, {0, 0, 0, 0, 0}},
        {kClassButton, {0, 1}, {0, 1, 1, 0, 0}},
        {kClassButton, {0, 1, 2, 4, 5}, {0, 1, 2, 5, 4}},
        {kClassCheckBox, {0, 1, 3, 4, 5}, {0, 1, 1, 0, 3}},
        {kClassRadioButton, {0, 1, 2, 5}, {0, 1, 2, 0, 5}},
        {kClassView, {0, 1}, {0, 0, 0, 0, 1}},
    };
    for (const auto& each : cases) {
        root = NewRoot();
        ZelObject control = AddControl(each.type, "x");
        for (int face : each.faces)
            GiveFace(control, face);
        Open(200, 100);
        auto shown = [&] {
            HandleMessages();
            return PictureOf(window).At(50, 10);
        };
        std::vector<uint32_t> seen = {shown()};
        Mouse(WM_MOUSEMOVE, 50, 10);
        seen.push_back(shown());
        Press(50, 10);
        seen.push_back(shown());
        Drag(50, 60);
        seen.push_back(shown());
        Release(50, 60);
        Send(control, kElementSetEnabled, 0);
        // Whatever window message comes next brings the change to the screen.
        SendMessageW(window, WM_MOUSEMOVE, 0, 0);
        seen.push_back(shown());
        std::vector<uint32_t> expected;
        for (int face : each.shown)
            expected.push_back(ColorOf(face));
        EXPECT_EQ(seen, expected) << each.type << " with " << each.faces.size();
        DestroyWindow(window);
    }
}

TEST_F(Controls, OnlyTheControlUnderTheMouseIsDrawnAgain) {
    for (const char* name : {"a", "b", "c"}) {
        ZelObject button = AddControl(kClassButton, name);
        GiveFace(button, 0);
        GiveFace(button, 1);
    }
    Open(200, 100);
    constexpr uint32_t kMark = 0xFF00FF;
    const HDC context = GetDC(window);
    const RECT all = {0, 0, 200, 100};
    const HBRUSH brush = CreateSolidBrush(RGB(255, 0, 255));
    // Painted over without the skin's knowledge: what keeps this colour afterwards was not drawn
    // again.
    FillRect(context, &all, brush);
    ReleaseDC(window, context);
    DeleteObject(brush);
    Mouse(WM_MOUSEMOVE, 50, 30);
    const Picture picture = PictureOf(window);
    // The hovered button covers 100 * 20 = 2000 pixels with face 1; the other 18000 keep the mark,
    // the two resting buttons among them.
    EXPECT_EQ(picture.Count(ColorOf(1)), 100 * 20);
    EXPECT_EQ(picture.Count(kMark), 200 * 100 - 100 * 20);
}

TEST_F(Controls, HandlersMayCloseTheWindow) {
    for (uint32_t type : {kClassButton, kClassCheckBox, kClassRadioButton, kClassCell})
        for (uint32_t code : {kNotifyPress, kNotifyCaptureLost, kNotifyClick}) {
            root = NewRoot();
            // The handler is a plain function without captures, so it gets the code through a
            // static and the window through its user value.
            static uint32_t closesAt;
            closesAt = code;
            ZelObject control = AddControl(type, "x");
            Open(200, 100);
            Send(control, kElementSetHandler,
                 static_cast<ControlHandler>([](ZelObject, uint32_t told, intptr_t, intptr_t user) {
                     if (told == closesAt)
                         DestroyWindow(reinterpret_cast<HWND>(user));
                     return intptr_t{0};
                 }),
                 Word(window));
            // The test lets go of the tree, so its own reference does not keep it alive when the
            // window closes in the middle of the click.
            root.Reset();
            Click(50, 10);
            EXPECT_FALSE(IsWindow(window));
        }
}

TEST_F(Controls, RadioGroupsKeepOneChosen) {
    ZelObject group = Add(root, kClassRadioGroup, kWide, {kSizeFixed, 80}, "group");
    for (const char* name : {"one", "two", "three", "four"})
        AddControl(kClassRadioButton, name, group);
    Send(Find("three"), kElementSetVisible, 0);
    // Static because the handler captures nothing, and cleared because it outlives a single run of
    // the test.
    static std::vector<std::string> chosen;
    chosen.clear();
    Send(group, kElementSetHandler,
         static_cast<ControlHandler>([](ZelObject, uint32_t code, intptr_t param, intptr_t) {
             if (code == kNotifyRadioChosen)
                 chosen.push_back(reinterpret_cast<const NameChange*>(param)->names);
             return intptr_t{0};
         }));
    // The handler is in place by now, yet "one", chosen from the start, does not turn up in the
    // list below: the first choice is not told.
    Send(group, kLoaded);
    Open(200, 100);
    auto current = [&] {
        char name[32] = {};
        Send(group, kRadioGroupGet, 0, name);
        return std::string(name);
    };
    EXPECT_EQ(current(), "one");
    Click(50, 30);
    EXPECT_EQ(current(), "two");
    Click(50, 30); // again
    Key(VK_DOWN);  // over the hidden one
    EXPECT_EQ(current(), "four");
    Key(VK_RIGHT);
    Key(VK_LEFT);
    // The second click on "two" tells nothing, nor does Right at the last button, which does not
    // wrap round; Left goes from "four" over "three" to "two".
    EXPECT_THAT(chosen, ElementsAre("two", "four", "two"));
    // Names match without regard to case; an unknown one is refused and leaves the choice alone.
    EXPECT_TRUE(Send(group, kRadioGroupSet, 0, "FOUR"));
    EXPECT_FALSE(Send(group, kRadioGroupSet, 0, "five"));
    EXPECT_EQ(current(), "four");
    // A choice set by message is not told, so the list still has the three entries from mouse and
    // keys.
    EXPECT_EQ(chosen.size(), 3u);
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), Find("four"));
    int checked = 0;
    for (const char* name : {"one", "two", "three", "four"})
        checked += Send(Find(name), kRadioGet);
    EXPECT_EQ(checked, 1);
    Send(Find("four"), kRadioSet, 0);
    EXPECT_EQ(current(), "");
}

TEST_F(Controls, CellsTellDoubleClicks) {
    AddControl(kClassCell, "x");
    Open(200, 100);
    Click(90, 10);
    EXPECT_THAT(Codes("x"), ElementsAre(kNotifyEntered, kNotifyPress, kNotifyCaptureLost, kNotifyClick));
    // Two pixels off still counts as the same place: the second click tells a double click instead
    // of a press and a click.
    Click(92, 10);
    EXPECT_THAT(Codes("x"), ElementsAre(kNotifyDoubleClick, kNotifyCaptureLost));
    // A third click starts afresh rather than making another double click with the second.
    Click(92, 10);
    EXPECT_THAT(Codes("x"), ElementsAre(kNotifyPress, kNotifyCaptureLost, kNotifyClick));
    EXPECT_TRUE(Send(Find("x"), kCellIsSelected));
}

// ---- Scroll bars

namespace {

class ScrollBars : public Controls {
protected:
    // 20 wide and 140 high: arrows of 20, a thumb of 20, and 80 to go.
    ScrollBars() {
        bar = Add(root, kClassScrollBar, {kSizeFixed, 20}, {kSizeFixed, 140}, "bar");
        const struct {
            const char* name;
            uint32_t type;
            int mode, length;
        } parts[] = {{"polarul", kClassButton, kSizeFixed, 20},
                     {"pageul", kClassButton, kSizeWeighted, 1},
                     {"thumb", kClassThumb, kSizeFixed, 20},
                     {"pagedr", kClassButton, kSizeWeighted, 1},
                     {"polardr", kClassButton, kSizeFixed, 20}};
        // Added from top to bottom; the two weighted areas share the 80 pixels that the arrows and
        // the thumb leave.
        for (const auto& part : parts)
            Add(bar, part.type, {kSizeFixed, 20}, {part.mode, part.length}, part.name);
        Send(bar, kElementSetHandler, Tell);
        Send(bar, kLoaded);
    }
    int Position() { return Send(bar, kScrollGetPosition); }
    int ThumbTop() {
        POINT at = {};
        Send(Find("thumb"), kGetPosition, 0, &at);
        // Counted from the end of the upper arrow: 0 is the top and 80 the bottom, so position 50
        // of 100 puts the thumb at 40.
        return at.y - 20;
    }
    // Sets the clock, a tick at a time, and lets the skin's timer look at it.
    void TickTimers(int ticks) {
        for (int i = 0; i < ticks; i++) {
            // The clock moves before the timer message is handed on, so that whatever handles it
            // finds the new time.
            SetTickCountForTests(now += 17);
            MSG message;
            // Waits until a timer message comes, so some timer must be running in this thread or
            // the test hangs.
            GetMessageW(&message, nullptr, WM_TIMER, WM_TIMER);
            DispatchMessageW(&message);
            HandleMessages();
        }
    }
    uint64_t now = GetTickCount64();
    ZelObject bar;
};

} // namespace

TEST_F(ScrollBars, KeepTheirPositionWithinTheRange) {
    for (const auto& [wanted, got] : {std::pair{150, 100}, {-3, 0}, {50, 50}}) {
        Send(bar, kScrollSetPosition, wanted);
        EXPECT_EQ(Position(), got);
    }
    // The new maximum and page leave no room to scroll, so the position falls from 50 to 0.
    ScrollInfo info = {sizeof(info), kScrollMaximum | kScrollPage, 0, 20, 0, 30, 0, 0};
    Send(bar, kScrollSetInfo, 0, &info);
    EXPECT_EQ(Position(), 0);
}

TEST_F(ScrollBars, MoveByArrowsAreasAndThumb) {
    Open(200, 200);
    Send(bar, kScrollSetPosition, 50);
    HandleMessages();
    SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    EXPECT_EQ(ThumbTop(), 40);
    Told().clear();
    Click(10, 130); // the arrow down
    EXPECT_EQ(Position(), 51);
    EXPECT_THAT(Codes("bar"), ElementsAre(kNotifyScrolled, kNotifyScrollEnded));
    // y 30 lies between the end of the arrow at 20 and the top of the thumb near 60; such a click
    // takes five steps, from 51 to 46.
    Click(10, 30); // above the thumb
    EXPECT_EQ(Position(), 46);
    Send(bar, kScrollSetPageClickSteps, 0);
    Click(10, 118); // near the end: goes there
    EXPECT_GE(Position(), 95);

    Send(bar, kScrollSetPosition, 50);
    SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    Told().clear();
    Press(10, 70);
    // At position 50 the thumb spans y 60 to 80. Eight of the 80 pixels it can travel are 10 of
    // 100 positions, so 50 becomes 60.
    Drag(10, 78);
    EXPECT_EQ(Position(), 60);
    Drag(100, 78); // too far away
    EXPECT_EQ(Position(), 50);
    Drag(15, 500); // far below
    EXPECT_EQ(Position(), 50);
    // 70 pixels below the press would be 87 positions more; the end of the range stops it at 100.
    Drag(15, 140);
    EXPECT_EQ(Position(), 100);
    EXPECT_EQ(ThumbTop(), 80);
    Release(15, 140);
    // Four moves give three drag codes: the one far below left the position at 50, where it
    // already was.
    EXPECT_THAT(Codes("bar"), ElementsAre(kNotifyDragStart, kNotifyDrag, kNotifyDrag, kNotifyDrag,
                                          kNotifyScrollEnded, kNotifyDragEnd));

    Told().clear();
    Press(15, 110);
    Drag(15, 70);
    EXPECT_LT(Position(), 70);
    Zel0SetGValue(kSlotCapture, nullptr); // the drag is given up
    EXPECT_EQ(Position(), 100);
    EXPECT_EQ(ThumbTop(), 80);
    Drag(15, 70);
    Release(15, 70);
    EXPECT_EQ(Position(), 100);
    // The second drag code is the return to 100; the move after the capture was lost tells
    // nothing.
    EXPECT_THAT(Codes("bar"),
                ElementsAre(kNotifyDragStart, kNotifyDrag, kNotifyDrag, kNotifyScrollEnded, kNotifyDragEnd));
}

TEST_F(ScrollBars, MayBeRemovedWhileTheirPartsAreHeld) {
    Open(200, 200);
    Removal removal = {kNotifyScrollEnded, bar};
    Send(bar, kElementSetHandler, Removal::Remove, Word(&removal));
    // Keeps the thumb past the end of the bar, so that the last check can ask whether it was left
    // with a handler.
    const ObjectRef thumb = ObjectRef::Keep(Find("thumb"));
    Click(10, 130); // the arrow down
    EXPECT_FALSE(Find("bar"));
    EXPECT_FALSE(Send(thumb, kElementGetHandler));
}

TEST_F(ScrollBars, RepeatWhileAnArrowIsHeld) {
    Send(bar, kScrollSetRepeatDelay, 6);
    Open(200, 200);
    SetTimer(window, 1, 16, nullptr); // so that there is a tick to wait for when the skin wants none
    Press(10, 130);
    EXPECT_EQ(Position(), 1);
    TickTimers(20);
    const int repeated = Position();
    EXPECT_GE(repeated, 3);
    Drag(100, 130); // pauses
    const int paused = Position();
    TickTimers(10);
    EXPECT_EQ(Position(), paused);
    // Coming back over the arrow goes on repeating without a new press.
    Drag(10, 130);
    TickTimers(10);
    EXPECT_GT(Position(), paused);
    Release(10, 130);
    const int ended = Position();
    TickTimers(10);
    EXPECT_EQ(Position(), ended);
}

// ---- Scroll panes

TEST_F(Controls, PanesShowTheBarsThatTheyNeed) {
    ZelObject pane = Add(root, kClassScrollPane, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "pane");
    ZelObject row = Add(pane, kClassContainer, {kSizeWeighted, 1}, {kSizeWeighted, 1});
    Send(row, kContainerSetHorizontal, 1);
    ZelObject frame = Add(row, kClassContainer, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "frame");
    Send(frame, kContainerSetBackgroundMode, kBackgroundBehindChildren);
    ZelObject content = Add(frame, kClassElement, {kSizeFixed, 150}, {kSizeFixed, 150}, "content");
    for (const char* name : {"vertscrl", "horiscrl"}) {
        const bool isVertical = name[0] == 'v';
        const Measure thick = {kSizeFixed, 20}, whole = {kSizeWeighted, 1};
        ZelObject bar = Add(isVertical ? row : pane, kClassScrollBar, isVertical ? thick : whole,
                            isVertical ? whole : thick, name);
        Add(bar, kClassButton, whole, whole, "thumb");
    }
    Send(pane, kLoaded);
    const auto bars = [&] {
        SendMessageW(window, WM_MOUSEMOVE, 0, 0);
        return std::pair(Send(Find("horiscrl"), kElementIsVisible),
                         Send(Find("vertscrl"), kElementIsVisible));
    };
    Open(200, 200);
    EXPECT_EQ(bars(), std::pair(false, false));
    const struct {
        SIZE content;
        std::pair<bool, bool> bars;
        // How far the content can go: its size less what the bars leave of 200. For 190 by 300 the
        // upright bar leaves a width of 180, too little for 190, so the other bar comes too and
        // leaves a height of 180: 10 and 120.
        POINT furthest;
    } cases[] = {{{150, 300}, {false, true}, {0, 100}},
                 {{300, 150}, {true, false}, {100, 0}},
                 {{190, 300}, {true, true}, {10, 120}}, // the one bar makes the other one needed
                 {{150, 150}, {false, false}, {0, 0}}};
    for (const auto& each : cases) {
        Send(content, kElementSetSpec, 0, &each.content);
        EXPECT_EQ(bars(), each.bars) << each.content.cx << " x " << each.content.cy;
        POINT wanted = {1000, 1000};
        // The pane cuts the wished point down to the furthest one and writes it back.
        Send(pane, kPaneScrollWithBars, 0, &wanted);
        EXPECT_EQ(std::pair(wanted.x, wanted.y), std::pair(each.furthest.x, each.furthest.y));
        bars();
        POINT at = {};
        Send(content, kGetPosition, 0, &at);
        EXPECT_EQ(std::pair(-at.x, -at.y), std::pair(each.furthest.x, each.furthest.y));
        EXPECT_EQ(Send(Find("vertscrl"), kScrollGetPosition), each.furthest.y);
    }
}

// ---- Small objects

TEST_F(Controls, AliasesStandForOtherElements) {
    ZelObject inner = Add(root, kClassContainer, kWide, kLow, "inner");
    ZelObject target = AddControl(kClassButton, "target", inner);
    ObjectRef alias = ObjectRef::New(kClassAlias);
    Send(alias, kNodeSetName, 0, "other");
    Send(alias, kAliasSetTarget, 0, "Target");
    Send(alias, kNodeMove, root, kLastChild);
    EXPECT_EQ(static_cast<ZelObject>(Send(root, kNodeFindTarget, 1, "other")), target);
    EXPECT_FALSE(Send(ObjectRef::Take(Zel0CopyObject(alias)), kNodeGetParent));
    // With no such element to be found, the alias itself is the answer.
    Send(alias, kAliasSetTarget, 0, "nobody");
    EXPECT_EQ(static_cast<ZelObject>(Send(root, kNodeFindTarget, 1, "other")), alias);
}

TEST_F(Controls, PathsAndObjectListsAreCopiedWhenTheyChange) {
    ObjectRef path = ObjectRef::New(kClassPathValue);
    Send(path, kPathSetA, 0, "/pictures");
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(path));
    Send(copy, kPathSet, 0, u"/other");
    char text[MAX_PATH];
    Send(path, kPathGetA, 0, text);
    EXPECT_STREQ(text, "/pictures");
    char16_t wide[MAX_PATH];
    Send(copy, kPathGet, 0, wide);
    EXPECT_EQ(std::u16string(wide), u"/other");

    ObjectRef list = ObjectRef::New(kClassObjectList);
    EXPECT_EQ(Send(list, kObjectsPrepend, 0, path), 1);
    // The list holds one object, so place 5 is out of range. Nothing is added, as the 3 after the
    // append shows.
    EXPECT_EQ(Send(list, kObjectsInsert, 5, copy), -1);
    EXPECT_EQ(Send(list, kObjectsInsert, 0, copy), 0);
    EXPECT_EQ(Send(list, kObjectsAppend, 0, copy), 3);
    // The list is copy, path, copy here; one removal takes out the first match alone, which leaves
    // path in front.
    Send(list, kObjectsRemove, 0, copy);
    EXPECT_EQ(static_cast<ZelObject>(Send(list, kObjectsFirst)), path);
    // One count is the test's own and one belongs to the entry left in the list.
    EXPECT_EQ(Zel0RetainCount(copy), 2);
    list.Reset();
    EXPECT_EQ(Zel0RetainCount(copy), 1);
}
