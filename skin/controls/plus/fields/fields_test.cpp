#include "platform/controls/edit.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/shapes.h"
#include "platform/rects.h"
#include "platform/windows/system_values.h"
#include "skin/controls/plus/plus.h"
#include "skin/controls/test_controls.h"
#include "skin/engine/element_calls.h"

using testing::ElementsAre;

namespace {

constexpr int kRow = 32, kListRow = 26, kListPad = 4;
constexpr int kComboTop = 2 * kRow;

class Fields : public ControlTest {
protected:
    Fields() {
        Zel0InitCommonET();
        const ObjectRef resources = ObjectRef::New(kClassResourceSet);
        Send(resources, kResourcesAddFolder, 0, FIELD_LAYOUTS);
        const ObjectRef file = ObjectRef::Take(Send(resources, kResourcesOpenLayout, 0, u"Fields.vui"));
        root = ObjectRef::Take(Zel0CopyObject(Send(file, kFileGetRoot)));
        for (const char* name : {"name", "save", "kind", "typed"})
            Send(Find(name), kElementSetHandler, Tell);
        for (const char* name : {"kind", "typed"})
            for (const char16_t* item : {u"JPEG", u"TIFF", u"BMP", u"PNG", u"GIF", u"TGA"})
                Send(Find(name), kComboAdd, 0, item);
        Send(Find("kind"), kComboSelect, 1);
        Open(300, 300);
    }
    ~Fields() override {
        DestroyWindow(window);
        root.Reset();
        Zel0UninitCommonET();
    }

