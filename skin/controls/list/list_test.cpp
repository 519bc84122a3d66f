// Lists and tabs.
#include "platform/system/clock.h"
#include "skin/controls/test_controls.h"

#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::pair<uint32_t, int>> told;

intptr_t TellNumbers(ZelObject, uint32_t code, intptr_t param, intptr_t) {
    if (code == kNotifyClick || code == kNotifyPressEnded || code == kNotifyDoubleClick ||
        code == kNotifyItemChosen || code == kNotifyItemPassed)
        told.emplace_back(code, static_cast<int>(param));
    return 0;
}

// 100 wide with a scroll bar at the right, rows of 20.
class Lists : public ControlTest {
protected:
    // The tests find the parts by name: "tabl" holds the rows and "scrl" is the scroll bar. A
    // height of 50 shows two and a half rows of 20, which the row counts in the tests rest on.
    Lists() {
        root = NewRoot();
        list = Add(root, kClassList, {kSizeFixed, 120}, {kSizeFixed, 50}, "list");
        Send(list, kContainerSetHorizontal, 1);
        ZelObject table = Add(list, kClassContainer, {kSizeWeighted, 1}, {kSizeWeighted, 1}, "tabl");
        // Each cell is the pattern of one kind of row: kind 0 is 20 high, kind 1 is 30.
        for (int height : {20, 30}) {
            ZelObject cell = Add(table, kClassCell, {kSizeWeighted, 1}, {kSizeFixed, height});
            Send(cell, kElementSetPart, 0, LookOf({PlainCanvas(0xFFFFFF), TextCanvas(u"", 0, 12)}).Get());
            Send(cell, kElementSetPart, 2, LookOf({PlainCanvas(0x3D6FA5)}).Get());
        }
        ZelObject bar = Add(list, kClassScrollBar, {kSizeFixed, 20}, {kSizeWeighted, 1}, "scrl");
        for (const char* name : {"pageul", "thumb", "pagedr"})
            Add(bar, kClassButton, {kSizeFixed, 20}, {kSizeWeighted, 1}, name);
        Send(list, kElementSetHandler, TellNumbers);
        told.clear();
    }
    // Moving the second cell to no parent leaves a single kind of row. It comes before kLoaded, so
    // the list loads with one pattern only.
    void Load(bool isUniform = true) {
        if (isUniform)
            Send(Send(Find("tabl"), kContainerGetChild, 1), kElementMove, nullptr);
        Send(list, kLoaded);
    }
    void Fill(int count) {
        for (int i = 0; i < count; i++)
            Send(list, kListAdd, 0, std::u16string(1, static_cast<char16_t>('a' + i)).c_str());
    }
    std::string Texts() {
        std::string all;
        for (int i = 0; i < Send(list, kListCount); i++) {
            ItemRequest request = {i, 10};
            char text[10] = {};
            Send(list, kListGetTextA, &request, text);
            all += std::string(all.empty() ? "" : " ") + text;
        }
        return all;
    }
    std::vector<int32_t> Selected() {
        std::vector<int32_t> indices(20);
        indices.resize(static_cast<size_t>(std::max(0, Send(list, kListGetAllSelected, 20, indices.data()))));
        return indices;
    }
    int Rows() { return Send(Find("tabl"), kContainerChildCount); }
    int Top() { return Send(list, kListGetTop); }

    ZelObject list;
};

} // namespace

TEST_F(Lists, KeepTheirOrder) {
    Load();
    // Each case adds b, a, c, a2 and then bb, to show that a later item also goes to its place.
    // The last case doesn't sort, and the checks after the loop work on its five items.
    const struct {
        uint32_t style;
        const char* order;
        const char* withOneMore;
    } cases[] = {{kListSorted, "a a2 b c", "a a2 b bb c"},
                 {kListSorted | kListDescending, "c b a2 a", "c bb b a2 a"},
                 {0, "b a c a2", "b a c a2 bb"}};
    for (const auto& each : cases) {
        Send(list, kListClear);
        Send(list, kListSetStyle, each.style);
        for (const char* text : {"b", "a", "c", "a2"})
            Send(list, kListAddA, 0, text);
        EXPECT_EQ(Texts(), each.order);
        Send(list, kListAddA, 0, "bb");
        EXPECT_EQ(Texts(), each.withOneMore);
    }
    // The search from 2 passes a2 at 3, since only the whole text counts, and wraps round to a at
    // 1.
    EXPECT_EQ(Send(list, kListFindA, 2, "a"), 1);
    EXPECT_EQ(Send(list, kListInsertA, 1, "x"), 6);
    EXPECT_EQ(Send(list, kListRemoveTextA, 0, "x"), 5);
    EXPECT_EQ(Send(list, kListRemoveTextA, 0, "x"), -1);
    EXPECT_EQ(Send(list, kListAddA, 0, nullptr), -1);
    // Item 3 is a2 and the buffer is said to hold 2 units, so only a and the closing zero fit.
    ItemRequest request = {3, 2};
    char text[10] = {};
    EXPECT_EQ(Send(list, kListGetTextA, &request, text), 2);
    EXPECT_STREQ(text, "a");
}

