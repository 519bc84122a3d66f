// The user logs out, or turns the machine off, or has the program ended from elsewhere.
#pragma once

#include "platform/export.h"

// From now on the main windows hear of it: WM_QUERYENDSESSION, and WM_ENDSESSION before they are closed.
// Called once.
void FollowSessionEnd();

// The same for SIGTERM, as `kill` sends it, for Ctrl+C in the terminal, and when that is closed. For the
// program itself, once it has a window: signals belong to the whole process.
EXPORTED void FollowEndingSignals();
