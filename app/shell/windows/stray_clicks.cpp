#include "app/shell/windows/stray_clicks.h"

#include "platform/windows/input.h"
#include "platform/windows/system_values.h"

#include <cstdlib>

namespace {

struct Press {
    HWND window = nullptr;
    POINT point{}; // on the screen
    DWORD time = 0;
    bool hasPageChanged = false; // since then
    bool isReleased = false;     // until then it may come again: a menu passes on the press that closes it
};

Press lastPress;

bool MakeDoubleClick(const Press& first, const Press& second) {
    return first.isReleased && second.time - first.time < GetDoubleClickTime() &&
           std::abs(second.point.x - first.point.x) <= GetSystemMetrics(SM_CXDOUBLECLK) &&
           std::abs(second.point.y - first.point.y) <= GetSystemMetrics(SM_CYDOUBLECLK);
}

} // namespace

void NotePageChange() {
    lastPress.hasPageChanged = true;
}

bool IsStrayClick(const MSG& message) {
    if (message.message == WM_LBUTTONUP)
        lastPress.isReleased = true;
    if (message.message != WM_LBUTTONDOWN && message.message != WM_LBUTTONDBLCLK)
        return false;
    const Press press = {message.hwnd, message.pt, message.time};
    if (MakeDoubleClick(lastPress, press) && (lastPress.hasPageChanged || lastPress.window != press.window))
        return true;
    lastPress = press;
    return false;
}
