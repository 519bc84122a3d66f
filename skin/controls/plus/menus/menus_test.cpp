/*
 * Drives the menus of a real window with queued mouse and key messages and checks what opens, what
 * is hot and what is notified. The fixture loads Menus.vui, gives Tell to the elements of interest
 * and opens the window; the tests then read the notifications through Told and Codes. Most menu
 * tests end in ExpectClosed, which also catches a capture or a surface left behind. The last two
 * tests call the text and placement functions directly and need no window.
 */
#include "skin/controls/plus/menus/menu_calls.h"

#include "skin/controls/plus/menus/entry_texts.h"
#include "skin/controls/plus/menus/menu_placement.h"
#include "skin/controls/plus/plus.h"
#include "skin/controls/test_controls.h"

using testing::ElementsAre;

namespace {

using Names = std::vector<std::string>;

constexpr uint32_t kHoverColor = 0x464646, kPanelColor = 0x292929, kEdgeColor = 0x858585;
// Tests send these timer numbers in WM_TIMER themselves, to end a delay at a chosen moment instead
// of waiting for it.
constexpr uintptr_t kOpenTimer = 101, kCloseTimer = 102;

std::string NameOf(ZelObject element) {
    char name[32] = {};
    Send(element, kElementGetName, sizeof(name), name);
    return name;
}

// Says yes to every code from kNotifyMenuPressed to kNotifyMenuDropped, so it relies on the drag
// codes lying in one range.
intptr_t AcceptDrags(ZelObject, uint32_t code, intptr_t, intptr_t) {
    return code >= kNotifyMenuPressed && code <= kNotifyMenuDropped ? kMenuAccept : 0;
}

class MenuTest : public ControlTest {
protected:
    MenuTest() {
        Zel0InitCommonET();
        const ObjectRef resources = ObjectRef::New(kClassResourceSet);
        Send(resources, kResourcesAddFolder, 0, MENU_LAYOUTS);
        const ObjectRef file = ObjectRef::Take(Send(resources, kResourcesOpenLayout, 0, u"Menus.vui"));
        root = ObjectRef::Take(Zel0CopyObject(Send(file, kFileGetRoot)));
        for (const char* name : {"new", "hidden", "line", "pond", "peak", "save", "tips", "button"})
            Send(Get(name), kElementSetHandler, Tell);
        Open(600, 300);
        Mouse(WM_MOUSEMOVE, 10, 200);
        // The focus starts on the button, so that a test can see it return there after a menu
        // closes.
        Zel0SetGValue(kSlotFocus, Get("button"));
    }
    ~MenuTest() override {
        // The window goes before the tree it shows, and both go before the library is shut down. A
        // test may have destroyed the window already; the second call then just fails.
        DestroyWindow(window);
        root.Reset();
        Zel0UninitCommonET();
    }

    ZelObject Get(const char* name) {
        // Names inside the menus are looked up through the bar; the bar itself and elements
        // outside it come from Find.
        const ZelObject found = Send(Find("bar"), kMenuFind, 1, name);
        return found ? found : Find(name);
    }
    Names OpenLists() {
        Names open;
        // The order is fixed, from the bar outwards, so tests can compare with ElementsAre. The
        // bar counts as a list: a size of 1 means that it is active with no menu down.
        for (const char* name : {"bar", "file_menu", "recent_menu", "view_menu"})
            if (Send(Get(name), kMenuIsOpen))
                open.push_back(name);
        return open;
    }
    std::string Hot(const char* list = "bar") { return NameOf(Send(Get(list), kMenuGetDeepestEntry)); }
    Names Entries(const char* list) {
        Names names;
        ForEachChild(Get(list), [&](ZelObject entry, int) {
            names.push_back(IsSeparator(entry) ? "-" : NameOf(entry));
        });
        return names;
    }

