// Private: what the handles of FindWindowW are good for. Both answer false for all others.
#pragma once

#include "platform/windows/messages.h"

bool PostToSharedWindow(const MSG& message);
bool BringSharedWindowForward(HWND window);
