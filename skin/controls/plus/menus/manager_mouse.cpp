// The mouse while menus are open: the highlight, the delays of the submenus, clicks, and dragging entries.
#include "skin/controls/plus/menus/menu_manager.h"

#include "platform/windows/focus.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/controls/plus/menus/popup_windows.h"
#include "skin/surface/surface.h"

#include <algorithm>

namespace {

constexpr int kListInFrame = 1; // between the two scroll buttons

// False both for an entry without a submenu and for one whose submenu is open.
bool HasClosedSubmenu(ZelObject entry) {
    const ZelObject submenu = SubmenuOf(entry);
    return submenu && !Send(submenu, kMenuIsOpen);
}

} // namespace

// Finds what lies under a point of the screen. The element may be an entry, a scroll button or the
// list itself; the answer is empty unless the list belongs to the open ones, so callers need not
// check that again.
MenuManager::Hit MenuManager::HitAt(POINT cursor) const {
    const HWND window = WindowFromPoint(cursor);
    const ZelObject root = CSurfaceManage::GetSurfaceManage()->GetEnvironment(window);
    if (!root || !ScreenToClient(window, &cursor))
        return {};
    ZelObject element = Send(root, kRootHitTest, kHitMove, &cursor);
    ZelObject list = IsEntry(element) ? ListOf(element) : element;
    // A scroll button is no child of the list, so the way leads through the frame they share.
    if (IsA(element, kClassMenuButton))
        list = Send(Send(element, kElementGetParent), kContainerGetChild, kListInFrame);
    // The border of a frame that scrolls belongs to its list.
    else if (const ZelObject inner = Send(element, kContainerGetChild, kListInFrame);
             Send(inner, kMenuIsScrolling))
        element = list = inner;
    return IsOpen(list) ? Hit{ObjectRef::Keep(element), ObjectRef::Keep(list)} : Hit{};
}

// Bars do not count, so moving from a popup onto the bar is leaving.
bool MenuManager::IsOverPopup(POINT cursor) const {
    return std::ranges::any_of(lists_, [&](ZelObject list) {
        return !IsBar(list) && Contains(PopupBounds(SurfaceOf(list)), cursor);
    });
}

// ---- Moves

void MenuManager::FollowMove(POINT cursor) {
    // Windows also sends moves when the pointer has stood still, for instance after a window
    // appeared under it. Without this check such a message would take the highlight back from the
    // arrow keys.
    if (cursor.x == cursor_.x && cursor.y == cursor_.y)
        return;
    // The new position is stored before the steps run, since FollowLeaving reads it there; the old
    // one is handed on to tell whether a border was crossed.
    const POINT before = std::exchange(cursor_, cursor);
    const Hit hit = HitAt(cursor);
    FollowDrag(hit, cursor);
    FollowHighlight(hit);
    FollowButtonHover(hit);
    FollowDelays(hit);
    FollowLeaving(before);
    // Comes after FollowLeaving, which may just have started this timer because the pointer is on
    // the bar.
    if (hit.element)
        StopTimer(kDragOutTimer);
}

// Moves the highlight to the entry under the pointer, or takes it away when there is none. A
// highlight that the keys have set is left alone in the second case.
void MenuManager::FollowHighlight(const Hit& hit) {
    if (!hit.Entry()) {
        if (!Send(Top(), kMenuHasMouseHighlight))
            return;
        Send(Top(), kMenuSetHotEntry, 0, nullptr);
        // A bar that is left with nothing open looks as it does at rest, and so it has to be.
        if (IsBar(Top()) && !IsDragging())
            EndTracking();
        return;
    }
    // The other lists show the way to the last one.
    for (const ObjectRef& list : lists_)
        if (list != Top() && list != hit.list)
            Send(list, kMenuSetHotEntry, 0, IsBar(hit.list) ? nullptr : OpenChildOf(list));
    Send(hit.list, kMenuSetMouseHighlight, 1);
    Send(hit.element, kElementInput, Input::kMove);
    SetHelpEntry(hit.element);
}