    // `down`: from the middle.
    void MouseAt(ZelObject element, UINT message, WPARAM held = 0, int down = 0) {
        // The bounds are read anew for each message, as the one before may have moved or opened
        // something.
        const RECT bounds = ScreenBoundsOf(element);
        QueueMouseForTests(message, (bounds.left + bounds.right) / 2, (bounds.top + bounds.bottom) / 2 + down,
                           held);
        HandleMessages();
    }
    void Hover(const char* name) { MouseAt(Get(name), WM_MOUSEMOVE); }
    void PressOn(const char* name) {
        Hover(name);
        MouseAt(Get(name), WM_LBUTTONDOWN, MK_LBUTTON);
    }
    void ClickOn(const char* name) {
        PressOn(name);
        MouseAt(Get(name), WM_LBUTTONUP);
    }
    void Type(std::initializer_list<int> keys) {
        for (const int key : keys)
            TypeWith(0, key);
    }
    void TypeWith(int modifier, int key) {
        // The modifier goes down first and comes up last, and each change is handled before the
        // next is queued. A modifier of 0 is skipped, which is how Type sends plain keys.
        for (const auto& [each, isDown] :
             {std::pair{modifier, true}, {key, true}, {key, false}, {modifier, false}}) {
            if (each)
                QueueKeyForTests(each, isDown, 0);
            HandleMessages();
        }
    }
    void OpenContextMenu(const char* name) {
        const MenuPopupRequest request = {200, 100, SurfaceOf(root), 0};
        ASSERT_TRUE(Send(Get(name), kMenuOpenContext, 0, &request));
        // A second request is refused while the first menu is open.
        EXPECT_FALSE(Send(Get(name), kMenuOpenContext, 0, &request));
    }
    void ExpectClosed() {
        EXPECT_THAT(OpenLists(), testing::IsEmpty());
        EXPECT_EQ(GetCapture(), nullptr);
        // The one surface left is the test's own window, so this holds only while that window
        // exists.
        EXPECT_EQ(Zel0SMGetSurCount(), 1);
    }
};

TEST_F(MenuTest, ClicksOpenAndChooseAndTheKeyboardComesBack) {
    Send(Get("bar"), kMenuSetStatusText, 0, Get("status"));
    ClickOn("file");
    EXPECT_THAT(OpenLists(), ElementsAre("bar", "file_menu"));
    // Neither of these notifies anything, and the menu has to stay open for the steps below.
    for (const char* name : {"save", "line"})
        ClickOn(name);
    EXPECT_THAT(Told(), testing::IsEmpty());

    Hover("new");
    const Picture picture = PictureOf(Send(Get("file_menu"), kElementGetWindow));
    // Insets of 4 above and below, three entries of 28 and two separators of 9 make 110. The entry
    // "hidden" adds nothing.
    EXPECT_EQ(picture.height, 4 + 3 * 28 + 2 * 9 + 4);
    EXPECT_EQ(picture.At(0, 0), kEdgeColor);
    // "new" spans 4 to 32, so 18 is its middle. A separator follows up to 41, and 55 is the middle
    // of "recent", which must not be lit.
    EXPECT_EQ(picture.At(10, 18), kHoverColor);
    EXPECT_EQ(picture.At(10, 55), kPanelColor);
    char help[32] = {};
    Send(Get("status"), kTextGetA, sizeof(help), help);
    EXPECT_STREQ(help, "Begins again");

    ClickOn("new");
    EXPECT_THAT(Codes("new"), ElementsAre(kNotifyMenuCommand));
    ExpectClosed();
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), Get("button"));
    EXPECT_EQ(GetFocus(), window);
}

TEST_F(MenuTest, ThePointerOpensSubmenusAfterTheirDelayAndTitlesAtOnce) {
    ClickOn("file");
    Hover("recent");
    ASSERT_TRUE(HandleMessagesUntil([&] { return OpenLists().size() == 3; }));
    EXPECT_EQ(PictureOf(Send(Get("recent_menu"), kElementGetWindow)).At(0, 0), kEdgeColor);

    // It stays when the pointer has come back in time.
    Hover("new");
    Hover("recent");
    // The close timer fires with the pointer back on "recent", so all three lists stay. The
    // message goes to the window with the capture, which the open menus hold.
    SendMessageW(GetCapture(), WM_TIMER, kCloseTimer, 0);
    EXPECT_EQ(OpenLists().size(), 3u);
    Hover("new");
    ASSERT_TRUE(HandleMessagesUntil([&] { return OpenLists().size() == 2; }));
    Hover("recent");
    Hover("save");
    // The pointer has moved on to "save" before the open timer fires, so no submenu may open.
    SendMessageW(GetCapture(), WM_TIMER, kOpenTimer, 0);
    EXPECT_EQ(OpenLists().size(), 2u);

    Hover("view");
    // There is no wait here: with a menu open, another title swaps menus at once, and a click on
    // the title of the open one closes everything.
    EXPECT_THAT(OpenLists(), ElementsAre("bar", "view_menu"));
    ClickOn("view");
    ExpectClosed();
}