    // Through the queue, to whichever window has the focus.
    void Stroke(int key, int modifier = 0, char16_t letter = 0) {
        if (modifier)
            QueueKeyForTests(modifier, TRUE, 0);
        QueueKeyForTests(key, TRUE, letter);
        QueueKeyForTests(key, FALSE, 0);
        if (modifier)
            QueueKeyForTests(modifier, FALSE, 0);
        HandleMessages();
    }
    void Type(std::u16string_view text) {
        for (const char16_t letter : text)
            Stroke(0, 0, letter);
    }
    std::u16string TextOf(const char* name) {
        char16_t text[32] = {};
        Send(Find(name), kTextGet, std::size(text), text);
        return text;
    }
    HWND Box(const char* name) { return Send(Find(name), kEditGetWindow); }
    RECT PlaceOf(HWND child) {
        RECT place = {};
        GetWindowRect(child, &place);
        MapWindowPoints(nullptr, window, reinterpret_cast<POINT*>(&place), 2);
        return place;
    }
    HWND List() { return Send(CSurfaceManage::GetSurfaceManage()->GetPopupSurface(), kSurfaceGetWindow); }
    void SetOption(EditOption option, int32_t value) { Send(Find("name"), kEditSetOption, option, &value); }
    // Without those that tell what the pointer or an arrow came to.
    std::vector<uint32_t> Events(const char* name) {
        std::vector<uint32_t> codes = Codes(name);
        std::erase(codes, kNotifyComboItemPassed);
        return codes;
    }
};

TEST_F(Fields, AnEditFieldTellsOfTypingEnterAndEscape) {
    EXPECT_EQ(GetFocus(), Box("name"));
    Type(u"é"); // in place of the text, which the focus has selected
    Stroke(VK_RETURN, 0, u'\r');
    Stroke(VK_ESCAPE);
    EXPECT_THAT(Codes("name"),
                ElementsAre(kNotifyEditUpdating, kNotifyEditChanged, kNotifyEditEnter, kNotifyEditEscape));
    Type(u"2345678");
    EXPECT_EQ(TextOf("name"), u"é23456");
    EXPECT_EQ(Send(Find("name"), kTextGetA), 7);
    Stroke('S', VK_CONTROL);
    EXPECT_THAT(Codes("save"), testing::Contains(kNotifyClick));
}

TEST_F(Fields, TabGoesThroughSkinAndNativeControlsBothWays) {
    const std::vector<ZelObject> order = {Find("name"), Find("save"), FindBelow(Find("kind"), "cedt"),
                                          FindBelow(Find("typed"), "cedt")};
    size_t at = 0;
    for (const int modifier : {0, VK_SHIFT})
        for (size_t step = 0; step < order.size(); step++) {
            Stroke(VK_TAB, modifier, u'\t');
            at = (at + (modifier ? order.size() - 1 : 1)) % order.size();
            EXPECT_EQ(Zel0GetGValue(kSlotFocus), order[at]) << at;
            EXPECT_EQ(GetFocus(), static_cast<HWND>(Send(order[at], kElementGetWindow))) << at;
        }
    EXPECT_EQ(TextOf("name"), u"Pond");
}

TEST_F(Fields, TheKeysComeBackToAFieldWithItsWindow) {
    const HWND other = CreateWindowExW(0, u"STATIC", u"", WS_POPUP | WS_VISIBLE, 400, 0, 9, 9, nullptr,
                                       nullptr, nullptr, nullptr);
    InvalidateRect(window, nullptr, FALSE);
    HandleMessages();
    EXPECT_EQ(GetActiveWindow(), other);
    DestroyWindow(other);
    EXPECT_EQ(GetFocus(), Box("name"));
}

TEST_F(Fields, TheHostCoversWhatShowsOfTheElement) {
    EXPECT_TRUE(AreEqual(PlaceOf(GetParent(Box("cut"))), {0, 4 * kRow, 50, 5 * kRow}));
    EXPECT_TRUE(AreEqual(PlaceOf(Box("cut")), {0, 4 * kRow, 80, 5 * kRow}));
    Send(Find("frame"), kElementSetEnabled, 0);
    EXPECT_FALSE(IsWindowEnabled(Box("name")));
    Send(Find("frame"), kElementSetVisible, 0);
    Send(root, kElementRedraw);
    HandleMessages();
    EXPECT_FALSE(IsWindowVisible(Box("name")));
    EXPECT_EQ(PlaceOf(Box("cut")).top, 3 * kRow);
}

TEST_F(Fields, AFieldKeepsItsTextInACopyAndInAnotherWindow) {
    Type(u"Peak");
    const ObjectRef copy = ObjectRef::Take(Zel0CopyObject(Find("name")));
    EXPECT_EQ(Send(copy, kTextGet), 4);
    EXPECT_NE(static_cast<HWND>(Send(copy, kEditGetWindow)), Box("name"));
    DestroyWindow(window);
    Open(300, 300);
    EXPECT_EQ(TextOf("name"), u"Peak");
    EXPECT_TRUE(IsChild(window, Box("name")));
}

TEST_F(Fields, OptionsChangeALivingField) {
    SetOption(EditOption::kReadOnly, 1);
    Type(u"a");
    EXPECT_EQ(TextOf("name"), u"Pond");
    SetOption(EditOption::kReadOnly, 0);
    SetOption(EditOption::kCase, kEditUpperCase);
    Type(u"a");
    SendMessageW(Box("name"), EM_SETSEL, 0, -1);
    SendMessageW(Box("name"), WM_COPY, 0, 0);
    EXPECT_EQ(TextOf("name"), u"A");
    SetOption(EditOption::kPassword, 1);
    Stroke('V', VK_CONTROL);
    EXPECT_EQ(TextOf("name"), u"");

    int32_t color = 0x112233;
    EditColor request = {kEditStateNormal, &color};
    Send(Find("name"), kEditSetOption, EditOption::kBackground, &request);
    const HDC context = GetDC(nullptr);
    SendMessageW(GetParent(Box("name")), WM_CTLCOLOREDIT, Word(context), 0);
    EXPECT_EQ(SetBkColor(context, 0), RGB(0x11, 0x22, 0x33));
    EXPECT_EQ(SetTextColor(context, 0), 0xEDEDEDu);
    ReleaseDC(nullptr, context);
}

TEST_F(Fields, AHandlerMayCloseTheWindowWhileAFieldIsTypedIn) {
    const ControlHandler close = [](ZelObject, uint32_t code, intptr_t, intptr_t user) -> intptr_t {
        if (auto& test = *reinterpret_cast<std::pair<HWND, ObjectRef*>*>(user); code == kNotifyEditUpdating) {
            test.second->Reset();
            DestroyWindow(test.first);
        }
        return 0;
    };
    std::pair<HWND, ObjectRef*> test = {window, &root};
    Send(Find("name"), kElementSetHandler, close, Word(&test));
    const HWND box = Box("name");
    Type(u"ab");
    EXPECT_FALSE(IsWindow(box));
}

TEST_F(Fields, AHandlerMayRemoveAFieldThatIsAboutToShow) {
    Removal removal = {kNotifyRepaint, Find("name")};
    Send(Find("name"), kElementSetHandler, Removal::Remove, Word(&removal));
    Send(root, kElementRedraw);
    EXPECT_FALSE(Find("name"));
}

TEST_F(Fields, ARegionElementIsFilledOnlyOnRequest) {
    RECT box = {};
    GetRgnBox(Send(Find("region"), kNativeGetRegion), &box);
    EXPECT_TRUE(AreEqual(box, {0, 5 * kRow, 40, 6 * kRow}));
    const HDC context = Send(Find("region"), kNativeGetContext);
    const RECT all = {0, 0, 300, 300};
    FillRect(context, &all, GetStockObject(WHITE_BRUSH));
    Send(Find("region"), kNativeReleaseContext);
    const auto whitePixels = [&] {
        InvalidateRect(window, nullptr, FALSE);
        HandleMessages();
        return PictureOf(window).Count(0xFFFFFF);
    };
    EXPECT_EQ(whitePixels(), 40 * kRow);
    const ControlHandler refuse = [](ZelObject, uint32_t code, intptr_t param, intptr_t) -> intptr_t {
        return code == kNotifyRegionPainted ? *reinterpret_cast<int32_t*>(param) = 0 : 0;
    };
    Send(Find("region"), kElementSetHandler, refuse);
    EXPECT_EQ(whitePixels(), 0);
}

// ---- Combo boxes

TEST_F(Fields, AComboBoxIsUsedWithTheMouse) {
    const auto clickRow = [&](int row) { Click(50, kComboTop + kRow + kListPad + row * kListRow + 5); };
    Click(50, kComboTop + 5);
    EXPECT_TRUE(AreEqual(PlaceOf(List()), RectAt({0, kComboTop + kRow}, {300, 4 * kListRow + 2 * kListPad})));
    clickRow(1); // the chosen one stands at the top
    EXPECT_EQ(TextOf("kind"), u"BMP");
    EXPECT_THAT(Events("kind"), ElementsAre(kNotifyComboOpening, kNotifyComboOpened, kNotifyComboChanged,
                                            kNotifyComboClosed, kNotifyComboAccepted));
    Click(290, kComboTop + 5); // the button
    clickRow(0);
    EXPECT_THAT(Events("kind"), ElementsAre(kNotifyComboOpening, kNotifyComboOpened, kNotifyComboClosed,
                                            kNotifyComboAccepted));
    Click(50, kComboTop + 5);
    Click(50, kRow + 5);
    EXPECT_FALSE(Send(Find("kind"), kComboIsOpen));
    EXPECT_THAT(Events("kind"), ElementsAre(kNotifyComboOpening, kNotifyComboOpened, kNotifyComboClosed,
                                            kNotifyComboCancelled));
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(Fields, AComboBoxIsUsedWithKeys) {
    for (const auto& [name, before, after] :
         {std::tuple("kind", 1, u"BMP"), std::tuple("typed", -1, u"JPEG")}) {
        Zel0SetGValue(kSlotFocus, Find(name));
        for (const int key : {VK_DOWN, VK_DOWN, VK_ESCAPE})
            Stroke(key);
        EXPECT_EQ(Send(Find(name), kComboGetSelected), before);
        EXPECT_THAT(Codes(name), testing::Contains(kNotifyComboCancelled));
        for (const int key : {VK_DOWN, VK_DOWN, VK_RETURN})
            Stroke(key);
        EXPECT_EQ(TextOf(name), after);
        EXPECT_EQ(List(), nullptr);
    }
    Zel0SetGValue(kSlotFocus, Find("kind"));
    for (const auto& [edge, index] : {std::pair(VK_END, Send(Find("kind"), kComboCount) - 1), {VK_HOME, 0}}) {
        for (const int key : {VK_DOWN, edge, VK_RETURN})
            Stroke(key);
        EXPECT_EQ(Send(Find("kind"), kComboGetSelected), index);
    }
    Zel0SetGValue(kSlotFocus, Find("typed"));
    Codes("typed");
    Type(u"x");
    EXPECT_EQ(TextOf("typed"), u"x");
    EXPECT_THAT(Codes("typed"), ElementsAre(kNotifyComboTextUpdating, kNotifyComboTextChanged));
}

TEST_F(Fields, AListOpensUpwardsAtTheFootOfTheScreenAndNotWithoutItems) {
    SetWindowPos(window, nullptr, 0, GetSystemMetrics(SM_CYSCREEN) - 3 * kRow, 0, 0, SWP_NOSIZE);
    Click(50, kComboTop + 5);
    EXPECT_EQ(PlaceOf(List()).bottom, kComboTop);
    Stroke(VK_ESCAPE);
    Send(Find("kind"), kComboSetTextA, 1, "Tagged");
    EXPECT_EQ(TextOf("kind"), u"Tagged");
    Send(Find("kind"), kComboClear);
    Codes("kind");
    Click(50, kComboTop + 5);
    EXPECT_THAT(Codes("kind"), ElementsAre(kNotifyComboOpening));
    EXPECT_THAT(TextOf("kind"), testing::IsEmpty());
}

TEST_F(Fields, AnOpenListGoesWithItsComboBox) {
    Click(50, kComboTop + 5);
    const HWND list = List();
    Send(Find("kind"), kElementMove, nullptr);
    HandleMessages();
    EXPECT_FALSE(IsWindow(list));
}

} // namespace
