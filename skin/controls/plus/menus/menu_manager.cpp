// Which lists are open, and the window that holds the mouse and the keyboard meanwhile.
#include "skin/controls/plus/menus/menu_manager.h"

#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/timers.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/controls/plus/fields.h"
#include "skin/surface/surface.h"

#include <algorithm>
#include <cstddef>
#include <new>

namespace {

constexpr char16_t kWindowClass[] = u"MenuMgr";
constexpr UINT kDelay = 500; // ms, of all timers

POINT OnScreen(HWND window, LPARAM lParam) {
    POINT point = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    ClientToScreen(window, &point);
    return point;
}

} // namespace

// Never destructed: its links must not outlive the engine's books. It lies in the module's own memory, and
// goes with it.
MenuManager& Menus() {
    alignas(MenuManager) static std::byte place[sizeof(MenuManager)];
    static MenuManager& manager = *new (place) MenuManager;
    return manager;
}

// ---- Open lists

bool MenuManager::IsOpen(ZelObject list) const {
    return std::ranges::find(lists_, list, &ObjectRef::Get) != lists_.end();
}

void MenuManager::Push(ZelObject list, ZelObject surface) {
    if (!IsList(list) || IsOpen(list))
        return;
    ObjectRef kept = ObjectRef::Keep(list);
    Notify(list, kNotifyMenuOpened);
    if (!IsTracking())
        StartTracking(surface ? surface : SurfaceOf(list), false);
    lists_.push_back(std::move(kept));
    Send(list, kNodeTellChildrenState); // from now on the hot entry is highlighted, and not the hovered one
    StopTimers();
    SetHelpEntry(HitAt(cursor_).Entry());
}

void MenuManager::OpenBar(ZelObject bar) {
    CSurfaceManage::GetSurfaceManage()->DestroyPopupSurface();
    Push(bar);
}

void MenuManager::PopFrom(ZelObject list) {
    const auto first = std::ranges::find(lists_, list, &ObjectRef::Get);
    if (first == lists_.end())
        return;
    const std::vector<ObjectRef> closed(first, lists_.end());
    lists_.erase(first, lists_.end());
    SetHelpEntry(HitAt(cursor_).Entry());
    for (auto each = closed.rbegin(); each != closed.rend(); ++each) {
        Send(*each, kMenuHide);
        Notify(*each, kNotifyMenuClosed);
    }
}

void MenuManager::Close(ZelObject list) {
    if (list == Root() && IsTracking() && !IsDragging())
        EndTracking();
    else
        PopFrom(list);
}

void MenuManager::DropAllLists() {
    while (AreOpen())
        PopFrom(Root());
    StopTimers();
}

void MenuManager::SetHelpEntry(ZelObject entry) {
    if (entry == helpEntry_ || IsSeparator(entry))
        return;
    Send(helpEntry_, kEntryShowHelp, 0);
    helpEntry_ = entry;
    Send(entry, kEntryShowHelp, 1);
}

// ---- Tracking

void MenuManager::StartTracking(ZelObject surface, bool isContextMenu) {
    isContextMenu_ = isContextMenu;
    isAltAlone_ = false;
    hovered_ = nullptr;
    StopTimers();
    EndDrag();
    callback_ = nullptr;
    if (IsTracking())
        return;

    WNDCLASSEXW record = {};
    record.cbSize = sizeof(record);
    record.lpfnWndProc = WindowProcedure;
    record.lpszClassName = kWindowClass;
    RegisterClassExW(&record);
    const HWND own = Send(surface, kSurfaceGetWindow);
    const HWND window = CreateWindowExW(0, kWindowClass, u"", WS_CHILD, 0, 0, 0, 0,
                                        own ? own : GetForegroundWindow(), nullptr, nullptr, nullptr);
    if (!window)
        return;
    savedFocus_ = Zel0GetGValue(kSlotFocus);
    Zel0SetGValue(kSlotCapture, nullptr);
    Zel0SetGValue(kSlotFocus, nullptr);
    GetCursorPos(&cursor_);
    SetCursor(LoadCursorW(nullptr, IDC_ARROW));
    SetFocus(window);
    SetCapture(window);
    window_ = window;
}

void MenuManager::StartContextMenu(ZelObject surface) {
    StartTracking(surface, true);
    ignoresRelease_ = true;
}

void MenuManager::EndTracking() {
    if (isEnding_)
        return;
    isEnding_ = true;
    EndDrag();
    callback_ = nullptr;
    DropAllLists();
    const HWND window = std::exchange(window_, nullptr);
    // A window or a program that has taken the keyboard keeps it. The surface knows whose turn it is on
    // return.
    const bool hadFocus = window && GetFocus() == window;
    if (window) {
        if (GetCapture() == window)
            ReleaseCapture();
        DestroyWindow(window);
    }
    if (hadFocus)
        GiveFocusBack();
    savedFocus_ = nullptr;
    hovered_ = nullptr;
    hoveredButton_ = nullptr;
    isContextMenu_ = ignoresRelease_ = isEnding_ = false;
}

