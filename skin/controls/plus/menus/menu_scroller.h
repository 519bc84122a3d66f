// Private: the frame around a popup menu that is taller than its room. It takes over the list's background
// and insets, has a button above and below the list, and scrolls by hiding the first entries. When it goes,
// the list is as it was.
#pragma once

#include "skin/controls/plus/menus/menu_calls.h"

class MenuScroller {
public:
    // Whether the list has the pictures for the buttons.
    static bool IsPossible(ZelObject list);

    // The list is laid out, and no surface's root.
    MenuScroller(ZelObject list, SIZE room);
    MenuScroller(const MenuScroller&) = delete;
    ~MenuScroller();

    ZelObject Frame() const { return frame_; }
    // At most the room: the last entries fill it exactly.
    SIZE Size() const { return SpecOf(frame_); }

    bool IsScrolledOut(ZelObject entry) const;
    void Reveal(ZelObject entry);

private:
    static intptr_t HearButton(ZelObject button, uint32_t code, intptr_t param, intptr_t scroller);
    void FollowButton(ZelObject button, uint32_t code);
    ObjectRef AddButton(MenuImageState normal, MenuImageState disabled, SIZE size);
    void Release();

    std::vector<ObjectRef> ShownEntries() const;
    // From the first entry that shows to the lower edge of this one, or of the last.
    int32_t HeightDownTo(ZelObject entry) const;
    bool StepUp();
    bool StepDown();
    void EnableButtons();

    const ZelObject list_;
    const RECT insets_;
    ObjectRef frame_, up_, down_;
    int32_t listHeight_ = 0;
    std::vector<ObjectRef> scrolledOut_; // from the top
    ZelObject pressed_ = nullptr;
};
