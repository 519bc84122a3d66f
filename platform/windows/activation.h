// Private: how the active window changes by clicks, by the desktop, and when a window goes.
#pragma once

#include "platform/types.h"

struct Window;

void ActivateWindow(Window& topLevel);
void ActivateByClick(Window& topLevel);
// A window that takes no input gives way to what blocks it.
void ActivateLastPopup(Window& topLevel);
// The window is about to be hidden or destroyed: focus, capture and activation go elsewhere.
void LeaveWindow(Window& window);

// Whether the user has left the program's windows for those of another program. Then he is only asked to
// look, and nothing is put before him or takes his keys.
bool UserIsElsewhere();
// He asks for the program in a way that its windows don't see.
void WelcomeUser(const Window& topLevel);

// The same, and the window comes before him, or what blocks it.
void ComeForward(HWND window);

// The desktop gave its attention to another window, or took it from the program.
void FollowDesktopActivation();
