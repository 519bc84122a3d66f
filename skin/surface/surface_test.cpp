// Whole windows: a tree of elements is shown, resized, used and closed.
#include "platform/drawing/shapes.h"
#include "platform/kernel/test_folder.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/popup_placement.h"
#include "skin/surface/surface_object.h"
#include "skin/surface/test_window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>

namespace {

using testing::ElementsAre;

// kMark is painted straight onto a window so that a later paint shows as the pixels that lost it.
// The other three are colours that the tests expect where the background, a button at rest and a
// button under the mouse are drawn.
constexpr uint32_t kBack = 0xF0F0F0, kButton = 0x3D6FA5, kHovered = 0x5A8FC8, kMark = 0xFF00FF;

// What the elements told, in order.
std::vector<std::pair<std::string, uint32_t>>& Told() {
    // One list serves all handlers, because a handler is a plain function and has no place of its
    // own to write to. The fixture empties it before each test.
    static std::vector<std::pair<std::string, uint32_t>> told;
    return told;
}

// A handler that only records. The zeroed buffer leaves an empty name for an element that has
// none, which is how the dialog test recognises its root. It returns 0 for every code.
intptr_t Tell(ZelObject element, uint32_t code, intptr_t, intptr_t) {
    char name[32] = {};
    Send(element, kElementGetName, sizeof(name), name);
    Told().emplace_back(name, code);
    return 0;
}

// The fixture for tests with real windows. Told() and the global slots outlive a single test, so
// the constructor empties the list and the destructor empties the slots. The destructor's body
// runs before the member desktop is destroyed, so the slots are cleared while the desktop still
// exists.
class Surfaces : public testing::Test {
protected:
    Surfaces() { Told().clear(); }
    ~Surfaces() override {
        for (int slot : {kSlotHover, kSlotCapture, kSlotFocus})
            Zel0SetGValue(slot, nullptr);
    }

    // A bar with two buttons of equal width over a text that wraps.
    static ObjectRef Tree() {
        // Many expected pixels follow from this tree. In a window 420 wide the insets leave 400,
        // and the spacing leaves 390 for two buttons of 195. The first covers x from 10 to 205,
        // the second from 215 to 410, both y from 10 to 40. Changing an inset, the spacing or the
        // height of the bar changes those numbers in several tests.
        ObjectRef root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
        Send(root, kElementSetPart, 0, LookOf({PlainCanvas(kBack)}).Get());
        const RECT insets = {10, 10, 10, 10};
        Send(root, kSetInsets, 0, &insets);
        Send(root, kContainerSetSpacing, 10);
        ZelObject bar = Add(root, kClassContainer, {kSizeWeighted, 1}, {kSizeFixed, 30});
        Send(bar, kContainerSetHorizontal, 1);
        Send(bar, kContainerSetSpacing, 10);
        AddButton(bar, u"Stitch", {kSizeWeighted, 1}, "first");
        AddButton(bar, u"Zusammenfügen", {kSizeWeighted, 1}, "second");
        // The height fits the text, so it depends on how many lines the given width needs.
        ZelObject label = Add(root, Tag("test"), {kSizeWeighted, 1}, {kSizeFit, 0}, "label");
        Send(label, kElementSetPart, 0,
             LookOf({TextCanvas(u"Overlapping photographs become one panorama. Überlappende Fotos werden ein "
                                u"Panorama.",
                                0x202020, 14, 1, 0)})
                 .Get());
        return root;
    }
    static ZelObject Find(ZelObject root, const char* name) { return Send(root, kContainerFind, 1, name); }

    // Takes client coordinates and queues screen coordinates. Negative values are allowed and name
    // a point outside the window. The messages are handled before it returns, so a test can look
    // at the result at once.
    static void Mouse(HWND window, UINT message, int x, int y, WPARAM held = 0) {
        POINT point = {x, y};
        ClientToScreen(window, &point);
        QueueMouseForTests(message, point.x, point.y, held);
        HandleMessages();
    }
    // The move comes first so that the element under the pointer is known before the press. A
    // handler may destroy the window at any of the three steps, and the rest then run with a
    // handle that is no longer valid.
    static void Click(HWND window, int x, int y) {
        Mouse(window, WM_MOUSEMOVE, x, y);
        Mouse(window, WM_LBUTTONDOWN, x, y, MK_LBUTTON);
        Mouse(window, WM_LBUTTONUP, x, y);
    }
    // Both events are queued before either is handled, so the release is still waiting when the
    // press closes a window.
    static void Press(int key) {
        QueueKeyForTests(key, TRUE, 0);
        QueueKeyForTests(key, FALSE, 0);
        HandleMessages();
    }

