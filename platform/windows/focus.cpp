// Focus and activation are records of our own, so they answer at once; the desktop is asked to follow.
#include "platform/windows/focus.h"
#include "platform/windows/activation.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/shared_windows_private.h"
#include "platform/windows/system_moves.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"
#include "platform/windows/windows.h"

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

// Both are handles, not pointers: procedures called from here may destroy windows, so a record is
// looked up anew through FindWindowRecord before it is used.
static HWND active = nullptr;
static HWND focus = nullptr;
static bool programIsActive = false;
// Set when the attention is lost while a visible window could still be active. Until the user is
// back, ActivateWindow only asks for a look and SetFocus activates nothing.
static bool userIsElsewhere = false;

// The window that the desktop was asked to activate, until it has done so.
static HWND askedFor = nullptr;
static Clock::time_point askedAt;

static bool CanBeActive(const Window& window) {
    return window.widget && !window.Has(WS_CHILD) && !window.Has(WS_DISABLED) &&
           !(window.extendedStyle & WS_EX_NOACTIVATE);
}

// The new holder is recorded before any message goes out, so GetFocus already names it during
// WM_KILLFOCUS.
static void ChangeFocus(HWND handle) {
    const auto before = FindWindowRecord(focus);
    if (focus == handle) {
        return;
    }
    focus = handle;
    if (before) {
        Call(*before, WM_KILLFOCUS, reinterpret_cast<WPARAM>(handle), 0);
    }
    const auto window = FindWindowRecord(handle);
    // The procedure may have moved the focus during WM_KILLFOCUS; then that later choice stands
    // and this window gets no WM_SETFOCUS.
    if (window && focus == handle) {
        FocusWidget(*window);
        Call(*window, WM_SETFOCUS, reinterpret_cast<WPARAM>(before ? before->handle : nullptr), 0);
    }
}

static void TellAllWindows(bool isActive) {
    // A procedure may create or destroy windows, which would change the list under the loop, so
    // the handles are copied and each is looked up again.
    std::vector<HWND> handles;
    for (const Window* window : Desktop().children) {
        handles.push_back(window->handle);
    }
    for (const HWND handle : handles) {
        if (const auto window = FindWindowRecord(handle)) {
            Call(*window, WM_ACTIVATEAPP, isActive, 0);
        }
    }
}

static void NoteLastPopup(Window& topLevel) {
    // Every owner up the chain learns of it: with a dialog over a dialog over a main window, the
    // main window remembers the innermost one.
    for (Window* owner = &topLevel; owner; owner = owner->owner) {
        owner->lastActivePopup = topLevel.handle;
    }
}

// The old window hears of it first, then the record changes, then the new window is told; the
// focus follows last.
static void ChangeActive(HWND handle, int how) {
    if (active == handle) {
        return;
    }
    const auto before = FindWindowRecord(active);
    if (before) {
        const auto to = reinterpret_cast<LPARAM>(handle);
        Call(*before, WM_NCACTIVATE, FALSE, to);
        Call(*before, WM_ACTIVATE, WA_INACTIVE, to);
    }
    active = handle;
    const auto window = FindWindowRecord(handle);
    // No window, or one that the procedures above destroyed: nothing is active then, and the focus
    // goes too. `programIsActive` is left to FollowLostAttention.
    if (!window) {
        active = nullptr;
        ChangeFocus(nullptr);
        return;
    }
    NoteLastPopup(*window);
    userIsElsewhere = false;
    // WM_ACTIVATEAPP goes out when the program was inactive, not at each change between its own
    // windows.
    if (!std::exchange(programIsActive, true)) {
        TellAllWindows(true);
    }
    const LPARAM from = reinterpret_cast<LPARAM>(before ? before->handle : nullptr);
    Call(*window, WM_NCACTIVATE, TRUE, from);
    Call(*window, WM_ACTIVATE, static_cast<WPARAM>(how), from);
    const auto focused = FindWindowRecord(focus);
    // A procedure may have set the focus to a child during WM_ACTIVATE, and that is kept.
    // Otherwise the window itself gets it, unless it was closed or lost the activation meanwhile.
    if (active == handle && IsWindow(handle) && !(focused && IsInside(*focused, *window))) {
        ChangeFocus(handle);
    }
}

