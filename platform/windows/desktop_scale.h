// What the program has to know of the desktop before its first window.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Whether windows can be seen, or the user has named the way to show them (QT_QPA_PLATFORM).
EXPORTED_C BOOL HasDisplay();

// How much larger the user wants everything: the desktop's resolution for text (Xft.dpi) over 96, times its
// scale for windows where it keeps one apart. Where QT_FONT_DPI is set, that over 96, times QT_SCALE_FACTOR.
EXPORTED_C double GetDesktopScale();
