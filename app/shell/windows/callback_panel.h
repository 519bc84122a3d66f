// The program's own element: a container whose messages go to a function.
#pragma once

#include "skin/engine/engine.h"

// Gets every message of the panel, and answers call.Base() for those that it leaves to the container.
using PanelCallback = Word (*)(const Call& call, void* user);

// The new callback gets this message too.
constexpr MessageOf<void(PanelCallback callback, void* user)> kPanelSetCallback{500, 0};
constexpr MessageOf<bool(PanelCallback* callback, void** user)> kPanelGetCallback{500, 1};

void RegisterCallbackPanelClass();
void UnregisterCallbackPanelClass();
