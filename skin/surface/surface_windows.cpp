/*
 * Creates the native windows of surfaces and handles the messages that the general pump must not
 * see first. A surface kind decides the window class, the styles and the parent, and the class
 * decides which procedure runs. The procedures deal with sizes, closing, clicks outside a popup
 * and destruction, and hand the rest to PumpSurfaceMessage. The shared state is four class
 * records, which are registered on first use and stay so until UnregisterSurfaceWindows. A modal
 * owner must get its input back while the window still has its surface, because the release looks
 * the surface up by window.
 */
#include "skin/surface/surface_windows.h"

#include "platform/drawing/drawing_objects.h"
#include "platform/system/modules.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/configuration.h"
#include "skin/surface/event_pump.h"
#include "skin/surface/surface_object.h"

namespace {

LRESULT SurfaceWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT PopupWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT OwnTipWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

struct WindowKind {
    const char16_t* names[2]; // for 8-bit and for wide callers
    WNDPROC procedure;
    // Indexed like the names, by hasWideNames: false is 0 and true is 1.
    bool isRegistered[2] = {};
};

WindowKind surfaceKind = {{u"Zel0_SurWndClass_A", u"Zel0_SurWndClass_W"}, SurfaceWindowProcedure};
WindowKind popupKind = {{u"Zel0_PopupWndClass_A", u"Zel0_PopupWndClass_W"}, PopupWindowProcedure};
WindowKind tipKind = {{u"Zel0_TipsWndClass_A", u"Zel0_TipsWndClass_W"}, TipWindowProcedure};
WindowKind ownTipKind = {{u"Zel0_OwnUITipsWndClass_A", u"Zel0_OwnUITipsWndClass_W"}, OwnTipWindowProcedure};

// Asks by the address of this function, so the result is the module that holds this code, whether
// that is a library or the program. The reference count stays as it was, so nobody has to free the
// handle.
HMODULE ThisModule() {
    HMODULE module = nullptr;
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       reinterpret_cast<const void*>(&ThisModule), &module);
    return module;
}

// Registers on the first use of each name. After a failure the flag stays false and the next call
// tries again; the name is returned in either case.
const char16_t* Register(WindowKind& kind, bool hasWideNames) {
    if (!kind.isRegistered[hasWideNames]) {
        WNDCLASSEXW record = {};
        record.cbSize = sizeof(record);
        record.lpfnWndProc = kind.procedure;
        record.hInstance = ThisModule();
        record.hCursor = LoadCursorW(nullptr, IDC_ARROW);
        record.lpszClassName = kind.names[hasWideNames];
        // The kinds are told apart by address, so callers must pass the records above and not
        // copies. Own tips get no brush, since their procedure answers WM_ERASEBKGND itself. The
        // system frees a class brush when the class is unregistered.
        if (&kind == &tipKind)
            record.hbrBackground = CreateSolidBrush(static_cast<COLORREF>(ConfiguredValue(kConfigTipColor)));
        else if (&kind != &ownTipKind)
            record.hbrBackground = reinterpret_cast<HBRUSH>(static_cast<intptr_t>(COLOR_BACKGROUND + 1));
        kind.isRegistered[hasWideNames] = RegisterClassExW(&record) != 0;
    }
    return kind.names[hasWideNames];
}

// ---- Procedures

Surface* SurfaceOf(HWND window) {
    return Surface::Of(CSurfaceManage::GetSurfaceManage()->GetSurface(window));
}

// The order matters: ReleaseModalOwner needs the surface that DetachSurface parts from the window.
LRESULT Destroyed(HWND window) {
    ReleaseModalOwner(window);
    CSurfaceManage::GetSurfaceManage()->DetachSurface(window);
    UpdateAllSurfaceWindows();
    return 0;
}

LRESULT SurfaceWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_DESTROY:
        return Destroyed(window);
    case WM_SIZE:
        // The size comes in the two halves of lParam: 0x00C80140 is 320 wide and 200 high. The
        // root takes the new size before it is redrawn, and the reference keeps it for both calls.
        if (Surface* surface = SurfaceOf(window)) {
            ObjectRef root = ObjectRef::Keep(surface->RootElement());
            const SIZE size = {LOWORD(lParam), HIWORD(lParam)};
            Send(root, kSetSize, 0, &size);
            Send(root, kElementRedraw);
        }
        return 0;
    // The owner is enabled before DefWindowProcW destroys the window. Windows does not activate a
    // disabled owner, so with the opposite order another program's window could come to the front.
    case WM_CLOSE:
        if (ReleaseModalOwner(window))
            SetForegroundWindow(GetParent(window));
        return DefWindowProcW(window, message, wParam, lParam);
    case WM_ERASEBKGND:
        return 1; // the elements cover everything
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        // Return and Escape go straight to the surface object of a modal window while the focus
        // slot is empty. When something has the focus, they take the usual way through the pump.
        if (Surface* surface = SurfaceOf(window); surface && surface->kind == kSurfaceModal &&
                                                  (wParam == VK_RETURN || wParam == VK_ESCAPE) &&
                                                  !Zel0GetGValue(kSlotFocus)) {
            KeyRecord key = {};
            key.event = Input::kKeyDown;
            key.key = static_cast<uint16_t>(wParam);
            Send(ObjectRef::Keep(surface->self), kElementKey, 1, &key);
            return 0;
        }
        break;
    }
    return PumpSurfaceMessage(window, message, wParam, lParam);
}

