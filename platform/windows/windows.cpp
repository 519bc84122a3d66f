/*
 * Keeps one record for each window in a locked table and carries out creation, destruction, family
 * changes, words, properties and texts on it. A call turns its handle into a shared pointer first,
 * because a window procedure may end the window while the call still works on the record. Windows
 * with a display hang in a tree below Desktop() and have a widget that is told after the record
 * has changed; windows under HWND_MESSAGE have neither. Creation enters the record in the table
 * before the first message, and destruction tells the whole tree before it takes anything out.
 */
#include "platform/windows/windows.h"
#include "platform/drawing/desktop.h"
#include "platform/locks.h"
#include "platform/system/text.h"
#include "platform/windows/activation.h"
#include "platform/windows/focus.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/message_queue.h"
#include "platform/windows/update_regions.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace {

// The shared pointers here keep the records alive between calls. Parent, children and owner are
// bare pointers, so whoever takes a record out has to clear those first or straight after.
struct Table {
    SharedMutex lock;
    std::unordered_map<HWND, std::shared_ptr<Window>> windows GUARDED_BY(lock);
    // Raised before use, so the first handle is 0x10001. It only grows, which is why a stale
    // handle finds nothing.
    uintptr_t last GUARDED_BY(lock) = 0x10000;

    // Small numbers, which survive in 32 bits.
    void Add(const std::shared_ptr<Window>& window) {
        const Guard guard(lock);
        // The handle is set before the record can be found, so no thread finds one without it.
        window->handle = reinterpret_cast<HWND>(++last);
        windows.emplace(window->handle, window);
    }
};

Table& Windows() {
    static auto* table = new Table; // outlives every thread
    return *table;
}

// The front of the list is the top of the stack. A former parent's list is not touched, so a
// linked window needs Unlink first.
void Link(Window& window, Window* parent, bool atTop) {
    window.parent = parent;
    if (parent) {
        parent->children.insert(atTop ? parent->children.begin() : parent->children.end(), &window);
    }
}

void Unlink(Window& window) {
    if (window.parent) {
        std::erase(window.parent->children, &window);
        window.parent = nullptr;
    }
}

// Takes owning copies before a loop that sends messages: a procedure may end or move children
// meanwhile, which would change the list under the loop and free its records.
std::vector<std::shared_ptr<Window>> Records(const std::vector<Window*>& windows) {
    std::vector<std::shared_ptr<Window>> records;
    for (const Window* window : windows) {
        records.push_back(FindWindowRecord(window->handle));
    }
    return records;
}

// Tells the parent before its children. Nothing is taken out yet, so each procedure can still
// reach the rest of the family by handle.
void SendDestroy(Window& window) {
    Call(window, WM_DESTROY, 0, 0);
    for (const auto& child : Records(window.children)) {
        // An earlier sibling's procedure may have ended this child already. Setting `ending` here
        // makes a DestroyWindow from the child's own procedure answer FALSE, so it is told once.
        if (IsWindow(child->handle) && !std::exchange(child->ending, true)) {
            SendDestroy(*child);
        }
    }
}

void Remove(const std::shared_ptr<Window>& window) {
    if (!IsWindow(window->handle)) { // it went with its parent while it was ending
        return;
    }
    // Depth first: with a parent P and a child C, C hears WM_NCDESTROY and leaves the table before
    // P does.
    for (const auto& child : Records(window->children)) {
        Remove(child);
    }
    // Sent while the handle is still valid and without the lock, since procedures look up windows,
    // which takes the same lock.
    Call(*window, WM_NCDESTROY, 0, 0);
    {
        const Guard guard(Windows().lock);
        // The caller's shared pointer keeps the record alive for the steps below.
        Windows().windows.erase(window->handle);
    }
    window->queue->Forget(window->handle);
    if (window->widget) { // the others may belong to another thread, which must not touch the rest
        CloseAll(*window);
        Unlink(*window);
        window->owner = nullptr;
        ForgetInput(window->handle);
        delete std::exchange(window->ownContext, nullptr);
        EndWidget(*window);
    }
    // Balances the increment in Create, so that the class can be unregistered once its last window
    // is gone.
    --window->windowClass->windows;
}

