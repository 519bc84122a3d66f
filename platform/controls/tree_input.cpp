// What mouse and keys do in a tree view, and the edit box in which a label is changed.
#include "platform/controls/edit.h"
#include "platform/controls/tree_control.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/timers.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"

#include <QApplication>

namespace {

// Runs from a click on the selected label until it can't become a double click any more.
constexpr uintptr_t kEditTimer = 1;
// Letters that follow each other within this time make one search.
constexpr DWORD kTypingMilliseconds = 1000;

// Under this name each edit box carries the procedure it had before LabelBoxProcedure took its
// place.
constexpr WCHAR kEditProcedureProperty[] = u"TreeLabelEditProcedure";

// The halves are read as signed numbers. While the mouse is captured it may be left of the window
// or above it, and 0xFFFF must then mean -1.
POINT PointOf(LPARAM lParam) {
    return {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
}

std::u16string TextOfWindow(HWND window) {
    // The size leaves out the closing null, for which a string has room behind its last character;
    // hence the + 1 below.
    std::u16string text(GetWindowTextLengthW(window), u'\0');
    GetWindowTextW(window, text.data(), static_cast<int>(text.size()) + 1);
    return text;
}

} // namespace

// An empty result means that no case here took the message. That differs from 0, which is an
// answer.
std::optional<LRESULT> TreeControl::HandleInput(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
        Press(message, PointOf(lParam));
        return 0;
    case WM_MOUSEMOVE:
        Move(PointOf(lParam));
        return 0;
    case WM_LBUTTONUP:
        Release();
        return 0;
    case WM_RBUTTONUP:
        Release();
        // The default procedure turns the released right button into WM_CONTEXTMENU, so this
        // message must be passed on.
        return DefWindowProcW(Self(), message, wParam, lParam);
    case WM_CAPTURECHANGED:
        // However the capture was lost, the press is over: no drag and no editing may follow from
        // it.
        press_.item = nullptr;
        return 0;
    case WM_MOUSELEAVE:
        Hover(nullptr);
        return 0;
    case WM_KEYDOWN:
        KeyDown(static_cast<int>(wParam));
        return 0;
    case WM_CHAR:
        Search(static_cast<char16_t>(wParam));
        return 0;
    case WM_KEYUP:
    case WM_SYSKEYDOWN:
    case WM_MBUTTONDOWN:
    case WM_MBUTTONDBLCLK:
        return 0; // Qt would act on them behind our back
    case WM_TIMER:
        // The timer would repeat, so it is stopped at its first message. Editing begins only if
        // the tree still has the focus.
        if (wParam == kEditTimer && KillTimer(Self(), kEditTimer) && GetFocus() == Self())
            BeginEditing(selected_);
        return 0;
    case TVM_GETISEARCHSTRINGW:
        // Without a buffer the caller learns just the length.
        if (lParam)
            CopyText(reinterpret_cast<WCHAR*>(lParam), MAX_PATH, TypedLately());
        return TypedLately().size();
    case TVM_EDITLABELW:
        return reinterpret_cast<LRESULT>(BeginEditing(reinterpret_cast<HTREEITEM>(lParam)));
    case TVM_ENDEDITLABELNOW:
        return EndEditing(wParam);
    case TVM_GETEDITCONTROL:
        return reinterpret_cast<LRESULT>(editing_.window);
    }
    return std::nullopt;
}

// ---- Mouse

