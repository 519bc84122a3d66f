#include "skin/controls/plus/fields/native_parts.h"

#include "platform/windows/input.h"
#include "platform/windows/windows.h"

static HWND CreateParking() {
    return CreateWindowExW(0, u"STATIC", u"", WS_POPUP, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
}

void OwnWindow::Create(const WCHAR* className, DWORD style) {
    Destroy();
    parking_ = CreateParking();
    window_ =
        CreateWindowExW(0, className, u"", WS_CHILD | style, 0, 0, 0, 0, parking_, nullptr, nullptr, nullptr);
}

void OwnWindow::Destroy() {
    DestroyWindow(std::exchange(window_, nullptr));
    DestroyWindow(std::exchange(parking_, nullptr));
}

void OwnWindow::MoveInto(HWND parent) {
    if (!Get() || GetParent(window_) == (parent ? parent : parking_))
        return;
    const HWND emptied = std::exchange(parking_, parent ? nullptr : CreateParking());
    SetParent(window_, parent ? parent : parking_);
    DestroyWindow(emptied);
}

HWND OwnWindow::Get() const {
    return IsWindow(window_) ? window_ : nullptr;
}

ZelObject ComboBoxAround(ZelObject element) {
    do
        element = Send(element, kElementGetParent);
    while (element && !IsA(element, kClassComboBox));
    return element;
}

void TurnWheelOfComboBox(ZelObject element, WPARAM wParam, LPARAM lParam) {
    WheelRecord wheel = {0, static_cast<int16_t>(HIWORD(wParam)), LOWORD(wParam), GET_X_LPARAM(lParam),
                         GET_Y_LPARAM(lParam)};
    Send(ComboBoxAround(element), kElementInput, Input::kWheel, Word(&wheel));
}

KeyRecord KeyRecordOf(WPARAM key, LPARAM details) {
    constexpr LPARAM kWasDown = 1 << 30;
    KeyRecord record = {};
    record.event = details & kWasDown ? Input::kKeyRepeated : Input::kKeyDown;
    record.key = static_cast<uint16_t>(key);
    return record;
}

bool ClosesListInstead(ZelObject element, WPARAM key) {
    constexpr WPARAM kF4 = VK_F1 + 3;
    KeyRecord escape = KeyRecordOf(VK_ESCAPE, 0);
    return key == kF4 && Send(element, kElementKey, kPassFocusElement, &escape);
}
