/*
 * Drives a root with two children side by side and checks where it sends the mouse, what it
 * redraws and how timers tick. Handlers and listeners write what they hear into strings and
 * counters at namespace level, which tests clear where earlier events would disturb the
 * comparison. Pointer events go in through a message record made up by the fixture, and the timer
 * test sets the clock itself instead of waiting.
 */
#include "platform/system/clock.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/engine/test_tree.h"

#include <string>

namespace {

std::string heard;

// Writes the element's name and the code's distance from kNotifyInput, such as "a7 ". For
// distances 0 to 3 the parameter is read as a pointer record and its x is added, as in "b1@10 ".
intptr_t Hear(ZelObject element, uint32_t code, intptr_t param, intptr_t) {
    if (code < kNotifyInput)
        return 0;
    heard += Node::Of(element)->name + std::to_string(code - kNotifyInput);
    if (auto* record = reinterpret_cast<const PointerRecord*>(param); record && code - kNotifyInput <= 3)
        heard += "@" + std::to_string(record->x);
    heard += " ";
    return 0;
}

int redrawn;

// Adds to a running total over all the elements that it listens to; the test resets it.
intptr_t CountRedraws(ZelObject, uint32_t code, intptr_t, intptr_t) {
    return redrawn += code == kNotifyRepaint;
}

// Asks for another redraw, and has the ticks switched off as a message sent meanwhile does.
intptr_t AskAgain(ZelObject element, uint32_t code, intptr_t, intptr_t isOnce) {
    // isOnce is the address of a flag in the test. The code is compared first, so other
    // notifications leave the flag alone, and the first repaint sets it and keeps later ones from
    // asking again.
    if (code == kNotifyRepaint && !std::exchange(*reinterpret_cast<bool*>(isOnce), true)) {
        Send(element, kElementLayoutChanged);
        Send(ObjectRef::New(kClassTimerWindow), kTimerWindowPaintOff);
    }
    return 0;
}

int timerMessages;

LRESULT CountTimerMessages(HWND, UINT message, WPARAM, LPARAM) {
    return timerMessages += message == WM_TIMER;
}

std::string ticks;

intptr_t HearTicks(ZelObject element, uint32_t code, intptr_t, intptr_t) {
    if (code == kNotifyTimer)
        ticks += Node::Of(element)->name;
    return 0;
}

class Roots : public EngineTest {
protected:
    // a covers x from 0 to 50 and b from 50 to 100. heard is cleared last, because setting up the
    // tree may already notify the handlers.
    Roots() {
        container->isHorizontal = true;
        for (const char* name : {"a", "b"}) {
            ZelObject element = AddElement(top, {kSizeFixed, 50}, {kSizeFixed, 50}, name);
            Send(element, kElementSetHandler, Hear);
        }
        Send(root, kRootSetElement, 0, top.Get());
        LayOut(top, 200, 50);
        heard.clear();
    }
    ~Roots() override { SetTickCountForTests(0); }

    void Pointer(PointerEvent event, int x, UINT message = WM_LBUTTONDOWN, DWORD time = 0) {
        // The record points to this message on the stack, so both serve for this one call. The
        // message's time is what the double click test varies.
        MSG source = {nullptr, message, 0, 0, time, {x, 10}};
        PointerRecord record = {x, 10, {}, 8, &source};
        Send(root, kRootPointerEvent, event, &record);
    }

    ZelObject Child(int index) { return Send(top, kContainerGetChild, index); }

    ObjectRef root = ObjectRef::New(kClassSurfaceRoot);
    ObjectRef top = ObjectRef::New(kClassContainer);
    Container* container = Container::Of(top);
};

} // namespace

TEST_F(Roots, SendTheMouseToWhatLiesUnderIt) {
    Pointer(PointerEvent::kMove, 10);
    Pointer(PointerEvent::kMove, 60);
    Pointer(PointerEvent::kLeftUp, 60);
    Pointer(PointerEvent::kLeftWindow, 0);
    // The x that a child hears is its own: 60 on the surface is 60 - 50 = 10 in b. On the way from
    // a to b, a's 8 comes before b's 7.
    EXPECT_EQ(heard, "a7 a1@10 a8 b7 b1@10 b3@10 b8 ");
}

TEST_F(Roots, SendItAllToWhoHoldsIt) {
    Pointer(PointerEvent::kMove, 10);
    // From here on a holds the mouse. At 60 it hears 8 because the mouse has left it, yet still
    // gets the move with x = 60. Giving up the capture brings the 9.
    Zel0SetGValue(kSlotCapture, Child(0));
    heard.clear();
    Pointer(PointerEvent::kMove, 60);
    Pointer(PointerEvent::kMove, 20);
    Zel0SetGValue(kSlotCapture, nullptr);
    EXPECT_EQ(heard, "a8 a1@60 a7 a1@20 a9 ");
}