TEST_F(MenuTest, AClickElsewhereClosesThemAndArrives) {
    ClickOn("file");
    ClickOn("button");
    ExpectClosed();
    EXPECT_THAT(Codes("button"), testing::Contains(kNotifyClick));
}

TEST_F(MenuTest, TheyCloseForAnotherWindowAndWithTheirOwn) {
    const ObjectRef otherRoot = NewRoot();
    ClickOn("file");
    const HWND other = OpenWindow(otherRoot, 50, 50);
    EXPECT_THAT(OpenLists(), testing::IsEmpty());
    // Closing the menus must not take the activation back from the new window.
    EXPECT_EQ(GetActiveWindow(), other);
    DestroyWindow(other);
    ExpectClosed();

    ClickOn("file");
    DestroyWindow(window);
    EXPECT_THAT(OpenLists(), testing::IsEmpty());
    // The popup's surface has to go along with the window that owns it, so none is left.
    EXPECT_EQ(Zel0SMGetSurCount(), 0);
}

TEST_F(MenuTest, ABarWithNothingOpenIsAtRestWhenThePointerLeavesIt) {
    ClickOn("file");
    Type({VK_ESCAPE});
    // Escape closes the menu but leaves the bar active. Hovering then only moves the hot title,
    // and leaving the bar ends it.
    EXPECT_THAT(OpenLists(), ElementsAre("bar"));
    Hover("view");
    EXPECT_EQ(Hot(), "view");
    Hover("button");
    ExpectClosed();
}

TEST_F(MenuTest, KeysLeadThroughTheMenus) {
    // Each row is a key, the number of open lists after it and the deepest hot entry. The steps
    // build on each other, so a row can't be moved alone. Arrows wrap at both ends and pass over
    // "hidden" and the separators. P alternates between "pond" and "peak", Return opens a submenu
    // as Right does, and Right on an entry without a submenu goes on to the next title's menu. S
    // changes nothing, and Escape goes back one level.
    const struct {
        int key;
        size_t open;
        const char* hot;
    } kSteps[] = {{VK_MENU, 1, "file"},  {VK_LEFT, 1, "view"}, {VK_RIGHT, 1, "file"},  {VK_DOWN, 2, "new"},
                  {VK_UP, 2, "save"},    {VK_DOWN, 2, "new"},  {VK_DOWN, 2, "recent"}, {VK_RIGHT, 3, "pond"},
                  {'P', 3, "peak"},      {'P', 3, "pond"},     {VK_LEFT, 2, "recent"}, {VK_RETURN, 3, "pond"},
                  {VK_RIGHT, 2, "tips"}, {VK_LEFT, 2, "new"},  {'S', 2, "new"},        {VK_ESCAPE, 1, "file"},
                  {'V', 2, "tips"},      {VK_MENU, 0, ""},     {VK_MENU, 1, "file"},   {VK_ESCAPE, 0, ""}};
    for (const auto& step : kSteps) {
        SCOPED_TRACE(&step - kSteps);
        Type({step.key});
        ASSERT_EQ(OpenLists().size(), step.open);
        ASSERT_EQ(Hot(), step.hot);
    }
    // The whole tour opens and closes menus but chooses nothing.
    EXPECT_THAT(Told(), testing::IsEmpty());

    TypeWith(VK_MENU, 'F');
    // R has to open the submenu at once, with "pond" hot; otherwise Return would open it instead
    // of choosing.
    Type({'R', VK_RETURN});
    EXPECT_THAT(Told(), ElementsAre(std::pair{"pond", kNotifyMenuCommand}));
    ExpectClosed();
    // Alt with a letter that no title has, and Alt pressed while Ctrl is down, must both leave the
    // bar at rest.
    TypeWith(VK_MENU, 'X');
    TypeWith(VK_CONTROL, VK_MENU);
    ExpectClosed();
    // Alt was for the mouse.
    QueueKeyForTests(VK_MENU, true, 0);
    QueueMouseForTests(WM_LBUTTONDOWN, 390, 290, MK_LBUTTON);
    QueueMouseForTests(WM_LBUTTONUP, 390, 290, 0);
    QueueKeyForTests(VK_MENU, false, 0);
    HandleMessages();
    ExpectClosed();
}