TEST_F(Lists, MakeRowsForWhatIsInSight) {
    Load();
    Fill(10);
    Open(200, 200);
    EXPECT_EQ(Rows(), 3); // the last one cut off
    ScrollInfo info;
    Send(Find("scrl"), kScrollGetInfo, 0, &info);
    EXPECT_EQ(info.page, 2);
    EXPECT_EQ(info.maximum, 10);
    // With ten items and two whole rows the last top is 10 - 2 = 8, so 4 is taken as it is and 100
    // becomes 8. The first row must then read e and i.
    for (int wanted : {4, 100}) {
        Send(list, kListSetTop, wanted);
        SendMessageW(window, WM_MOUSEMOVE, 0, 0);
        EXPECT_EQ(Top(), std::min(wanted, 8));
        char16_t text[10] = {};
        Send(Send(Find("tabl"), kContainerGetChild, 0), kTextGet, 10, text);
        EXPECT_EQ(text[0], 'a' + Top());
        EXPECT_TRUE(Send(Find("scrl"), kElementIsVisible));
    }
    Send(list, kListClear);
    SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    EXPECT_EQ(Rows(), 0);
    EXPECT_FALSE(Send(Find("scrl"), kElementIsVisible));
}

TEST_F(Lists, KeepTheirItemsWithoutATable) {
    Load();
    Fill(10);
    Send(Find("tabl"), kElementMove, nullptr);
    Open(200, 200);
    EXPECT_EQ(Send(list, kListCount), 10);
}

TEST_F(Lists, RowsOfSeveralKindsHaveTheirOwnHeight) {
    Load(false);
    for (int i = 0; i < 6; i++)
        Send(list, kListAddKindA, i % 2, "text"); // 20, 30, 20, 30 ...
    EXPECT_EQ(Send(list, kListKindCount), 2);
    Open(200, 200);
    EXPECT_EQ(Rows(), 3);
    // Items 4 and 5 are 20 and 30 high and fill the 50, so 10 is cut to 4. Page Up from 4 looks
    // for the top that ends with 4: items 3 and 4 fill the 50 again, which gives 3.
    Send(list, kListSetTop, 10);
    SendMessageW(window, WM_MOUSEMOVE, 0, 0);
    EXPECT_EQ(Top(), 4);
    Click(10, 10);
    Key(VK_PRIOR);
    EXPECT_EQ(Top(), 3);
    Key(VK_HOME);
    EXPECT_EQ(Top(), 0);
}

TEST_F(Lists, SelectByMouseAndKeys) {
    Load();
    Fill(10);
    Open(200, 200);
    // y 30 lies in the second row, item 1. The notices of a click carry no index, so both
    // parameters are 0; those from keys carry the caret.
    Click(50, 30);
    EXPECT_EQ(Send(list, kListGetSelected), 1);
    EXPECT_THAT(told, ElementsAre(std::pair(kNotifyClick, 0), std::pair(kNotifyItemChosen, 0)));
    told.clear();
    // Each key starts where the one before ended. A page is two whole rows, so Page Down steps by
    // one, from 1 to 2, and Page Up from 9 goes to 8, the top that ends with 9.
    const std::pair<int, int> keys[] = {{VK_DOWN, 2}, {VK_UP, 1},    {VK_NEXT, 2},
                                        {VK_END, 9},  {VK_PRIOR, 8}, {VK_HOME, 0}};
    for (const auto& [key, expected] : keys) {
        Key(key);
        EXPECT_EQ(Send(list, kListGetSelected), expected) << key;
        EXPECT_EQ(Send(Zel0GetGValue(kSlotFocus), kCellIsSelected), 1);
    }
    EXPECT_EQ(told.size(), 6u);
    // The selection follows the pointer while the button is down.
    Press(50, 30);
    Drag(50, 10);
    Release(50, 10);
    EXPECT_EQ(Send(list, kListGetSelected), 0);
}

