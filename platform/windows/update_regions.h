// Private: the open areas of windows.
#pragma once

#include "platform/windows/message_queue.h"

class QRegion;
struct Window;

// Opens a part of a window that the program is to paint.
void OpenForPainting(Window& window, const QRegion& area, bool erases);
// The window and all that lies in it.
void OpenAll(Window& window);
void CloseAll(Window& window);
// WM_PAINT for a window with an open area. It comes again until the area is closed.
bool TakePaint(MSG& message, const MessageFilter& filter);