HWND Create(const CREATESTRUCTW& asked) {
    const auto windowClass = FindWindowClass(asked.lpszClass ? asked.lpszClass : u"");
    const bool hasDisplay = asked.hwndParent != HWND_MESSAGE;
    if (!windowClass || (hasDisplay && !(StartDesktop() && OnDesktopThread()))) {
        return nullptr;
    }
    Window* const given = hasDisplay ? FindWindowRecord(asked.hwndParent).get() : nullptr;
    // Refuses a parent that is gone, and a child without a parent. A popup with parent 0 passes
    // and goes below the desktop.
    if (hasDisplay && !given && (asked.hwndParent || asked.style & static_cast<LONG>(WS_CHILD))) {
        return nullptr;
    }
    auto window = std::make_shared<Window>();
    window->windowClass = windowClass;
    ++windowClass->windows;
    window->queue = MessageQueue::Mine();
    window->procedure = windowClass->procedure;
    // Held back until WM_CREATE and WM_SIZE are through, when ShowWindow makes the window visible.
    window->style = static_cast<DWORD>(asked.style) & ~WS_VISIBLE;
    window->extendedStyle = asked.dwExStyle;
    window->number = reinterpret_cast<intptr_t>(asked.hMenu);
    window->module = asked.hInstance;
    window->extra.resize(static_cast<size_t>(windowClass->extraBytes));
    window->text = asked.lpszName ? asked.lpszName : u"";
    // A negative size becomes 0, so -5 by 20 gives 0 by 20; the corner may be negative.
    window->place = QRect(asked.x, asked.y, std::max(asked.cx, 0), std::max(asked.cy, 0));
    window->restored = window->place;
    // From here on the handle can be found, which the widget and the first messages may rely on.
    Windows().Add(window);
    if (hasDisplay) {
        const bool isChild = window->Has(WS_CHILD);
        // An owner is a top-level window: when a child is named as parent of a popup, the child's
        // top-level window becomes the owner. The desktop owns nothing.
        window->owner = !isChild && given && given != &Desktop() ? &TopLevelOf(*given) : nullptr;
        // Top-level windows start above the others, children below their earlier siblings. A
        // WS_CHILD directly under the desktop counts as top-level here.
        Link(*window, isChild ? given : &Desktop(), !isChild || given == &Desktop());
        MakeWidget(*window);
        ResizePicture(*window, window->place.size());
        FollowPlace(*window);
        FollowOrder(*window);
    }
    const HWND handle = window->handle;
    // The pointer to `asked` holds only during this message. A refused window still goes the
    // normal way out, with WM_DESTROY and WM_NCDESTROY.
    if (Call(*window, WM_CREATE, 0, reinterpret_cast<LPARAM>(&asked)) == -1) {
        DestroyWindow(handle);
        return nullptr;
    }
    if (hasDisplay && IsWindow(handle)) {
        Call(*window, WM_SIZE, SIZE_RESTORED, MAKELPARAM(window->place.width(), window->place.height()));
        if (asked.style & static_cast<LONG>(WS_VISIBLE)) {
            ShowWindow(handle, window->Has(WS_MAXIMIZE) ? SW_MAXIMIZE : SW_SHOW);
        }
    }
    // WM_SIZE or the showing may have made the procedure end the window.
    return IsWindow(handle) ? handle : nullptr;
}

} // namespace

// Copies the pointer under the shared lock. The record then stays alive for the caller, though the
// window may end in the meantime; IsWindow tells.
std::shared_ptr<Window> FindWindowRecord(HWND handle) {
    if (!handle) {
        return nullptr;
    }
    const SharedGuard guard(Windows().lock);
    const auto found = Windows().windows.find(handle);
    return found == Windows().windows.end() ? nullptr : found->second;
}

// The root of the tree, made at the first call and never freed. It stands in the table like the
// others, so its handle works in the same lookups.
Window& Desktop() {
    static const std::shared_ptr<Window>& desktop = *[] {
        auto* made = new std::shared_ptr<Window>(std::make_shared<Window>());
        (*made)->procedure = DefWindowProcW;
        (*made)->style = WS_VISIBLE;
        Windows().Add(*made);
        return made;
    }();
    return *desktop;
}

// Drops the windows of a thread that ends, without sending them messages. The class counts go down
// as in Remove, or the classes could not be unregistered.
void ForgetWindows(const MessageQueue& queue) {
    if (OnDesktopThread()) { // the process ends, and its windows with it
        return;
    }
    const Guard guard(Windows().lock);
    std::erase_if(Windows().windows, [&](const auto& entry) {
        const bool isGone = entry.second->queue.get() == &queue;
        if (isGone) {
            --entry.second->windowClass->windows;
        }
        return isGone;
    });
}

// Climbs while there is a grandparent, so it stops one below the root: in desktop, A, B, C it goes
// from C over B to A. The desktop yields itself.
Window& TopLevelOf(Window& window) {
    Window* part = &window;
    while (part->parent && part->parent->parent) {
        part = part->parent;
    }
    return *part;
}

// A window counts as inside itself. SetParent relies on that to refuse a window as its own parent,
// while IsChild rules the case out itself.
bool IsInside(const Window& window, const Window& ancestor) {
    const Window* part = &window;
    while (part && part != &ancestor) {
        part = part->parent;
    }
    return part;
}