// An edit field keeps its caret this once.
void MenuManager::GiveFocusBack() {
    const ObjectRef field = IsA(savedFocus_, kClassEditField) ? ObjectRef::Keep(savedFocus_) : ObjectRef();
    const int32_t selects = Send(field, kEditSelectsOnFocus);
    Send(field, kEditSetSelectsOnFocus, 0);
    if (savedFocus_)
        Zel0SetGValue(kSlotFocus, savedFocus_);
    Send(field, kEditSetSelectsOnFocus, selects);
}

void MenuManager::Stop() {
    savedFocus_ = nullptr;
    EndTracking();
    UnregisterClassW(EntryDrag::kLineClass, nullptr);
}

// ---- The window

LRESULT MenuManager::WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (window == Menus().window_)
        Menus().TakeMessage(message, wParam, lParam);
    return 1;
}

void MenuManager::TakeMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_KILLFOCUS:
    case WM_CAPTURECHANGED:
    case WM_CLOSE:
    case WM_DESTROY:
        EndTracking();
        break;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        TakeKey(message, wParam, lParam);
        break;
    case WM_TIMER:
        Elapse(static_cast<Timer>(wParam));
        break;
    case WM_MOUSEMOVE:
        FollowMove(OnScreen(window_, lParam));
        break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
        TakeLeftButton(message, wParam, OnScreen(window_, lParam));
        break;
    case WM_RBUTTONDOWN:
        if (const POINT cursor = OnScreen(window_, lParam); !IsOverPopup(cursor))
            ClickOutside(message, wParam, cursor);
        break;
    default:
        return;
    }
    // The highlight does not wait for the engine's next tick.
    for (const ObjectRef& list : std::vector(lists_))
        Send(SurfaceOf(list), kRootRepaintChanged);
}

// ---- Keys

void MenuManager::TakeKey(UINT message, WPARAM wParam, LPARAM lParam) {
    if (GetKeyState(VK_LBUTTON) < 0)
        return;
    if (wParam == VK_MENU)
        return EndTracking();
    // A shortcut, which the open menu may just have told, does its work.
    const bool isFunctionKey = wParam >= VK_F1 && wParam <= VK_F24;
    if (IsBar(Root()) && (isFunctionKey || (wParam != VK_CONTROL && GetKeyState(VK_CONTROL) < 0))) {
        EndTracking();
        PostMessageW(GetFocus(), message, wParam, lParam);
        return;
    }
    // Past the window's procedure: that of a bar is the program's, which has its own use for Enter and the
    // arrows.
    MSG key = {Send(Top(), kElementGetWindow), message, wParam, lParam, 0, {}};
    SurfaceEvent* event = nullptr;
    Zel0EventKind(&key, &event);
    Zel0EndUseEvent(&event);
}

bool MenuManager::IsLoneAltReleased(const KeyRecord& key) {
    const bool isAlt = key.key == VK_MENU && !(key.modifiers & kModifierCtrl);
    const bool wasAlone = std::exchange(isAltAlone_, isAlt && IsKeyDown(key));
    return wasAlone && isAlt && !IsKeyDown(key);
}

// ---- Timers

void MenuManager::StartTimer(Timer timer) {
    if (!window_)
        return;
    SetTimer(window_, timer, kDelay, nullptr);
    isCloseDelayRunning_ |= timer == kCloseTimer;
}

void MenuManager::StopTimer(Timer timer) {
    if (window_)
        KillTimer(window_, timer);
    isCloseDelayRunning_ &= timer != kCloseTimer;
}

void MenuManager::StopTimers() {
    for (const Timer timer : {kOpenTimer, kCloseTimer, kDragOutTimer})
        StopTimer(timer);
}

// ---- Who hears what the pointer does

void MenuManager::SetCallback(const MenuContextRecord& context, bool redirects) {
    callback_ = context.callback;
    callbackUser_ = context.user;
    redirectsToCallback_ = redirects;
}

void MenuManager::EndDrag() {
    redirectsToCallback_ = false;
    drag_.End();
}

uint32_t MenuManager::Tell(uint32_t code, Word param) {
    intptr_t answer = 0;
    if (drag_.IsUnderWay())
        answer = Notify(drag_.Source(), code, param);
    else if (redirectsToCallback_)
        answer = callback_ ? callback_(nullptr, code, param, callbackUser_) : 0;
    else if (Send(SurfaceOf(Top()), kSurfaceIsKind, kSurfaceMenu))
        answer = Notify(Root(), code, param);
    return static_cast<uint32_t>(answer);
}