TEST_F(Lists, SeveralItemsAreSelectedInTwoWays) {
    Load();
    Fill(10);
    // 200 high shows all ten rows, so y / 20 is the index: 50 is item 2, 110 item 5 and 70 item 3.
    Send(list, kElementSetSpec, 0, std::array{SIZE{120, 200}}.data());
    Send(list, kListSetStyle, kListExtends);
    Open(200, 200);
    Click(50, 50);
    SetKeyStateForTests(VK_SHIFT, TRUE);
    Mouse(WM_LBUTTONDOWN, 50, 110, MK_LBUTTON | MK_SHIFT);
    Mouse(WM_LBUTTONUP, 50, 110, MK_SHIFT);
    SetKeyStateForTests(VK_SHIFT, FALSE);
    EXPECT_THAT(Selected(), ElementsAre(2, 3, 4, 5));
    SetKeyStateForTests(VK_CONTROL, TRUE);
    Mouse(WM_LBUTTONDOWN, 50, 70, MK_LBUTTON | MK_CONTROL);
    Mouse(WM_LBUTTONUP, 50, 70, MK_CONTROL);
    SetKeyStateForTests(VK_CONTROL, FALSE);
    EXPECT_THAT(Selected(), ElementsAre(2, 4, 5));

    // The change of style clears the selection. Clicks turn on 0 and 4, Down carries the caret to
    // 5 without turning it, and Space turns it on. The last click turns 0 off again.
    Send(list, kListSetStyle, kListToggles);
    EXPECT_THAT(Selected(), IsEmpty());
    Click(50, 10);
    Click(50, 90);
    Key(VK_DOWN);
    Key(VK_SPACE);
    EXPECT_THAT(Selected(), ElementsAre(0, 4, 5));
    Click(50, 10);
    EXPECT_THAT(Selected(), ElementsAre(4, 5));
}

TEST_F(Lists, TheWheelGoesLineByLine) {
    Load();
    Fill(20);
    Open(200, 200);
    Click(50, 10);
    // One notch down. The first line moves at once and the others as messages are handled; the
    // last check shows that top did not run past 3.
    SendMessageW(window, WM_MOUSEWHEEL, static_cast<WPARAM>(-120) << 16, 0);
    EXPECT_EQ(Top(), 1);
    HandleMessagesUntil([&] { return Top() >= 3; });
    EXPECT_EQ(Top(), 3);
}

TEST_F(Lists, DropDownListsFollowThePointer) {
    Load();
    Fill(20);
    Send(list, kListSetDropDown, 1);
    EXPECT_EQ(Send(list, kListPrepareDropDown, 100), 100);
    EXPECT_EQ(Rows(), 5);
    Send(list, kElementSetSpec, 0, std::array{SIZE{120, 100}}.data());
    Open(200, 200);
    told.clear();
    // Moving from 30 to 32 stays in the same row, so item 1 is told once. The click tells just the
    // choice, with its index, and no kNotifyClick.
    Mouse(WM_MOUSEMOVE, 50, 30);
    Mouse(WM_MOUSEMOVE, 50, 32);
    Mouse(WM_MOUSEMOVE, 50, 50);
    Click(50, 50);
    EXPECT_THAT(told, ElementsAre(std::pair(kNotifyItemPassed, 1), std::pair(kNotifyItemPassed, 2),
                                  std::pair(kNotifyItemChosen, 2)));
    EXPECT_EQ(Send(list, kListGetFirstSelected), 2);
    told.clear();
    Zel0SetGValue(kSlotFocus, list);
    // Page Down goes from 2 to 2 + 5 - 1 = 6 and Down to 7. Five rows that end with 7 start at 3.
    // Return tells the choice, Escape only the end of the press.
    for (int key : {VK_NEXT, VK_DOWN, VK_RETURN, VK_ESCAPE})
        Key(key);
    EXPECT_EQ(Top(), 3);
    EXPECT_THAT(told, ElementsAre(std::pair(kNotifyItemPassed, 6), std::pair(kNotifyItemPassed, 7),
                                  std::pair(kNotifyItemChosen, 7), std::pair(kNotifyPressEnded, 0)));
}

// ---- Tabs

