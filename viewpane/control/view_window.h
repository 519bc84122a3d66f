// Private: the child window that paints a view when the skin does not. It is disabled, so that the mouse goes
// to the window around it and reaches the control as that of any element does.
#pragma once

#include "viewpane/viewpane.h"

#include <memory>

namespace viewpane {

class ViewWindow {
public:
    // Null when no window can be made. `place` is in the parent's client area.
    static std::unique_ptr<ViewWindow> Create(HWND parent, ZelObject control, ZelView* view,
                                              const RECT& place);

    ViewWindow(ZelObject control, ZelView* view) : control_(control), view_(view) {}
    ViewWindow(const ViewWindow&) = delete;
    ~ViewWindow();

    // Null once its parent took it along.
    HWND GetWindow() const { return window_; }
    // The window's own, which need not be released.
    HDC GetDeviceContext() const;

    void SetParentWindow(HWND parent);
    void Show(bool isShown);
    void SetPosition(const RECT& place);
    // Only this part shows, in the window's coordinates; null for all.
    void SetClip(const RECT* part);

    void Invalidate(const RECT* area);
    void Update();
    // Moves the pixels and paints what comes free.
    void Scroll(int32_t dx, int32_t dy);

    // Within the picture; a null context is the window's.
    bool ShowSelection(HDC context, const RECT& area, int32_t mode);

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    void Paint();
    void PaintDirect(HDC context, const RECT& area);
    void PaintBuffered(HDC context, const RECT& area);

    const ZelObject control_;
    ZelView* const view_;
    HWND window_ = nullptr;
};

} // namespace viewpane
