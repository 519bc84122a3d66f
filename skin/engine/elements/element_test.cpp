/*
 * These tests drive elements through messages and check the answers, the global slots for focus,
 * hover and drag, and one shared log. The fixture clears that log and puts a single element into a
 * container; handlers, listeners and small classes defined inside the tests append to the log as
 * messages reach them. The expected string therefore fixes both which calls came and in what
 * order. Classes that a test unregisters must have no objects left by then, so their holders are
 * emptied first.
 */
#include "skin/engine/test_guest.h"
#include "skin/engine/test_tree.h"

#include <string>

namespace {

std::string log_;

// The user word points to a name, which goes into the log before the code. Input notifications are
// logged relative to kNotifyInput, so that they read as plain input numbers. The answer is the
// first character of the name: "b" answers 'b', and "" answers 0, as if nothing had been handled.
intptr_t Log(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    log_ += std::string(reinterpret_cast<const char*>(user)) +
            std::to_string(code >= kNotifyInput ? code - kNotifyInput : code) + " ";
    return user ? *reinterpret_cast<const char*>(user) : 0;
}

// The user word is the address of the variable with the handle, since the handle itself is not
// known until the listener has been added.
intptr_t RemoveItself(ZelObject element, uint32_t, intptr_t, intptr_t user) {
    log_ += "gone ";
    Send(element, kElementRemoveListener, 0, *reinterpret_cast<intptr_t*>(user));
    return 1;
}

// Takes the parent out of the tree in the middle of the leave notification, while the sender is
// still at work on that tree.
intptr_t RemoveParentOnLeave(ZelObject element, uint32_t code, intptr_t, intptr_t) {
    if (code == kNotifyInput + static_cast<uint32_t>(Input::kLeave))
        Send(Send(element, kElementGetParent), kElementMove, nullptr);
    return 0;
}

intptr_t Throw(ZelObject, uint32_t, intptr_t, intptr_t) {
    throw 1;
}

class Elements : public EngineTest {
protected:
    Elements() { log_.clear(); }
    ObjectRef top = ObjectRef::New(kClassContainer);
    // Declared after top because it is built inside it. The size of 30 by 20 is what the hit tests
    // below count on.
    ZelObject element = AddElement(top, {kSizeFixed, 30}, {kSizeFixed, 20}, "e");
};

} // namespace

TEST_F(Elements, TellListenersThenTheHandler) {
    intptr_t handle = 0;
    Send(element, kElementAddListener, Log, Word("a"));
    // This overwrites the handle of the first listener. RemoveItself reads the variable when it is
    // notified, and by then it holds its own handle.
    handle = Send(element, kElementAddListener, RemoveItself, Word(&handle));
    Send(element, kElementAddListener, Throw, 0);
    Send(element, kElementAddListener, Log, Word("b"));
    // Without a handler the answer of the last listener comes back. It is reached although one
    // listener before it removed itself and another threw.
    EXPECT_EQ(Send(element, kElementNotify, 1000), 'b');
    Send(element, kElementSetHandler, Log, Word("h"));
    EXPECT_EQ(Send(element, kElementNotify, 1001), 'h');
    // "gone" appears in the first round alone, and the handler comes after both remaining
    // listeners.
    EXPECT_EQ(log_, "a1000 gone b1000 a1001 b1001 h1001 ");
}

TEST_F(Elements, BubbleWhatNobodyHandles) {
    ObjectRef root = ObjectRef::New(kClassSurfaceRoot);
    Send(root, kRootSetElement, 0, top.Get());
    struct Hook : ZelClass<Hook, kClassEventHook> {
        Word Handle(const Call& call) {
            if (call.message == kHookNotify)
                log_ += "hook" + std::to_string(call.B(kHookNotify)->code) + " ";
            return 0;
        }
    };
    Hook::Register(0);
    Container::Of(top)->hook = ObjectRef::New(kClassEventHook);
    // Bubbling has not been turned on yet, so code 5 must not reach the hook of the container.
    Send(element, kElementNotify, 5);
    Send(root, kRootSetBubbling, 1);
    Send(element, kElementNotify, 6);
    Send(root, kRootSetBubbling, 0);
    EXPECT_EQ(log_, "hook6 ");
    // Lets go of the hook object before its class is unregistered.
    Container::Of(top)->hook = OwnObject();
    Hook::Unregister();
}

