// The keyboard of a page whose layout has the piece "page-keys": it stays with the page, so that Enter and
// the other keys mean what the page says, until Tab takes it to a control.
#pragma once

#include "outside/zelbase/zelbase.h"

// Takes it from whichever control has it.
void FocusPageOf(ZelObject root);
// For every message of the window. Takes it back from a button that was clicked with the mouse.
void KeepKeyboardOnPage(ZelObject root, UINT message);