void TreeControl::Press(UINT message, POINT point) {
    // Must be read before SetFocus below: a click that merely brings the focus to the tree must
    // not start editing.
    const bool hadFocus = GetFocus() == Self();
    const bool isRight = message == WM_RBUTTONDOWN || message == WM_RBUTTONDBLCLK;
    // Any new press calls off the editing that an earlier click has prepared, above all the second
    // press of a double click.
    KillTimer(Self(), kEditTimer);
    SetFocus(Self());
    TVHITTESTINFO hit = {point, 0, nullptr};
    const HTREEITEM item = HitTest(hit);
    // With full row selection every place in the row counts as the item, otherwise only its icon
    // and label.
    const bool isOnItem = Style() & TVS_FULLROWSELECT || hit.flags & (TVHT_ONITEMICON | TVHT_ONITEMLABEL);
    if (!item)
        return;
    if (!isRight && hit.flags == TVHT_ONITEMSTATEICON) {
        ToggleCheck(item);
    } else if (!isRight && (hit.flags == TVHT_ONITEMBUTTON || (isOnItem && message == WM_LBUTTONDBLCLK))) {
        Expand(item, TVE_TOGGLE);
    } else if (isOnItem) {
        SetCapture(Self());
        // Filled before Select, which changes selected_: only a label that was selected before
        // this click may be edited. A right press is remembered as well, since it can begin a
        // drag, but it selects nothing.
        press_ = {item, point, isRight,
                  !isRight && hadFocus && item == selected_ && hit.flags == TVHT_ONITEMLABEL};
        if (isRight)
            return;
        const HWND self = Self();
        Select(item, TVC_BYMOUSE);
        if (NMHDR record; IsWindow(self)) // whom the parent told of it may have closed it
            Notify(NM_CLICK, record);
    }
}

void TreeControl::Move(POINT point) {
    if (Style() & TVS_TRACKSELECT) {
        TVHITTESTINFO hit = {point, 0, nullptr};
        Hover(HitTest(hit));
        // A request for WM_MOUSELEAVE is used up when the message comes, so each move asks again.
        // Without it the last item would stay highlighted after the mouse has left.
        TRACKMOUSEEVENT request = {sizeof request, TME_LEAVE, Self(), 0};
        TrackMouseEvent(&request);
    }
    // A copy, because ReleaseCapture below leads to WM_CAPTURECHANGED, which clears the item in
    // press_. That also keeps further moves from reporting the same drag again.
    const auto press = press_;
    // The sum of both directions: from (10, 10) to (14, 16) it is 4 + 6 = 10, which is enough for
    // a drag distance of 10.
    const int way = std::abs(point.x - press.point.x) + std::abs(point.y - press.point.y);
    if (!press.item || Style() & TVS_DISABLEDRAGDROP || way < QApplication::startDragDistance())
        return;
    ReleaseCapture();
    NotifyOf(press.isRight ? TVN_BEGINRDRAGW : TVN_BEGINDRAGW, 0, nullptr, press.item, press.point);
}

void TreeControl::Release() {
    // Comes before the capture is released, since that forgets the press. Editing waits for the
    // double click time, so that a second press can still stop it in Press.
    if (press_.item && press_.mayEdit && Style() & TVS_EDITLABELS)
        SetTimer(Self(), kEditTimer, GetDoubleClickTime(), nullptr);
    if (GetCapture() == Self())
        ReleaseCapture();
}

void TreeControl::Hover(HTREEITEM handle) {
    // Repaints only when the item changes, not with every move of the mouse.
    if (std::exchange(tree_->look.hovered, handle) != handle)
        tree_->viewport()->update();
}

void TreeControl::ToggleCheck(HTREEITEM handle) {
    if (TreeItem* item = Find(handle)) {
        // Clears all bits of the state image before it sets the new one. An item that had no check
        // mark yet becomes checked.
        item->state = (item->state & ~TVIS_STATEIMAGEMASK) |
                      (item->state & kTreeItemChecked ? kTreeItemUnchecked : kTreeItemChecked);
        Changed();
    }
}

// ---- Keys

// So many rows further down, or up; as far as there are rows.
HTREEITEM TreeControl::Stepped(HTREEITEM from, int rows) {
    // Without a starting point the first item is the answer, whatever the number of rows.
    if (!from)
        return Related(nullptr, TVGN_ROOT);
    for (int left = std::abs(rows); left > 0; left--) {
        const HTREEITEM next = Related(from, rows > 0 ? TVGN_NEXTVISIBLE : TVGN_PREVIOUSVISIBLE);
        if (!next)
            break;
        from = next;
    }
    return from;
}

