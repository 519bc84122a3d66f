/*
 * Runs a tree view inside a base window and joins it to its owner, the skin, the folder operations
 * and the change tracker. The base window gets the tree view's notifications and keeps the view at
 * its own size. The view's procedure is replaced: a message goes to the owner first, then to
 * Handle, and to the former procedure if neither has answered it. While a name is edited, the edit
 * control has a replaced procedure too. The procedures find their tree through window properties,
 * which therefore have to be set before a procedure is replaced.
 */
#include "foldertree/folder_tree_window.h"

#include "platform/controls/edit.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/surface.h"

namespace foldertree {

namespace {

constexpr WCHAR kBaseClass[] = u"ZELFOLDERTREE_BASEWND_CLASS";
constexpr WCHAR kBaseProperty[] = u"ZELFOLDERTREE_TREEVIEW_WND";
constexpr WCHAR kViewProperty[] = u"ZELFOLDERTREE_TREECTRL_WND";
constexpr WCHAR kEditProperty[] = u"ZELFOLDERTREE_TREECTRL_EDITWND";

constexpr SIZE kFirstSize = {200, 100};

// In lParam of a key message.
constexpr LPARAM kWithAlt = 1 << 29;
// Set when the key was already down, which is how repeats of a held key are told from the first
// press.
constexpr LPARAM kWasDown = 1 << 30;

// The shared pointer keeps the tree alive until the message is done, even if a handler lets go of
// it. Null for a window without the property, as during its creation.
std::shared_ptr<FolderTreeWindow> TreeOf(HWND window, const WCHAR* property) {
    auto* tree = static_cast<FolderTreeWindow*>(GetPropW(window, property));
    return tree ? tree->shared_from_this() : nullptr;
}

WNDPROC ReplaceProcedure(HWND window, WNDPROC procedure) {
    return reinterpret_cast<WNDPROC>(
        SetWindowLongW(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(procedure)));
}

bool IsHeld(int key) {
    return GetKeyState(key) < 0;
}

// The skin learns that the keyboard has left; no element gets an event.
void TellSkinOfLostFocus(HWND window, WPARAM wParam, LPARAM lParam) {
    MSG message = {window, WM_KILLFOCUS, wParam, lParam, 0, {}};
    SurfaceEvent* event = nullptr;
    Zel0EventKind(&message, &event);
    Zel0EndUseEvent(&event);
}

} // namespace

// ---- The windows

std::shared_ptr<FolderTreeWindow> FolderTreeWindow::Create(HWND parent, DWORD style, ZelObject owner,
                                                           Listener listener) {
    WNDCLASSW baseClass = {};
    baseClass.style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS;
    baseClass.lpfnWndProc = BaseProcedure;
    baseClass.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    baseClass.lpszClassName = kBaseClass;
    // This fails while an earlier tree's class is still registered. That class serves as well, so
    // the result isn't looked at.
    RegisterClassW(&baseClass);
    const auto create = [](const WCHAR* type, const WCHAR* title, DWORD bits, HWND inside) {
        return CreateWindowExW(0, type, title, bits | WS_CHILD, 0, 0, kFirstSize.cx, kFirstSize.cy, inside,
                               nullptr, nullptr, nullptr);
    };
    const HWND base = create(kBaseClass, u"Tree Window", 0, parent);
    const DWORD viewStyle = style | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | WS_TABSTOP;
    const HWND view = base ? create(WC_TREEVIEWW, u"Tree View", viewStyle, base) : nullptr;
    // Also reached when the base window could not be made; DestroyWindow then gets null and merely
    // fails.
    if (!view) {
        DestroyWindow(base);
        return nullptr;
    }
    return std::make_shared<FolderTreeWindow>(base, view, owner, std::move(listener));
}

FolderTreeWindow::FolderTreeWindow(HWND base, HWND viewWindow, ZelObject owner, Listener listener)
    : view(viewWindow), base_(base), owner_(owner), listener_(std::move(listener)) {
    SetPropW(base, kBaseProperty, this);
    SetPropW(viewWindow, kViewProperty, this);
    // Comes after the property, so that ViewProcedure finds the tree from its first message on.
    viewProcedure_ = ReplaceProcedure(viewWindow, ViewProcedure);
}

void FolderTreeWindow::Destroy() {
    // Cleared first, so that the listener is not called for notifications that arrive while the
    // windows go. Destroying the base takes the view along, whose WM_DESTROY leads to CleanUp.
    owner_ = nullptr;
    DestroyWindow(base_);
    UnregisterClassW(kBaseClass, nullptr); // with the last tree; the module may be unloaded then
}

// Runs while the view is being destroyed but its window still exists. Taking drops ends first,
// then the clipboard gets data that can outlast the tree, and the model is emptied last.
void FolderTreeWindow::CleanUp() {
    SetOperations(0);
    operations.LeaveClipboard();
    model.Clear();
}

void FolderTreeWindow::Show(bool shows) {
    for (HWND window : {view.Window(), base_})
        ShowWindow(window, shows ? SW_SHOW : SW_HIDE);
}

void FolderTreeWindow::Enable(bool enables) {
    for (HWND window : {view.Window(), base_})
        EnableWindow(window, enables);
}

ItemOps FolderTreeWindow::SetOperations(ItemOps allowed) {
    // The pointer leads to the dragging part but shares ownership of the whole tree, so whoever
    // holds it keeps the tree alive.
    TreeDragging::SetTakesDrops({shared_from_this(), &dragging_}, allowed & kItemDrop);
    return std::exchange(operations.allowed, allowed);
}

HWND FolderTreeWindow::SurfaceWindow() const {
    return SurfaceWindowOf(owner_);
}

Word FolderTreeWindow::TellOwner(uint32_t code, Word record) const {
    return Notify(ObjectRef::Keep(owner_), code, record);
}

LRESULT FolderTreeWindow::BaseProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto tree = TreeOf(window, kBaseProperty);
    auto* header = reinterpret_cast<NMHDR*>(lParam);
    // Only the tree view's own notifications count; those of other windows go to the default
    // procedure.
    if (tree && message == WM_NOTIFY && header && header->hwndFrom == tree->view.Window())
        return tree->HandleNotification(*header);
    if (tree && message == WM_SIZE)
        SetWindowPos(tree->view.Window(), nullptr, 0, 0, LOWORD(lParam), HIWORD(lParam), SWP_NOZORDER);
    return DefWindowProcW(window, message, wParam, lParam);
}

