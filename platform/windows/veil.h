// Darkens the children of a window, which what the window itself draws can't cover.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Lays black of this opacity over all of them, also over those that come later; 0 takes it away.
EXPORTED_C void VeilChildWindows(HWND window, BYTE opacity);