// The parent hears of the key first and may change the tree, so the selected item and whether it
// is open are looked up only afterwards.
void TreeControl::KeyDown(int key) {
    NMTVKEYDOWN record = {{}, static_cast<WORD>(key), 0};
    Notify(TVN_KEYDOWN, record.hdr);
    const TreeItem* item = Find(selected_);
    const bool isOpen = item && item->IsOpen();
    // A page is one row less than fits, so that one row stays in view: 9 of 10, and at least 1.
    // The number of items is always enough steps to reach the end, because Stepped stops at the
    // last row.
    const int page = std::max(tree_->FittingRows() - 1, 1), all = static_cast<int>(items_.size());
    const auto go = [this](HTREEITEM target) { return target && Select(target, TVC_BYKEYBOARD); };
    // An item that the parent refuses must not bar the way.
    const auto step = [&](int direction) {
        // Stepped returns its starting point when there are no more rows, which ends the loop. If
        // B is refused between A and C, the search goes on from B and selects C.
        for (HTREEITEM at = selected_, next; (next = Stepped(at, direction)) != at && !go(next);)
            at = next;
    };
    switch (key) {
    case VK_UP:
    case VK_DOWN:
        step(key == VK_UP ? -1 : 1);
        break;
    case VK_PRIOR:
    case VK_NEXT:
        go(Stepped(selected_, key == VK_PRIOR ? -page : page));
        break;
    case VK_HOME:
    case VK_END:
        go(Stepped(Related(nullptr, TVGN_ROOT), key == VK_HOME ? 0 : all));
        break;
    case VK_LEFT:
        // An open item closes first; only the next press goes to its parent. To the right it is
        // the reverse: open first, then go to the first child.
        isOpen ? Expand(selected_, TVE_COLLAPSE) : go(Related(selected_, TVGN_PARENT));
        break;
    case VK_RIGHT:
        isOpen ? go(Related(selected_, TVGN_CHILD)) : Expand(selected_, TVE_EXPAND);
        break;
    case VK_BACK:
        go(Related(selected_, TVGN_PARENT));
        break;
    case VK_ADD:
    case VK_SUBTRACT:
        Expand(selected_, key == VK_ADD ? TVE_EXPAND : TVE_COLLAPSE);
        break;
    case VK_SPACE:
        if (Style() & TVS_CHECKBOXES)
            ToggleCheck(selected_);
        break;
    }
}

const std::u16string& TreeControl::TypedLately() {
    // The difference is unsigned and so stays right when the tick count starts again from 0.
    if (GetTickCount() - typedAt_ > kTypingMilliseconds)
        typed_.clear();
    return typed_;
}

// One letter, also when it is repeated, goes on to the next item that begins with it.
void TreeControl::Search(char16_t letter) {
    // Control characters such as Enter and Backspace arrive here too and are no letters. A space
    // counts only inside a search, since on its own it toggles the check box in KeyDown.
    if (letter < u' ' || (letter == u' ' && TypedLately().empty()))
        return;
    typed_ = TypedLately() + letter;
    typedAt_ = GetTickCount();
    // True for "a" and "aa", which both look for "a"; "ab" is searched for in full.
    const bool isOneLetter = typed_.find_first_not_of(letter) == typed_.npos;
    const QStringView wanted = QStringView(typed_).first(isOneLetter ? 1 : std::ssize(typed_));
    const auto after = [this](HTREEITEM item) {
        const HTREEITEM next = Related(item, TVGN_NEXTVISIBLE);
        return next ? next : Related(nullptr, TVGN_ROOT);
    };
    // One letter starts behind the selected item, so that repeating it moves on. A longer text
    // starts at the item itself: "a" may have found "Avocado", and "av" must stay there.
    HTREEITEM at = isOneLetter || !Find(selected_) ? after(selected_) : selected_;
    // Goes round from the last visible row to the first. The count ends the search when nothing
    // fits; items in closed branches are not visited.
    for (size_t left = items_.size(); left > 0; left--, at = after(at))
        if (QStringView(Find(at)->label).startsWith(wanted, Qt::CaseInsensitive)) {
            Select(at, TVC_BYKEYBOARD);
            return;
        }
}

// ---- Editing a label