LRESULT FolderTreeWindow::ViewProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto tree = TreeOf(window, kViewProperty);
    if (!tree)
        return DefWindowProcW(window, message, wParam, lParam);
    auto answer = tree->OfferToOwner(message, wParam, lParam);
    // The owner does hear of these two, but its answer is dropped: CleanUp and the former
    // procedure have to run.
    if (message == WM_DESTROY || message == WM_NCDESTROY) // no handler can keep a window from ending
        answer.reset();
    if (!answer)
        answer = tree->Handle(message, wParam, lParam);
    return answer ? *answer : CallWindowProcW(tree->viewProcedure_, window, message, wParam, lParam);
}

LRESULT FolderTreeWindow::EditProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto tree = TreeOf(window, kEditProperty);
    if (message != WM_SYSKEYDOWN || !(lParam & kWithAlt))
        return CallWindowProcW(tree->editProcedure_, window, message, wParam, lParam);
    // A key pressed with Alt goes to the owner and never to the edit control, whatever the owner
    // answers.
    tree->OfferToOwner(message, wParam, lParam);
    return 0;
}

// ---- Messages of the tree view

std::optional<LRESULT> FolderTreeWindow::OfferToOwner(UINT message, WPARAM wParam, LPARAM lParam) const {
    // The owner gets copies of the parameters, so what it changes in the record doesn't reach
    // Handle. Its answer counts only if it sets the handled flag; zero alone would not tell.
    TreeMessageRecord record = {view.Window(), message, wParam, lParam, 0, {}, 0};
    const LRESULT answer = TellOwner(kTreeNotifyMessage, Word(&record));
    return record.handled ? std::optional(answer) : std::nullopt;
}

