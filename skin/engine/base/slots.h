// Private: what the engine does with the slots beyond the exported calls.
#pragma once

#include "skin/engine/engine.h"

// Empties a slot as its element loses it, but leaves the mouse and the keys of the window alone.
void ClearSlot(int slot);

// An element that goes leaves its slots without a word, on whatever thread it goes.
void ForgetInSlots(ZelObject element);