HWND TreeControl::BeginEditing(HTREEITEM handle) {
    // Takes over the text of a box that is still open. The parent is told of it and may change
    // items, so this comes before anything is read from the item.
    EndEditing(false);
    if (!(Style() & TVS_EDITLABELS) || !Reveal(handle, TreeWidget::EnsureVisible))
        return nullptr;
    std::u16string label = Find(handle)->label;
    // Made hidden and without size. During the notification below the parent can already get it
    // with TVM_GETEDITCONTROL and prepare it.
    const HWND edit = CreateWindowExW(0, u"EDIT", label.c_str(), WS_CHILD | ES_AUTOHSCROLL, 0, 0, 0, 0,
                                      Self(), nullptr, nullptr, nullptr);
    const intptr_t own = SetWindowLongW(edit, GWL_WNDPROC, reinterpret_cast<intptr_t>(&LabelBoxProcedure));
    SetPropW(edit, kEditProcedureProperty, reinterpret_cast<HANDLE>(own));
    editing_ = {edit, handle, {}};
    NMTVDISPINFOW record = {};
    record.item = {
        TVIF_HANDLE | TVIF_TEXT, handle, 0, 0, label.data(), static_cast<int>(label.size()) + 1, 0, 0, 0,
        Find(handle)->parameter};
    // Any answer but 0 forbids editing. The parent may also have ended it or begun another one
    // meanwhile; then editing_ no longer belongs to this box and must be left as it is.
    if (Notify(TVN_BEGINLABELEDITW, record.hdr) || editing_.window != edit) {
        if (editing_.window == edit)
            editing_ = {};
        DestroyWindow(edit);
        return nullptr;
    }
    // Read back from the box only now, after the parent may have put in a text of its own, which
    // then doesn't count as typed.
    editing_.textAtStart = TextOfWindow(edit);
    PlaceEditBox();
    ShowWindow(edit, SW_SHOW);
    SetFocus(edit);
    SendMessageW(edit, EM_SETSEL, 0, -1);
    return edit;
}

void TreeControl::PlaceEditBox() {
    if (const TreeItem* item = Find(editing_.item)) {
        const QRect label = tree_->PartsOf(*item).label;
        // Reaches from the start of the label to the right edge of the tree, and has no width if
        // the label begins beyond that edge.
        MoveWindow(editing_.window, label.left(), label.top(), std::max(tree_->width() - label.left(), 0),
                   label.height(), TRUE);
    }
}

// A text that was not touched counts as cancelled: the box may have changed signs that it can't hold.
bool TreeControl::EndEditing(bool cancels) {
    // Emptied first, because moving the focus and destroying the box send messages. A second call
    // that they cause finds no box and returns false.
    const Editing ended = std::exchange(editing_, {});
    if (!ended.window)
        return false;
    std::u16string text = TextOfWindow(ended.window);
    cancels = cancels || text == ended.textAtStart;
    text.resize(std::max<size_t>(text.size() + 1, MAX_PATH)); // the parent may write another one
    // Only if the box still has the focus; when the user has gone to another window, it must not
    // be pulled back.
    if (GetFocus() == ended.window)
        SetFocus(Self());
    DestroyWindow(ended.window);
    NMTVDISPINFOW record = {};
    record.item.mask = TVIF_HANDLE | TVIF_PARAM;
    record.item.hItem = ended.item;
    GetItem(record.item);
    if (!cancels) {
        // When editing is cancelled this is skipped and the record carries no text, by which the
        // parent can tell. Otherwise the mask names the text alone, so SetItem changes nothing
        // else.
        record.item.mask = TVIF_HANDLE | TVIF_TEXT;
        record.item.pszText = text.data();
        record.item.cchTextMax = static_cast<int>(text.size());
    }
    // The new label is kept only if the parent agrees, and then with whatever it has written into
    // the buffer.
    if (Notify(TVN_ENDLABELEDITW, record.hdr) && !cancels)
        SetItem(record.item);
    return true;
}

LRESULT TreeControl::LabelBoxProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_KEYDOWN && (wParam == VK_RETURN || wParam == VK_ESCAPE))
        return SendMessageW(GetParent(window), TVM_ENDEDITLABELNOW, wParam == VK_ESCAPE, 0);
    // Posted, because the parent may open a message box, which it can't while the focus is on its way.
    if (message == WM_KILLFOCUS)
        PostMessageW(window, WM_KEYDOWN, VK_RETURN, 0);
    // All other messages, WM_KILLFOCUS included, go on to the edit box's own procedure.
    const auto own = reinterpret_cast<WNDPROC>(GetPropW(window, kEditProcedureProperty));
    return CallWindowProcW(own, window, message, wParam, lParam);
}
