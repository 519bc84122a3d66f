// The program's own element: a container whose messages go to a function.
#pragma once

#include "skin/engine/engine.h"

// Gets every message of the panel, and answers call.Base() for those that it leaves to the container.
using PanelCallback = Word (*)(const Call& call, void* user);

constexpr Message kPanelSetCallback{500, 0}; // a PanelCallback or null, b user; the new callback gets it too
constexpr Message kPanelGetCallback{500, 1}; // a and b: where to write the two, or null -> 1

void RegisterCallbackPanelClass();
void UnregisterCallbackPanelClass();
