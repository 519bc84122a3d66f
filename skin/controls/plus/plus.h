// The second module of controls: those that need a native window or a popup. Their classes, messages and
// records stand in one header for each family.
#pragma once

#include "skin/controls/plus/fields.h"
#include "skin/controls/plus/menus.h"
#include "skin/controls/plus/window_parts.h"

// ---- Start and stop, counted. The module also has Zel0Init and Zel0Uninit.

EXPORTED_C int Zel0InitCommonET();
EXPORTED_C int Zel0UninitCommonET();
