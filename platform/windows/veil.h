// Darkens a window, or only its children, which what the window itself draws can't cover.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr BYTE kWindowVeilOpacity = 115; // as the skin's look "veil"

// Lays black of this opacity over all of them, also over those that come later; 0 takes it away.
EXPORTED_C void VeilChildWindows(HWND window, BYTE opacity);
// The same over the window itself as well.
EXPORTED_C void VeilWindow(HWND window, BYTE opacity);