TEST_F(MenuTest, AcceleratorsChooseWhatIsVisibleAndEnabled) {
    Type({'N'});
    // Alt is held around Ctrl+N, so the modifiers do not match and nothing may be chosen, just as
    // with the plain N before.
    QueueKeyForTests(VK_MENU, true, 0);
    TypeWith(VK_CONTROL, 'N');
    QueueKeyForTests(VK_MENU, false, 0);
    for (const int key : {'N', 'H', 'S', 'K', 'T'})
        TypeWith(VK_CONTROL, key);
    // Of the five keys only N, K and T are heard; H and S stay silent. "peak" is reached though
    // its submenu is closed, and "tips" reports its check mark instead of a command.
    EXPECT_THAT(Told(),
                ElementsAre(std::pair{"new", kNotifyMenuCommand}, std::pair{"peak", kNotifyMenuCommand},
                            std::pair{"tips", kNotifyMenuChecked}));
    EXPECT_FALSE(Send(Get("tips"), kEntryIsChecked));
    EXPECT_FALSE(Send(Get("new"), kEntrySetChecked, 1));
}

TEST_F(MenuTest, AcceleratorsWorkWhileMenusAreOpen) {
    // The first round has the file menu open, the second only the bar.
    for (const bool isLeft : {false, true}) {
        ClickOn("file");
        if (isLeft)
            Type({VK_ESCAPE}); // the bar stays open
        TypeWith(VK_CONTROL, 'K');
        ExpectClosed();
    }
    Send(Get("peak"), kEntrySetAccelerator, VK_F1, 0);
    ClickOn("file");
    Type({VK_F1});
    ExpectClosed();
    // Two commands come from the rounds of the loop and the third from F1, which needs no
    // modifier.
    EXPECT_THAT(Codes("peak"), ElementsAre(kNotifyMenuCommand, kNotifyMenuCommand, kNotifyMenuCommand));
}

TEST_F(MenuTest, ListsFollowTheirEntries) {
    const int32_t width = SizeOf(Get("bar")).cx;
    Send(Get("view"), kElementSetVisible, 0);
    // The bar is laid out again later, not within the call that hides the title, hence the wait.
    ASSERT_TRUE(HandleMessagesUntil([&] { return SizeOf(Get("bar")).cx < width; }));
    ClickOn("file");
    const SIZE before = SizeOf(Get("file_menu"));
    Type({VK_MENU});
    Send(Get("hidden"), kElementSetVisible, 1);
    Send(Get("new"), kEntrySetText, 0, u"A text that is a good deal longer\tF2");
    ClickOn("file");
    // "hidden" now shows and adds one entry of 28; the longer text widens the list.
    EXPECT_EQ(SizeOf(Get("file_menu")).cy, before.cy + 28);
    EXPECT_GT(SizeOf(Get("file_menu")).cx, before.cx);

    char16_t text[7];
    char keys[kLongestAcceleratorText + 1];
    // Seven characters hold six of the text and the closing zero.
    EXPECT_EQ(Send(Get("new"), kEntryGetText, std::size(text), text), 6);
    // The part after the tab is only what is shown: the text says F2, while N stays the key that
    // works.
    EXPECT_EQ(Send(Get("new"), kEntryGetAccelerator, 0, keys), 'N');
    EXPECT_STREQ(keys, "F2");
}

TEST_F(MenuTest, AListThatWasLaidOutWhileDisabledWorksAgain) {
    const ZelObject bar = Get("bar");
    Send(bar, kElementSetEnabled, 0);
    Send(bar, kMenuRebuild);
    Send(bar, kMenuLayOut);
    // The entry counts as disabled through its list, and a layout made in this state must not
    // outlast it.
    EXPECT_FALSE(Send(Get("file"), kElementIsEnabled));
    Send(bar, kElementSetEnabled, 1);
    HandleMessages();
    ClickOn("file");
    EXPECT_THAT(OpenLists(), ElementsAre("bar", "file_menu"));
}

