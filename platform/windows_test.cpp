#include "platform/desktop.h"
#include "platform/drawing_objects.h"
#include "platform/focus.h"
#include "platform/input.h"
#include "platform/messages.h"
#include "platform/shapes.h"
#include "platform/timers.h"
#include "platform/window_painting.h"
#include "platform/window_placement.h"
#include "platform/windows.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <thread>

namespace {

using testing::ElementsAre;

// What the windows of a test were told, as "name message", and what they answer themselves.
struct Story {
    std::vector<std::string> lines;
    std::map<HWND, std::string> names;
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
    std::function<bool(const MSG&)> handle; // true: answered 0

    std::vector<std::string> Take() { return std::exchange(lines, {}); }
};

Story* story = nullptr;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto known = story->messages.find(message);
    if (known != story->messages.end()) {
        story->lines.push_back(story->names[window] + " " + known->second);
    }
    if (message == WM_MOUSEMOVE) {
        TRACKMOUSEEVENT track = {sizeof track, TME_LEAVE, window, 0};
        TrackMouseEvent(&track);
    }
    if (story->handle && story->handle({window, message, wParam, lParam, 0, {}})) {
        return 0;
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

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
        const WNDCLASSW record = {CS_DBLCLKS, Procedure, 0,       16,      nullptr,
                                  nullptr,    nullptr,   nullptr, nullptr, u"Test"};
        RegisterClassW(&record);
        main_ = Make("main", WS_POPUP | WS_VISIBLE, {100, 100, 500, 400}, nullptr);
        child_ = Make("child", WS_CHILD | WS_VISIBLE, {50, 50, 150, 150}, main_);
        HandleAll();
        story_.Take();
    }

    ~WindowsTest() override {
        story_.handle = nullptr;
        DestroyWindow(main_);
        HandleAll();
        EXPECT_TRUE(UnregisterClassW(u"test", nullptr)) << "a window was left behind";
        story = nullptr;
    }

    HWND Make(const std::string& name, DWORD style, RECT place, HWND parent, DWORD extendedStyle = 0) {
        const HWND window = CreateWindowExW(extendedStyle, u"TEST", u"", style, place.left, place.top,
                                            place.right - place.left, place.bottom - place.top, parent,
                                            nullptr, nullptr, nullptr);
        story_.names[window] = name;
        return window;
    }

    Story story_;
    HWND main_, child_;
};

TEST_F(WindowsTest, MouseMessagesComeInOrder) {
    QueueMouseForTests(WM_MOUSEMOVE, 110, 110, 0);
    HandleAll();
    QueueMouseForTests(WM_MOUSEMOVE, 160, 160, 0);
    QueueMouseForTests(WM_LBUTTONDOWN, 160, 160, MK_LBUTTON);
    QueueMouseForTests(WM_LBUTTONUP, 160, 160, 0);
    QueueMouseForTests(WM_MOUSEMOVE, 110, 110, 0);
    HandleAll();
    EXPECT_THAT(story_.Take(), ElementsAre("main move", "main leave", "child move", "child press",
                                           "child release", "child leave", "main move"));
}

} // namespace
