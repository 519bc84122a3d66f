#include "app/shell/windows/skin_window.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/stray_clicks.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/monitors.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/surface.h"

namespace {

constexpr char16_t kWindowClass[] = u"WINDOWCLASS_BRIMUI";
constexpr char16_t kObjectProperty[] = u"WINDOWINSTANCE_BRIMUI";
constexpr DWORD kWindowStyle =
    WS_POPUP | WS_CLIPCHILDREN | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;

// Where a resizable window can be taken hold of.
constexpr int kCornerSize = 8;
constexpr int kBorderWidth = 4;

constexpr int kDiagonalSizingCursor = 8; // as elements number their cursors

int BorderAt(POINT point, const RECT& window) {
    const auto sides = [&](int reach) {
        struct {
            bool left, right, top, bottom;
        } near = {point.x < window.left + reach, point.x >= window.right - reach,
                  point.y < window.top + reach, point.y >= window.bottom - reach};
        return near;
    };
    const auto corner = sides(Scaled(kCornerSize));
    if (corner.top && (corner.left || corner.right))
        return corner.left ? HTTOPLEFT : HTTOPRIGHT;
    if (corner.bottom && (corner.left || corner.right))
        return corner.left ? HTBOTTOMLEFT : HTBOTTOMRIGHT;
    const auto border = sides(Scaled(kBorderWidth));
    if (border.left || border.right)
        return border.left ? HTLEFT : HTRIGHT;
    if (border.top || border.bottom)
        return border.top ? HTTOP : HTBOTTOM;
    return HTCLIENT;
}

bool IsShownAt(ZelObject element, POINT client) {
    return Send(element, kElementIsVisible) && Contains(GetElementRect(element), client);
}

// By Escape, whichever field or window has the keys. What is dragged goes back where it was when it loses the
// mouse before the button is let go.
bool GivesUpDrag(const MSG& message) {
    const bool givesUp = message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE &&
                         GetKeyState(VK_LBUTTON) < 0 && Zel0GetGValue(kSlotCapture);
    if (givesUp)
        Zel0SetGValue(kSlotCapture, nullptr);
    return givesUp;
}

void Dispatch(const MSG& message) {
    if (IsStrayClick(message) || GivesUpDrag(message))
        return;
    TranslateMessage(&message);
    DispatchMessageW(&message);
}

} // namespace

// ---- Beginning and end

CSkinWindow::~CSkinWindow() {
    DestroyWindow(window_);
}