TEST_F(MenuTest, ATallContextMenuScrollsAndIsWholeAfterwards) {
    const ZelObject list = Get("view_menu");
    for (int i = 0; i < 100; i++)
        Send(ObjectRef::Take(Zel0CopyObject(Get("tips"))), kElementMove, list, kLastChild);
    // The list had one entry, so the hundredth copy is child 100.
    const ZelObject last = Send(list, kContainerGetChild, 100);
    OpenContextMenu("view_menu");
    Release(500, 200); // of the click that opened it
    ASSERT_TRUE(Send(list, kMenuIsScrolling));

    Type({VK_UP});
    EXPECT_EQ(HotEntryOf(list), last);
    // Up starts from the end and scrolls the last entry into view. It ends flush with the list,
    // because the list's height was summed from the last entries.
    EXPECT_EQ(ScreenBoundsOf(last).bottom, ScreenBoundsOf(list).bottom);
    Type({VK_DOWN});
    EXPECT_TRUE(IsShown(Get("tips")) && IsShown(Send(list, kContainerGetChild, 0)));

    // The list now stands in the scroller's frame, whose children are the up button, the list and
    // the down button.
    const ZelObject down = Send(Send(list, kElementGetParent), kContainerGetChild, 2);
    MouseAt(down, WM_LBUTTONDOWN, MK_LBUTTON);
    // The press itself hides one entry; the third goes only through the timer's repeats.
    EXPECT_FALSE(IsShown(Send(list, kContainerGetChild, 0)));
    ASSERT_TRUE(HandleMessagesUntil([&] { return !IsShown(Send(list, kContainerGetChild, 2)); }));
    MouseAt(down, WM_LBUTTONUP);
    Type({VK_ESCAPE});
    ExpectClosed();
    // Closing has to bring back every entry that was scrolled out, and the insets that the frame
    // had taken over.
    ForEachChild(list, [](ZelObject entry, int) { EXPECT_TRUE(IsShown(entry)); });
    EXPECT_EQ(InsetsOf(list).top, 4);
}

TEST_F(MenuTest, EntriesAreDraggedWhereTheListAllowsIt) {
    Send(Get("file_menu"), kElementSetHandler, AcceptDrags);
    OpenContextMenu("file_menu");
    const auto drag = [&](const char* entry, const char* target, int down) {
        PressOn(entry);
        MouseAt(Get(target), WM_MOUSEMOVE, MK_LBUTTON, down);
        MouseAt(Get(target), WM_LBUTTONUP, 0, down);
    };
    // Moving 8 down is already a drag, even though it ends on the same entry, so the order stays
    // and no command comes. The move of 3 at the end is still a click.
    drag("new", "new", 8);
    EXPECT_THAT(Entries("file_menu"), ElementsAre("new", "hidden", "-", "recent", "-", "save"));
    drag("recent", "save", 8);
    // Taking "recent" away would leave two separators side by side, so one of them goes as well.
    EXPECT_THAT(Entries("file_menu"), ElementsAre("new", "hidden", "-", "save", "recent"));
    // Above the middle of the target the entry lands before it, below the middle after it.
    drag("new", "recent", -8);
    EXPECT_THAT(Entries("file_menu"), ElementsAre("hidden", "-", "save", "new", "recent"));
    EXPECT_THAT(Told(), testing::IsEmpty());
    drag("new", "new", 3); // a click
    EXPECT_THAT(Codes("new"), ElementsAre(kNotifyMenuCommand));
    ExpectClosed();
}

TEST_F(MenuTest, ACallbackHearsTheDragThatOpenedTheMenu) {
    // It is static because a lambda that captures nothing is needed for a plain callback, and
    // cleared because it outlives a run of the test.
    static std::vector<uint32_t> codes;
    codes.clear();
    const ControlHandler callback = [](ZelObject, uint32_t code, intptr_t, intptr_t) {
        codes.push_back(code);
        return intptr_t{0};
    };
    const MenuContextRecord context = {0, callback, 0, nullptr};
    const MenuPopupRequest request = {200, 100, SurfaceOf(root), 0};
    ASSERT_TRUE(Send(Get("view_menu"), kMenuOpenWithCallback, &context, &request));
    Hover("tips");
    Release(10, 200);
    EXPECT_THAT(codes, ElementsAre(kNotifyMenuDragged, kNotifyMenuEntered, kNotifyMenuDropped));
    ExpectClosed();
}