namespace {

std::vector<std::string> changes;
bool refuses;

intptr_t TellTabs(ZelObject, uint32_t code, intptr_t param, intptr_t) {
    if (code == kNotifyTabVote && refuses)
        reinterpret_cast<TabVote*>(param)->allow = 0;
    if (code == kNotifyTabSelected || code == kNotifyTabShown) {
        // names holds two texts one after the other, each closed by a zero. The second begins at
        // strlen + 1, so two and one become "two<one", the new tab first.
        const char* first = reinterpret_cast<const NameChange*>(param)->names;
        changes.push_back(std::string(first) + "<" + (first + strlen(first) + 1));
    }
    return 0;
}

class Tabs : public ControlTest {
protected:
    Tabs() {
        root = NewRoot();
        ZelObject strip = Add(root, kClassFocusStrip, {kSizeWeighted, 1}, {kSizeFixed, 20});
        Send(strip, kContainerSetHorizontal, 1);
        Send(strip, kElementSetTakesFocus, 1);
        for (const char* name : {"one", "two", "three"}) {
            ZelObject tab = Add(strip, kClassTabItem, {kSizeFixed, 50}, {kSizeFixed, 20}, name);
            const std::string page = std::string(name) + "_page";
            Add(root, kClassContainer, {kSizeFixed, 50}, {kSizeFixed, 20}, page.c_str());
            // The pages include a name that no element here bears and an empty entry, both of
            // which the tab must pass over to reach its own page. The shared link "group" makes
            // the three tabs exclude each other.
            Send(tab, kTabSetPages, 0, ("nobody,," + page).c_str());
            Send(tab, kTabSetLink, 0, "group");
        }
        Send(Find("one"), kElementSetHandler, TellTabs);
        // Cleared before the first selection, or a refusal left by an earlier test could stop it.
        refuses = false;
        Send(Find("one"), kTabSelect, 1);
        changes.clear();
    }
    std::string Shown() {
        std::string all;
        for (const char* name : {"one", "two", "three"})
            if (Send(Find((std::string(name) + "_page").c_str()), kElementIsVisible))
                all += name;
        return all;
    }
};

} // namespace

TEST_F(Tabs, ShowOnePageAtATime) {
    Open(200, 100);
    EXPECT_EQ(Shown(), "one");
    Click(60, 10);
    EXPECT_EQ(Shown(), "two");
    EXPECT_THAT(changes, ElementsAre("two<one", "two<one"));
    Key(VK_RIGHT);
    EXPECT_EQ(Shown(), "three");
    refuses = true;
    Click(10, 10);
    EXPECT_EQ(Shown(), "three");
    refuses = false;
    // Taking out the selected tab selects "one". The page of the tab taken out is a child of root
    // and stays visible, so once "two" is turned off it is the only page left.
    Send(Find("three"), kElementMove, nullptr);
    EXPECT_TRUE(Send(Find("one"), kTabIsSelected));
    Click(60, 10);
    Send(Find("two"), kTabSelect, 0);
    EXPECT_EQ(Shown(), "three"); // nobody's now
}

TEST_F(Tabs, FadeFromPageToPage) {
    Send(Find("one"), kTabSetAnimation, 1);
    Send(Find("one"), kTabSetAnimationTime, 60);
    Open(200, 100);
    const int32_t before = Send(root, kContainerChildCount);
    Click(60, 10);
    EXPECT_EQ(Send(root, kContainerChildCount), before + 2);
    HandleMessagesUntil([&] { return Send(root, kContainerChildCount) == before; });
    EXPECT_EQ(Send(root, kContainerChildCount), before);
    EXPECT_EQ(Shown(), "two");
}

TEST_F(Lists, TheCaretStaysWithItsItem) {
    Load();
    Fill(4);
    Send(list, kListSetStyle, kListExtends | kListHasScrollBar);
    Open(200, 200);
    Click(20, 30);
    const auto caret = [&] { return Send(list, kListGetCaret, 1); };
    ASSERT_EQ(caret(), 1);
    Send(list, kListInsertA, 0, "x");
    EXPECT_EQ(caret(), 2);
    Send(list, kListRemove, 0);
    EXPECT_EQ(caret(), 1);
    // Removes 3, 2 and then 1, the caret's own item. The caret falls back to 0, the last item
    // left, and to -1 once the list is empty.
    for (int left : {2, 1, 0})
        Send(list, kListRemove, left + 1);
    EXPECT_EQ(caret(), 0);
    Send(list, kListRemove, 0);
    EXPECT_EQ(caret(), -1);
}

TEST_F(Lists, AnotherWindowChoosesNothing) {
    Load();
    Fill(4);
    Open(200, 200);
    Click(20, 10);
    told.clear();
    // The click has ended its press before, so a notice from the rows about the window change
    // finds isPressed cleared and chooses nothing.
    SendMessageW(window, WM_ACTIVATE, WA_INACTIVE, 0);
    EXPECT_THAT(told, IsEmpty());
}