// Works on a change only, and the old button hears that the pointer left before the new one hears
// that it came.
void MenuManager::FollowButtonHover(const Hit& hit) {
    if (hoveredButton_ == hit.Button())
        return;
    Send(hoveredButton_, kElementInput, Input::kLeave);
    hoveredButton_ = hit.Button();
    Send(hoveredButton_, kElementInput, Input::kEnter);
}

// A submenu opens when the pointer has rested on its entry, and closes some time after it went to another
// one.
void MenuManager::FollowDelays(const Hit& hit) {
    const ZelObject entry = hit.Entry();
    // Titles on a bar never open by resting on them; this delay is for entries in popups.
    if (entry && !IsBar(hit.list) && HasClosedSubmenu(entry))
        StartTimer(kOpenTimer);
    else
        StopTimer(kOpenTimer);
    if (!entry || entry == hovered_)
        return;
    // Keeps the last entry even after the pointer has left it, because both the opening and the
    // closing delay refer to it later.
    hovered_ = entry;
    // Coming back to the entry that owns the last list is no reason to close it. A delay already
    // running is left to finish, so passing over several entries does not put it off.
    if (entry != OwnerOf(Top()) && !isCloseDelayRunning_)
        StartTimer(kCloseTimer);
}

// Reports crossings of the popups' edge. Moves within them are silent, but each move outside is
// told again, and the latest answer decides whether the delay for closing runs.
void MenuManager::FollowLeaving(POINT before) {
    POINT cursor = cursor_;
    const bool wasOver = IsOverPopup(before);
    if (IsOverPopup(cursor)) {
        if (wasOver)
            return;
        Tell(kNotifyMenuEntered, Word(&cursor));
        StopTimer(kDragOutTimer);
    } else if (Tell(wasOver ? kNotifyMenuLeft : kNotifyMenuMovedOutside, Word(&cursor)) == kMenuCloseSoon) {
        StartTimer(kDragOutTimer);
    } else {
        StopTimer(kDragOutTimer);
    }
}

// ---- Delays

void MenuManager::Elapse(Timer timer) {
    // Stopped before its work is done, so a delay acts once.
    StopTimer(timer);
    switch (timer) {
    case kOpenTimer:
        // The list of that entry may have closed while the delay ran.
        if (IsOpen(ListOf(hovered_)))
            Send(hovered_, kEntryOpenSubmenu, 0);
        break;
    case kCloseTimer:
        CloseLeftSubmenu();
        break;
    case kDragOutTimer:
        // While something is dragged only the lists go, so the drag itself can carry on.
        IsDragging() ? DropAllLists() : EndTracking();
        break;
    }
}

// Closes what hangs below the list under the pointer. The open child of a list is the entry whose
// submenu is open, so it can be compared with the element that was hit.
void MenuManager::CloseLeftSubmenu() {
    const Hit hit = HitAt(cursor_);
    ZelObject list = hit.list ? hit.list.Get() : ListOf(hovered_);
    // From the bar the step goes one level down: the popup of the title stays, and only a submenu
    // opened from that popup closes.
    if (IsBar(list))
        list = SubmenuOf(hovered_);
    // The pointer may have come back meanwhile.
    if (OpenChildOf(list) != hit.element.Get())
        Send(list, kMenuCloseOpenChild);
}

// ---- Buttons

void MenuManager::TakeLeftButton(UINT message, WPARAM held, POINT cursor) {
    const bool isDown = message == WM_LBUTTONDOWN;
    const Hit hit = HitAt(cursor);
    // During a drag the release drops, and a further press is swallowed.
    if (IsDragging()) {
        if (!isDown)
            Drop(hit, cursor);
        return;
    }
    drag_.End(); // of a press that moved too little
    if (!hit.list) {
        // The flag is cleared by whichever click comes first. It lets one release outside pass
        // without effect; a press outside closes the menus in any case.
        if (!std::exchange(ignoresRelease_, false) || isDown)
            ClickOutside(message, held, cursor);
        return;
    }
    // A click on the border of a list hits the list itself and is not passed on.
    if (hit.element != hit.list)
        Send(hit.element, kElementInput, isDown ? Input::kLeftDown : Input::kLeftUp);
    if (isDown && hit.Entry() && !IsBar(hit.list))
        PressInPopup(hit, cursor);
}