TEST_F(Roots, TellDoubleClicks) {
    auto click = [&](DWORD time) { Pointer(PointerEvent::kLeftDown, 10, WM_LBUTTONDOWN, time); };
    Pointer(PointerEvent::kMove, 10);
    heard.clear();
    click(1000);
    click(1001);
    // Until now two presses 1 ms apart counted as two single ones. Afterwards 2050 makes a pair
    // with 2000 and is heard as 30; 2100 starts afresh and 9000 comes too late for it, so both are
    // plain presses.
    Send(Child(0), kElementSetTakesDoubleClicks, 1);
    for (DWORD time : {2000, 2050, 2100, 9000})
        click(time);
    EXPECT_EQ(heard, "a15 a2@10 a2@10 a2@10 a30 a2@10 a2@10 ");
}

TEST_F(Roots, TheWheelClimbsUntilSomebodyScrolls) {
    Send(top, kElementSetHandler, Hear);
    Node::Of(top)->name = "top";
    Zel0SetGValue(kSlotFocus, Child(1));
    heard.clear();
    // The high word of the parameter holds the wheel's distance, here one notch of 120 backwards.
    // The pointer lies over a, but b has the focus and a hears nothing.
    MSG source = {nullptr, WM_MOUSEWHEEL, static_cast<WPARAM>(-120) << 16, 0, 0, {}};
    PointerRecord record = {10, 10, {}, 8, &source};
    Send(root, kRootPointerEvent, PointerEvent::kWheel, &record);
    EXPECT_EQ(heard, "top33 b33 ") << "the focus element gets it, wherever the mouse is";
}

TEST_F(Roots, RedrawWhatChangedOnce) {
    redrawn = 0;
    for (ZelObject element : {Child(0), Child(1), top.Get()})
        Send(element, kElementAddListener, CountRedraws);
    Send(root, kRootRequest, kRequestPaint);
    Send(root, kRootQueueRepaint, Child(0));
    Send(root, kRootQueueRepaint, Child(0));
    Send(root, kRootRepaintChanged);
    EXPECT_EQ(redrawn, 1);
    Send(root, kRootRequest, kRequestPaint);
    Send(root, kRootQueueRepaint, Child(0));
    Send(root, kRootQueueRepaint, top.Get());
    Send(root, kRootQueueRepaint, Child(1));
    Send(root, kRootRepaintChanged);
    // The parent displaces a in the queue, and b is not added under it. One redraw of the parent
    // notifies three elements, so the total goes from 1 to 4.
    EXPECT_EQ(redrawn, 4) << "the whole tree, once";
}

TEST_F(Roots, TimersTickInSixtiethsOfASecond) {
    ObjectRef timers = ObjectRef::New(kClassTimer);
    auto at = [&](int sixtieths) {
        // Rounds up to the first whole millisecond at which so many sixtieths have passed: 29
        // gives 2905 / 6 = 484 and 31 gives 3105 / 6 = 517, on either side of the 500 ms that 30
        // sixtieths take.
        SetTickCountForTests(1'000'000'000'000 + (sixtieths * 100 + 5) / 6);
        Send(timers, kTimerTickPrompt);
        Send(timers, kTimerTickIdle);
    };
    at(0);
    for (int i : {0, 1})
        Send(Child(i), kElementSetHandler, HearTicks);
    Send(Child(0), kTimerStart, 30);
    Send(Child(1), kTimerStartPrompt, 60);
    at(29);
    EXPECT_EQ(ticks, "");
    at(31);
    EXPECT_EQ(ticks, "a");
    // With -1 a does not tick again, though its interval of 30 would have come round by 62. Only
    // b's first tick is added.
    Send(Child(0), kTimerStart, -1);
    at(62);
    EXPECT_EQ(ticks, "ab");
    EXPECT_EQ(Send(Child(1), kTimerStop), 1);
    EXPECT_EQ(Send(Child(1), kTimerStop), 0);
    at(200);
    EXPECT_EQ(ticks, "ab");
}

TEST_F(Roots, WhatIsAskedForDuringARedrawIsNotForgotten) {
    bool hasAsked = false;
    Send(Child(0), kElementAddListener, AskAgain, Word(&hasAsked));
    Send(Child(0), kElementLayoutChanged);
    Send(root, kRootRepaintChanged);
    const ObjectRef window = ObjectRef::New(kClassTimerWindow);
    Send(window, kTimerWindowSetHook, 0, CountTimerMessages);
    timerMessages = 0;
    MSG message;
    // This test waits for real timer messages. It stops at the first one, which proves that
    // RepaintChanged switched the ticks on again, and gives up after 60 seconds.
    for (const uint64_t end = GetTickCount64() + 60'000; !timerMessages && GetTickCount64() < end;)
        if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE))
            DispatchMessageW(&message);
    EXPECT_TRUE(hasAsked);
    EXPECT_GT(timerMessages, 0) << "nothing would wake the next redraw";
    Send(window, kTimerWindowRemoveHook);
}
