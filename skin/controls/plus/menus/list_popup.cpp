// A list in a window of its own: as the submenu of an entry, or as a context menu.
#include "skin/controls/plus/menus/menu_list.h"

#include "platform/windows/focus.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/plus/menus/menu_manager.h"
#include "skin/controls/plus/menus/popup_windows.h"

// Answers the root of the new popup, or null if the list is already open or could not be shown.
// The window stays hidden until its content, size and place are settled.
ZelObject MenuList::Show(const MenuPopupRequest* request) {
    if (!request || Menus().IsOpen(self))
        return nullptr;
    const ObjectRef kept = ObjectRef::Keep(self), ownerSurface = ObjectRef::Keep(request->surface);
    Menus().Push(self, ownerSurface);
    if (!Menus().IsOpen(self)) // its handler has closed it
        return nullptr;
    popup_ = OpenHiddenPopup(ownerSurface, kSurfaceMenu, self);
    // The list is already on the manager's stack, so a failure here has to take it off again.
    if (!popup_) {
        Menus().Close(self);
        return nullptr;
    }
    const ObjectRef popup = popup_, root = ObjectRef::Keep(Send(popup, kSurfaceGetRoot));

    const MenuPlace place = FindPlace(*request);
    SIZE size = {SpecOf(self).cx, place.height};
    isScrolling_ = place.scrolls;
    if (isScrolling_) {
        // The root lets go of the list before the scroller is built, and then gets the scroller's
        // frame in its place. From here on the size of the window is that of the scroller.
        Send(root, kRootSetElement, 0, nullptr);
        scroller_ = std::make_unique<MenuScroller>(self, size);
        Send(root, kRootSetElement, 0, scroller_->Frame());
        size = scroller_->Size();
    }
    // Cleared first, so that MoveHighlight starts from the first entry and not from one left hot
    // earlier.
    SetHot(nullptr);
    if (request->highlightsFirst)
        MoveHighlight(true);
    PlacePopupWindow(popup, RectAt(place.corner, size));

    const HWND window = Send(popup, kSurfaceGetWindow);
    ShowWindow(window, SW_SHOW);
    // Paints at once instead of waiting for the message queue to run empty.
    UpdateWindow(window);
    return Send(popup, kSurfaceGetRoot);
}

// Picks one of three places: at the requested point for a context menu or a list without owner,
// below the title if the holder is a bar, and beside the entry otherwise.
MenuPlace MenuList::FindPlace(const MenuPopupRequest& request) const {
    MenuRoom room = {{}, SpecOf(self), MenuScroller::IsPossible(self), IsRightToLeft()};
    if (isContextMenu_ || !owner_) {
        POINT point = {request.x, request.y};
        // The request counts from its own surface, while monitors and popups are placed on the
        // screen.
        Send(request.surface, kSurfaceToScreen, 0, &point);
        room.monitor = MonitorAt(point);
        return PlaceContextMenu(room, point, placement_);
    }
    const RECT entry = ScreenBoundsOf(owner_);
    room.monitor = MonitorAt({entry.left, entry.top});
    if (IsBar(Holder()))
        return PlaceBelowTitle(room, entry, Send(owner_, kEntryWasOpenedByClick));
    return PlaceBesideEntry(room, entry);
}

// Lays the list out anew and resizes its window, keeping the upper left corner. A window that
// scrolls is left as it is.
void MenuList::FitPopup() {
    Send(self, kMenuRebuild);
    LayOut();
    if (!popup_ || scroller_)
        return;
    const RECT bounds = PopupBounds(popup_);
    PlacePopupWindow(popup_, RectAt({bounds.left, bounds.top}, SpecOf(self)));
}

// Undoes Show from the deepest level up: the open child closes before this list loses its
// highlight and its window.
void MenuList::Hide() {
    const ObjectRef kept = ObjectRef::Keep(self);
    Send(self, kMenuCloseOpenChild);
    SetHot(nullptr);
    Send(self, kNodeTellChildrenState);
    isInMenuMode_ = false;
    // Moved out first, so popup_ is already empty while the window closes and a nested call finds
    // nothing to close twice.
    if (const ObjectRef popup = std::move(popup_))
        ClosePopup(popup);
    if (scroller_) {
        scroller_.reset();
        // The layout was made for the scroller, so it cannot be used again as it is.
        MarkStale();
    }
    isScrolling_ = false;
    // Reads and clears the flag in one step. What follows is for the holder and the owner, which a
    // context menu does not report to.
    if (std::exchange(isContextMenu_, false))
        return;
    const ZelObject holder = Holder();
    Send(holder, kMenuSetOpenChild, 0);
    Send(holder, kMenuSetMenuMode, 0);
    Send(holder, kMenuSetMouseHighlight, IsBar(holder));
    Send(owner_, kElementStateChanged);
}

// ---- Context menus

ZelObject MenuList::OpenContext(const MenuPopupRequest* request) {
    // The flag doubles as a guard: a list that is up as a context menu is not opened a second
    // time.
    if (isContextMenu_ || !request)
        return nullptr;
    const ObjectRef kept = ObjectRef::Keep(self);
    Menus().StartContextMenu(request->surface);
    // Set before the list is shown, because FindPlace reads it to choose the place.
    isContextMenu_ = true;
    return Send(self, kMenuShow, 0, request);
}

ZelObject MenuList::OpenWithCallback(const MenuContextRecord* context, const MenuPopupRequest* request) {
    if (!request)
        return nullptr;
    const ObjectRef kept = ObjectRef::Keep(self);
    // Asked before the lists are dropped, so that it tells the state this call found.
    const bool wasTracking = Menus().IsTracking();
    Menus().DropAllLists();
    // First, because a window that is disabled lets go of the mouse.
    if (context)
        EnableWindow(context->window, FALSE);
    const ZelObject root = OpenContext(request);
    // The callback is set only for a menu that did open.
    if (root && context)
        Menus().SetCallback(*context, !wasTracking);
    return root;
}
