/*
 * Follows tips from the mouse move to the window without real windows. Fake surface and string
 * classes take the place of the engine's, and the surface writes each opening and closing into one
 * string that the tests compare. Time passes when At sets the clock and sends an idle tick, so the
 * tests step to just before and just after each deadline.
 */
#include "platform/system/clock.h"
#include "skin/engine/elements/tooltips.h"
#include "skin/engine/test_tree.h"

#include <string>

namespace {

std::string windows; // what was opened and closed

// Stands for the window that shows the tree, and for those that it opens.
struct FakeSurface : ZelClass<FakeSurface, kClassSurface> {
    bool isTip = false;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kSurfaceOpen: {
            tagSurParamW* record = call.B(kSurfaceOpen);
            // An entry reads "open", the kind, a slash and tipSource: "open4/0 " is a tip with the
            // element's own tooltip text, 7 a tip from the handler and 3 a popup.
            windows += "open" + std::to_string(record->kind) + "/" + std::to_string(record->tipSource) + " ";
            if (record->kind == kSurfaceOwnTip)
                windows += std::to_string(record->width) + " ";
            // Written after the width was logged, to show that OpenPopup copies the surface's
            // answer back to its caller.
            record->width = 321;
            // Release passes the reference on to whoever opened the surface, who takes it over.
            return ObjectRef::New(kClassSurface).Release();
        }
        case kSurfaceClose:
            windows += "close ";
            return 1;
        }
        return call.Base();
    }
};

struct FakeString : ZelClass<FakeString, kClassString> {
    std::u16string text;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kTextSet:
            text = call.B(kTextSet);
            return 1;
        case kTextGet:
        case kTextGetLength:
            // Both questions return the length and nothing is copied; the tip code just tests
            // whether it is above zero.
            return text.size();
        }
        return call.Base();
    }
};

intptr_t SupplyTip(ZelObject, uint32_t code, intptr_t param, intptr_t) {
    if (code != kNotifyTooltip)
        return 0;
    auto* query = reinterpret_cast<TooltipQuery*>(param);
    // The first question needs nothing but the 1 below. For the content modes the root's reference
    // goes to ShowTip, which takes it over.
    if (query->mode != kTooltipHasOwn) {
        query->width = 77;
        query->root = ObjectRef::New(kClassContainer).Release();
    }
    return 1;
}

class Tooltips : public EngineTest {
protected:
    Tooltips() {
        // Both classes must exist before the tooltips and surfaces below are created from them. a
        // and b get a text, c stays without.
        FakeSurface::Register(0);
        FakeString::Register(0);
        windows.clear();
        At(0);
        Container::Of(top)->isHorizontal = true;
        for (const char* name : {"a", "b", "c"})
            AddElement(top, {kSizeFixed, 50}, {kSizeFixed, 50}, name);
        for (int i : {0, 1})
            Send(Child(i), kElementSetTooltip, 0, u"Tip");
        root = ObjectRef::New(kClassSurfaceRoot);
        Send(root, kRootSetSurface, 0, ObjectRef::New(kClassSurface));
        Send(root, kRootSetElement, 0, top);
        LayOut(top, 200, 50);
    }
    ~Tooltips() override {
        // The tip and the root go first, while the fake classes of their surfaces are still
        // registered.
        DropTooltip();
        root.Reset();
        SetTickCountForTests(0);
        FakeSurface::Unregister();
        FakeString::Unregister();
    }

    ZelObject Child(int index) { return Send(top, kContainerGetChild, index); }

    void At(int sixtieths) {
        // Rounds up to the first millisecond at which the sixtieths are full, so 31 is 517 ms
        // after the start.
        SetTickCountForTests(2'000'000'000'000 + (sixtieths * 100 + 5) / 6);
        Send(ObjectRef::New(kClassTimer), kTimerTickIdle);
    }

    ObjectRef top = ObjectRef::New(kClassContainer);
    ObjectRef root;
};

} // namespace

TEST_F(Tooltips, ComeWhenTheMouseRestsAndGo) {
    CheckTooltip(top, {10, 10});
    At(29);
    EXPECT_EQ(windows, "");
    At(31);
    EXPECT_EQ(windows, "open4/0 ");
    CheckTooltip(top, {20, 10});
    // The tip opened at 31 and lasts 300, so it is due to close at 331. The move before this one
    // stayed on the same element and did not prolong it.
    At(332);
    EXPECT_EQ(windows, "open4/0 close ");

    // Right after a tip the next one comes at once.
    CheckTooltip(top, {60, 10});
    EXPECT_EQ(windows, "open4/0 close open4/0 ");
    HideTooltip();
    Send(Child(1), kElementInput, Input::kLeftDown);
    // Still the element that was pressed, so no tip comes however long the mouse rests.
    CheckTooltip(top, {61, 10});
    At(400);
    EXPECT_EQ(windows, "open4/0 close open4/0 close ") << "a press ends it";
    CheckTooltip(top, {110, 10});
    At(500);
    EXPECT_EQ(windows, "open4/0 close open4/0 close ") << "an element without a text has no tip";
    // c has lain under the mouse meanwhile, so the press no longer counts. The last tip closed
    // long ago, and b has to wait its full delay again.
    CheckTooltip(top, {60, 10});
    At(600);
    EXPECT_EQ(windows, "open4/0 close open4/0 close open4/0 ");
    Send(Child(1), kElementSetTooltip, 0, u"");
    EXPECT_EQ(windows, "open4/0 close open4/0 close open4/0 close ") << "its text goes";
}

TEST_F(Tooltips, MayBeSuppliedByTheHandler) {
    Send(Child(2), kElementSetHandler, SupplyTip);
    Send(Child(2), kTooltipSetDelay, 5);
    CheckTooltip(top, {110, 10});
    At(6);
    EXPECT_EQ(windows, "open7/0 77 ");
    // The switch is reached through c but holds for all elements: a, which has a text, shows
    // nothing even after 100 ticks.
    Send(Child(2), kTooltipSetEnabled, 0);
    DropTooltip();
    CheckTooltip(top, {10, 10});
    At(100);
    EXPECT_EQ(windows, "open7/0 77 close ");
    // The switch outlives the fixture, so later tests need it on again.
    Send(Child(2), kTooltipSetEnabled, 1);
}

TEST_F(Tooltips, PopupsOpenBesideTheirElement) {
    PopupParam popup = {};
    // The record claims to end before option, which makes OpenPopup use its default instead of
    // reading the field.
    popup.size = offsetof(PopupParam, option);
    ObjectRef opened = ObjectRef::Take(Send(Child(0), kElementOpenPopup, 0, &popup));
    EXPECT_TRUE(opened);
    EXPECT_EQ(popup.width, 321);
    EXPECT_EQ(windows, "open3/0 ");
    // An element outside a tree has no surface to open a popup from, so it returns null.
    ObjectRef lonely = ObjectRef::New(kClassElement);
    EXPECT_FALSE(Send(lonely, kElementOpenPopup, 0, &popup));
}
