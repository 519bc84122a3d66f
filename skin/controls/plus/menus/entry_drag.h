// Private: an entry on its way to another place in the menus. A half transparent copy follows the pointer,
// and a line shows where it would land. Points are those of the screen.
#pragma once

#include "skin/controls/plus/menus/menu_calls.h"

class EntryDrag {
public:
    static constexpr char16_t kLineClass[] = u"ZelMenuDragPromptLine";

    // The button went down on the entry; nothing shows until the pointer has moved.
    void Prepare(ZelObject entry, POINT cursor);
    void MoveGhost(POINT cursor);
    // Hides it for a target that takes no entry, and for null.
    void ShowLine(ZelObject target, POINT cursor);
    // Without a target in an open list, the entry only leaves its own.
    void Drop(ZelObject target, POINT cursor);
    void End();

    bool IsUnderWay() const { return isUnderWay_; }
    // The list that it comes from, and the list that the ghost shows.
    ZelObject Source() const { return source_; }
    ZelObject Copy() const { return copy_; }

private:
    ObjectRef source_, entry_, copy_;
    ObjectRef ghost_; // surface
    POINT lastCursor_ = {};
    bool isUnderWay_ = false;
    HWND line_ = nullptr;
};
