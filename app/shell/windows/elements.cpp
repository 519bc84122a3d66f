/*
 * Wraps the messages to elements into plain calls for text, rectangles, layouts, popups and lists.
 * What a layout or popup call returns is held by references, so a caller keeps it alive by keeping
 * the result.
 */
#include "app/shell/windows/elements.h"

#include "app/shell/windows/application.h"
#include "platform/rects.h"

std::u16string GetElementText(ZelObject element) {
    // The first call, without a buffer, asks for the length, and a negative answer counts as
    // empty. The second allows one character more for the closing null.
    std::u16string text(std::max<intptr_t>(Send(element, kTextGet), 0), u'\0');
    if (!text.empty())
        Send(element, kTextGet, text.size() + 1, text.data());
    // Cuts the text at its first null, in case less was written than announced.
    return text.c_str();
}

HWND GetControlWindow(ZelObject element) {
    return Send(SurfaceOf(element), kSurfaceGetWindow);
}

RECT GetElementRect(ZelObject element) {
    return RectAt(SurfacePositionOf(element), SizeOf(element));
}

void SetElementRect(ZelObject element, const RECT& rectangle, bool redraw) {
    const POINT position = {rectangle.left, rectangle.top};
    const SIZE size = {WidthOf(rectangle), HeightOf(rectangle)};
    Send(element, kSetPosition, 0, &position);
    Send(element, kElementPlace, 0, &position);
    Send(element, kElementSetRequestedSize, 0, &size);
    Send(element, redraw ? kElementRedraw : kElementLayOut);
}

ObjectRef LoadLayoutRoot(const char16_t* name, ZelObject resourceSet) {
    const ObjectRef file = ObjectRef::Take(Send(resourceSet, kResourcesOpenLayout, 0, name));
    // The root gets a reference of its own, because the file is released on return.
    return ObjectRef::Keep(Send(file, kFileGetRoot));
}

ChildLayout InsertChildLayout(ZelObject anchor, const char16_t* name, POINT position) {
    constexpr uint32_t kOnScreen = 1;
    PopupParam popup = {
        sizeof(popup), nullptr, name, App().ResourceSet(), position.x, position.y, kOnScreen, 0, 0, true};
    ChildLayout layout;
    layout.surface = ObjectRef::Take(Send(anchor, kElementOpenPopup, 0, &popup));
    // The call above fills in the root and the size, so they are read only after it.
    layout.root = ObjectRef::Keep(popup.root);
    const SIZE size = {popup.width, popup.height};
    Send(layout.root, kSetSize, 0, &size);
    Send(layout.root, kElementRedraw);
    return layout;
}

void RemoveElement(ChildLayout* layout) {
    // The caller's layout is empty before the close is sent, so a nested call finds nothing to
    // close twice.
    const ChildLayout closing = std::exchange(*layout, {}); // the anchor's handler may call this again
    Send(closing.surface, kSurfaceClose);
}

void FillCombo(const ControlOf<kClassComboBox>& combo, const std::vector<std::u16string>& lines,
               intptr_t selected) {
    Send(combo, kComboClear);
    for (const std::u16string& line : lines)
        Send(combo, kComboAdd, 0, line.c_str());
    Send(combo, kComboShowTooltips, 1);
    // Selects last, when the line is there to be selected.
    Send(combo, kComboSelect, selected);
}

intptr_t KeepGroupValueHandler(ZelObject control, uint32_t code, Word) {
    const ControlOf<kClassComboBox> combo(control);
    constexpr intptr_t kNothing = -1;
    static intptr_t remembered = kNothing; // only one list is open at a time
    if (code == kNotifyComboOpened)
        remembered = Send(combo, kComboGetSelected);
    else if (code == kNotifyComboCancelled && remembered != kNothing)
        Send(combo, kComboSelect, remembered);
    return 0;
}