    // As a member it exists before the constructor's body runs and lasts until after the
    // destructor's body.
    TestDesktop desktop;
};

// Resizes one window to a middle, a narrow and a wide size, and reads single pixels where the
// layout puts a button, a gap or a margin.
TEST_F(Surfaces, ShowALayoutAndFollowTheSizeOfTheWindow) {
    const HWND window = OpenWindow(Tree(), 420, 160);
    ASSERT_NE(window, nullptr);
    for (int width : {420, 300, 640}) {
        MoveWindow(window, 40, 40, width, 160, TRUE);
        HandleMessages();
        const Picture picture = PictureOf(window);
        // Two insets and one spacing take 30, and the buttons share the rest: 195 each at 420, 135
        // at 300 and 305 at 640.
        const int button = (width - 30) / 2;
        EXPECT_EQ(picture.At(2, 2), kBack);
        EXPECT_EQ(picture.At(10 + 10, 12), kButton);
        EXPECT_EQ(picture.At(10 + button - 10, 12), kButton);
        // Five pixels past the first button is the middle of the gap of ten.
        EXPECT_EQ(picture.At(10 + button + 5, 12), kBack);
        EXPECT_EQ(picture.At(width - 20, 12), kButton);
        EXPECT_EQ(picture.At(width - 5, 100), kBack);
        // Only lower bounds, since the exact number of letter pixels depends on the font and on
        // the wrapping.
        EXPECT_GT(picture.Count(0x202020), 50); // the letters
        EXPECT_GT(picture.Count(0xFFFFFF), 20);
    }
    DestroyWindow(window);
}

// Paints over the whole window behind the back of the surface and then counts how much of the
// marker is left after each move of the mouse.
TEST_F(Surfaces, OnlyWhatChangesIsDrawnAgain) {
    const HWND window = OpenWindow(Tree(), 420, 160);
    HandleMessages();
    const HDC context = GetDC(window);
    const RECT all = {0, 0, 420, 160};
    const HBRUSH brush = CreateSolidBrush(RGB(255, 0, 255));
    // Drawing through GetDC invalidates nothing, so the marker stays until the surface paints
    // there itself. Red and blue are equal in it, so the different byte order of RGB() does not
    // matter when it is compared with kMark.
    FillRect(context, &all, brush);
    ReleaseDC(window, context);
    DeleteObject(brush);

    Mouse(window, WM_MOUSEMOVE, 50, 20);
    Picture picture = PictureOf(window);
    EXPECT_EQ(picture.At(50, 12), kHovered);
    EXPECT_EQ(picture.At(250, 12), kMark);
    // The window has 67200 pixels and one button 195 * 30 = 5850, so 61350 must keep the marker.
    // An exact count also catches a paint that is only slightly too large.
    EXPECT_EQ(picture.Count(kMark), 420 * 160 - 195 * 30);
    // Leaving the first button and entering the second changes both. The first was painted
    // already, so only the second takes another 5850 pixels away, and 55500 remain.
    Mouse(window, WM_MOUSEMOVE, 250, 20);
    picture = PictureOf(window);
    EXPECT_EQ(picture.At(50, 12), kButton);
    EXPECT_EQ(picture.At(250, 12), kHovered);
    EXPECT_EQ(picture.Count(kMark), 420 * 160 - 2 * 195 * 30);
    DestroyWindow(window);
}

// Destroys the window from inside a handler, once for each kind of mouse input, while the surface
// is still busy with that input.
TEST_F(Surfaces, HandlersMayCloseTheirWindow) {
    for (uint32_t input : {1, 2, 3}) { // move, press, release
        ObjectRef root = Tree();
        const HWND window = OpenWindow(root, 420, 160);
        HandleMessages();
        // The handler becomes a plain function pointer and so can capture nothing. It reads the
        // awaited code from this static, and the window comes to it as the user value.
        static uint32_t code;
        code = kNotifyInput + input;
        Send(Find(root, "first"), kElementSetHandler,
             static_cast<ControlHandler>([](ZelObject, uint32_t told, intptr_t, intptr_t user) {
                 if (told == code)
                     DestroyWindow(reinterpret_cast<HWND>(user));
                 return intptr_t{0};
             }),
             Word(window));
        // Gives up the test's own reference before the click, so that the test does not keep the
        // tree alive while its window closes.
        root.Reset();
        Click(window, 50, 20);
        EXPECT_FALSE(IsWindow(window));
        EXPECT_EQ(Zel0SMGetSurCount(), 0);
    }
}

// Each round opens a dialog over the same parent, ends it in another way, and checks that the
// parent is enabled again and has its focus back.
TEST_F(Surfaces, DialogsDisableTheirParentAndEndByKeyOrByName) {
    const ObjectRef parentRoot = Tree();
    const HWND parent = OpenWindow(parentRoot, 420, 160);
    // The element of the parent that has the focus before a dialog opens. It must be in the slot
    // again after every round.
    const ZelObject focused = Find(parentRoot, "second");
    HandleMessages();
    Zel0SetGValue(kSlotFocus, focused);
    const struct {
        int key; // 0: a click on the element named "cancel"
        uint32_t notice;
    } cases[] = {{VK_RETURN, kNotifyAccepted}, {VK_ESCAPE, kNotifyCancelled}, {0, 0}};
    for (const auto& each : cases) {
        ObjectRef root = Tree();
        Send(root, kElementSetHandler, Tell);
        // The name alone makes this button end the dialog. No handler is set on it.
        Send(Find(root, "first"), kElementSetName, 0, "cancel");
        const HWND dialog = OpenWindow(root, 420, 160, kSurfaceModal, parent);
        HandleMessages();
        EXPECT_FALSE(IsWindowEnabled(parent));
        // Drops what was told while the dialog opened, so that only the answer to the key is
        // examined.
        Told().clear();
        if (each.key) {
            EXPECT_EQ(Zel0GetGValue(kSlotFocus), nullptr) << "or it would take the dialog's keys";
            // Key events go to the active window, so the dialog has to be in front before one is
            // queued.
            SetForegroundWindow(dialog);
            Press(each.key);
            EXPECT_THAT(Told(), testing::Contains(testing::Pair("", each.notice)));
        } else {
            // Sends the notice directly, without mouse input, so this round depends on the name
            // and not on the layout.
            Send(Find(root, "cancel"), kElementNotify, kNotifyClick);
        }
        HandleMessages();
        EXPECT_FALSE(IsWindow(dialog));
        EXPECT_TRUE(IsWindowEnabled(parent));
        EXPECT_EQ(Zel0GetGValue(kSlotFocus), focused);
    }
    DestroyWindow(parent);
}

// Here the window is destroyed from outside, without a key or a notice. No messages are handled
// before the check, so the parent must be enabled by the time DestroyWindow returns.
TEST_F(Surfaces, ADialogThatIsDestroyedFreesItsParent) {
    const HWND parent = OpenWindow(Tree(), 420, 160);
    const HWND dialog = OpenWindow(Tree(), 420, 160, kSurfaceModal, parent);
    ASSERT_FALSE(IsWindowEnabled(parent));
    DestroyWindow(dialog);
    EXPECT_TRUE(IsWindowEnabled(parent));
    DestroyWindow(parent);
}

// Calls the placement function alone, with made up rectangles, so no window or second monitor is
// needed.
TEST(PopupPlacement, StaysOnTheMonitorOfItsAnchor) {
    constexpr uint32_t kFitted = kPlaceInWidth | kPlaceInHeight | kPlaceCutToScreen;
    const RECT right = {1000, 30, 2000, 830};
    // The monitor spans x from 1000 to 2000 and y from 30 to 830. The first popup fits below its
    // anchor. The second would end at 2100 and moves left to 1800. The third starts at 990 and
    // moves right to 1000, and as 730 + 300 passes 830 it goes above, to 700 - 300 = 400. The
    // fourth is larger than the monitor and is cut to 1000 by 800.
    const struct {
        RECT anchor;
        SIZE popup;
        std::array<int, 4> place;
    } cases[] = {{{1100, 100, 1200, 130}, {200, 300}, {1100, 130, 200, 300}},
                 {{1900, 100, 1990, 130}, {200, 300}, {1800, 130, 200, 300}},
                 {{990, 700, 1100, 730}, {200, 300}, {1000, 400, 200, 300}},
                 {{1100, 100, 1200, 130}, {1200, 900}, {1000, 30, 1000, 800}}};
    for (const auto& each : cases) {
        // Only the size goes in. The position is filled in by the call, which may also reduce the
        // size.
        WindowPlace place = {0, 0, each.popup.cx, each.popup.cy};
        PlacePopup(each.anchor, right, kFitted, &place);
        EXPECT_EQ((std::array{place.x, place.y, place.width, place.height}), each.place);
    }
}

// Follows one popup from its opening to its end: a second one is refused, its place is compared
// with the anchor, and then clicks outside are tried with both buttons.
TEST_F(Surfaces, OnePopupAtATimeClosesByAClickOutside) {
    ObjectRef root = Tree();
    const HWND window = OpenWindow(root, 420, 160);
    HandleMessages();
    ZelObject anchor = Find(root, "second");
    ObjectRef content = Tree();
    PopupParam popup = {};
    popup.size = sizeof(popup);
    popup.root = content;
    popup.width = 100;
    popup.height = 60;
    popup.option = 1;
    ObjectRef surface = ObjectRef::Take(Send(anchor, kElementOpenPopup, 0, &popup));
    ASSERT_TRUE(surface);
    // The same request fails while the first popup is open.
    EXPECT_FALSE(Send(anchor, kElementOpenPopup, 0, &popup));
    EXPECT_EQ(Send(surface, kSurfaceGetAnchor), anchor);
    const HWND opened = Send(surface, kSurfaceGetWindow);
    RECT place = {}, parent = {};
    GetWindowRect(opened, &place);
    GetWindowRect(window, &parent);
    // The second button starts at 10 + 195 + 10 = 215, and the bar ends at 10 + 30 = 40.
    EXPECT_EQ(place.left, parent.left + 215); // below the second button
    EXPECT_EQ(place.top, parent.top + 40);

    // Five pixels left of and above the popup is (210, 35) in the parent, in the gap between the
    // buttons, so no button is hit. The right button leaves the popup open, and the press of the
    // left one closes it without waiting for the release.
    Mouse(opened, WM_RBUTTONDOWN, -5, -5, MK_RBUTTON);
    Mouse(opened, WM_RBUTTONUP, -5, -5);
    EXPECT_TRUE(IsWindow(opened));
    Mouse(opened, WM_LBUTTONDOWN, -5, -5, MK_LBUTTON);
    EXPECT_FALSE(IsWindow(opened));
    // Closing must also give back the mouse and clear the manager's popup, or the next one could
    // not open.
    EXPECT_EQ(GetCapture(), nullptr);
    EXPECT_EQ(Zel0SMGetPopupSurface(Zel0SMGetSurfaceManage()), nullptr);
    DestroyWindow(window);
}

TEST_F(Surfaces, TipsAreAsLargeAsTheirText) {
    ObjectRef root = Tree();
    const HWND window = OpenWindow(root, 420, 160);
    ZelObject anchor = Find(root, "first");
    tagSurParamW record = {};
    // The stated size ends before the field placement, so the record is passed without that field.
    record.size = offsetof(tagSurParamW, placement);
    record.kind = kSurfaceTip;
    record.anchor = anchor;
    record.width = record.screenCoordinates = 1;
    // The surface is reached from an element in two steps, through the element at the root of its
    // tree.
    ZelObject surface = Send(root, kElementGetRoot);
    surface = Send(surface, kRootGetSurface);
    EXPECT_FALSE(Send(surface, kSurfaceOpen, 0, &record)); // no text
    Send(anchor, kElementSetTooltip, 0, u"Stitches the pictures");
    ObjectRef tip = ObjectRef::Take(Send(surface, kSurfaceOpen, 0, &record));
    ASSERT_TRUE(tip);
    HandleMessages();
    const Picture picture = PictureOf(Send(tip, kSurfaceGetWindow));
    EXPECT_GT(picture.width, 60);
    EXPECT_LT(picture.height, 40);
    // The corner shows the black border, and one pixel further in the background of the tip
    // begins.
    EXPECT_EQ(picture.At(0, 0), 0u);
    EXPECT_EQ(picture.At(1, 1), 0xFFFFE2u);
    Send(tip, kSurfaceClose);
    DestroyWindow(window);
}

// In a bar whose buttons lie one above the other, a tip below its button would cover the next one.
// The tip is expected beside the bar instead.
TEST_F(Surfaces, TipsOfAnUprightBarLeaveItsButtonsFree) {
    ObjectRef root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
    Send(root, kContainerSetHorizontal, 1);
    ZelObject bar = Add(root, kClassContainer, {kSizeFixed, 70}, {kSizeWeighted, 1});
    ZelObject upper = AddButton(bar, u"Upper", {kSizeWeighted, 1});
    AddButton(bar, u"Lower", {kSizeWeighted, 1});
    const HWND window = OpenWindow(root, 420, 160);
    HandleMessages();
    // Opens a tip with the given text, notes its screen rectangle and closes it again, so that
    // each call starts without an open tip.
    const auto placeOfTip = [&](const char16_t* text) {
        Send(upper, kElementSetTooltip, 0, text);
        tagSurParamW record = {};
        record.size = offsetof(tagSurParamW, placement);
        record.kind = kSurfaceTip;
        record.anchor = upper;
        record.width = record.screenCoordinates = 1;
        ObjectRef tip = ObjectRef::Take(Send(SurfaceOf(upper), kSurfaceOpen, 0, &record));
        RECT place = {};
        GetWindowRect(Send(tip, kSurfaceGetWindow), &place);
        Send(tip, kSurfaceClose);
        return place;
    };
    RECT client = {};
    GetWindowRect(window, &client);
    const RECT place = placeOfTip(u"Stitches the pictures");
    // The bar is 70 wide and starts at the left edge of the window, so the tip begins exactly
    // where the bar ends.
    EXPECT_EQ(place.left, client.left + 70);
    EXPECT_LT(place.top, client.top + 30);

    // A tall one stays on the screen.
    const char16_t* const tall = u"1\n2\n3\n4\n5\n6\n7\n8\n9\n10\n11\n12";
    const RECT screen = MonitorBounds();
    EXPECT_EQ(placeOfTip(tall).top, screen.top);
    // Only the top 40 pixels of the window stay on the screen. Twelve lines have no room below
    // that, so the lower edge of the tip is held at the edge of the screen.
    MoveWindow(window, client.left, screen.bottom - 40, 420, 160, FALSE);
    EXPECT_EQ(placeOfTip(tall).bottom, screen.bottom);
    DestroyWindow(window);
}

TEST_F(Surfaces, TakeTheirTreeAndSizeFromALayoutFile) {
    // The sizes are hexadecimal: c8 is 200 and 64 is 100, the numbers expected below.
    const std::string markup = "cata{name{root}spec{x{#c8}y{#64}}}";
    const TestFolder folder;
    // The length 47 is given because the header contains zero bytes, at which a plain string would
    // end. The byte after it holds the length of the markup, 34 here, so the markup has to stay
    // short enough for one byte.
    folder.Write("window.vui",
                 std::string("VUI\0\0\1\0\1Velsora UI file\0TABL\0\0\0\1lyot\0\0\0\0lyot\0\0\0", 47) +
                     static_cast<char>(markup.size()) + markup);
    const std::u16string path = folder / "window.vui";
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kSurfaceOwned;
    record.layoutPath = path.c_str();
    record.option = 1;
    ObjectRef surface =
        ObjectRef::Take(CSurfaceManage::GetSurfaceManage()->CreateSurfaceW(GetDesktopWindow(), &record));
    ASSERT_TRUE(surface);
    // The caller left root, width and height at zero. The call writes what it took from the file
    // back into the same record.
    EXPECT_NE(record.root, nullptr);
    EXPECT_EQ(record.width, 200);
    EXPECT_EQ(record.height, 100);
    HandleMessages();
    const HWND window = Send(surface, kSurfaceGetWindow);
    EXPECT_EQ(PictureOf(window).Count(0xFFFFFF), 200 * 100); // white where nothing is said
    DestroyWindow(window);
}

// Each failing call must return null and leave no surface behind, which the count at the end
// confirms.
TEST_F(Surfaces, LayoutsWithoutARootOrAWindowMakeNone) {
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.layoutPath = u"/no/such/layout.vui";
    record.width = 100;
    record.height = 50;
    CSurfaceManage* manager = CSurfaceManage::GetSurfaceManage();
    EXPECT_EQ(manager->CreateSurfaceW(nullptr, &record), nullptr);
    // Kinds for which no window is made, tried with a parent that is valid.
    for (uint32_t kind : {6u, 9u}) {
        record.kind = kind;
        EXPECT_EQ(manager->CreateSurfaceW(GetDesktopWindow(), &record), nullptr);
    }
    EXPECT_EQ(manager->CreateSurfaceW(GetDesktopWindow(), nullptr), nullptr);
    EXPECT_EQ(Zel0SMGetSurCount(), 0);

    // A window without elements still gets its paint.
    record = {};
    record.size = sizeof(record);
    record.kind = kSurfaceOwned;
    record.width = record.height = 50;
    record.option = 1;
    ObjectRef surface = ObjectRef::Take(manager->CreateSurfaceW(GetDesktopWindow(), &record));
    ASSERT_TRUE(surface);
    // Counts back from the newest surface. With one surface alive, 0 finds it and 1 finds nothing.
    EXPECT_EQ(Zel0SMGetSurByTimeBack(manager, 0), surface);
    EXPECT_EQ(Zel0SMGetSurByTimeBack(manager, 1), nullptr);
    HandleMessages();
    DestroyWindow(Send(surface, kSurfaceGetWindow));
    // The reference keeps the surface object beyond its window, and it then answers with no
    // window.
    EXPECT_FALSE(Send(surface, kSurfaceGetWindow));
}

// Inverting is remembered by the surface, so a full repaint must show it again. Inverting the same
// area a second time cancels it.
TEST_F(Surfaces, WhatIsInvertedStaysSoWhenItIsPainted) {
    const HWND window = OpenWindow(Tree(), 420, 160);
    HandleMessages();
    ZelObject surface = CSurfaceManage::GetSurfaceManage()->GetSurface(window);
    const RECT area = {0, 0, 5, 5};
    Send(surface, kSurfaceInvert, 0, &area);
    // Subtracting from white inverts each channel: F0F0F0 becomes 0F0F0F.
    EXPECT_EQ(PictureOf(window).At(1, 1), 0xFFFFFF - kBack);
    InvalidateRect(window, nullptr, FALSE);
    HandleMessages();
    EXPECT_EQ(PictureOf(window).At(1, 1), 0xFFFFFF - kBack);
    Send(surface, kSurfaceInvert, 0, &area);
    InvalidateRect(window, nullptr, FALSE);
    HandleMessages();
    EXPECT_EQ(PictureOf(window).At(1, 1), kBack);
    DestroyWindow(window);
}

// ---- Keys

// Takes no key, and tells each pass. Escape closes the window.
struct KeyTeller : ZelClass<KeyTeller, Tag("keys"), Tag("elem")> {
    // Returning 0 means that the key was not taken, so the surface goes on to its next pass and
    // the test sees the whole sequence. Other messages go to the base class.
    Word Handle(const Call& call) {
        if (call.message == kElementKey) {
            const KeyRecord& key = *call.B(kElementKey);
            Told().emplace_back(std::to_string(key.pass) + (key.backward ? " back" : ""), key.key);
            // The window ends in the middle of the passes, while the surface that sends them is
            // still at work.
            if (key.key == VK_ESCAPE)
                DestroyWindow(Send(self, kElementFindWindow));
            return 0;
        }
        return call.Base();
    }
};

TEST_F(Surfaces, KeysGoTheirWayByTheirModifiers) {
    // The class must be known before an element of it is added, and it is removed only after the
    // window and its tree are gone.
    KeyTeller::Register(0);
    ObjectRef root = Tree();
    ZelObject element = Add(root, Tag("keys"), {kSizeFixed, 20}, {kSizeFixed, 20});
    const HWND window = OpenWindow(root, 420, 160);
    HandleMessages();
    Zel0SetGValue(kSlotFocus, element);
    // SendMessageW returns after the key has made its whole way, so the list is complete. The
    // lambda returns a copy, which the next press does not clear.
    const auto press = [&](WPARAM key) {
        Told().clear();
        SendMessageW(window, WM_KEYDOWN, key, 0);
        return Told();
    };
    // An arrow that nobody takes makes three passes, and the last one carries another key: Up
    // arrives as Down with the backward mark.
    EXPECT_THAT(press(VK_UP),
                ElementsAre(std::pair("1", VK_UP), std::pair("0", VK_UP), std::pair("2 back", VK_DOWN)));
    SetKeyStateForTests(VK_CONTROL, TRUE);
    // With Control held, pass 0 comes before pass 1, and there is no third.
    EXPECT_THAT(press('A'), ElementsAre(std::pair("0 back", 'A'), std::pair("1 back", 'A')));
    SetKeyStateForTests(VK_CONTROL, FALSE);
    root.Reset();
    EXPECT_THAT(press(VK_ESCAPE), testing::Contains(testing::Pair("1", VK_ESCAPE)));
    EXPECT_FALSE(IsWindow(window));
    KeyTeller::Unregister();
}

} // namespace