LRESULT PopupWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    // lParam is the window that gains the capture. A popup that is already hidden lets it go, so
    // it does not take the mouse back while it closes.
    case WM_CAPTURECHANGED:
        // An open popup holds the mouse, to hear of clicks outside.
        if (reinterpret_cast<HWND>(lParam) != window && IsWindowVisible(window))
            SetCapture(window);
        return 0;
    case WM_LBUTTONDOWN: {
        RECT client = {};
        GetClientRect(window, &client);
        // With the capture, clicks left of or above the window arrive as negative numbers. The low
        // word 0xFFFB would read as 65531 without the cast to int16_t, and is -5 with it.
        const int x = static_cast<int16_t>(LOWORD(lParam)), y = static_cast<int16_t>(HIWORD(lParam));
        if (x < 0 || y < 0 || x >= client.right || y >= client.bottom) {
            CSurfaceManage::GetSurfaceManage()->DestroyPopupSurface();
            return 0;
        }
        break;
    }
    case WM_DESTROY:
        return Destroyed(window);
    case WM_ERASEBKGND:
        return 1;
    }
    return PumpSurfaceMessage(window, message, wParam, lParam);
}

LRESULT OwnTipWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DESTROY)
        return Destroyed(window);
    return message == WM_ERASEBKGND ? 1 : PumpSurfaceMessage(window, message, wParam, lParam);
}

// Comes up over all others without taking the activation; until then it takes no input.
void ShowUnactivated(HWND window, bool isShown) {
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0,
                 SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE | (isShown ? SWP_SHOWWINDOW : 0));
    // This replaces the whole style. It drops the WS_DISABLED of the creation, which lets input
    // in, and must repeat WS_VISIBLE for a window that has just been shown.
    const DWORD style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (isShown ? WS_VISIBLE : 0);
    SetWindowLongW(window, GWL_STYLE, style);
}

// An alpha of 255, also the default, leaves the window an ordinary opaque one. Otherwise
// WS_EX_LAYERED has to be set first, because SetLayeredWindowAttributes fails on a window without
// it.
void MakeTranslucent(HWND window) {
    const int alpha = ConfiguredValue(kConfigTipAlpha, 255);
    if (alpha == 255)
        return;
    SetWindowLongW(window, GWL_EXSTYLE, GetWindowLongW(window, GWL_EXSTYLE) | WS_EX_LAYERED);
    SetLayeredWindowAttributes(window, 0, static_cast<BYTE>(alpha), LWA_ALPHA);
}

} // namespace

// Also returns null for an unknown kind, and when the window procedure refuses WM_CREATE, as a
// plain tip does without text. `tipText` travels as the creation parameter.
HWND CreateSurfaceWindow(HWND parent, const WindowPlace& place, uint32_t kind, ZelObject tipText,
                         bool isShown, bool hasWideNames) {
    if (!IsWindow(parent))
        return nullptr;
    constexpr DWORD kParts = WS_CLIPSIBLINGS | WS_CLIPCHILDREN;
    constexpr DWORD kFloats = WS_EX_TOPMOST | WS_EX_TOOLWINDOW;
    WindowKind* type = &surfaceKind;
    // These first values are those of both tips; the cases below change only what differs. Being
    // disabled, a tip takes no mouse or keyboard input.
    DWORD extended = kFloats;
    DWORD style = WS_POPUP | WS_DISABLED | kParts;
    const bool isOnDesktop = kind == kSurfacePopup || kind == kSurfaceMenu || kind == kSurfaceDesktop;
    switch (kind) {
    case kSurfaceModal:
    case kSurfaceOwned:
        extended = 0;
        style = WS_POPUP | kParts | (isShown ? WS_VISIBLE : 0);
        break;
    case kSurfacePopup:
        type = &popupKind;
        [[fallthrough]];
    case kSurfaceMenu:
    case kSurfaceDesktop:
        // Created hidden and disabled, as a child of the desktop. ShowUnactivated shows and
        // enables it afterwards; `parent` only has to be a valid window here.
        style = WS_CHILD | WS_DISABLED | kParts;
        break;
    case kSurfaceTip:
        type = &tipKind;
        break;
    case kSurfaceOwnTip:
        type = &ownTipKind;
        break;
    default:
        return nullptr;
    }
    const HWND window = CreateWindowExW(extended, Register(*type, hasWideNames), u"", style, place.x, place.y,
                                        place.width, place.height, isOnDesktop ? GetDesktopWindow() : parent,
                                        nullptr, ThisModule(), tipText);
    if (window && isOnDesktop)
        ShowUnactivated(window, isShown);
    else if (window && kind == kSurfaceTip)
        MakeTranslucent(window);
    return window;
}

// The result tells whether the window is modal, not whether anything was enabled. The exchange
// lets only the first call touch the owner, so WM_CLOSE followed by WM_DESTROY does no harm to an
// owner that was disabled again in between.
bool ReleaseModalOwner(HWND window) {
    Surface* surface = SurfaceOf(window);
    if (!surface || surface->kind != kSurfaceModal)
        return false;
    const HWND parent = GetParent(window);
    if (std::exchange(surface->blocksOwner, false) && parent && !IsWindowEnabled(parent))
        EnableWindow(parent, TRUE);
    return true;
}

// The windows must be gone first, since Windows does not unregister a class that still has one.
// With the flags cleared, Register can register the classes again after a new start.
void UnregisterSurfaceWindows() {
    for (WindowKind* kind : {&surfaceKind, &popupKind, &tipKind, &ownTipKind})
        for (int i : {0, 1})
            if (std::exchange(kind->isRegistered[i], false))
                UnregisterClassW(kind->names[i], ThisModule());
}