static void Activate(Window& topLevel, int how) {
    if (!CanBeActive(topLevel)) {
        return;
    }
    // The desktop is also asked when the window is active in our records but the desktop's own
    // focus is elsewhere; ChangeActive then has nothing to do.
    if (active != topLevel.handle || GetDesktopFocus() != topLevel.handle) {
        askedFor = topLevel.handle;
        askedAt = Clock::now();
        AskForAttention(topLevel);
    }
    ChangeActive(topLevel.handle, how);
}

void ActivateWindow(Window& topLevel) {
    if (!userIsElsewhere) {
        Activate(topLevel, WA_ACTIVE);
    } else if (CanBeActive(topLevel)) {
        NoteLastPopup(topLevel);
        AskForALook(topLevel);
    }
}

bool UserIsElsewhere() {
    return userIsElsewhere;
}

void WelcomeUser(const Window& topLevel) {
    userIsElsewhere = false;
    AskToBeShown(topLevel);
}

void ActivateByClick(Window& topLevel) {
    if (active != topLevel.handle && CanBeActive(topLevel)) {
        RaiseWindow(topLevel);
        Activate(topLevel, WA_CLICKACTIVE);
    }
}

void ActivateLastPopup(Window& topLevel) {
    const auto popup = FindWindowRecord(GetLastActivePopup(topLevel.handle));
    if (popup && popup.get() != &topLevel) {
        RaiseWindow(*popup);
        Activate(*popup, WA_ACTIVE);
    }
}

void LeaveWindow(Window& window) {
    GiveUpCapture(window);
    const auto focused = FindWindowRecord(focus);
    if (!window.IsTopLevel()) {
        if (focused && IsInside(*focused, window)) {
            ChangeFocus(window.parent ? window.parent->handle : nullptr);
        }
        return;
    }
    if (active != window.handle) {
        if (focused && IsInside(*focused, window)) {
            ChangeFocus(nullptr);
        }
        return;
    }
    // The key that closed it may be released before the next window has the keyboard, and that release is
    // lost. A key that is still held repeats.
    ReleaseTypedKeys();
    const auto takesOver = [&](const Window& other) {
        // Windows owned by one that is ending go with it, so they can't take over.
        const bool endsToo = other.ending || (window.ending && other.owner == &window);
        return &other != &window && !endsToo && CanBeActive(other) && other.Has(WS_VISIBLE) &&
               !other.Has(WS_MINIMIZE);
    };
    // The owner comes first, so closing a dialog leads back to its main window; else the first
    // fitting one in the desktop's list is taken.
    Window* next = window.owner && takesOver(*window.owner) ? window.owner : nullptr;
    for (auto other = Desktop().children.begin(); !next && other != Desktop().children.end(); ++other) {
        next = takesOver(**other) ? *other : nullptr;
    }
    if (next) {
        Activate(*next, WA_ACTIVE);
    } else {
        ChangeActive(nullptr, WA_INACTIVE);
    }
}

// The loss must last. The first call notes the time and queues another look after 60 ms, which
// finds at least 50 ms gone and acts; a call that sees a focus in between resets the clock.
static void FollowLostAttention() {
    static std::optional<Clock::time_point> since;
    if (!programIsActive || GetDesktopFocus() || DesktopFocusIsForeign()) {
        since.reset();
        return;
    }
    if (!since) { // between two windows of the program nobody may have the attention for a moment
        since = Clock::now();
        QueueLater(60ms, FollowLostAttention);
    } else if (Clock::now() - *since >= 50ms) {
        since.reset();
        ReleaseAllKeys();
        ChangeActive(nullptr, WA_INACTIVE);
        // The flag is cleared before the windows are told, so GetForegroundWindow answers 0 while
        // they handle WM_ACTIVATEAPP.
        programIsActive = false;
        userIsElsewhere = std::ranges::any_of(Desktop().children, [](const Window* window) {
            return CanBeActive(*window) && window->Has(WS_VISIBLE);
        });
        TellAllWindows(false);
        GiveUpCapture(Desktop());
    }
}

