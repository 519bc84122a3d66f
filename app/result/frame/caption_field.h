// The field of the frame page in which the caption is typed. It begins with the year and a note on the
// rights, and the photographer's name goes between them.
#pragma once

#include "app/result/frame/typing.h"
#include "app/shell/windows/window_filter.h"

class CCaptionField : public TypingField {
public:
    // `pressed` hears of a click into the field while it can't be used.
    CCaptionField(CSkinEventTarget& page, std::function<void(const std::u16string&)> typed,
                  std::function<void()> pressed);

    // Lets it be used and gives it the keyboard, or neither.
    void Activate(bool active);
    // Whether a point of the window's client area lies on the frame around it.
    bool Covers(POINT client) const;

private:
    std::optional<LRESULT> Filter(UINT message, WPARAM wParam, LPARAM lParam);
    void SelectName();
    void JoinLines();

    std::u16string year_, rights_;
    std::optional<WindowFilter> filter_, hostFilter_;
};
