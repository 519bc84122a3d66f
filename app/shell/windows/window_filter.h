// Stands before the procedure of a native window, such as an edit box, for as long as both live.
#pragma once

#include "platform/windows/windows.h"

#include <functional>
#include <optional>

class WindowFilter {
public:
    // Without an answer the message goes on to the window. A window has one filter at a time.
    using Filter = std::function<std::optional<LRESULT>(UINT message, WPARAM wParam, LPARAM lParam)>;

    WindowFilter(HWND window, Filter filter);
    WindowFilter(const WindowFilter&) = delete;
    WindowFilter& operator=(const WindowFilter&) = delete;
    ~WindowFilter();

    // Sends a message past the filter.
    LRESULT PassOn(UINT message, WPARAM wParam, LPARAM lParam) const;

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    HWND window_;
    Filter filter_;
    WNDPROC next_;
};