TEST_F(MenuTest, StatesWithoutAnImageShowTheirFallback) {
    // Each pair is a state and the one to use in its place; the pair of -1 ends the table.
    static constexpr StateFallback kTable[] = {{0, 0}, {1, 0}, {6, 1}, {-1, -1}};
    const ObjectRef images = ObjectRef::New(kClassStateImages), look = LookOf({PlainCanvas(0)});
    const auto own = [&](int state) -> ZelObject { return Send(images, kStateImagesGet, state); };
    const auto shown = [&](int state) -> ZelObject { return Send(images, kStateImagesGetShown, state); };
    Send(images, kStateImagesSetFallbacks, 0, kTable);
    Send(images, kStateImagesSetState, 6);
    for (const int state : {0, 1})
        Send(images, kStateImagesSet, state, look);
    EXPECT_EQ(shown(6), own(1));
    // Both states were given the same look, yet only one is active: each keeps its own copy, and
    // just the one being shown runs.
    EXPECT_TRUE(Send(own(1), kLookIsActive) && !Send(own(0), kLookIsActive));
    Send(images, kStateImagesSet, 1, nullptr);
    // The fallbacks chain: 6 leads to 1, which is now empty, and from there to 0.
    EXPECT_EQ(shown(6), own(0));
    // State 7 is not in the table, so nothing is shown and the look of 0 comes to rest.
    Send(images, kStateImagesSetState, 7);
    EXPECT_FALSE(Send(own(0), kLookIsActive));
}

TEST(MenuTexts, KeysAndMnemonics) {
    EXPECT_EQ(AcceleratorText(VK_F1, kModifierCtrl | kModifierShift), "Ctrl+Shift+F1");
    EXPECT_EQ(AcceleratorText('A', 0), "A");
    EXPECT_EQ(AcceleratorText(VK_DELETE, kModifierAlt), "Alt+DEL");
    // Without a key there is no text, even if modifiers are given.
    EXPECT_EQ(AcceleratorText(0, kModifierCtrl), "");
    EXPECT_EQ(MnemonicOf(u"Save &as"), u'A');
    // A double ampersand stands for the character itself, and one at the very end has no letter
    // after it.
    EXPECT_EQ(MnemonicOf(u"This &&Fthat&"), 0);
}

TEST(MenuPlacement, StaysOnItsMonitor) {
    const auto room = [](int32_t height, bool isMirrored = false) {
        // The monitor starts at 1000, not 0, so a mix-up of screen and monitor coordinates shows.
        // "top" has room below and to the right, while "corner" forces menus up and to the left.
        return MenuRoom{{1000, 0, 2000, 800}, {200, height}, true, isMirrored};
    };
    const RECT top = {1100, 20, 1160, 50}, corner = {1900, 750, 1960, 780};
    const std::pair<MenuPlace, MenuPlace> kCases[] = {
        {PlaceContextMenu(room(100), {1990, 790}, 0), {{1800, 690}, 100, false}},
        {PlaceContextMenu(room(100), {1500, 400}, kMenuCenteredAcross | kMenuAbove),
         {{1400, 300}, 100, false}},
        {PlaceContextMenu(room(900), {1500, 400}, 0), {{1500, 0}, 800, true}},
        {PlaceBelowTitle(room(100), top, true), {{1100, 48}, 100, false}},
        {PlaceBelowTitle(room(100), corner, true), {{1760, 652}, 100, false}},
        {PlaceBelowTitle(room(900), top, false), {{1100, 48}, 752, true}},
        {PlaceBelowTitle(room(900), top, true), {{1160, 2}, 796, true}},
        {PlaceBelowTitle(room(100, true), corner, true), {{1760, 650}, 100, false}},
        {PlaceBesideEntry(room(100), top), {{1158, 20}, 100, false}},
        {PlaceBesideEntry(room(100), corner), {{1702, 652}, 100, false}},
        {PlaceBesideEntry(room(790), corner), {{1702, 10}, 790, false}},
        {PlaceBesideEntry(room(100, true), corner), {{1700, 680}, 100, false}},
    };
    const auto tied = [](const MenuPlace& place) {
        return std::tuple(place.corner.x, place.corner.y, place.height, place.scrolls);
    };
    for (const auto& each : kCases)
        EXPECT_EQ(tied(each.first), tied(each.second)) << &each - kCases;
}

} // namespace
