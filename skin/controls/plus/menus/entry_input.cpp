// What an entry does with the mouse and the keys. While menus are open, its mouse input comes from the
// manager.
#include "skin/controls/plus/menus/menu_entry.h"

#include "platform/windows/input.h"
#include "skin/controls/plus/menus/menu_manager.h"

#include <algorithm>

// ---- The submenu

void MenuEntry::OpenSubmenu(bool highlightsFirst) {
    if (!submenu_ || !Send(self, kElementIsEnabled) || Send(submenu_, kMenuIsOpen))
        return;
    const ObjectRef kept = ObjectRef::Keep(self), list = ObjectRef::Keep(ListOf(self));
    Send(list, kMenuCloseOpenChild);
    const MenuPopupRequest request = {0, 0, SurfaceOf(self), highlightsFirst};
    if (!Send(submenu_, kMenuShow, 0, &request))
        return;
    Send(list, kMenuSetOpenChild, 1, self);
    Send(list, kMenuSetMenuMode, 1);
    ShowState();
}

void MenuEntry::CloseSubmenu() {
    const ObjectRef kept = ObjectRef::Keep(self);
    Send(submenu_, kMenuClose);
    wasOpenedByClick_ = false;
    if (const ZelObject list = ListOf(self); OpenChildOf(list) == self)
        Send(list, kMenuSetOpenChild, 0);
    ShowState();
}

// ---- Mouse

// Presses stay away from the element below, which would take the keyboard from where it is.
Word MenuEntry::TakeInput(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const Input input = call.A(kElementInput);
    switch (input) {
    case Input::kMove:
        FollowPointer();
        return 1;
    case Input::kLeftDown:
        Press();
        return 1;
    case Input::kLeftUp:
        Choose();
        return 1;
    case Input::kEnter:
    case Input::kLeave:
        if (!Menus().AreOpen())
            ShowHelp(input == Input::kEnter);
        return call.Base();
    default:
        return call.Base();
    }
}

void MenuEntry::FollowPointer() {
    const ObjectRef list = ObjectRef::Keep(ListOf(self));
    if (HotEntryOf(list) == self)
        return;
    Send(list, kMenuSetHotEntry, 0, self);
    if (!Menus().AreOpen() || !IsBar(list) || !Send(list, kMenuIsInMenuMode) || OpenChildOf(list) == self)
        return;
    Send(list, kMenuCloseOpenChild);
    Send(list, kMenuSetMenuMode, 1); // also across entries without a submenu
    OpenSubmenu(false);
}

void MenuEntry::Press() {
    const ObjectRef list = ObjectRef::Keep(ListOf(self));
    if (!Menus().AreOpen()) {
        wasOpenedByClick_ = IsBar(list);
        Menus().Push(list);
    } else if (!IsBar(list)) {
        return;
    } else if (Send(list, kMenuIsInMenuMode)) {
        Menus().EndTracking();
        return;
    }
    OpenSubmenu(false);
    Send(list, kMenuSetHotEntry, 0, self);
}

void MenuEntry::Choose() {
    if (!Menus().AreOpen() || submenu_ || Kind() == kEntrySeparator || IsBar(ListOf(self)) ||
        !Send(self, kElementIsEnabled))
        return;
    const ObjectRef root =
        ObjectRef::Keep(Menus().Root()); // the program may hold nothing else of a context menu
    Menus().EndTracking();
    Fire();
}

void MenuEntry::Fire() {
    if (SetChecked(!isChecked_))
        Notify(self, kNotifyMenuChecked, isChecked_);
    else
        Notify(self, kNotifyMenuCommand);
}

// ---- Keys

bool MenuEntry::TakeKey(KeyRecord& key) {
    if (!IsKeyDown(key) || !key.key)
        return false;
    const ObjectRef kept = ObjectRef::Keep(self);
    if (!Menus().AreOpen())
        return IsUsable(self) && !Zel0GetGValue(kSlotCapture) && TakeAccelerator(key);
    if (!Send(ListOf(self), kMenuIsOpen))
        return false;
    if (key.key != VK_RETURN)
        return TakeMnemonic(key.key);
    Choose();
    return true;
}

bool MenuEntry::TakeAccelerator(KeyRecord& key) {
    const ObjectRef list = ObjectRef::Keep(ListOf(self));
    const bool isTitle = submenu_ && IsBar(list);
    // The letter of a title differs from language to language, so the layout file can't name it.
    const bool isMine = (key.key == key_ && key.modifiers == modifiers_) ||
                        (isTitle && key.modifiers == kModifierAlt && HasMnemonic(key.key));
    if (!isMine)
        return Send(submenu_, kElementKey, 0, &key) != 0;
    if (isTitle) {
        Menus().OpenBar(list);
        OpenSubmenu(true);
        Send(list, kMenuSetHotEntry, 0, self);
    } else {
        Fire();
    }
    return true;
}

bool MenuEntry::HasMnemonic(uint16_t key) const {
    KeyRecord plain = {};
    plain.key = key;
    return Inherited(kElementKey, 0, &plain) != 0;
}

// A letter that several entries have only goes from one to the next.
bool MenuEntry::TakeMnemonic(uint16_t key) {
    if (!HasMnemonic(key))
        return false;
    const ObjectRef list = ObjectRef::Keep(ListOf(self));
    const ZelObject hot = HotEntryOf(list);
    ZelObject next = nullptr;
    bool isShared = false, isPastHot = false;
    ForEachChild(list, [&](ZelObject child, int) {
        const bool matches = Of(child) && Of(child)->HasMnemonic(key);
        isShared |= matches && child != self;
        if (matches && isPastHot && !next)
            next = child;
        isPastHot |= child == hot;
    });
    if (isShared) {
        Send(list, kMenuSetHotEntry, 0, next ? next : self);
    } else if (submenu_) {
        OpenSubmenu(true);
        Send(list, kMenuSetHotEntry, 0, self);
    } else {
        Choose();
    }
    return true;
}
