// How the list of a combo box opens and closes. The keyboard stays with the text part meanwhile.
#include "skin/controls/plus/fields/combo_box.h"

#include "platform/controls/edit.h"
#include "platform/drawing/regions.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/plus/menus/menu_placement.h"

#include <algorithm>

// ---- What opens and closes it

Word ComboBox::TakeInput(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.A(kElementInput)) {
    case Input::kPopupClosed:
        if (popup_)
            Cancel();
        return 1;
    case Input::kFocusGained:
        Zel0SetGValue(kSlotFocus, TextPart());
        return 0;
    case Input::kWheel:
        // The list hands the wheel to nobody: it has no parent.
        if (popup_)
            Send(list_, kElementInput, Input::kWheel, call.B(kElementInput));
        return 0;
    default:
        return 0;
    }
}

Word ComboBox::TakeKey(const Call& call) {
    constexpr uint16_t kListKeys[] = {VK_RETURN, VK_ESCAPE, VK_PRIOR, VK_NEXT, VK_UP, VK_DOWN};
    KeyRecord* key = call.B(kElementKey);
    if (call.A(kElementKey) != kPassFocusElement || !key ||
        (key->event != Input::kKeyDown && key->event != Input::kKeyRepeated))
        return call.Base();
    const ObjectRef kept = ObjectRef::Keep(self);
    if (!popup_ && key->key == VK_DOWN) {
        Open();
        return 1;
    }
    if (popup_ && std::ranges::count(kListKeys, key->key))
        if (const intptr_t answer = Send(list_, kElementKey, kPassFocusElement, key))
            return answer;
    if (popup_ && key->key == VK_TAB) // the list would stay open without the keyboard
        Cancel();
    const intptr_t answer = call.Base();
    const bool isForList = !answer && popup_ && (key->key == VK_HOME || key->key == VK_END);
    return isForList ? Send(list_, kElementKey, kPassFocusElement, key) : answer;
}

intptr_t ComboBox::HandleButton(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    if (code == kNotifyClick)
        Of(ObjectRef::Keep(Word(user).As<ZelObject>()))->Open();
    return 0;
}

intptr_t ComboBox::HandleText(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    const ZelObject combo = Word(user).As<ZelObject>();
    if (code == kNotifyEditChanged)
        Notify(combo, kNotifyComboTextChanged);
    else if (code == kNotifyEditUpdating)
        Notify(combo, kNotifyComboTextUpdating);
    else if (code == kNotifyTextClicked)
        Of(ObjectRef::Keep(combo))->Open();
    return 0;
}

intptr_t ComboBox::HandleList(ZelObject, uint32_t code, intptr_t param, intptr_t user) {
    const ObjectRef kept = ObjectRef::Keep(Word(user).As<ZelObject>());
    ComboBox& combo = *Of(kept);
    switch (code) {
    case kNotifyPressEnded:
        combo.Cancel();
        return 1;
    case kNotifyItemChosen:
        combo.Choose(static_cast<int32_t>(param));
        return 1;
    case kNotifyComboAccepted:
        combo.Close(std::exchange(combo.isClosing_, true) ? 0 : kNotifyComboAccepted);
        return 1;
    case kNotifyItemPassed:
        Notify(kept, kNotifyComboItemPassed, param);
        break;
    }
    return 0;
}

// ---- Opening

// On the screen: below the combo box, else above it, else as low as the monitor allows.
RECT ComboBox::PlaceOfList() {
    POINT at = SurfacePositionOf(self);
    Send(SurfaceOf(self), kSurfaceToScreen, 0, &at);
    const RECT monitor = MonitorAt(at);
    const SIZE own = SizeOf(self);
    Send(list_, kListSetVisibleRows, visibleRows_);
    const int32_t height = Send(list_, kListPrepareDropDown, HeightOf(monitor));

    const bool covers = placement_ == kComboListCovers;
    const int32_t offset = covers ? 0 : own.cy;
    int32_t top = at.y + offset;
    if (top + height > monitor.bottom) {
        if (height > HeightOf(monitor))
            top = monitor.top;
        else if (at.y - offset - height < monitor.top)
            top = monitor.bottom - height;
        else
            top = covers ? at.y + own.cy - height : at.y - height;
    }
    return RectAt({at.x, top}, {std::max(own.cx, listWidth_), height});
}

void ComboBox::Open() {
    if (popup_)
        return;
    Notify(self, kNotifyComboOpening);
    if (Send(list_, kListCount) <= 0)
        return;
    Send(list_, kElementSetHandler, HandleList, self);
    const RECT place = PlaceOfList();
    const SIZE size = {WidthOf(place), HeightOf(place)};
    Zel0SetGValue(kSlotFocus, TextPart());
    focusBefore_ = Zel0GetGValue(kSlotFocus);

    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kSurfacePopup;
    record.anchor = self;
    record.root = list_;
    record.x = place.left;
    record.y = place.top;
    record.width = size.cx;
    record.height = size.cy;
    record.screenCoordinates = 1;
    popup_ = ObjectRef::Take(Send(SurfaceOf(self), kSurfaceOpen, 0, &record));
    if (!popup_) {
        focusBefore_ = nullptr;
        return;
    }
    isClosing_ = false;
    Notify(self, kNotifyComboOpened);
    selectedBefore_ = Send(list_, kListGetFirstSelected);
    Send(list_, kSetSize, 0, &size);
    Send(list_, kElementRedraw);
    if (const HWND window = Send(popup_, kSurfaceGetWindow)) { // a handler may have closed it
        if (corners_)
            SetWindowRgn(window, CreateRoundRectRgn(0, 0, size.cx + 1, size.cy + 1, corners_, corners_),
                         FALSE);
        ShowWindow(window, SW_SHOWNOACTIVATE);
    }
    Zel0SetGValue(kSlotFocus, TextPart());
}

// ---- Closing

void ComboBox::Choose(int32_t index) {
    ShowItem(index);
    SendMessageW(Send(TextPart(), kEditGetWindow), EM_SETSEL, 0, -1);
    isClosing_ = true; // whatever the handler opens, the choice stands
    if (index != std::exchange(selectedBefore_, -1))
        Notify(self, kNotifyComboChanged);
    Close(kNotifyComboAccepted);
}

void ComboBox::Cancel() {
    if (std::exchange(isClosing_, true))
        return Close(0);
    if (selectedBefore_ != -1)
        Select(selectedBefore_);
    else // arrows select as they go; a text that was typed stays
        Send(list_, kListSelectAgain, -1);
    Close(kNotifyComboCancelled);
}

void ComboBox::Close(uint32_t code) {
    if (const ObjectRef popup = std::move(popup_)) {
        Send(popup, kSurfaceClose);
        Notify(self, kNotifyComboClosed);
        Zel0SetGValue(kSlotFocus, focusBefore_);
        focusBefore_ = nullptr;
        if (!Send(self, kElementCanTakeFocus)) {
            Zel0SetGValue(kSlotFocus, nullptr);
            SetFocus(SurfaceWindowOf(self));
        }
    }
    if (code)
        Notify(self, code);
}
