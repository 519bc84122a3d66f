// The keys of a list. While no menu is open it waits for Alt and offers the rest to its entries; once menus
// are open, the manager sends every key to the last of them.
#include "skin/controls/plus/menus/menu_list.h"

#include "platform/windows/input.h"
#include "skin/controls/plus/menus/menu_manager.h"

#include <algorithm>

namespace {

// Compared as whole values, not bit by bit: Ctrl+Shift is heard, Ctrl+Alt is not.
constexpr uint16_t kHeardModifiers[] = {0, kModifierCtrl, kModifierAlt, kModifierShift,
                                        kModifierCtrl | kModifierShift};

bool IsArrow(uint16_t key) {
    return key >= VK_LEFT && key <= VK_DOWN;
}

bool IsLetterOrDigit(uint16_t key) {
    return (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
}

// Along a bar, and into a submenu.
uint16_t ForwardArrow() {
    return IsRightToLeft() ? VK_LEFT : VK_RIGHT;
}

} // namespace

// Answers whether the key is used up. With menus open, a key that gets past the checks counts as
// used even if no branch below knows it, so it does not reach anything behind the menus.
bool MenuList::TakeKey(KeyRecord& key) {
    if (!IsUsable(self))
        return false;
    // A handler that runs on the key may let go of this list; the reference holds it until the
    // method returns.
    const ObjectRef kept = ObjectRef::Keep(self);
    if (!Menus().AreOpen())
        return TakeKeyWhileClosed(key);
    if (!Menus().IsOpen(self) || !IsKeyDown(key) || !std::ranges::count(kHeardModifiers, key.modifiers))
        return false;
    if (key.key == VK_RETURN) {
        TakeEnter(key);
    } else if (key.key == VK_ESCAPE && !(key.modifiers & ~kModifierShift)) {
        // Escape takes back one level in a popup, but ends everything on the bar.
        IsBar(self) ? Menus().EndTracking() : Menus().Close(self);
    } else if (IsArrow(key.key)) {
        hasMouseHighlight_ = false;
        IsBar(self) ? TakeArrowOnBar(key.key) : TakeArrowInPopup(key);
    } else if (IsLetterOrDigit(key.key)) {
        OfferToEntries(key);
    }
    return true;
}

// Answers true when the lone Alt has opened the bar or an entry has taken the key.
bool MenuList::TakeKeyWhileClosed(KeyRecord& key) {
    if (!IsBar(self) || !Menus().IsLoneAltReleased(key))
        return OfferToEntries(key);
    if (Zel0GetGValue(kSlotCapture))
        return false;
    Menus().OpenBar(self);
    // Without a hot entry the search starts at the first child. The flag is set last because
    // MoveHighlight clears it.
    SetHot(nullptr);
    MoveHighlight(true);
    hasMouseHighlight_ = true;
    return true;
}

// Stops at the first entry that answers other than 0, so of two entries with the same shortcut the
// earlier one wins.
bool MenuList::OfferToEntries(KeyRecord& key) {
    return std::ranges::any_of(ChildrenOf(self),
                               [&](ZelObject entry) { return Send(entry, kElementKey, 0, &key) != 0; });
}

void MenuList::TakeEnter(KeyRecord& key) {
    // Where there is nothing to choose, Enter just closes the menus. Otherwise a submenu goes
    // before the entry's own handling of the key.
    if (IsBar(self) || !Send(hot_, kElementIsEnabled) || IsSeparator(hot_))
        Menus().EndTracking();
    else if (SubmenuOf(hot_))
        Send(hot_, kEntryOpenSubmenu, 1);
    else
        Send(hot_, kElementKey, 0, &key);
}

// ---- Arrows

void MenuList::TakeArrowOnBar(uint16_t key) {
    // Up and down both open the submenu of the hot title. Left and right open the next one only if
    // the bar was already in menu mode.
    if (key == VK_UP || key == VK_DOWN)
        Send(hot_, kEntryOpenSubmenu, 1);
    else
        MoveAlongBar(key == ForwardArrow(), isInMenuMode_);
}

void MenuList::TakeArrowInPopup(const KeyRecord& key) {
    if (key.key == VK_UP || key.key == VK_DOWN)
        return MoveHighlight(key.key == VK_DOWN);
    const ObjectRef root = ObjectRef::Keep(Menus().Root());
    // Stays null in a context menu, so the sideways arrows there never move a bar.
    MenuList* bar = IsBar(root) && !Menus().IsContextMenu() ? Of(root) : nullptr;
    const bool hangsFromBar = IsBar(Holder());
    // Forward opens a submenu if there is one, or else goes on to the next title of the bar. Back
    // goes to the previous title from a popup right under the bar or without a highlight; deeper
    // down it closes this level, but not the root.
    if (key.key == ForwardArrow()) {
        if (SubmenuOf(hot_))
            Send(hot_, kEntryOpenSubmenu, 1);
        else if (bar && (hot_ || hangsFromBar) && !(key.modifiers & kModifierAlt))
            bar->MoveAlongBar(true, true);
    } else if (bar && (!hot_ || hangsFromBar)) {
        bar->MoveAlongBar(false, true);
    } else if (root != self) {
        Menus().Close(self);
    }
}

void MenuList::MoveAlongBar(bool isForward, bool opens) {
    // The old child goes first: hiding it sends this bar kMenuSetMenuMode with 0, so the mode is
    // stored only afterwards.
    if (opens)
        Send(self, kMenuCloseOpenChild);
    MoveHighlight(isForward);
    isInMenuMode_ = opens;
    if (opens)
        Send(hot_, kEntryOpenSubmenu, 1);
}

void MenuList::MoveHighlight(bool isForward) {
    hasMouseHighlight_ = false;
    const ZelObject next = NextSelectable(isForward);
    if (!next)
        return;
    // Scrolled into view before it becomes hot, since the next entry may lie outside the visible
    // part.
    if (scroller_)
        scroller_->Reveal(next);
    SetHot(next);
}

// Goes around at the ends, and so may come back to the hot entry.
ZelObject MenuList::NextSelectable(bool isForward) const {
    // The hot entry is rotated to the end. With A B C D and B hot, forward tries C D A B and
    // backward A D C B, so B comes back only if no other entry will do.
    std::vector<ObjectRef> entries = ChildrenOf(self);
    if (!isForward)
        std::ranges::reverse(entries);
    if (const auto hot = std::ranges::find(entries, static_cast<ZelObject>(hot_), &ObjectRef::Get);
        hot != entries.end())
        std::ranges::rotate(entries, hot + 1);
    // An entry that is merely scrolled out counts as selectable; MoveHighlight then brings it into
    // view.
    for (const ObjectRef& entry : entries)
        if (IsEntry(entry) && !IsSeparator(entry) &&
            (IsShown(entry) || (scroller_ && scroller_->IsScrolledOut(entry))))
            return entry;
    return nullptr;
}