void MenuManager::PressInPopup(const Hit& hit, POINT cursor) {
    const ZelObject entry = hit.element;
    if (HasClosedSubmenu(entry)) {
        // A press opens the submenu without the delay. The sibling that was open goes first, and
        // the closing delay is stopped because it would otherwise run out against the new submenu.
        Send(hit.list, kMenuCloseOpenChild);
        StopTimer(kCloseTimer);
        Send(entry, kEntryOpenSubmenu, 0);
        // Makes the next move over this entry count as staying, so no closing delay starts for it.
        hovered_ = entry;
    }
    // Asked in this order because the handler of the notification may close the list. The drag is
    // only prepared here; a press that moves too little ends without one.
    if (!IsSeparator(entry) && Tell(kNotifyMenuPressed, entry) == kMenuAccept && IsOpen(hit.list))
        drag_.Prepare(entry, cursor);
}

// The click that closes the menus also reaches what it was aimed at. The window itself is asked for its
// parts: all of them have their title and borders in the client area.
void MenuManager::ClickOutside(UINT message, WPARAM held, POINT cursor) {
    // Comes first, so that the popups are out of the way when the window under the point is looked
    // up.
    EndTracking();
    const HWND window = WindowFromPoint(cursor);
    if (!IsWindowEnabled(window))
        return;
    const LPARAM onScreen = MAKELPARAM(cursor.x, cursor.y);
    const LRESULT part = SendMessageW(window, WM_NCHITTEST, 0, onScreen);
    // Client messages count from the window's corner, the others from the screen's, hence the two
    // forms of the position.
    if (part == HTCLIENT) {
        ScreenToClient(window, &cursor);
        PostMessageW(window, message, held, MAKELPARAM(cursor.x, cursor.y));
    } else if (message != WM_LBUTTONUP) {
        const UINT press = message == WM_RBUTTONDOWN ? WM_NCRBUTTONDOWN : WM_NCLBUTTONDOWN;
        DefWindowProcW(window, press, static_cast<WPARAM>(part), onScreen);
    }
}

// ---- Dragging

MenuDragRecord MenuManager::DragRecord(const Hit& hit, POINT cursor) const {
    if (drag_.IsUnderWay())
        return {cursor, hit.Entry(), MenuDragState::kEntry, Word(drag_.Copy())};
    return {cursor, hit.Entry(), MenuDragState::kForeign, callbackUser_};
}

void MenuManager::FollowDrag(const Hit& hit, POINT cursor) {
    drag_.MoveGhost(cursor);
    if (!IsDragging())
        return;
    MenuDragRecord record = DragRecord(hit, cursor);
    const bool isWelcome = Tell(kNotifyMenuDragged, Word(&record)) == kMenuAccept;
    // Asked again because the handler may have ended the drag. Without consent, or away from
    // entries, the line is hidden.
    drag_.ShowLine(isWelcome && IsDragging() ? hit.Entry() : nullptr, cursor);
}

// The handler decides first, and the entry moves only if it accepts.
void MenuManager::Drop(const Hit& hit, POINT cursor) {
    MenuDragRecord record = DragRecord(hit, cursor);
    const bool isAccepted = Tell(kNotifyMenuDropped, Word(&record)) == kMenuAccept;
    if (isAccepted)
        drag_.Drop(hit.Entry(), cursor);
    EndDrag();
    // A drop on an entry leaves the menus open, as does a refused one on a list's border. An
    // accepted drop beside the entries or a refused one outside ends them.
    if (!hit.Entry() && (isAccepted || !hit.list))
        EndTracking();
}
