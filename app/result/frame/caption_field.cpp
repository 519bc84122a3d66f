/*
 * Keeps the caption on one line and selects the gap where the name belongs. The constructor fills
 * the box, then sets a filter on it for keys, focus and paste, and another on its parent for
 * clicks.
 */
#include "app/result/frame/caption_field.h"

#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/windows/elements.h"
#include "platform/controls/edit.h"
#include "platform/rects.h"
#include "platform/system/clock.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/controls/plus/fields.h"

#include <algorithm>

CCaptionField::CCaptionField(CSkinEventTarget& page, std::function<void(const std::u16string&)> typed,
                             std::function<void()> pressed)
    : TypingField(page, "cedt1", std::move(typed)), rights_(GetSkinString(kStringCaptionRights)) {
    constexpr int kLongestCaption = 100;
    SYSTEMTIME now = {};
    GetSystemTime(&now);
    year_ = WFormat(GetSkinString(kStringCaptionYear), {int{now.wYear}});
    Send(Element(), kEditSetLimit, kLongestCaption);
    Send(Element(), kEditSetNoMenu, 1);
    Send(Element(), kEditSetSelectsOnFocus, 0);
    SetText(year_ + rights_ + GetSkinString(kStringCaptionEnd));
    filter_.emplace(Box(), std::bind_front(&CCaptionField::Filter, this));
    // A disabled box leaves the mouse to its host.
    hostFilter_.emplace(GetParent(Box()), [pressed = std::move(pressed)](UINT message, WPARAM, LPARAM) {
        if (message == WM_LBUTTONDOWN)
            pressed();
        // No answer, so the click still takes its usual way.
        return std::nullopt;
    });
}

void CCaptionField::Activate(bool active) {
    SetElementEnabled(Element(), active);
    if (active)
        Focus();
}

bool CCaptionField::Covers(POINT client) const {
    return Contains(GetElementRect(Send(Element(), kElementGetParent)), client);
}

// Where the field shows several lines, it would type Tab, and paste line ends into what is one line.
std::optional<LRESULT> CCaptionField::Filter(UINT message, WPARAM wParam, LPARAM lParam) {
    // Tab goes to the window of the control instead of the box. The character that follows the key
    // is dropped separately below.
    if (message == WM_KEYDOWN && wParam == VK_TAB)
        return SendMessageW(GetControlWindow(Element()), message, wParam, lParam);
    if (message == WM_CHAR && wParam == u'\t')
        return 0;
    if (message != WM_SETFOCUS && message != WM_PASTE)
        return {};
    // The box goes first: the pasted text must be there before its lines are joined, and the
    // selection is set after the box has taken the focus.
    const LRESULT answer = filter_->PassOn(message, wParam, lParam);
    message == WM_SETFOCUS ? SelectName() : JoinLines();
    return answer;
}

void CCaptionField::JoinLines() {
    std::u16string text = GetElementText(Element());
    // "a\r\nb" becomes "a b". Text without a carriage return is not written back.
    if (std::erase(text, u'\r') > 0) {
        std::ranges::replace(text, u'\n', u' ');
        SetElementText(Element(), text);
    }
}

void CCaptionField::SelectName() {
    const std::u16string text = GetElementText(Element());
    // With a `year_` of 5 characters and the rights found at 9, characters 5 to 8 are selected. If
    // the user has changed either part, the selection stays as it is.
    const size_t end = text.find(rights_, year_.size());
    if (text.starts_with(year_) && end != text.npos)
        SendMessageW(Box(), EM_SETSEL, year_.size(), static_cast<LPARAM>(end));
}
