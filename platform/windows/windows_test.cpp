/*
 * Runs the window functions against real widgets of Qt and checks which messages arrive, in which
 * order, and what state remains. The fixture makes a popup with a child; their procedure writes
 * each message of interest into a Story and then lets the test's own handler answer. A test queues
 * input or calls a function, empties the queue with HandleAll and compares what Take returns. The
 * procedure reaches the Story through a global pointer, so the windows must end before that is
 * cleared. Later tests send events through Qt itself, or run Qt's dialog loops, to cover the way
 * between widgets and messages.
 */
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/kernel/threads.h"
#include "platform/system/text.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/keyboard.h"
#include "platform/windows/messages.h"
#include "platform/windows/monitors.h"
#include "platform/windows/system_values.h"
#include "platform/windows/timers.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QDialog>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

#include <ctime>
#include <functional>
#include <map>
#include <thread>

namespace {

using testing::ElementsAre;

// What the windows of a test were told, as "name message", and what they answer themselves.
struct Story {
    std::vector<std::string> lines;
    std::map<HWND, std::string> names;
    // Only messages listed here leave a line. Tests that look at others replace the whole map.
    std::map<UINT, std::string> messages = {{WM_LBUTTONDOWN, "press"},
                                            {WM_LBUTTONUP, "release"},
                                            {WM_LBUTTONDBLCLK, "double"},
                                            {WM_MOUSEMOVE, "move"},
                                            {WM_MOUSELEAVE, "leave"},
                                            {WM_MOUSEWHEEL, "wheel"},
                                            {WM_CAPTURECHANGED, "capture lost"},
                                            {WM_KEYDOWN, "key"},
                                            {WM_KEYUP, "key up"},
                                            {WM_SYSKEYDOWN, "system key"},
                                            {WM_CHAR, "letter"},
                                            {WM_TIMER, "timer"},
                                            {WM_PAINT, "paint"}};
    // Sees every message of the test class, listed or not, including those sent during creation.
    std::function<bool(const MSG&)> handle; // true: answered 0

