// Private: runs the open menus, one set for the whole process. While it is tracking them, a hidden window
// holds the mouse and the keyboard and hands their messages to the lists and entries. Its behaviour lies in
// two files: the open lists and the window, and the mouse.
#pragma once

#include "skin/controls/plus/menus/entry_drag.h"

class MenuManager {
public:
    bool IsTracking() const { return window_ != nullptr; }
    bool AreOpen() const { return !lists_.empty(); }
    bool IsOpen(ZelObject list) const;
    bool IsContextMenu() const { return isContextMenu_; }
    // The first and the last open list.
    ZelObject Root() const { return AreOpen() ? lists_.front().Get() : nullptr; }
    ZelObject Top() const { return AreOpen() ? lists_.back().Get() : nullptr; }

    // Counts the list as open and starts tracking, in the window of the surface or else of the list.
    void Push(ZelObject list, ZelObject surface = nullptr);
    // The same for a bar that a key opens.
    void OpenBar(ZelObject bar);
    // Before its list is pushed.
    void StartContextMenu(ZelObject surface);
    // With `redirects`, everything that the pointer does from now on is told to the callback as a drag.
    void SetCallback(const MenuContextRecord& context, bool redirects);

    // Also the lists after it. Tracking ends with the last one.
    void Close(ZelObject list);
    // Tracking goes on.
    void DropAllLists();
    // Closes all menus and gives the keyboard back.
    void EndTracking();
    // Before the module goes.
    void Stop();

    // Hears every key while no menu is open. True when Alt comes up and no other key went down with it.
    bool IsLoneAltReleased(const KeyRecord& key);

private:
    enum Timer : uintptr_t { kOpenTimer = 101, kCloseTimer = 102, kDragOutTimer = 103 };

    // What lies under the pointer in an open list: an entry, a scroll button, or the list itself.
    struct Hit {
        ObjectRef element, list;
        ZelObject Entry() const { return IsEntry(element) ? element.Get() : nullptr; }
        ZelObject Button() const { return IsA(element, kClassMenuButton) ? element.Get() : nullptr; }
    };

    // ---- Lists and window (menu_manager.cpp)

    static LRESULT WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void TakeMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void TakeKey(UINT message, WPARAM wParam, LPARAM lParam);
    void StartTracking(ZelObject surface, bool isContextMenu);
    void GiveFocusBack();
    void PopFrom(ZelObject list);
    void SetHelpEntry(ZelObject entry);
    void StartTimer(Timer timer);
    void StopTimer(Timer timer);
    void StopTimers();
    void EndDrag();
    uint32_t Tell(uint32_t code, Word param);

    // ---- Mouse (manager_mouse.cpp)

    Hit HitAt(POINT cursor) const;
    bool IsOverPopup(POINT cursor) const;
    void FollowMove(POINT cursor);
    void FollowHighlight(const Hit& hit);
    void FollowButtonHover(const Hit& hit);
    void FollowDelays(const Hit& hit);
    void FollowLeaving(POINT before);
    void Elapse(Timer timer);
    void CloseLeftSubmenu();
    void TakeLeftButton(UINT message, WPARAM held, POINT cursor);
    void PressInPopup(const Hit& hit, POINT cursor);
    void ClickOutside(UINT message, WPARAM held, POINT cursor);

    bool IsDragging() const { return drag_.IsUnderWay() || redirectsToCallback_; }
    MenuDragRecord DragRecord(const Hit& hit, POINT cursor) const;
    void FollowDrag(const Hit& hit, POINT cursor);
    void Drop(const Hit& hit, POINT cursor);

    HWND window_ = nullptr;
    std::vector<ObjectRef> lists_;
    bool isContextMenu_ = false;
    bool isEnding_ = false;
    bool isAltAlone_ = false;
    bool ignoresRelease_ = false; // of the click that opened a context menu
    bool isCloseDelayRunning_ = false;
    POINT cursor_ = {}; // on the screen, at the last move
    ElementLink savedFocus_, hovered_, hoveredButton_, helpEntry_;

    EntryDrag drag_;
    ControlHandler callback_ = nullptr;
    intptr_t callbackUser_ = 0;
    bool redirectsToCallback_ = false;
};

MenuManager& Menus();