// Runs the procedure at once on the calling thread, past the queue.
LRESULT Call(const Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    const WNDPROC procedure = window.procedure;
    return procedure(window.handle, message, wParam, lParam);
}

HWND CreateWindowExW(DWORD extendedStyle, const WCHAR* className, const WCHAR* title, DWORD style, int x,
                     int y, int width, int height, HWND parent, HMENU menu, HINSTANCE module,
                     void* parameter) {
    // The structure has height before width and y before x, hence the turned order.
    return Create({parameter, module, menu, parent, height, width, y, x, static_cast<LONG>(style), title,
                   className, extendedStyle});
}

HWND CreateWindowExA(DWORD extendedStyle, const char* className, const char* title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HMENU menu, HINSTANCE module, void* parameter) {
    // Named variables, because the wide texts must live until WM_CREATE has been answered.
    const std::u16string wideName = ToUtf16(className ? className : ""),
                         wideTitle = ToUtf16(title ? title : "");
    return CreateWindowExW(extendedStyle, wideName.c_str(), wideTitle.c_str(), style, x, y, width, height,
                           parent, menu, module, parameter);
}

BOOL DestroyWindow(HWND handle) {
    const auto window = FindWindowRecord(handle);
    // The flag is set last, so a refused call from another thread leaves it alone. A second call
    // from inside the window's own messages ends here.
    if (!window || window->queue != MessageQueue::Mine() || std::exchange(window->ending, true)) {
        return FALSE;
    }
    if (window->widget) {
        ShowWindow(handle, SW_HIDE);
        LeaveWindow(*window); // a hidden window may have the focus too
        // Owned windows are siblings below the desktop, not children, so SendDestroy would miss
        // them. They end completely before their owner hears WM_DESTROY.
        for (const auto& other : Records(Desktop().children)) {
            if (other->owner == window.get()) {
                DestroyWindow(other->handle);
            }
        }
    }
    SendDestroy(*window);
    Remove(window);
    return TRUE;
}

BOOL IsWindow(HWND handle) {
    return FindWindowRecord(handle) != nullptr;
}

LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}
LRESULT CallWindowProcA(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return CallWindowProcW(procedure, window, message, wParam, lParam);
}

intptr_t GetWindowLongW(HWND handle, int index) {
    const auto window = FindWindowRecord(handle);
    if (!window) {
        return 0;
    }
    switch (index) {
    case GWL_WNDPROC:
        return reinterpret_cast<intptr_t>(window->procedure.load());
    case GWL_HINSTANCE:
        return reinterpret_cast<intptr_t>(window->module);
    case GWL_HWNDPARENT:
        return reinterpret_cast<intptr_t>(GetParent(handle));
    case GWL_ID:
        return window->number;
    case GWL_STYLE:
        return static_cast<LONG>(window->style);
    case GWL_EXSTYLE:
        return static_cast<LONG>(window->extendedStyle);
    case GWL_USERDATA:
        return window->userData;
    }
    intptr_t value = 0;
    // With 16 extra bytes and 8-byte words, index 8 is the last that fits; 9 reads as 0. Copied
    // bytewise because an index need not be aligned.
    if (index >= 0 && static_cast<size_t>(index) + sizeof value <= window->extra.size()) {
        std::memcpy(&value, window->extra.data() + index, sizeof value);
    }
    return value;
}

static void SetOwner(Window& window, HWND handle) {
    const auto owner = FindWindowRecord(handle);
    if (window.widget && window.IsTopLevel()) {
        // A handle that is gone, or of a window without display, leaves the window without an
        // owner.
        window.owner = owner && owner->widget ? &TopLevelOf(*owner) : nullptr;
        MoveWidget(window);
    }
}

intptr_t SetWindowLongW(HWND handle, int index, intptr_t value) {
    const intptr_t before = GetWindowLongW(handle, index);
    const auto window = FindWindowRecord(handle);
    if (!window) {
        return 0;
    }
    switch (index) {
    case GWL_WNDPROC:
        // Null is ignored, since Call jumps to whatever stands here.
        if (value) {
            window->procedure = reinterpret_cast<WNDPROC>(value);
        }
        break;
    case GWL_HINSTANCE:
        window->module = reinterpret_cast<HINSTANCE>(value);
        break;
    case GWL_HWNDPARENT:
        SetOwner(*window, reinterpret_cast<HWND>(value));
        break;
    case GWL_ID:
        window->number = value;
        break;
    case GWL_STYLE:
        window->style = static_cast<DWORD>(value);
        if (window->widget) {
            // WS_VISIBLE may have changed with the style; the widget follows without becoming
            // active.
            FollowVisibility(*window, false);
        }
        Call(*window, WM_STYLECHANGED, static_cast<WPARAM>(index), 0);
        break;
    case GWL_EXSTYLE:
        window->extendedStyle = static_cast<DWORD>(value);
        break;
    case GWL_USERDATA:
        window->userData = value;
        break;
    default:
        if (index >= 0 && static_cast<size_t>(index) + sizeof value <= window->extra.size()) {
            std::memcpy(window->extra.data() + index, &value, sizeof value);
        }
    }
    return before;
}