void FollowDesktopActivation() {
    if (DesktopMovesWindow()) {
        QueueLater(200ms, FollowDesktopActivation);
        return;
    }
    if (DesktopShowsMenu()) { // it only borrows the keys from the window that has the focus
        return;
    }
    const HWND seen = GetDesktopFocus();
    // The desktop follows a request with some delay, and its old focus would undo ours. So for 500
    // ms after the request another focus is not believed, but looked at again every 100 ms.
    if (askedFor && seen != askedFor && IsWindow(askedFor) && Clock::now() - askedAt < 500ms) {
        QueueLater(100ms, FollowDesktopActivation);
        return;
    }
    askedFor = nullptr;
    if (!seen) {
        if (DesktopFocusIsForeign()) { // a dialog of the desktop's own
            ChangeActive(nullptr, WA_INACTIVE);
        } else {
            FollowLostAttention();
        }
        return;
    }
    const auto window = FindWindowRecord(seen);
    if (seen == active || !window) {
        return;
    }
    // The desktop may activate a window that its dialog has disabled; the dialog gets the
    // activation instead.
    if (window->Has(WS_DISABLED)) {
        ActivateLastPopup(*window);
    } else if (CanBeActive(*window)) {
        ChangeActive(seen, WA_ACTIVE);
    }
}

HWND SetFocus(HWND handle) {
    const HWND before = focus;
    const auto window = FindWindowRecord(handle);
    if (handle) {
        if (!window || !window->widget) {
            return nullptr;
        }
        // A disabled or minimized window anywhere up the chain refuses the focus, and nothing has
        // changed by then.
        for (const Window* part = window.get(); part; part = part->parent) {
            if (part->Has(WS_DISABLED) || part->Has(WS_MINIMIZE)) {
                return nullptr;
            }
        }
        Window& topLevel = TopLevelOf(*window);
        if (active != topLevel.handle && topLevel.Has(WS_VISIBLE) && !userIsElsewhere) {
            Activate(topLevel, WA_ACTIVE);
        }
        // Activation runs procedures, which may have destroyed the window.
        if (!IsWindow(handle)) {
            return nullptr;
        }
    }
    ChangeFocus(handle);
    return before;
}

HWND GetFocus() {
    return focus;
}

HWND SetActiveWindow(HWND handle) {
    const HWND before = active;
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget || !window->IsTopLevel()) {
        return nullptr;
    }
    RaiseWindow(*window);
    ActivateWindow(*window);
    return before;
}

HWND GetActiveWindow() {
    return active;
}

BOOL SetForegroundWindow(HWND handle) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget) {
        return BringSharedWindowForward(handle);
    }
    SetActiveWindow(TopLevelOf(*window).handle);
    return active == TopLevelOf(*window).handle;
}

HWND GetForegroundWindow() {
    return programIsActive ? active : nullptr;
}

HWND GetLastActivePopup(HWND handle) {
    const auto window = FindWindowRecord(handle);
    const auto popup = FindWindowRecord(window ? window->lastActivePopup : nullptr);
    return popup && IsShown(*popup) ? popup->handle : handle;
}

BOOL EnableWindow(HWND handle, BOOL enable) {
    const auto window = FindWindowRecord(handle);
    if (!window) {
        return FALSE;
    }
    const bool wasDisabled = window->Has(WS_DISABLED);
    // With WS_DISABLED set and `enable` FALSE both sides are true: nothing changes and no
    // WM_ENABLE is sent.
    if (wasDisabled == !enable) {
        return wasDisabled;
    }
    if (enable) {
        window->style &= ~WS_DISABLED;
    } else {
        GiveUpCapture(*window);
        if (focus == handle) {
            ChangeFocus(nullptr);
        }
        window->style |= WS_DISABLED;
    }
    Call(*window, WM_ENABLE, enable != FALSE, 0);
    return wasDisabled;
}

BOOL IsWindowEnabled(HWND handle) {
    const auto window = FindWindowRecord(handle);
    return window && !window->Has(WS_DISABLED);
}
