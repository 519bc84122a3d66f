// Private: the pictures behind cursors and icons.
#pragma once

#include "platform/types.h"

#include <QIcon>

struct WindowClass;

QIcon ToIcon(HICON icon);
// The class got another cursor: it shows at once when the mouse is over one of its windows.
void FollowClassCursor(const WindowClass& windowClass);
