/*
 * Puts the skin's focus on the page's own element and the system's focus on its window, and brings
 * both back there when a message shows that they have strayed.
 */
#include "app/view/page_focus.h"

#include "app/shell/windows/elements.h"
#include "platform/windows/focus.h"
#include "platform/windows/messages.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

void FocusPageOf(ZelObject root) {
    Zel0SetGValue(kSlotFocus, FindIn(root, "page_focus"));
    SetFocus(GetControlWindow(root));
}

void KeepKeyboardOnPage(ZelObject root, UINT message) {
    // A control that is disabled while it has the keyboard leaves it to nobody.
    const ZelObject focus = Zel0GetGValue(kSlotFocus);
    const bool isButton = IsA(focus, kClassButton) || IsA(focus, kClassCheckBox) ||
                          IsA(focus, kClassRadioButton) || IsA(focus, kClassRadioGroup);
    // Releasing the mouse takes focus from a button; a key press takes it back only when no
    // element has it.
    if (message == WM_LBUTTONUP ? isButton : !focus && (message == WM_KEYDOWN || message == WM_SYSKEYDOWN))
        FocusPageOf(root);
}
