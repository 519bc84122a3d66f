// Private: what the fields with a window of their own do alike.
#pragma once

#include "platform/windows/messages.h"
#include "skin/controls/plus/fields.h"
#include "skin/engine/element_calls.h"

// A child window that belongs to an element. While the element has no surface, it waits in a hidden window.
class OwnWindow {
public:
    OwnWindow() = default;
    OwnWindow(const OwnWindow&) {} // a copy makes one for itself
    OwnWindow& operator=(const OwnWindow&) = delete;
    ~OwnWindow() { Destroy(); }

    // Without a size, and parked.
    void Create(const WCHAR* className, DWORD style);
    void Destroy();
    // Null parks it.
    void MoveInto(HWND parent);
    // Null also when it went with the window of a surface.
    HWND Get() const;

private:
    HWND window_ = nullptr;
    HWND parking_ = nullptr;
};

// The nearest one above the element, or null.
ZelObject ComboBoxAround(ZelObject element);
// Gives that combo box what a WM_MOUSEWHEEL says.
void TurnWheelOfComboBox(ZelObject element, WPARAM wParam, LPARAM lParam);

// Of a WM_KEYDOWN, without modifiers.
KeyRecord KeyRecordOf(WPARAM key, LPARAM details);
// Alt+F4 first closes an open list, as Escape does. True when the message did that.
bool ClosesListInstead(ZelObject element, WPARAM key);

// The passes of kElementKey.
constexpr uint32_t kPassAccelerators = 0;
constexpr uint32_t kPassFocusElement = 1;
constexpr uint32_t kPassFocusGroups = 2;