TEST_F(Elements, KeepTheirStateInInput) {
    // The empty name makes the handler answer 0, so the element goes on with its own treatment of
    // the input.
    Send(element, kElementSetHandler, Log, Word(""));
    EXPECT_EQ(Send(element, kElementInput, Input::kKeyDown), 0);
    EXPECT_EQ(Element::Of(element)->state & kStatePressed, kStatePressed);
    EXPECT_EQ(Send(element, kElementInput, Input::kKeyDown), 0);
    Send(element, kElementInput, Input::kKeyUp);
    // The second key down and the second key up change no state and must not be logged.
    Send(element, kElementInput, Input::kKeyUp);
    EXPECT_EQ(log_, "10 11 ") << "each key counts once";

    log_.clear();
    Send(element, kElementInput, Input::kLeftDown);
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), element);
    EXPECT_EQ(Element::Of(element)->state & (kStateFocus | kStatePressed), kStateFocus | kStatePressed);
    Send(element, kElementSetVisible, 0);
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), nullptr) << "a hidden element has no focus";
    EXPECT_EQ(Element::Of(element)->state & (kStateFocus | kStatePressed), 0u);
    // A hidden element cannot be given the focus either: the slot stays empty.
    Zel0SetGValue(kSlotFocus, element);
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), nullptr);
}

TEST_F(Elements, AreVisibleWithAllAroundThem) {
    Send(top, kElementSetVisible, 0);
    EXPECT_FALSE(Send(element, kElementIsVisible));
    // The element was never hidden itself, so this answers 0, and it becomes visible as soon as
    // its container is shown.
    EXPECT_EQ(Send(element, kElementSetVisible, 1), 0);
    Send(top, kElementSetVisible, 1);
    EXPECT_TRUE(Send(element, kElementIsVisible));

    LayOut(top, 100, 100);
    // With a width of 30, x = 29 is the last column inside and x = 30 the first one outside.
    POINT inside = {29, 19};
    POINT outside = {30, 19};
    Send(element, kElementSetEnabled, 0);
    EXPECT_FALSE(Send(element, kElementIsInside, 0, &inside));
    // A disabled element fails the plain test but still counts when kHitVisible asks for
    // visibility.
    EXPECT_TRUE(Send(element, kElementIsInside, kHitVisible, &inside));
    EXPECT_FALSE(Send(element, kElementIsInside, kHitVisible, &outside));
}

TEST_F(Elements, LeaveNothingBehindWhenTheyGo) {
    ElementLink link;
    link = element;
    Zel0SetGValue(kSlotHover, element);
    Send(element, kTimerStart, 10);
    // Moving to no parent takes the element out of the tree. The test holds no reference of its
    // own, so the link and the hover slot must both become empty.
    Send(element, kElementMove, nullptr);
    EXPECT_EQ(link, nullptr);
    EXPECT_EQ(Zel0GetGValue(kSlotHover), nullptr);
}

TEST_F(Elements, MayTakeTheirParentAwayWhenThePageIsHidden) {
    const ZelObject group = Add(top, kClassContainer), hovered = Add(group, kClassElement);
    const ZelObject focused = Add(top, kClassElement);
    Send(hovered, kElementSetHandler, RemoveParentOnLeave, 0);
    Zel0SetGValue(kSlotHover, hovered);
    Zel0SetGValue(kSlotFocus, focused);
    // Without this check the empty slot at the end would prove nothing.
    ASSERT_EQ(Zel0GetGValue(kSlotFocus), focused);
    // Hiding makes the hovered element leave, and its handler removes the group meanwhile. Of
    // three children, element and focused remain, and the focus must still be cleared afterwards.
    Send(top, kElementSetVisible, 0);
    EXPECT_EQ(Send(top, kNodeChildCount), 2);
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), nullptr);
}

