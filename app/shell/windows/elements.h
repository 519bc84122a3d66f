// What windows and pages do with elements beyond single messages.
#pragma once

#include "app/shell/windows/control.h"
#include "app/shell/windows/control_name.h"
#include "skin/controls/plus/fields.h"

#include <string>
#include <vector>

// The control of this name anywhere below an element, or null.
inline ZelObject FindIn(ZelObject root, ControlName name) {
    return FindBelow(root, name.Text());
}
template <uint32_t kind>
ControlOf<kind> FindIn(ZelObject root, ControlNameOf<kind> name) {
    return ControlOf<kind>(FindIn(root, ControlName(name)));
}

inline void SetElementVisible(ZelObject element, bool visible) {
    Send(element, kElementSetVisible, visible);
}

inline void SetElementEnabled(ZelObject element, bool enabled) {
    Send(element, kElementSetEnabled, enabled);
}

inline void SetElementText(ZelObject element, const std::u16string& text) {
    Send(element, kTextSet, 0, text.c_str());
}

inline void SetElementTooltip(ZelObject element, const std::u16string& text) {
    Send(element, kElementSetTooltip, 0, text.c_str());
}

std::u16string GetElementText(ZelObject element);
HWND GetControlWindow(ZelObject element);

// In the client area of its window; empty for null.
RECT GetElementRect(ZelObject element);
// In its parent. It is laid out at once either way, and with `redraw` also painted.
void SetElementRect(ZelObject element, const RECT& rectangle, bool redraw);

ObjectRef LoadLayoutRoot(const char16_t* name, ZelObject resourceSet);

// A layout shown in a popup. Its anchor hears Input::kPopupClosed when it closes.
struct ChildLayout {
    ObjectRef root;
    ObjectRef surface;
};

// Opens it at a point of the screen. Both are null on failure.
ChildLayout InsertChildLayout(ZelObject anchor, const char16_t* name, POINT position);
// Closes the popup, if there is one, and empties the record.
void RemoveElement(ChildLayout* layout);

// In place of the lines that it had. With -1 none is chosen.
void FillCombo(const ControlOf<kClassComboBox>& combo, const std::vector<std::u16string>& lines,
               intptr_t selected);

// A handler for combo boxes: a list that is left without a choice puts the earlier one back.
intptr_t KeepGroupValueHandler(ZelObject control, uint32_t code, Word param);