std::optional<LRESULT> FolderTreeWindow::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_KEYDOWN:
        // Noted before the former procedure moves the selection for this key, since MaySelect is
        // asked during that move.
        isKeyRepeated_ = lParam & kWasDown;
        if (TakeKey(static_cast<int>(wParam)))
            return 0;
        if (wParam == VK_TAB) // the skin's focus groups know what comes next
            return SendMessageW(SurfaceWindow(), message, wParam, lParam);
        if (OfferKeyToSkin(wParam, lParam))
            return 1;
        break;
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        // The surface hears of the key, and the tree view still gets it afterwards.
        SendMessageW(SurfaceWindow(), message, wParam, lParam);
        break;
    case WM_CUT:
        operations.Cut(view.Selected());
        return 0;
    case WM_COPY:
        operations.Copy(view.Selected());
        return 0;
    case WM_PASTE:
        operations.Paste(view.Selected());
        return 0;
    case WM_TIMER:
        if (wParam == kHoverTimer)
            dragging_.HoverTick();
        else if (wParam == kRefreshTimer)
            tracker.RefreshNext();
        else if (wParam == kChangeTimer)
            tracker.ApplyNext();
        // The tree view runs timers of its own, so WM_TIMER has to go on to it.
        break;
    case kShellChangeMessage:
        if (wParam && model.IsWatching())
            ReceiveChange(reinterpret_cast<const ITEMIDLIST* const*>(wParam), static_cast<LONG>(lParam));
        return 0;
    // Sent by a FolderDataObject once its folder was moved elsewhere; lParam is the path it had.
    case kMovedAwayMessage:
        if (lParam)
            tracker.ItemRemoved(reinterpret_cast<const WCHAR*>(lParam));
        return 0;
    case WM_KILLFOCUS:
        TellSkinOfLostFocus(view.Window(), wParam, lParam);
        break;
    case WM_DESTROY:
        CleanUp();
        break;
    }
    return std::nullopt;
}

bool FolderTreeWindow::TakeKey(int key) {
    // Sent to the view as messages instead of calling the operations, so that the owner is offered
    // WM_COPY, WM_CUT and WM_PASTE here as well. The key counts as taken even if the operation
    // then fails.
    const UINT command = key == 'C' ? WM_COPY : key == 'X' ? WM_CUT : key == 'V' ? WM_PASTE : 0;
    if (key == VK_DELETE)
        operations.Delete(view.Selected());
    else if (key == VK_F5)
        tracker.RefreshAll();
    else if (command && IsHeld(VK_CONTROL))
        view.Send(command);
    else
        return false;
    return true;
}

// Function keys, and keys with a modifier, may be accelerators.
bool FolderTreeWindow::OfferKeyToSkin(WPARAM key, LPARAM details) const {
    KeyRecord record = {};
    record.event = details & kWasDown ? Input::kKeyRepeated : Input::kKeyDown;
    record.key = static_cast<uint16_t>(key);
    record.modifiers = (IsHeld(VK_SHIFT) ? kModifierShift : 0) | (IsHeld(VK_CONTROL) ? kModifierCtrl : 0) |
                       (details & kWithAlt ? kModifierAlt : 0);
    // A plain letter is not offered and stays with the tree view. Shift counts as a modifier, so
    // Shift with a letter is offered.
    return owner_ && (record.modifiers || (key >= VK_F1 && key <= VK_F24)) &&
           OfferToAccelerators(owner_, record);
}

void FolderTreeWindow::ReceiveChange(const ITEMIDLIST* const lists[], LONG event) {
    // The owner sees the sender's lists during this call only. The tracker works through its queue
    // later, from a timer, and so needs copies; a list may be null.
    ShellChangeRecord record = {event, lists[0], lists[1]};
    TellOwner(kTreeNotifyShellChange, Word(&record));
    const auto copy = [](const ITEMIDLIST* list) {
        return list ? std::optional(ShellItem(list)) : std::nullopt;
    };
    tracker.Queue({event, copy(lists[0]), copy(lists[1])});
}

// ---- Notifications of the tree view