TEST_F(Elements, StartAnimationsOnTheirStates) {
    struct Player : ZelClass<Player, Tag("play"), kClassElement> {
        // Describes the transition from state 0 to 1. The same pair in reverse plays it backward,
        // and 1 to 2 does not match.
        AnimationTrigger trigger = {"E", kTriggerTransition, 0, 1, 1};
        Word Handle(const Call& call) {
            switch (call.message) {
            case kAnimationStartTriggerCount:
                return 1;
            case kAnimationGetStartTrigger:
                return call.Answer(kAnimationGetStartTrigger, &trigger);
            case kAnimationSetMode:
                log_ += call.A(kAnimationSetMode) ? "backward " : "forward ";
                return 0;
            case kAnimationStart:
                log_ += "start ";
                return 0;
            }
            return call.Base();
        }
    };
    Player::Register(0);
    Add(top, Tag("play"), "player");
    Send(element, kElementAddStartedAnimation, "player");
    // Names are compared without regard to case, so this is a duplicate, and "nobody" is not
    // found. One animation remains.
    Send(element, kElementAddStartedAnimation, "PLAYER");
    Send(element, kElementAddStartedAnimation, "nobody");
    EXPECT_EQ(Send(element, kElementStartedAnimationCount), 1);
    Send(element, kElementTriggerState, 0, 1);
    Send(element, kElementTriggerState, 1, 0);
    Send(element, kElementTriggerState, 1, 2);
    EXPECT_EQ(log_, "forward start backward start ");
    // The container owns the player, so it has to go before the class does.
    top.Reset();
    Player::Unregister();
}

TEST_F(Elements, HandOnWhatTheyAreGiven) {
    // Both values need more than 32 bits. Cut to 32 bits, 5'000'000'000 would become 705'032'704,
    // and the comparison would fail.
    static constexpr intptr_t kGiven = 5'000'000'000, kAnswer = 6'000'000'000;
    struct Host : ZelClass<Host, Tag("host"), kClassElement> {
        Message awaited = {};
        Word a, b;
        Word Handle(const Call& call) {
            if (call.message != awaited)
                return call.Base();
            a = call.a;
            b = call.b;
            return kAnswer;
        }
    };
    Host::Register(0);
    const ObjectRef object = ObjectRef::New(Tag("host"));
    Host* host = Host::Of(object);
    const struct {
        Message sent, heard;
        intptr_t b, answer;
    } cases[] = {
        {kElementDrawnPartCount, kElementPartCount, 3, kAnswer},
        {kElementGetDrawnPart, kElementGetPart, 3, kAnswer},
        {kElementSetName, kNodeSetName, 3, kAnswer},
        {kElementPassParent, kNodeSetParent, 3, 0},
        {kNodeScriptApplied, kElementStateChanged, 0, 0},
    };
    for (const auto& c : cases) {
        host->awaited = c.heard;
        EXPECT_EQ(Send(object, c.sent, kGiven, c.b), c.answer) << c.sent.code;
        EXPECT_EQ(host->a, kGiven) << c.sent.code;
        EXPECT_EQ(host->b, c.b) << c.sent.code;
    }
}

TEST_F(Elements, AreHitAlsoWhenTheyKnowNoParent) {
    Guest::Register(0);
    LayOut(top, 100, 100);
    ObjectRef guest = ObjectRef::New(Tag("gues"));
    Send(top, kContainerInsert, guest, kLastChild);
    // Outside the 30 by 20 element, so the guest is the one that can be hit.
    const POINT point = {50, 50};
    EXPECT_EQ(Send(top, kElementHitTest, 0, &point), guest.Get());

    Zel0SetGValue(kSlotDrag, guest);
    // The container still holds the guest, so the drag slot keeps it until top goes.
    guest.Reset();
    EXPECT_TRUE(Zel0GetGValue(kSlotDrag));
    top.Reset();
    EXPECT_FALSE(Zel0GetGValue(kSlotDrag)) << "it went with its container";
}

TEST(Settings, AreSharedByAllObjects) {
    // There is no fixture here, so the test starts and ends the engine itself.
    Zel0InitEngine();
    SettingRecord record = {78, 5}; // a key of this test alone
    // For a key that was never set, the value in the record comes back as the default.
    EXPECT_EQ(Send(ObjectRef::New(kClassSettings), kSettingsGet, 0, &record), 5);
    record.value = 9;
    Send(ObjectRef::New(kClassSettings), kSettingsSet, 0, &record);
    // Cleared so that the 9 can only come from what another settings object stored.
    record.value = 0;
    EXPECT_EQ(Send(ObjectRef::New(kClassSettings), kSettingsGet, 0, &record), 9);
    Zel0UninitEngine();
}
