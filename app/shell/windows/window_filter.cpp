#include "app/shell/windows/window_filter.h"

constexpr char16_t kFilterProperty[] = u"WindowFilter";

WindowFilter::WindowFilter(HWND window, Filter filter)
    : window_(window), filter_(std::move(filter)),
      next_(reinterpret_cast<WNDPROC>(GetWindowLongPtrW(window, GWLP_WNDPROC))) {
    SetPropW(window, kFilterProperty, this);
    SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<intptr_t>(&Procedure));
}

WindowFilter::~WindowFilter() {
    if (GetPropW(window_, kFilterProperty) != this)
        return;
    SetWindowLongPtrW(window_, GWLP_WNDPROC, reinterpret_cast<intptr_t>(next_));
    RemovePropW(window_, kFilterProperty);
}

LRESULT WindowFilter::PassOn(UINT message, WPARAM wParam, LPARAM lParam) const {
    return CallWindowProcW(next_, window_, message, wParam, lParam);
}

LRESULT WindowFilter::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto* self = static_cast<const WindowFilter*>(GetPropW(window, kFilterProperty));
    if (!self)
        return DefWindowProcW(window, message, wParam, lParam);
    const std::optional<LRESULT> answer = self->filter_(message, wParam, lParam);
    return answer ? *answer : self->PassOn(message, wParam, lParam);
}