intptr_t GetWindowLongA(HWND window, int index) {
    return GetWindowLongW(window, index);
}
intptr_t SetWindowLongA(HWND window, int index, intptr_t value) {
    return SetWindowLongW(window, index, value);
}
intptr_t GetWindowLongPtrW(HWND window, int index) {
    return GetWindowLongW(window, index);
}
intptr_t SetWindowLongPtrW(HWND window, int index, intptr_t value) {
    return SetWindowLongW(window, index, value);
}

HWND GetDesktopWindow() {
    static const HWND handle = Desktop().handle;
    return handle;
}

HWND GetParent(HWND handle) {
    const auto window = FindWindowRecord(handle);
    if (!window) {
        return nullptr;
    }
    // The style decides, not the place in the tree: a popup put into another window by SetParent
    // answers its owner, which is then null.
    const Window* above = window->Has(WS_CHILD) ? window->parent : window->owner;
    return above ? above->handle : nullptr;
}

HWND SetParent(HWND handle, HWND newParent) {
    const auto window = FindWindowRecord(handle);
    const auto parent = FindWindowRecord(newParent ? newParent : GetDesktopWindow());
    // A new parent inside the window itself would close the tree into a ring, and the walks up
    // would never end.
    if (!window || !window->widget || !parent || IsInside(*parent, *window)) {
        return nullptr;
    }
    const HWND before = window->parent->handle;
    Unlink(*window);
    Link(*window, parent.get(), true);
    if (!window->IsTopLevel()) { // only top-level windows have owners and are some
        window->owner = nullptr;
        for (Window* other : Desktop().children) {
            if (other->owner == window.get()) {
                // Owned windows pass to the top-level window that now contains their old owner, so
                // they end with that one.
                other->owner = &TopLevelOf(*window);
                MoveWidget(*other);
            }
        }
    }
    MoveWidget(*window);
    const auto focused = FindWindowRecord(GetFocus());
    if (focused && IsInside(*focused, *window)) {
        // GetFocus still names a window inside the moved part, so its widget is asked to take the
        // keyboard again.
        FocusWidget(*focused);
    }
    return before;
}

BOOL IsChild(HWND parent, HWND handle) {
    const auto window = FindWindowRecord(handle);
    const auto ancestor = FindWindowRecord(parent);
    return window && ancestor && window != ancestor && IsInside(*window, *ancestor);
}

BOOL SetPropW(HWND handle, const WCHAR* name, HANDLE value) {
    const auto window = FindWindowRecord(handle);
    if (!window || !name) {
        return FALSE;
    }
    window->properties[name] = value;
    return TRUE;
}

HANDLE GetPropW(HWND handle, const WCHAR* name) {
    const auto window = FindWindowRecord(handle);
    if (!window || !name) {
        return nullptr;
    }
    const auto found = window->properties.find(name);
    // A stored null and a missing name look the same to the caller.
    return found == window->properties.end() ? nullptr : found->second;
}

HANDLE RemovePropW(HWND handle, const WCHAR* name) {
    const HANDLE value = GetPropW(handle, name);
    if (const auto window = FindWindowRecord(handle); window && name) {
        window->properties.erase(name);
    }
    return value;
}

BOOL SetWindowTextW(HWND window, const WCHAR* text) {
    // Texts go through messages, so a procedure may keep its own and a window of another thread
    // can be asked.
    return SendMessageW(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text)) != 0;
}
BOOL SetWindowTextA(HWND window, const char* text) {
    return SendMessageA(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text)) != 0;
}
int GetWindowTextW(HWND window, WCHAR* text, int capacity) {
    if (!text || capacity < 1) {
        return 0;
    }
    // Leaves an empty text when the window is gone or its procedure writes nothing.
    text[0] = 0;
    return static_cast<int>(
        SendMessageW(window, WM_GETTEXT, static_cast<WPARAM>(capacity), reinterpret_cast<LPARAM>(text)));
}
int GetWindowTextA(HWND window, char* text, int capacity) {
    if (!text || capacity < 1) {
        return 0;
    }
    text[0] = 0;
    return static_cast<int>(
        SendMessageA(window, WM_GETTEXT, static_cast<WPARAM>(capacity), reinterpret_cast<LPARAM>(text)));
}
int GetWindowTextLengthW(HWND window) {
    return static_cast<int>(SendMessageW(window, WM_GETTEXTLENGTH, 0, 0));
}