LRESULT FolderTreeWindow::HandleNotification(NMHDR& header) {
    // The header is the start of a larger record whose type depends on the code, so each cast is
    // made only in the cases it fits.
    const auto change = [&]() -> auto& {
        return reinterpret_cast<const NMTREEVIEWW&>(header);
    };
    const auto label = [&]() -> auto& {
        return reinterpret_cast<const NMTVDISPINFOW&>(header).item;
    };
    switch (header.code) {
    case TVN_ITEMEXPANDINGW:
        // Children are read when an item is first opened; once loaded it opens without another
        // look at the disk.
        if (const auto* record = model.Find(change().itemNew.hItem); record && !record->isLoaded) {
            const HCURSOR before = SetCursor(LoadCursorW(nullptr, IDC_WAIT));
            const bool isSilent = model.LoadChildren(change().itemNew.hItem);
            SetCursor(before ? before : LoadCursorW(nullptr, IDC_ARROW));
            if (isSilent)
                ShowDiskIsSilent(SurfaceWindow());
        }
        break;
    case TVN_SELCHANGINGW:
        if (!MaySelect(change().itemNew.hItem, change().action))
            return 1;
        break;
    case TVN_SELCHANGEDW:
        model.Watch(change().itemNew.hItem);
        break;
    case TVN_DELETEITEMW: { // the owner may still read the item's list
        // Without an owner the listener is skipped, but the model must forget the item all the
        // same, or it would keep a record for a handle that is gone.
        const LRESULT answer = owner_ ? listener_(header) : 0;
        model.Forget(change().itemOld.hItem);
        return answer;
    }
    case TVN_BEGINDRAGW:
    case TVN_BEGINRDRAGW:
        dragging_.Drag(change().itemNew.hItem);
        break;
    case TVN_BEGINLABELEDITW:
        if (model.Find(label().hItem))
            return BeginRenaming(label().hItem);
        break;
    case TVN_ENDLABELEDITW:
        // The text is null when the edit was cancelled. The answer of Rename decides whether the
        // tree view keeps the new text.
        if (label().pszText && operations.Allows(label().hItem, kItemRename))
            return operations.Rename(label().hItem, label().pszText);
        break;
    }
    // Cases that return above never reach the listener, such as a refused selection or a rename
    // done here.
    return owner_ ? listener_(header) : 0;
}

// A folder that can't be opened is refused; one whose disk doesn't answer is not, so that its page can say
// so. A held arrow key runs over all without looking.
bool FolderTreeWindow::MaySelect(HTREEITEM item, UINT cause) {
    const auto* record = model.Find(item);
    // Selections made by the program are let through as well, without touching the disk.
    if (!record || cause == TVC_UNKNOWN || (cause == TVC_BYKEYBOARD && isKeyRepeated_))
        return true;
    // The look shares this flag and has its own copy of the item, so both stay valid even if it
    // runs longer than this call.
    const auto canBeOpened = std::make_shared<bool>(false);
    const auto look = [canBeOpened, shown = record->item] {
        *canBeOpened = !shown.FindAttributes(SFGAO_FOLDER) || shown.CanBeOpened();
    };
    bool isCancelled = false;
    const bool isSeen = LookAtItem(SurfaceWindow(), record->item, look, &isCancelled);
    // The item may have left the tree during the look, so it is searched for again before it is
    // used.
    if (isCancelled || !model.Find(item))
        return false;
    if (!isSeen)
        return true;
    // The folder is gone from its parent. The tracker is set to look at it, and the selection
    // isn't refused.
    if (model.IsWatching() && !model.IsStillInParent(item)) {
        tracker.Refresh(item, false);
        return true;
    }
    return *canBeOpened;
}

LRESULT FolderTreeWindow::BeginRenaming(HTREEITEM item) {
    // Only a tree that allows renaming refuses here. Otherwise the edit opens, and its end goes to
    // the listener instead of Rename.
    if (operations.allowed & kItemRename && !operations.Allows(item, kItemRename))
        return 1;
    const auto edit = HWND(view.Send(TVM_GETEDITCONTROL));
    // The longest name that Rename accepts, as it refuses MAX_PATH characters and more.
    SendMessageW(edit, EM_LIMITTEXT, MAX_PATH - 1, 0);
    SetPropW(edit, kEditProperty, this);
    editProcedure_ = ReplaceProcedure(edit, EditProcedure);
    return 0;
}

} // namespace foldertree