    std::vector<std::string> Take() { return std::exchange(lines, {}); }
};

// A window procedure gets no pointer of ours, so the current test's Story is found through this.
// Null between tests.
Story* story = nullptr;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CREATE) {
        // Taken before anything is logged, so even a line about WM_CREATE itself would have its
        // name.
        story->names[window] = ToUtf8(reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpszName);
    }
    const auto known = story->messages.find(message);
    if (known != story->messages.end()) {
        story->lines.push_back(story->names[window] + " " + known->second);
    }
    if (message == WM_MOUSEMOVE) {
        // A request for WM_MOUSELEAVE holds for one leaving only, so it is renewed with each move.
        TRACKMOUSEEVENT track = {sizeof track, TME_LEAVE, window, 0};
        TrackMouseEvent(&track);
    }
    // The line is already written, so a handler that ends the window here does not lose it.
    if (story->handle && story->handle({window, message, wParam, lParam, 0, {}})) {
        return 0;
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

// Runs until nothing waits. It would not return while a handler posts a new message for each one
// it gets.
void HandleAll() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

class WindowsTest : public testing::Test {
protected:
    WindowsTest() {
        story = &story_;
        // The 16 asks for that many extra bytes in each window.
        const WNDCLASSW record = {CS_DBLCLKS, Procedure, 0,       16,      nullptr,
                                  nullptr,    nullptr,   nullptr, nullptr, u"Test"};
        RegisterClassW(&record);
        main_ = Make("main", WS_POPUP | WS_VISIBLE, {100, 100, 500, 400}, nullptr);
        // On the screen main covers (100, 100) to (500, 400) and the child (150, 150) to (250,
        // 250); most mouse positions below are chosen by that.
        child_ = Make("child", WS_CHILD | WS_VISIBLE, {50, 50, 150, 150}, main_);
        // A real desktop takes a moment to show the window and to make it active.
        for (int i = 0; i < 200 && !QGuiApplication::focusWindow(); ++i) {
            // Gives up after 200 rounds of 10 ms, about two seconds, if the focus never comes.
            HandleAll();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        HandleAll();
        // What came with the showing is dropped, so each test starts with an empty story.
        story_.Take();
    }

    ~WindowsTest() override {
        // The handler may refer to locals of the test body, which are gone by now, and ending the
        // windows still sends messages.
        story_.handle = nullptr;
        DestroyWindow(main_);
        HandleAll();
        // Registered as "Test", used as "TEST" and removed as "test": class names ignore case. It
        // fails while a window of the class exists.
        EXPECT_TRUE(UnregisterClassW(u"test", nullptr)) << "a window was left behind";
        story = nullptr;
    }

    HWND Make(const std::string& name, DWORD style, RECT place, HWND parent, DWORD extendedStyle = 0) {
        // The rectangle has edges, the call wants sizes: {100, 100, 500, 400} becomes 400 by 300
        // at (100, 100).
        return CreateWindowExW(extendedStyle, u"TEST", ToUtf16(name).c_str(), style, place.left, place.top,
                               place.right - place.left, place.bottom - place.top, parent, nullptr, nullptr,
                               nullptr);
    }

    Story story_;
    HWND main_, child_;
};

// Positions are on the screen. The event only waits in the queue; windows hear of it in HandleAll.
void Press(int x, int y) {
    QueueMouseForTests(WM_LBUTTONDOWN, x, y, MK_LBUTTON);
}
void Release(int x, int y) {
    QueueMouseForTests(WM_LBUTTONUP, x, y, 0);
}
void Move(int x, int y) {
    QueueMouseForTests(WM_MOUSEMOVE, x, y, 0);
}

COLORREF PixelOf(HWND window, int x, int y) {
    const HDC context = GetDC(window);
    const COLORREF colour = GetPixel(context, x, y);
    ReleaseDC(window, context);
    return colour;
}

// Draws at once, outside of WM_PAINT, so it works without an open area.
void Fill(HWND window, RECT area, COLORREF colour) {
    const HDC context = GetDC(window);
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(context, &area, brush);
    DeleteObject(brush);
    ReleaseDC(window, context);
}

// (110, 110) lies in main only, (160, 160) in the child. The window left behind hears of it before
// the new one gets its move, also on the way back.
TEST_F(WindowsTest, MouseMessagesComeInOrder) {
    Move(110, 110);
    HandleAll();
    Move(160, 160);
    Press(160, 160);
    Release(160, 160);
    Move(110, 110);
    HandleAll();
    EXPECT_THAT(story_.Take(), ElementsAre("main move", "main leave", "child move", "child press",
                                           "child release", "child leave", "main move"));
}

TEST_F(WindowsTest, GoingOutOfTheClientAreaIsLeaving) {
    Move(110, 110);
    HandleAll();
    // Answers 0 to the hit test, which is HTNOWHERE, so the mouse is no longer over the client
    // area although it is still over the window.
    story_.handle = [](const MSG& message) { return message.message == WM_NCHITTEST; };
    Move(120, 110);
    HandleAll();
    Move(130, 110);
    HandleAll();
    // The second move outside adds nothing: leaving is told once, and there is no client move.
    EXPECT_THAT(story_.Take(), ElementsAre("main move", "main leave"));
}

TEST_F(WindowsTest, TheCaptureBringsAllMouseMessages) {
    POINT seen = {};
    story_.handle = [&](const MSG& message) {
        if (message.message == WM_LBUTTONDOWN) {
            // Taking the capture again for the window that has it must not tell it that the
            // capture is lost; the first expectation would show that.
            SetCapture(message.hwnd);
            seen = {GET_X_LPARAM(message.lParam), GET_Y_LPARAM(message.lParam)};
        }
        return false;
    };
    SetCapture(child_);
    Move(700, 20); // outside of everything
    Press(20, 30);
    HandleAll();
    EXPECT_THAT(story_.Take(), ElementsAre("child move", "child press"));
    // Client positions may be negative: the child's corner is at 150, so 20 becomes -130. The
    // handler therefore needs the signed macros.
    EXPECT_EQ(seen.x, 20 - 150);
    EXPECT_EQ(seen.y, 30 - 150);

    // The capture passes straight from child to main. The child hears that it lost it and, as it
    // had asked during its move, that the mouse left.
    SetCapture(main_);
    EXPECT_EQ(GetCapture(), main_);
    Release(700, 20);
    HandleAll();
    ReleaseCapture(); // the mouse lies outside: the holder hears that it left
    HandleAll();
    EXPECT_THAT(story_.Take(),
                ElementsAre("child capture lost", "child leave", "main release", "main capture lost"));
}

TEST_F(WindowsTest, DisabledWindowsLeaveTheMouseToOthers) {
    EnableWindow(child_, FALSE);
    Press(160, 160);
    Release(160, 160);
    HandleAll();
    // The point lies in the disabled child, and its parent gets both messages instead.
    EXPECT_THAT(story_.Take(), ElementsAre("main press", "main release"));

    const HWND dialog = Make("dialog", WS_POPUP | WS_VISIBLE, {300, 300, 350, 350}, main_);
    EnableWindow(main_, FALSE);
    SetActiveWindow(dialog);
    // The press hits the disabled main, which must neither hear it nor take activation from the
    // dialog.
    Press(110, 110);
    HandleAll();
    EXPECT_EQ(GetActiveWindow(), dialog);
    EXPECT_THAT(story_.Take(), testing::Not(testing::Contains("main press")));
    // Enabled before the dialog ends, as modal dialogs do it, so that main can become active
    // again.
    EnableWindow(main_, TRUE);
    DestroyWindow(dialog);
    EXPECT_EQ(GetActiveWindow(), main_);
}

TEST_F(WindowsTest, KeysGoToTheFocus) {
    struct Case {
        HWND focus;
        bool withAlt;
        std::vector<std::string> story;
    };
    // With Alt only the system key leaves a line, since neither WM_SYSCHAR nor WM_SYSKEYUP is
    // listed in the story.
    const Case cases[] = {
        {child_, false, {"child key", "child letter", "child key up"}},
        {child_, true, {"child system key"}},
        {nullptr, false, {"main system key"}}}; // the active window, so that dialogs can be closed
    for (const Case& one : cases) {
        SetFocus(one.focus);
        SetKeyStateForTests(VK_MENU, one.withAlt);
        QueueKeyForTests('A', TRUE, u'a');
        QueueKeyForTests('A', FALSE, 0);
        HandleAll();
        EXPECT_EQ(story_.Take(), one.story);
    }
    // Releases Alt for the tests that follow.
    SetKeyStateForTests(VK_MENU, FALSE);
}

TEST_F(WindowsTest, KeyStateFollowsTheMessages) {
    SetFocus(main_);
    QueueKeyForTests(VK_SHIFT, TRUE, 0);
    // A held key gives a negative state. The key is still waiting, so GetKeyState calls it up
    // while GetAsyncKeyState already calls it down; after HandleAll both agree.
    EXPECT_GE(GetKeyState(VK_SHIFT), 0);
    EXPECT_LT(GetAsyncKeyState(VK_SHIFT), 0);
    HandleAll();
    EXPECT_LT(GetKeyState(VK_SHIFT), 0);
    QueueKeyForTests(VK_SHIFT, FALSE, 0);
    HandleAll();
    EXPECT_GE(GetKeyState(VK_SHIFT), 0);

    // Mouse events between the press and the release of Alt must not leave it held.
    QueueKeyForTests(VK_MENU, TRUE, 0);
    Press(160, 160);
    Release(160, 160);
    QueueKeyForTests(VK_MENU, FALSE, 0);
    HandleAll();
    EXPECT_GE(GetAsyncKeyState(VK_MENU), 0);
}

TEST_F(WindowsTest, AKeyThatIsPressedAgainInTheMomentOfItsReleaseIsHeld) {
    const auto isRepeat = [](quint64 released, quint64 pressed) {
        constexpr quint32 kPlaceOfEnter = 36;
        std::optional<KeyRecord> record;
        for (const auto& [type, time] :
             {std::pair{QEvent::KeyRelease, released}, std::pair{QEvent::KeyPress, pressed}}) {
            QKeyEvent event(type, Qt::Key_Return, Qt::NoModifier, kPlaceOfEnter, 0, 0);
            event.setTimestamp(time);
            // Overwritten in each round, so what remains is the record of the press.
            record = ToKeyRecord(event);
        }
        // Bit 30 says that the key was already down before. The shift binds tighter than the `&`,
        // so no brackets are needed.
        return bool(record.value().details & 1 << 30);
    };
    // A release and a press with the same time count as one held key; a single millisecond between
    // them makes a new press.
    EXPECT_TRUE(isRepeat(1000, 1000));
    EXPECT_FALSE(isRepeat(1000, 1001));
    // Leaves Enter released for the tests that follow.
    SetKeyStateForTests(VK_RETURN, FALSE);
}

TEST_F(WindowsTest, KeysHaveTheirNamesOnEveryKeyboard) {
    struct Case {
        int types;
        quint32 place;
        int key;
    };
    constexpr quint32 k1 = 10, k6 = 15, kS = 39;
    // Neither the sign nor the place decides alone. The place of 1 gives '1' for an ampersand but
    // VK_OEM_PLUS for a plus, and the place of S gives 'S' for a Russian letter but 'O' for a
    // Latin O.
    for (const Case& one : {Case{Qt::Key_1, k1, '1'}, Case{Qt::Key_Ampersand, k1, '1'}, // French
                            Case{Qt::Key_Minus, k6, VK_OEM_MINUS},                      // French
                            Case{Qt::Key_Plus, k1, VK_OEM_PLUS},                        // Swiss
                            Case{0x42B, kS, 'S'}, Case{Qt::Key_O, kS, 'O'}}) {          // Russian, Dvorak
        const QKeyEvent event(QEvent::KeyRelease, one.types, Qt::NoModifier, one.place, 0, 0);
        EXPECT_EQ(ToKeyRecord(event).value().key, one.key) << one.types;
    }
}

TEST_F(WindowsTest, AClosedWindowLeavesNoKeyHeld) {
    const HWND popup = Make("popup", WS_POPUP | WS_VISIBLE, {300, 300, 350, 350}, main_);
    for (const int key : {VK_ESCAPE, VK_SHIFT})
        QueueKeyForTests(key, TRUE, 0);
    HandleAll();
    DestroyWindow(popup); // and the releases are lost
    // Escape counts as released once the window that got it is gone, while Shift, a modifier,
    // stays held.
    EXPECT_GE(GetAsyncKeyState(VK_ESCAPE), 0);
    EXPECT_LT(GetAsyncKeyState(VK_SHIFT), 0);
    SetKeyStateForTests(VK_SHIFT, FALSE);
}

TEST_F(WindowsTest, ActivationTellsBothWindows) {
    story_.messages = {{WM_ACTIVATE, "activation"}, {WM_SETFOCUS, "focus"}, {WM_KILLFOCUS, "focus lost"}};
    const HWND popup = Make("popup", WS_POPUP | WS_VISIBLE, {300, 300, 350, 350}, main_);
    // Both windows hear of the activation, the one that loses it first; only then does the focus
    // move, in the same order.
    EXPECT_THAT(story_.Take(),
                ElementsAre("main activation", "popup activation", "main focus lost", "popup focus"));
    EXPECT_EQ(GetParent(popup), main_);
    EXPECT_EQ(GetLastActivePopup(main_), popup);
    // Shown without activation and owned by the popup, so it stands near at hand when the popup
    // ends and the next active window is chosen.
    ShowWindow(Make("note", WS_POPUP, {300, 300, 350, 350}, popup), SW_SHOWNOACTIVATE);
    DestroyWindow(popup); // its note ends too and is never active
    EXPECT_THAT(story_.Take(),
                ElementsAre("popup activation", "main activation", "popup focus lost", "main focus"));

    // A WS_CHILD of the desktop is placed and clicked like a top-level window, yet neither showing
    // nor pressing it may activate it.
    const HWND menu =
        Make("menu", WS_CHILD, {300, 300, 350, 350}, GetDesktopWindow(), WS_EX_TOPMOST | WS_EX_TOOLWINDOW);
    SetWindowPos(menu, nullptr, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    Press(310, 310);
    HandleAll();
    EXPECT_EQ(GetActiveWindow(), main_);
    // Empty means that main has kept activation and focus throughout.
    EXPECT_THAT(story_.Take(), ElementsAre());
    EXPECT_EQ(WindowFromPoint({310, 310}), menu);
    DestroyWindow(menu);
}

TEST_F(WindowsTest, WindowsEndFromTheOutsideIn) {
    story_.messages = {{WM_DESTROY, "destroy"}, {WM_NCDESTROY, "end"}};
    const HWND owner = Make("owner", WS_POPUP | WS_VISIBLE, {0, 0, 50, 50}, nullptr);
    const HWND part = Make("part", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, owner);
    // Made with a child as its parent, so its owner is that child's top-level window, "owner".
    const HWND owned = Make("owned", WS_POPUP, {0, 0, 0, 0}, part);
    // Still waiting when its window ends.
    PostMessageW(part, WM_USER, 0, 0);
    SendMessageW(owner, WM_CLOSE, 0, 0);
    // The owned window is completely gone before its owner hears anything. Then WM_DESTROY runs
    // from outside in, and WM_NCDESTROY from inside out.
    EXPECT_THAT(story_.Take(), ElementsAre("owned destroy", "owned end", "owner destroy", "part destroy",
                                           "part end", "owner end"));
    EXPECT_FALSE(IsWindow(owner) || IsWindow(part) || IsWindow(owned));

    story_.handle = [](const MSG& message) { return message.message == WM_NCDESTROY; };
    // Answers WM_CREATE with -1, which makes the creation fail after the record exists.
    const auto refuse = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        return message == WM_CREATE ? -1 : DefWindowProcW(window, message, wParam, lParam);
    };
    const WNDCLASSA record = {0, refuse, 0, 0, nullptr, nullptr, nullptr, nullptr, nullptr, "Refuses"};
    EXPECT_NE(RegisterClassA(&record), 0);
    EXPECT_EQ(RegisterClassA(&record), 0);
    EXPECT_EQ(CreateWindowExA(0, "refuses", "", 0, 0, 0, 9, 9, nullptr, nullptr, nullptr, nullptr), nullptr);
    // Succeeds only if the refused window no longer counts for its class.
    EXPECT_TRUE(UnregisterClassA("Refuses", nullptr));
}

TEST_F(WindowsTest, AWindowThatEndsGetsNoCapture) {
    const HWND window = Make("window", WS_POPUP | WS_VISIBLE, {600, 0, 700, 100}, main_);
    const HWND part = Make("part", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, window);
    int asked = 0;
    story_.handle = [&](const MSG& sent) {
        if (sent.message == WM_DESTROY) {
            // Tried while the window and later the part hear WM_DESTROY. Both are ending, so the
            // capture must stay free.
            SetCapture(part);
            EXPECT_EQ(GetCapture(), nullptr);
            ++asked;
        }
        return false;
    };
    DestroyWindow(window);
    story_.handle = nullptr;
    // Once for the window and once for its part, so both really went through the handler.
    EXPECT_EQ(asked, 2);
}

TEST_F(WindowsTest, WindowsMayEndInsideTheirOwnMessages) {
    // Each round lets the window end itself during one of these; the fixed steps below bring about
    // all of them.
    const UINT fatal[] = {WM_SIZE,      WM_PAINT,          WM_LBUTTONDOWN, WM_ACTIVATE,
                          WM_KILLFOCUS, WM_CAPTURECHANGED, WM_SETCURSOR};
    for (const UINT message : fatal) {
        // Off while the windows are made, because creation sends WM_SIZE as well and would end
        // them too early.
        story_.handle = nullptr;
        const HWND window = Make("window", WS_POPUP | WS_VISIBLE, {600, 0, 700, 100}, main_);
        const HWND part = Make("part", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, window);
        SetFocus(part);
        SetCapture(part);
        story_.handle = [&](const MSG& sent) {
            if (sent.message == message && (sent.hwnd == window || sent.hwnd == part)) {
                DestroyWindow(window);
            }
            return false;
        };
        // The width goes from 100 to 120, which sends WM_SIZE. The next steps take away focus and
        // capture, and the press with HandleAll brings cursor, button and paint messages. Calls on
        // a handle that has already ended must do no harm.
        MoveWindow(window, 600, 0, 120, 100, TRUE);
        SetFocus(main_);
        ReleaseCapture();
        Press(610, 10);
        HandleAll();
        ShowWindow(window, SW_HIDE);
        EXPECT_FALSE(IsWindow(window) || IsWindow(part)) << message;
    }
    story_.handle = nullptr;
}

TEST_F(WindowsTest, APartMayTakeItsParentAlong) {
    const HWND window = Make("window", WS_POPUP | WS_VISIBLE, {600, 0, 700, 100}, main_);
    const HWND part = Make("part", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, window);
    story_.handle = [&](const MSG& sent) {
        if (sent.message == WM_DESTROY && sent.hwnd == part) {
            // The inner call ends the window and, with it, the part, which is already marked as
            // ending and is not told twice. Back in the outer call, Remove finds the part's handle
            // gone and stops.
            DestroyWindow(window);
        }
        return false;
    };
    DestroyWindow(part);
    EXPECT_FALSE(IsWindow(window) || IsWindow(part));
}

TEST_F(WindowsTest, LoopsNest) {
    const HWND dialog = Make("dialog", WS_POPUP | WS_VISIBLE, {300, 300, 350, 350}, main_);
    int depth = 0;
    const auto loop = [&] {
        ++depth;
        MSG message;
        // WM_QUIT makes GetMessageW answer 0 and is used up by that, so each quit ends just the
        // innermost loop.
        while (GetMessageW(&message, nullptr, 0, 0)) {
            DispatchMessageW(&message);
        }
        --depth;
        // For WM_QUIT this is the number given to PostQuitMessage.
        return static_cast<int>(message.wParam);
    };
    int innerResult = 0;
    story_.handle = [&](const MSG& message) {
        if (message.message == WM_USER) { // the outer loop runs a dialog
            // Starts the second loop from inside a message of the first. The timer ends the inner
            // one with 5, and only after that does 7 end the outer one.
            innerResult = loop();
            PostQuitMessage(7);
        } else if (message.message == WM_TIMER && depth == 2) {
            KillTimer(dialog, message.wParam);
            PostQuitMessage(5);
        }
        return false;
    };
    SetTimer(dialog, 3, 10, nullptr);
    PostMessageW(main_, WM_USER, 0, 0);
    EXPECT_EQ(loop(), 7);
    EXPECT_EQ(innerResult, 5);
    EXPECT_EQ(depth, 0);
    DestroyWindow(dialog);
}

TEST_F(WindowsTest, WaitingCostsNothing) {
    HandleAll();
    SetTimer(main_, 1, 300, nullptr);
    const std::clock_t before = std::clock();
    MSG message;
    GetMessageW(&message, nullptr, 0, 0);
    // std::clock counts processor time, not elapsed time: waiting by polling would use up about
    // the whole 0.3 seconds.
    const double used = double(std::clock() - before) / CLOCKS_PER_SEC;
    EXPECT_EQ(message.message, WM_TIMER);
    EXPECT_LT(used, 0.15); // of 0.3 seconds
    KillTimer(main_, 1);
}

TEST_F(WindowsTest, TimersTickOnceHoweverLateTheyAreHeard) {
    constexpr auto kPeriod = std::chrono::milliseconds(10);
    SetTimer(main_, 1, kPeriod.count(), nullptr);
    std::this_thread::sleep_for(5 * kPeriod); // at least: that is what makes it late
    const auto start = std::chrono::steady_clock::now();
    // The timer is overdue by now, yet the posted message has to come out first.
    PostMessageW(main_, WM_USER, 0, 0);
    MSG message;
    ASSERT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_USER);
    ASSERT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
    // Five periods have passed but make one tick.
    EXPECT_EQ(message.message, WM_TIMER);
    // Only periods that end from now on give further ticks.
    int further = 0;
    while (PeekMessageW(&message, nullptr, WM_TIMER, WM_TIMER, PM_REMOVE))
        further++;
    // After 25 ms, for instance, 25 / 10 + 1 allows three more ticks. The bound grows with the
    // time used, so a slow machine does not fail.
    EXPECT_LE(further, (std::chrono::steady_clock::now() - start) / kPeriod + 1);
    EXPECT_TRUE(KillTimer(main_, 1));
    EXPECT_FALSE(KillTimer(main_, 1));
}

TEST_F(WindowsTest, AFloodOfPostedMessagesLetsTheOthersThrough) {
    story_.handle = [&](const MSG& message) {
        if (message.message == WM_USER) {
            // Each message posts its successor, so the queue never runs empty. HandleAll would
            // never return here, hence the loop with a limit of a minute.
            PostMessageW(main_, WM_USER, 0, 0);
        }
        return false;
    };
    PostMessageW(main_, WM_USER, 0, 0);
    SetTimer(main_, 1, 10, nullptr);
    Press(110, 110);
    InvalidateRect(child_, nullptr, FALSE);
    // A press, an open area and a timer must each get their turn; order and repetitions do not
    // matter.
    const auto everything = testing::IsSupersetOf({"main press", "child paint", "main timer"});
    const auto start = std::chrono::steady_clock::now();
    while (!testing::Value(story_.lines, everything) &&
           std::chrono::steady_clock::now() - start < std::chrono::minutes(1)) {
        MSG message;
        GetMessageW(&message, nullptr, 0, 0);
        DispatchMessageW(&message);
    }
    EXPECT_THAT(story_.lines, everything);
    KillTimer(main_, 1);
    // The last waiting WM_USER now posts no successor, and the flood ends.
    story_.handle = nullptr;
}

TEST_F(WindowsTest, OtherThreadsPostAndSend) {
    constexpr int kThreads = 4, kMessages = 5000;
    int posted = 0, sent = 0;
    story_.handle = [&](const MSG& message) {
        // Plain integers will do, as the handler runs on the thread of the window, also for what
        // other threads send.
        posted += message.message == WM_USER;
        sent += message.message == WM_USER + 1;
        return false;
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < kThreads; ++i) {
        threads.emplace_back([&] {
            for (int n = 0; n < kMessages; ++n) {
                PostMessageW(main_, WM_USER, 0, 0);
            }
            // Blocks until this thread answers from its loop; 4 is the length of "main".
            EXPECT_EQ(SendMessageW(main_, WM_GETTEXTLENGTH, 0, 0), 4);
            SendMessageW(main_, WM_USER + 1, 0, 0);
            // Posted after the send has returned. Once the loop has counted 4 * 5001 = 20004
            // posts, all sends are therefore counted too.
            PostMessageW(main_, WM_USER, 0, 0);
        });
    }
    MSG message;
    while (posted < kThreads * (kMessages + 1)) {
        GetMessageW(&message, nullptr, 0, 0);
        DispatchMessageW(&message);
    }
    for (std::thread& thread : threads) {
        // Joining before the loop would hang: the threads would wait for answers that only this
        // thread gives.
        thread.join();
    }
    EXPECT_EQ(sent, kThreads);

    // A single post ends a long sleep.
    std::thread later([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        PostMessageW(main_, WM_USER + 2, 0, 0);
    });
    GetMessageW(&message, nullptr, 0, 0);
    EXPECT_EQ(message.message, WM_USER + 2);
    later.join();
}

TEST_F(WindowsTest, EachThreadHasItsMessages) {
    const WNDCLASSW record = {0, DefWindowProcW, 0, 0, nullptr, nullptr, nullptr, nullptr, nullptr, u"Plain"};
    RegisterClassW(&record);
    std::atomic<HWND> window = nullptr;
    std::atomic<DWORD> thread = 0;
    std::atomic<int> ticks = 0;
    std::thread worker([&] {
        const HWND made =
            CreateWindowExW(0, u"Plain", u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
        SetTimer(made, 1, 10, nullptr);
        window = made;
        // Set after the window, so whoever sees the thread's number can also use the window.
        thread = GetCurrentThreadId();
        MSG message;
        while (GetMessageW(&message, nullptr, 0, 0)) {
            ticks += message.message == WM_TIMER;
            // Sent to the thread and not to a window, so the loop has to look at it before
            // dispatching.
            if (message.message == WM_APP) {
                PostQuitMessage(0);
            }
            DispatchMessageW(&message);
        }
    });
    while (!thread) {
        std::this_thread::yield();
    }
    // The worker owns the window and answers from its own loop.
    EXPECT_EQ(SendMessageW(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(u"across")), TRUE);
    char text[5];
    // Five bytes hold four letters and the closing zero, so "across" is cut to "acro".
    EXPECT_EQ(GetWindowTextA(window, text, sizeof text), 4);
    EXPECT_STREQ(text, "acro");
    while (ticks < 2) {
        std::this_thread::yield();
    }
    EXPECT_TRUE(PostThreadMessageW(thread, WM_APP, 0, 0));
    worker.join();
    // The worker never destroyed its window. It went with the thread's queue, which also frees the
    // class for the last line.
    EXPECT_FALSE(IsWindow(window));
    EXPECT_FALSE(PostThreadMessageW(thread, WM_APP, 0, 0));
    EXPECT_TRUE(UnregisterClassW(u"Plain", nullptr));
}

TEST_F(WindowsTest, OpenAreasAddUpUntilPainted) {
    RECT painted = {};
    story_.handle = [&](const MSG& message) {
        if (message.message != WM_PAINT || message.hwnd != main_) {
            return false;
        }
        PAINTSTRUCT paint;
        BeginPaint(main_, &paint);
        painted = paint.rcPaint;
        const RECT all = {0, 0, 500, 300};
        // Paints everything white, but the context lets only the open areas through.
        FillRect(paint.hdc, &all, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
        EndPaint(main_, &paint);
        return true;
    };
    Fill(main_, {0, 0, 400, 300}, 0x112233);
    const RECT a = {10, 10, 20, 20}, b = {30, 12, 35, 50};
    InvalidateRect(main_, &a, FALSE);
    InvalidateRect(main_, &b, FALSE);
    PostMessageW(main_, WM_USER, 0, 0);
    HandleAll();
    EXPECT_THAT(story_.Take(), ElementsAre("main paint"));
    // The reported rectangle surrounds both areas: (10, 10) to (20, 20) and (30, 12) to (35, 50)
    // give (10, 10) to (35, 50).
    EXPECT_EQ(painted.left, 10);
    EXPECT_EQ(painted.top, 10);
    EXPECT_EQ(painted.right, 35);
    EXPECT_EQ(painted.bottom, 50);
    EXPECT_EQ(PixelOf(main_, 15, 15), 0xFFFFFFu);
    EXPECT_EQ(PixelOf(main_, 25, 15), 0x112233u) << "between the open areas";

    // What was drawn stays, also when the window grows; only the new strip is to be painted.
    MoveWindow(main_, 100, 100, 410, 300, TRUE);
    UpdateWindow(main_);
    // The width went from 400 to 410, so only columns 400 to 409 are open.
    EXPECT_EQ(painted.left, 400);
    EXPECT_EQ(PixelOf(main_, 25, 15), 0x112233u);
    EXPECT_EQ(PixelOf(main_, 405, 15), 0xFFFFFFu);

    // The result 2 is SIMPLEREGION, a single rectangle. Moving the area down by 5 uncovers its
    // rows 12 to 16, so the rectangle's bottom is 17.
    EXPECT_EQ(ScrollWindowEx(main_, 0, 5, &b, &b, nullptr, &painted, SW_INVALIDATE), 2);
    EXPECT_EQ(painted.bottom, 17);
    EXPECT_EQ(PixelOf(main_, 32, 15), 0xFFFFFFu);
}

TEST_F(WindowsTest, PlacesAndSizes) {
    story_.messages = {{WM_SIZE, "size"}};
    SetWindowPos(main_, nullptr, 20, 30, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
    // Moving alone sends no WM_SIZE.
    EXPECT_THAT(story_.Take(), ElementsAre());
    RECT place;
    GetWindowRect(child_, &place);
    // Main now begins at (20, 30) and the child at (50, 50) in it, so its left edge is at 70 and
    // its bottom at 30 + 150 = 180.
    EXPECT_EQ(place.left, 70);
    EXPECT_EQ(place.bottom, 180);
    POINT point = {1, 2};
    MapWindowPoints(child_, main_, &point, 1);
    EXPECT_EQ(point.x, 51);

    ShowWindow(main_, SW_MAXIMIZE);
    EXPECT_TRUE(IsZoomed(main_));
    HandleAll();
    GetClientRect(main_, &place);
    EXPECT_EQ(place.right, GetSystemMetrics(SM_CXMAXIMIZED));
    ShowWindow(main_, SW_RESTORE);
    HandleAll();
    GetWindowRect(main_, &place);
    // Back where it was before the maximising, with the width of 400.
    EXPECT_EQ(place.left, 20);
    EXPECT_EQ(place.right, 420);
    EXPECT_THAT(story_.Take(), ElementsAre("main size", "main size"));
}

TEST_F(WindowsTest, TheCursorIsThatOfTheWindowUnderTheMouse) {
    const auto shape = [] { return QApplication::activeWindow()->cursor().shape(); };
    SetClassLongW(main_, GCL_HCURSOR, reinterpret_cast<intptr_t>(LoadCursorW(nullptr, IDC_CROSS)));
    Move(110, 110);
    HandleAll();
    EXPECT_EQ(shape(), Qt::CrossCursor);
    SetClassLongW(main_, GCL_HCURSOR, reinterpret_cast<intptr_t>(LoadCursorW(nullptr, IDC_WAIT)));
    // The new cursor of the class shows without another mouse move.
    EXPECT_EQ(shape(), Qt::WaitCursor);
    EXPECT_EQ(SetCursor(nullptr), LoadCursorW(nullptr, IDC_WAIT));
    // A null cursor hides the pointer; the call answers the one that was shown before.
    EXPECT_EQ(shape(), Qt::BlankCursor);
    EXPECT_EQ(LoadCursorW(nullptr, 1), nullptr);
    // Without a cursor of the class, what SetCursor chooses below is not replaced.
    SetClassLongW(main_, GCL_HCURSOR, 0);

    // Once the mouse has gone to a dialog, what it pointed at before no longer counts.
    SetCursor(LoadCursorW(nullptr, IDC_SIZEALL));
    const QWidget* left = QApplication::activeWindow();
    EXPECT_EQ(left->cursor().shape(), Qt::SizeAllCursor);
    const HWND dialog = Make("dialog", WS_POPUP | WS_VISIBLE, {600, 100, 700, 200}, main_);
    Move(650, 150);
    HandleAll();
    EXPECT_EQ(left->cursor().shape(), Qt::ArrowCursor);
    DestroyWindow(dialog);
}

// Dialogs of Qt run a loop of their own, in which our windows live on.
TEST_F(WindowsTest, MessagesAreHandledInsideLoopsOfQt) {
    QDialog dialog;
    int ticks = 0;
    story_.handle = [&](const MSG& message) {
        // The third tick posts a message and that one closes the dialog, so timers and posted
        // messages both have to get through Qt's loop.
        if (message.message == WM_TIMER && ++ticks == 3) {
            PostMessageW(main_, WM_USER, 0, 0);
        } else if (message.message == WM_USER) {
            dialog.done(4);
        }
        return false;
    };
    SetTimer(main_, 1, 10, nullptr);
    EXPECT_EQ(dialog.exec(), 4);
    EXPECT_GE(ticks, 3);
    KillTimer(main_, 1);
}

TEST_F(WindowsTest, WhatIsDrawnInsideLoopsOfQtIsShown) {
    struct WaitForPaint : QDialog {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::Paint) {
                // Only a paint event accepts the dialog. The filter sits on the application and is
                // installed after the first painting, so the event must come from the drawing
                // below.
                QTimer::singleShot(0, this, &QDialog::accept);
            }
            return false;
        }
    } dialog;
    QTimer::singleShot(20, &dialog, [&] { // the dialog itself has been painted by now
        qApp->installEventFilter(&dialog);
        Fill(child_, {0, 0, 9, 9}, 255);
    });
    // Ends the dialog with the other result after a minute, so a missing paint fails the test
    // instead of hanging it.
    QTimer::singleShot(60'000, &dialog, &QDialog::reject);
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    qApp->removeEventFilter(&dialog);
}

TEST_F(WindowsTest, AFloodOfMessagesLeavesLoopsOfQtAlive) {
    QDialog dialog;
    story_.handle = [&](const MSG& message) {
        // Every handled message posts the next, while Qt's own timer still has to fire and close
        // the dialog.
        return message.message == WM_USER && PostMessageW(main_, WM_USER, 0, 0);
    };
    PostMessageW(main_, WM_USER, 0, 0);
    QTimer::singleShot(20, &dialog, [&] { dialog.done(4); });
    EXPECT_EQ(dialog.exec(), 4);
    story_.handle = nullptr;
}

TEST_F(WindowsTest, QuittingEndsLoopsOfQtToo) {
    QDialog dialog;
    story_.handle = [](const MSG& message) {
        if (message.message == WM_USER) {
            PostQuitMessage(5);
        }
        return false;
    };
    PostMessageW(main_, WM_USER, 0, 0);
    // A way out after three seconds; its 9 would differ from the expected result.
    QTimer::singleShot(3000, &dialog, [&] { dialog.done(9); });
    EXPECT_EQ(dialog.exec(), QDialog::Rejected);
    MSG message;
    // The quit stays in the queue after it has closed the dialog, so that the program's own loop
    // ends as well, with the same number.
    ASSERT_TRUE(PeekMessageW(&message, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE));
    EXPECT_EQ(message.wParam, 5u);
}

TEST_F(WindowsTest, ASessionAlsoEndsWithoutAWindow) {
    ShowWindow(main_, SW_HIDE);
    QEvent quit(QEvent::Quit);
    // Stands for the desktop asking the program to end. With main hidden, the wish has to arrive
    // as WM_QUIT.
    QCoreApplication::sendEvent(qApp, &quit);
    MSG message;
    EXPECT_TRUE(PeekMessageW(&message, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE));
}

// Qt reports the whole drag where it began.
TEST_F(WindowsTest, AReleaseGoesToTheWindowUnderTheMouse) {
    QWindow* window = QGuiApplication::focusWindow();
    ASSERT_NE(window, nullptr);
    const HWND list = Make("list", WS_POPUP, {600, 100, 700, 200}, main_, WS_EX_TOPMOST | WS_EX_TOOLWINDOW);
    ShowWindow(list, SW_SHOWNOACTIVATE);
    QTest::mousePress(window, Qt::LeftButton, {}, {10, 10});
    // Relative to main at (100, 100), this is (650, 150) on the screen, inside the list, though Qt
    // reports it to the window of the press.
    QTest::mouseRelease(window, Qt::LeftButton, {}, {550, 50});
    HandleAll();
    EXPECT_THAT(story_.Take(), testing::Contains("list release"));
    QTest::mousePress(window, Qt::LeftButton, {}, {10, 10});
    QTest::mouseRelease(window, Qt::LeftButton, {}, {550, 350}); // outside of all windows
    HandleAll();
    // Nobody was under the mouse at (650, 450), yet the button must not stay held.
    EXPECT_GE(GetKeyState(VK_LBUTTON), 0);
    DestroyWindow(list);
}

// A tip keeps an owner when the window that it belongs to becomes a part of another.
TEST_F(WindowsTest, OwnedWindowsFollowTheirOwnerIntoAnother) {
    const HWND view = Make("view", WS_POPUP | WS_VISIBLE, {600, 100, 700, 200}, main_);
    const HWND tip = Make("tip", WS_POPUP, {600, 100, 700, 200}, view, WS_EX_TOPMOST | WS_EX_TOOLWINDOW);
    SetParent(view, main_);
    // The view has no WS_CHILD, so this asks for its owner, and a part of another window has none.
    EXPECT_EQ(GetParent(view), nullptr);
    EXPECT_EQ(GetParent(tip), main_);
    // The tip now belongs to main and outlives the view.
    DestroyWindow(view);
    // ShowWindow answers whether the window was visible before, hence FALSE although it now shows.
    EXPECT_TRUE(ShowWindow(tip, SW_SHOWNOACTIVATE) == FALSE && IsWindowVisible(tip));
    DestroyWindow(main_);
    EXPECT_FALSE(IsWindow(tip));
}

TEST_F(WindowsTest, AClickOnTheCaptionThatIsHandledLateMovesNothing) {
    story_.handle = [](const MSG& message) {
        if (message.message == WM_LBUTTONDOWN) {
            const LPARAM onScreen = MAKELPARAM(110, 110);
            // Asks for the move that a press on a title bar starts.
            DefWindowProcW(message.hwnd, WM_NCLBUTTONDOWN, HTCAPTION, onScreen);
        }
        return false;
    };
    Press(110, 110);
    Release(110, 110);
    Move(450, 380);
    // All three events wait before the first is handled. The button is up again by then, so the
    // late request must not drag the window to the mouse.
    HandleAll();
    RECT place = {};
    GetWindowRect(main_, &place);
    EXPECT_EQ(place.left, 100);
    EXPECT_EQ(place.top, 100);
}

TEST_F(WindowsTest, TheDesktopKnowsTheSmallestSize) {
    story_.handle = [](const MSG& message) {
        if (message.message == WM_GETMINMAXINFO) {
            reinterpret_cast<MINMAXINFO*>(message.lParam)->ptMinTrackSize = {210, 120};
        }
        return false;
    };
    const HWND sizable = Make("sizable", WS_POPUP | WS_THICKFRAME, {0, 0, 300, 200}, main_);
    ShowWindow(sizable, SW_SHOWNORMAL);
    const auto isKnown = [] {
        // Looks through all top-level windows of Qt, since nothing here leads from a handle to its
        // QWindow.
        return std::ranges::any_of(QGuiApplication::topLevelWindows(), [](const QWindow* window) {
            return window->minimumSize() == QSize(210, 120);
        });
    };
    EXPECT_TRUE(isKnown());
    ShowWindow(sizable, SW_MAXIMIZE); // to any screen, also to a smaller one that comes later
    EXPECT_FALSE(isKnown());
    ShowWindow(sizable, SW_RESTORE);
    EXPECT_TRUE(isKnown());
}

TEST_F(WindowsTest, TheDesktopCannotSizeAWindowWithoutASizingFrame) {
    const auto isFixedAt = [](QSize size) {
        return std::ranges::any_of(QGuiApplication::topLevelWindows(), [&](const QWindow* window) {
            // Equal smallest and largest sizes leave the desktop nothing to change.
            return window->minimumSize() == size && window->maximumSize() == size;
        });
    };
    const HWND dialog = Make("dialog", WS_POPUP, {0, 0, 310, 210}, main_);
    ShowWindow(dialog, SW_SHOWNORMAL);
    EXPECT_TRUE(isFixedAt({310, 210}));
    MoveWindow(dialog, 0, 0, 330, 190, TRUE);
    // The limits have to move along when the program itself changes the size.
    EXPECT_TRUE(isFixedAt({330, 190}));
    ShowWindow(dialog, SW_MAXIMIZE);
    // Limits at the old size would keep the window from filling the screen.
    EXPECT_FALSE(isFixedAt({330, 190}));
}

TEST_F(WindowsTest, AMaximisedWindowStaysLargeWhileItIsMinimised) {
    const HWND window = Make("large", WS_POPUP | WS_THICKFRAME | WS_MAXIMIZEBOX, {0, 0, 300, 200}, main_);
    ShowWindow(window, SW_MAXIMIZE);
    ShowWindow(window, SW_MINIMIZE);
    EXPECT_TRUE(std::ranges::any_of(QGuiApplication::topLevelWindows(), [](const QWindow* shown) {
        // Both states at once, so the desktop can bring it back maximised.
        return shown->windowStates() == (Qt::WindowMinimized | Qt::WindowMaximized);
    }));
}

TEST_F(WindowsTest, AWindowComesBackWhenItsMonitorBecomesSmaller) {
    const HWND dialog = Make("dialog", WS_POPUP | WS_VISIBLE, {5000, 100, 5300, 300}, main_);
    const auto isSeen = [&] {
        RECT place = {};
        GetWindowRect(dialog, &place);
        // Asks for the full width and for both corners on a monitor. Right and bottom lie just
        // outside, so the last pixel is one less.
        return place.right - place.left == 300 &&
               MonitorFromPoint({place.left, place.top}, MONITOR_DEFAULTTONULL) &&
               MonitorFromPoint({place.right - 1, place.bottom - 1}, MONITOR_DEFAULTTONULL);
    };
    // Beyond the right, the left and the top edge, and once minimised, where the place to return
    // to must be corrected.
    for (const auto& [corner, how] : {std::pair{POINT{5000, 100}, SW_SHOWNORMAL},
                                      {{-5000, 100}, SW_SHOWNORMAL},
                                      {{100, -100}, SW_SHOWNORMAL},
                                      {{5000, 100}, SW_MINIMIZE}}) {
        MoveWindow(dialog, corner.x, corner.y, 300, 200, TRUE);
        ShowWindow(dialog, how);
        EXPECT_FALSE(isSeen());
        QScreen* screen = QGuiApplication::primaryScreen();
        // Reports a change of the monitor without making one, which is enough to have the windows
        // looked at again.
        emit screen->geometryChanged(screen->geometry());
        // The correction comes while messages are handled, so it gets up to two seconds.
        for (int i = 0; i < 200 && !isSeen(); ++i) {
            HandleAll();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        EXPECT_TRUE(isSeen());
        ShowWindow(dialog, SW_RESTORE);
        EXPECT_TRUE(isSeen());
        // No widget may be left at the old corner, even if the record has moved.
        EXPECT_TRUE(std::ranges::none_of(QGuiApplication::topLevelWindows(), [&](const QWindow* shown) {
            return shown->position() == QPoint(corner.x, corner.y);
        }));
    }
}

TEST_F(WindowsTest, AWindowIsRestoredWhereAMonitorIs) {
    const HWND window = Make("large", WS_POPUP | WS_THICKFRAME | WS_MAXIMIZEBOX, {0, 0, 300, 200}, main_);
    MoveWindow(window, 5000, 100, 300, 200, TRUE); // as if one had been there
    ShowWindow(window, SW_MAXIMIZE);
    ShowWindow(window, SW_RESTORE);
    RECT place = {};
    GetWindowRect(window, &place);
    EXPECT_TRUE(MonitorFromPoint({place.right - 1, place.bottom - 1}, MONITOR_DEFAULTTONULL));
    // The window is moved onto a monitor, not shrunk.
    EXPECT_EQ(place.right - place.left, 300);

    // It covers -200 to 100 and so sticks out over the left edge; the place to return to is
    // corrected while the window is maximised.
    MoveWindow(window, -200, 100, 300, 200, TRUE); // across two
    ShowWindow(window, SW_MAXIMIZE);
    QScreen* screen = QGuiApplication::primaryScreen();
    emit screen->geometryChanged(screen->geometry());
    for (int i = 0; i < 200 && place.left != 0; ++i) {
        HandleAll();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        // That place can only be read by restoring, so each round restores, looks and maximises
        // again until the left edge is 0.
        ShowWindow(window, SW_RESTORE);
        GetWindowRect(window, &place);
        ShowWindow(window, SW_MAXIMIZE);
    }
    EXPECT_EQ(place.left, 0);
}

// The way from the widget: double clicks, wheel and keys as Qt reports them.
TEST_F(WindowsTest, EventsOfQtBecomeMessages) {
    QWindow* window = QGuiApplication::focusWindow();
    ASSERT_NE(window, nullptr);
    QTest::mouseMove(window, {70, 70}); // wherever the test before has left it
    HandleAll();
    story_.Take();
    QTest::mouseClick(window, Qt::LeftButton, {}, {60, 60});
    QTest::mouseDClick(window, Qt::LeftButton, Qt::ShiftModifier, {60, 60});
    HandleAll();
    // Qt's double click consists of press, release, double and release, after the press and
    // release of the single click. Position (60, 60) in main lies in the child, which begins at
    // 50.
    EXPECT_THAT(story_.Take(), ElementsAre("child move", "child press", "child release", "child press",
                                           "child release", "child double", "child release"));
    // Shift was never pressed as a key; its state comes from the modifiers of the mouse event.
    EXPECT_LT(GetKeyState(VK_SHIFT), 0);
    QTest::keyClick(window, Qt::Key_X);
    HandleAll();
    EXPECT_THAT(story_.Take(), ElementsAre("main key", "main letter", "main key up"));

    // Fingers on a touchpad, which move aside a little as well.
    for (const int direction : {1, -1}) {
        // A notch of a wheel is 120. The two turns of 70 add up to 140 and pass it once, and the
        // sideways event between them must not spoil the sum.
        for (const QPoint turned : {QPoint(0, 70), QPoint(10, 0), QPoint(0, 70)}) {
            QWheelEvent wheel({60, 60}, window->mapToGlobal(QPointF(60, 60)), {}, direction * turned, {}, {},
                              Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(window, &wheel);
        }
        HandleAll();
        EXPECT_THAT(story_.Take(), testing::Contains("child wheel").Times(1)) << direction;
    }
}

} // namespace
