// For tests: windows with controls, used by mouse and keys as a person would.
#pragma once

#include "platform/system/clock.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "skin/controls/controls.h"
#include "skin/surface/test_window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// What the elements told, in order: name and code.
inline std::vector<std::pair<std::string, uint32_t>>& Told() {
    static std::vector<std::pair<std::string, uint32_t>> told;
    return told;
}

inline intptr_t Tell(ZelObject element, uint32_t code, intptr_t, intptr_t) {
    char name[32] = {};
    Send(element, kElementGetName, sizeof(name), name);
    if (code < kNotifyInput && code != kNotifyRepaint && code != kNotifyTooltip && code != kNotifyCellTooltip)
        Told().emplace_back(name, code);
    return 0;
}

// A handler that removes an element, once, in the course of a notification.
struct Removal {
    uint32_t code;
    ZelObject element;

    static intptr_t Remove(ZelObject, uint32_t code, intptr_t, intptr_t user) {
        Removal& removal = *reinterpret_cast<Removal*>(user);
        if (code == removal.code)
            Send(std::exchange(removal.element, nullptr), kElementMove, nullptr);
        return 0;
    }
};

// The clock stands still unless a test waits, so that double clicks, repeats and delays don't depend on how
// busy the machine is.
class ControlTest : public testing::Test {
protected:
    ControlTest() {
        StopClock();
        Zel0InitCommon();
        EndDoubleClick();
        Told().clear();
    }
    ~ControlTest() override {
        for (int slot = 0; slot < 7; slot++)
            Zel0SetGValue(slot, nullptr);
        root.Reset();
        if (IsWindow(window))
            DestroyWindow(window);
        Zel0UninitCommon();
        SetTickCountForTests(0);
    }

    static void StopClock() { SetTickCountForTests(GetTickCount64()); }
    // The last press of the test before would make one of this test's first, which can be at the same time.
    static void EndDoubleClick() {
        MSG longAgo{};
        const PointerRecord press{0, 0, {}, 0, &longAgo};
        Send(ObjectRef::New(kClassCell), kElementInput, Input::kLeftDown, Word(&press));
        Zel0SetGValue(kSlotCapture, nullptr);
    }
    template <class Condition>
    static bool HandleMessagesUntil(Condition holds) {
        SetTickCountForTests(0);
        const bool hasHeld = ::HandleMessagesUntil(holds);
        StopClock();
        return hasHeld;
    }

    void Open(int width, int height) {
        window = OpenWindow(root, width, height);
        HandleMessages();
        Told().clear();
    }
    ZelObject Find(const char* name) { return Send(root, kContainerFind, 1, name); }

    void Mouse(UINT message, int x, int y, WPARAM held = 0) {
        POINT point = {x, y};
        ClientToScreen(window, &point);
        QueueMouseForTests(message, point.x, point.y, held);
        HandleMessages();
    }
    void Press(int x, int y) {
        Mouse(WM_MOUSEMOVE, x, y);
        Mouse(WM_LBUTTONDOWN, x, y, MK_LBUTTON);
    }
    void Drag(int x, int y) { Mouse(WM_MOUSEMOVE, x, y, MK_LBUTTON); }
    void Release(int x, int y) { Mouse(WM_LBUTTONUP, x, y); }
    void Click(int x, int y) {
        Press(x, y);
        Release(x, y);
    }
    void KeyDown(int key) { SendMessageW(window, WM_KEYDOWN, static_cast<WPARAM>(key), 0); }
    void KeyHeld(int key) { SendMessageW(window, WM_KEYDOWN, static_cast<WPARAM>(key), 1 << 30); }
    void KeyUp(int key) { SendMessageW(window, WM_KEYUP, static_cast<WPARAM>(key), 0); }
    void Key(int key) {
        KeyDown(key);
        KeyUp(key);
        HandleMessages();
    }
    // Codes that an element told since the last call.
    std::vector<uint32_t> Codes(const std::string& name) {
        std::vector<uint32_t> codes;
        for (const auto& [who, code] : std::exchange(Told(), {}))
            if (who == name)
                codes.push_back(code);
        return codes;
    }

    TestDesktop desktop;
    ObjectRef root;
    HWND window = nullptr;
};

// A container of the window.
inline ObjectRef NewRoot() {
    ObjectRef root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
    Send(root, kElementSetPart, 0, LookOf({PlainCanvas(0xF0F0F0)}).Get());
    return root;
}