bool CSkinWindow::CreateFromLayout(const char16_t* layout, const RECT* rectangle, HWND parent) {
    const RECT place = rectangle ? *rectangle : RECT{};
    if (window_ || !CanCreate())
        return false;
    CreateNativeWindow(place, parent);
    if (!window_)
        return false;
    const ZelObject root = CreateSurface(layout);
    if (!root) { // an empty window would block the program for good, if it is a modal one
        DestroyWindow(window_);
        return false;
    }
    parent_ = parent;
    SIZE size = {WidthOf(place), HeightOf(place)};
    if (!size.cx && !size.cy) {
        Send(root, kElementGetSpec, 0, &size);
        SetWindowPos(window_, nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    Send(root, kSetSize, 0, &size);
    Send(root, kElementRedraw);
    AttachRoot(root);
    App().AddWindow(this);
    OnCreated();
    return true;
}

void CSkinWindow::CreateNativeWindow(const RECT& rectangle, HWND parent) {
    WNDCLASSEXW windowClass = {};
    windowClass.cbSize = sizeof(windowClass);
    windowClass.lpfnWndProc = SkinWindowProc;
    windowClass.hCursor = LoadAppCursor(IDC_ARROW);
    windowClass.lpszClassName = kWindowClass;
    AdjustWindowClass(&windowClass);
    RegisterClassExW(&windowClass); // refused from the second window on

    CREATESTRUCTW record = {};
    record.hwndParent = parent;
    record.x = rectangle.left;
    record.y = rectangle.top;
    record.cx = WidthOf(rectangle);
    record.cy = HeightOf(rectangle);
    record.style = static_cast<LONG>(kWindowStyle);
    record.lpszName = u"";
    record.lpszClass = windowClass.lpszClassName;
    PreCreateWindow(&record);
    window_ = CreateWindowExW(record.dwExStyle, record.lpszClass, record.lpszName, record.style, record.x,
                              record.y, record.cx, record.cy, record.hwndParent, record.hMenu,
                              record.hInstance, record.lpCreateParams);
    SetPropW(window_, kObjectProperty, this);
}

// Answers the root of the layout, which the surface holds.
ZelObject CSkinWindow::CreateSurface(const char16_t* layout) {
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kSurfaceAttached;
    record.layoutPath = layout;
    record.resourceSet = App().ResourceSet();
    record.screenCoordinates = 1;
    Zel0Release(Zel0SMCreateSurfaceW(Zel0SMGetSurfaceManage(), window_, &record));
    return record.root;
}

void CSkinWindow::ForgetWindow() {
    const HWND window = std::exchange(window_, nullptr);
    if (IsMainWindow())
        PostQuitMessage(0);
    parent_ = nullptr;
    holds_ = 0;
    RemovePropW(window, kObjectProperty);
    App().RemoveWindow(this);
    AttachRoot(nullptr);
    Zel0SMDetachSurface(Zel0SMGetSurfaceManage(), window);
    OnDestroyed();
}

CSkinWindow* CSkinWindow::GetSkinWindowObject(HWND window) {
    return static_cast<CSkinWindow*>(GetPropW(window, kObjectProperty));
}

// ---- Roles

void CSkinWindow::BindDefaults() {
    CSkinWindow::BindByRole(gripName_, ControlRole::kResizeGrip);
    CSkinWindow::BindByRole(maximizeName_, ControlRole::kMaximize);
    CSkinWindow::BindByRole("butn_close", ControlRole::kClose);
}

void CSkinWindow::BindByRole(ControlName name, ControlRole role) {
    switch (role) {
    case ControlRole::kClose:
        BindClick(name, [this] { SendClose(); });
        break;
    case ControlRole::kMinimize:
        BindClick(name, [this] { Minimize(); });
        break;
    case ControlRole::kMaximize:
        BindClick(name, [this] { ToggleMaximize(); });
        maximizeName_ = name;
        break;
    case ControlRole::kCaption:
        captionName_ = name;
        break;
    case ControlRole::kResizeGrip:
        Send(FindControl(name), kElementSetCursor, kDiagonalSizingCursor, "");
        gripName_ = name;
        break;
    default:
        break;
    }
}

// ---- The native window

void CSkinWindow::Show(int command) {
    ShowWindow(window_, command);
}

void CSkinWindow::Enable(bool enabled) {
    if (!enabled) // no tip of it stays over the dialog that comes, or comes later
        Send(ObjectRef::New(kClassTimerClient), kTooltipShow);
    EnableWindow(window_, enabled);
}

bool CSkinWindow::IsEnabled() const {
    return IsWindowEnabled(window_);
}

void CSkinWindow::SendClose() {
    SendMessageW(window_, WM_CLOSE, 0, 0);
}

void CSkinWindow::Minimize() {
    Show(SW_SHOWMINIMIZED);
}

void CSkinWindow::ToggleMaximize() {
    Show(IsZoomed(window_) ? SW_RESTORE : SW_MAXIMIZE);
}

void CSkinWindow::CenterOnScreen() {
    MONITORINFO monitor = {sizeof(monitor), {}, {}, 0};
    GetMonitorInfoW(MonitorFromWindow(MainFrameWindow(), MONITOR_DEFAULTTOPRIMARY), &monitor);
    CenterIn(monitor.rcMonitor);
}

void CSkinWindow::CenterIn(const RECT& area) {
    RECT own = {};
    GetWindowRect(window_, &own);
    MoveWindow(window_, area.left + (WidthOf(area) - WidthOf(own)) / 2,
               area.top + (HeightOf(area) - HeightOf(own)) / 2, WidthOf(own), HeightOf(own), FALSE);
}

void CSkinWindow::Hold() {
    if (holds_++ > 0)
        return;
    wasEnabled_ = IsEnabled();
    Enable(false);
    OnHeld(true);
}

void CSkinWindow::Release() {
    if (holds_ == 0 || --holds_ > 0)
        return;
    OnHeld(false);
    Enable(wasEnabled_);
}

int CSkinWindow::HitTest(POINT point) const {
    POINT client = point;
    ScreenToClient(window_, &client);
    // A maximised window has no borders, and its close button reaches into the corner of the screen.
    if (isResizable_ && !IsZoomed(window_)) {
        if (IsShownAt(FindControl(gripName_), client))
            return HTBOTTOMRIGHT;
        RECT window = {};
        GetWindowRect(window_, &window);
        if (const int border = BorderAt(point, window); border != HTCLIENT)
            return border;
    }
    return IsOnCaption(client) ? HTCAPTION : HTCLIENT;
}

// The controls that stand in the caption keep their clicks.
bool CSkinWindow::IsOnCaption(POINT client) const {
    const ZelObject caption = FindControl(captionName_);
    bool isOn = IsShownAt(caption, client);
    ForEachChild(isOn ? caption : nullptr, [&](ZelObject child, int) {
        const uint32_t type = Zel0GetType(child);
        if (type != kClassContainer && type != kClassSpacer && type != kClassView && IsShownAt(child, client))
            isOn = false;
    });
    return isOn;
}

// ---- Messages

LRESULT CSkinWindow::OnMessage(UINT, WPARAM, LPARAM, bool*) {
    return 0;
}

LRESULT CSkinWindow::SkinWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (CSkinWindow* object = GetSkinWindowObject(window)) {
        bool handled = false;
        const LRESULT answer = object->HandleMessage(message, wParam, lParam, &handled);
        if (handled)
            return answer;
    }
    return PumpSurfaceMessage(window, message, wParam, lParam);
}

LRESULT CSkinWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    if (message == WM_SIZE) {
        if (wParam != SIZE_MINIMIZED) // has no size, and the pages should keep theirs
            FollowSize({LOWORD(lParam), HIWORD(lParam)});
        bool ignored = false;
        return OnMessage(message, wParam, lParam, &ignored);
    }
    const LRESULT answer = OnMessage(message, wParam, lParam, handled);
    if (*handled &&
        message == WM_MOUSEMOVE) // what lay under the pointer before wouldn't hear that it has gone
        PumpSurfaceMessage(window_, WM_MOUSELEAVE, 0, 0);
    if (*handled)
        return answer;
    switch (message) {
    case WM_CLOSE:
        *handled = !CanClose();
        if (!*handled) {
            OnClosed();
            AttachRoot(nullptr);
        }
        break;
    case WM_NCDESTROY:
        ForgetWindow();
        break;
    case WM_NCHITTEST:
        *handled = DefWindowProcW(window_, message, wParam, lParam) == HTCLIENT;
        return HitTest({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    case WM_NCLBUTTONDOWN: // a maximised window is not dragged
        *handled = IsZoomed(window_);
        break;
    case WM_NCLBUTTONDBLCLK: // nor is a dialog maximised
        *handled = !(GetWindowLongW(window_, GWL_STYLE) & WS_MAXIMIZEBOX);
        break;
    }
    return 0;
}

void CSkinWindow::FollowSize(SIZE size) {
    Send(GetRootElement(), kSetSize, 0, &size);
    Send(GetRootElement(), kElementRedraw);
    UpdateWindow(window_);
}

bool HandleNextMessage() {
    MSG message;
    if (!GetMessageW(&message, nullptr, 0, 0))
        return false;
    Dispatch(message);
    return true;
}

void DrainMessages() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        if (message.message == WM_QUIT) { // meant for the loop further out
            PostQuitMessage(static_cast<int>(message.wParam));
            return;
        }
        Dispatch(message);
    }
}
